// The layer between the elements of a page and the writer. Pages often contain redundant markup, such as
// repeated breaks or formats without any text. Therefore, blanks, paragraph ends, formats, links and
// destinations are held back until content follows, and two breaks in a row count as one.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "filters/html/text/import_progress_reporter.h"
#include "filters/kit/character_and_paragraph_formats.h"

namespace html {

struct Link {
  TFCODE code = TF_JUMP_LINK;  // or TF_WWW_URL_LINK, TF_PROGRAM_LINK, TF_DATA_LINK
  std::string target;
};

// in twips; 0 if unknown
struct PictureSize {
  int32_t width = 0, height = 0;
};

class BufferedTextWriter {
 public:
  BufferedTextWriter(const flt::CFromFilter& out, const ImportProgressReporter& status)
      : out_(out), status_(status) {}

  // ---- Content

  // Adds white space. It becomes a single blank, and only between other content in the same line.
  void AddSpace();
  void Text(std::string_view text);
  void AddTab();
  void EndLine();
  // Like `EndLine`, but without effect at the end of a paragraph.
  void EndLineIfTextFollows();
  // If `requestedSize` is 0, the picture keeps its own size.
  void Picture(const std::string& name, PictureSize ownSize = {}, PictureSize requestedSize = {});
  // Begins a paragraph with the bullet or number of a list item. If the item ends without content, nothing is
  // written.
  void BeginListItem(std::string bullet);
  void EndListItem();
  // Begins a note. The caller sends the content of the note and TF_END_NOTE directly to the writer.
  void BeginNote(const FLTNOTE& note);

  bool LineHasContent() const { return lineHasContent_; }
  // Returns the character directly before the next text, or 0 if this is a blank, a break or not a character.
  char GetPreviousCharacter() const {
    return lineHasContent_ && !endsLine_ && !endsParagraph_ && !pendingSpace_ ? previous_ : '\0';
  }
  // Returns the approximate width, in twips, of the widest line since the last call, as if no line were
  // wrapped.
  int32_t TakeMaxLineWidth();
  bool IsAfterBullet() const { return paragraph_ == Paragraph::kBullet; }

  // ---- Breaks

  // Begins a new record when content follows. If the record begins with a heading, `level` is the heading's
  // level. In the following cases, the function begins only a new paragraph:
  // - in a table
  // - in a link, unless a heading begins or ends here
  // - between the beginning of a heading and its content
  void BreakRecord(const char* level = nullptr);
  // Ends a heading. If the heading is empty, its level isn't applied to the next record.
  void EndHeading();
  void BreakParagraph();
  // Ends the line. Unlike `EndLine`, it doesn't leave an empty line if another break follows.
  void BreakLine();
  // Ends the link, writes the pending destinations, and resets all formats.
  void EndDocument();

  // ---- State that is applied when content follows

  void AddDestination(std::string name) { destinations_.push_back(std::move(name)); }
  void BeginLink(Link link);
  void EndLink();
  void SetCharFormat(const flt::CFltChar& format) { format_ = format; }
  // This format and the list depth apply until they are changed.
  flt::CFltPara& PersistentParagraphFormat() { return persistentFormat_; }
  void SetListDepth(size_t depth);
  // This format and the style apply until the next break.
  flt::CFltPara& ParagraphFormat() { return paragraphFormat_; }
  void SetParagraphStyle(const char* name) { style_ = name; }
  // Sets the space above the next paragraph, unless it is the first one in a cell. If the function is called
  // several times, the largest value is used.
  void AddSpaceAbove(int32_t twips) { gap_ = std::max(gap_, twips); }

  // ---- Tables

  void SetInTable(bool isInTable) { isInTable_ = isInTable; }
  void BeginTable(const tagTAVTABLE* format, uint32_t flags);
  void BeginRow();
  void BeginCell(const tagTAVCELL& format, flt::CellAttributes attributes = {});
  void EndTable(const tagTAVTABLE* format);
  // Adds an empty paragraph with exactly this format. A break or the end of the table must follow.
  void AddEmptyParagraph(const tagTAVPARA& format);

 private:
  // The state of the current paragraph. kBullet means that the paragraph begins with a list item's bullet,
  // which is written when content follows.
  enum class Paragraph { kEmpty, kBullet, kContent, kAfterTable };

  void BeginRecord();
  void BeginContent();
  void WidenLine(size_t twips);
  void BeginParagraph();
  void WritePendingBullet();
  void EndPendingParagraph();
  void ResetParagraph();
  void LeaveCell();
  void SendCharacterFormat(const flt::CFltChar& format);
  void SendDestinations();
  void SendLink();
  void InterruptLink();

  const flt::CFromFilter& out_;
  const ImportProgressReporter& status_;

  bool isRecordUsed_ = false, hasLevel_ = false, isInTable_ = false;
  bool isRecordPending_ = false, isDocumentUsed_ = false;
  Paragraph paragraph_ = Paragraph::kEmpty;
  size_t lineWidth_ = 0, width_ = 0;
  bool endsParagraph_ = false, endsLine_ = false, lineHasContent_ = false;
  // The format of a blank that will be written when content follows.
  std::optional<flt::CFltChar> pendingSpace_;
  char previous_ = '\0';  // the last character of the text; 0 after a tab or a picture
  flt::CFltChar format_, sentFormat_;
  flt::CFltPara persistentFormat_, paragraphFormat_;
  std::string bullet_;
  flt::CFltChar bulletFormat_;
  const char *style_ = nullptr, *level_ = nullptr;
  int32_t gap_ = 0;
  // Whether there is an earlier paragraph. In a table, only paragraphs in the same cell count.
  bool isAfterParagraph_ = false;
  int32_t listDepth_ = 0;
  std::vector<std::string> destinations_;
  std::optional<Link> link_;
  bool isLinkSent_ = false;
};

// In twips: the indent of each list level, and the position of the bullet or number relative to the item's
// text.
constexpr int32_t kListIndent = 720, kBulletIndent = -360;
constexpr int32_t kParagraphGap = 180, kHeadingGap = 280;

}  // namespace html
