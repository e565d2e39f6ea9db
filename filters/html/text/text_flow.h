// What stands between the elements and the writer. Pages say many things twice, and many without a word
// behind them; so blanks, paragraph ends, formats, links and destinations wait here until content comes, and
// two breaks make one.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "filters/html/text/status.h"
#include "filters/kit/formats.h"

namespace html {

struct Link {
  TFCODE code = TF_JUMP_LINK;  // or TF_WWW_URL_LINK, TF_PROGRAM_LINK, TF_DATA_LINK
  std::string target;
};

// In twips; 0 where it is not known.
struct PictureSize {
  int32_t width = 0, height = 0;
};

class TextFlow {
 public:
  TextFlow(const flt::CFromFilter& out, const ImportStatus& status) : out_(out), status_(status) {}

  // ---- Content

  // White space. It gives one blank, and only between the content of one line.
  void AddSpace();
  void Text(std::string_view text);
  void AddTab();
  void EndLine();
  // The same, but the last of a paragraph begins no further line.
  void EndLineIfTextFollows();
  // In its own size, unless the page asks for another.
  void Picture(const std::string& name, PictureSize ownSize = {}, PictureSize requestedSize = {});
  // Begins a paragraph with the mark of a list's item, unless that ends without content.
  void BeginItem(std::string mark);
  void EndItem();
  // Its content is sent to the writer directly, up to TF_END_NOTE.
  void BeginNote(const FLTNOTE& note);

  bool LineHasContent() const { return lineHasContent_; }
  // About how wide the widest line has been since the last call, if nothing broke it.
  int32_t TakeMaxLineWidth();
  bool IsAfterBullet() const { return paragraph_ == Paragraph::kBullet; }

  // ---- Breaks

  // In a table it ends a paragraph, and so it does in a link unless a level begins or ends there, and between
  // the beginning of a level and its content. A record begins with its content.
  void BreakRecord(const char* level = nullptr);
  // One that has had no content is none.
  void EndLevel();
  void BreakParagraph();
  // Unlike `EndLine` it leaves no empty line before the next break.
  void BreakLine();
  // Ends the link, writes the destinations that still wait, and forgets all formats.
  void EndDocument();

  // ---- What waits for content

  void AddDestination(std::string name) { destinations_.push_back(std::move(name)); }
  void BeginLink(Link link);
  void EndLink();
  void SetCharFormat(const flt::CFltChar& format) { format_ = format; }
  // These hold until they are changed.
  flt::CFltPara& PersistentFormat() { return persistentFormat_; }
  void SetListDepth(size_t depth);
  // These hold until the next break.
  flt::CFltPara& ParagraphFormat() { return paragraphFormat_; }
  void SetParagraphStyle(const char* name) { style_ = name; }
  // The next paragraph stands so far below the one before, unless it begins a cell. The largest counts.
  void AddGap(int32_t twips) { gap_ = std::max(gap_, twips); }

  // ---- Tables

  void SetInTable(bool isInTable) { isInTable_ = isInTable; }
  void BeginTable(const tagTAVTABLE* format, uint32_t flags);
  void BeginRow();
  void BeginCell(const tagTAVCELL& format, flt::CellAttributes attributes = {});
  void EndTable(const tagTAVTABLE* format);
  // An empty paragraph of exactly this format. A break or the end of the table must follow.
  void AddEmptyParagraph(const tagTAVPARA& format);

 private:
  enum class Paragraph { kEmpty, kBullet, kContent, kAfterTable };  // a bullet waits for content

  void BeginRecord();
  void BeginContent();
  void Widen(size_t twips);
  void BeginParagraph();
  void WritePendingBullet();
  void EndPendingParagraph();
  void ResetParagraph();
  void LeaveCell();
  void SendFormat(const flt::CFltChar& format);
  void SendDestinations();
  void SendLink();
  void InterruptLink();

  const flt::CFromFilter& out_;
  const ImportStatus& status_;

  bool isRecordUsed_ = false, hasLevel_ = false, isInTable_ = false;
  bool isRecordPending_ = false, isDocumentUsed_ = false;
  Paragraph paragraph_ = Paragraph::kEmpty;
  size_t lineWidth_ = 0, width_ = 0;
  bool endsParagraph_ = false, endsLine_ = false, lineHasContent_ = false;
  std::optional<flt::CFltChar> pendingSpace_;  // the format in which it was met
  flt::CFltChar format_, sentFormat_;
  flt::CFltPara persistentFormat_, paragraphFormat_;
  std::string bullet_;
  flt::CFltChar bulletFormat_;
  const char *style_ = nullptr, *level_ = nullptr;
  int32_t gap_ = 0;
  bool isAfterParagraph_ = false;  // in its cell, or else in the whole run
  int32_t listDepth_ = 0;
  std::vector<std::string> destinations_;
  std::optional<Link> link_;
  bool isLinkSent_ = false;
};

// A list stands this far in for each of its levels, and the marks of its items that far before their text.
constexpr int32_t kListIndent = 720, kBulletIndent = -360;
constexpr int32_t kParagraphGap = 180, kHeadingGap = 280;

}  // namespace html
