// Writes one story of a document: the body, a header or a note.
//
// In WordPerfect, each format applies until another code changes it. So this class keeps track of the formats
// that apply, and writes only the differences. It doesn't write a paragraph before its end, because the style
// and the format of the paragraph may come after its text.
#pragma once

#include "common/picture_size_calculation.h"
#include "filters/kit/footnote_mark_detection.h"
#include "filters/wordperfect/writing/document_encoder_base.h"

namespace wp {

class TextWriter {
 public:
  // `normal` is the style of records without a level. It can be null, and it can change while the story is
  // being written.
  TextWriter(DocumentEncoderBase& encoder, const Style* const& normal);

  // Applies the current formats. Then returns the output, so that the caller can append visible content.
  ByteWriter& Run();
  void Text(std::string_view text);
  void AddTab();
  // Returns the output for codes that display nothing.
  ByteWriter& GetCodeOutput() { return paragraphText_; }
  // Returns the output for a footnote. WordPerfect itself generates the footnote's mark, as a superscript. So
  // if the text of the note's link is only such a mark, this text is left out.
  ByteWriter& GetNoteMarkOutput();
  void BeginNoteLink() { isMarkExpected_ = true; }
  // Reports whether the text of a note's link is such a mark if it follows here.
  bool IsNoteMark(std::string_view linkText) const {
    return flt::IsNoteMark(linkText, IsSuperscript(), lastCharacter_);
  }
  // Call this at the beginning of a note's text, so that `GetNoteText` finds the mark there.
  void ExpectLeadingMark() { isLeadingMarkExpected_ = true; }
  // Returns the text of this story, which must be a complete note. If the text begins with `mark`, the code
  // for the number of the note replaces it there.
  ByteWriter GetNoteText(std::string_view mark) const;

  void BeginRecord(const Style* level);
  void EndParagraph();
  // Ends the line, but not the paragraph.
  void EndLine(Break kind);
  void SetCharacterFormat(const tagTAVCHARA& format);
  void SetParagraphFormat(const tagTAVPARA& format) { paragraph_ = format; }
  void ApplyStyle(const Style& style);
  void EndStyle(const Style& style);
  void BeginLink(std::string_view destination, const Style* style);
  void EndLink();
  // Returns the width of the current paragraph, or of the cell that contains it, and the height of a page.
  common::PictureSize GetPictureSpace();
  // Processes a code that belongs to a table. Returns 0, or an error code for the filter that has sent the
  // code.
  int32_t ProcessTableCode(const flt::Code& code);

  // Call this for a note inside another note, a header or a footer, which isn't possible in WordPerfect. The
  // text of the note becomes part of this story, between blanks.
  void BeginInnerNote();
  // Returns false if no such note is open.
  bool EndInnerNote();

  // Inserts a complete text that can't be stored anywhere else, as separate paragraphs. The current paragraph
  // continues after them.
  void Insert(const TextWriter& story);

  // Ends everything that is still open.
  void FinishStory();
  // Returns the part of the text that is complete. The caller can remove it from the story at any time.
  ByteWriter& GetFinishedText() { return output_; }

 private:
  struct TextAttributes {
    flt::CFltChar direct;
    std::vector<const Style*> styles;
  };
  // A change inside the current paragraph: a line end, a new character format, or a tab. The codes for it
  // depend on the paragraph's format, so they are only written at the end of the paragraph.
  struct Change {
    size_t offset;
    std::optional<Break> lineEnd;
    TextAttributes attributes;
    size_t tab = 0;  // number of the tab in its line, from 1 on; 0 if this isn't a tab
    bool isAfterText = false;
  };

  // Returns the format of the current paragraph, without its own changes to the format of its style.
  flt::CFltPara GetStyleFormat() const;
  flt::CFltChar CurrentCharacterFormat() const;
  bool IsSuperscript() const;
  void WritePendingNoteMark();
  void WriteParagraph(std::optional<Break> end);
  void BeginLine(ByteWriter& out, bool isFirst);
  void WriteTab(ByteWriter& out, const Change& tab);
  void FinishLine(ByteWriter& out, std::optional<Break> end);
  void WriteAttributes(ByteWriter& out, const TextAttributes& attributes);
  void EndStylesFrom(ByteWriter& out, size_t firstIndex);
  void WriteFormatChanges(ByteWriter& out, const flt::CFltChar& target);
  void WriteFormatChanges(ByteWriter& out, const flt::CFltPara& target);
  ByteWriter& CurrentOutput() { return table_ ? table_->OpenCell().content : output_; }
  void EndCell();
  void EndTable(const tagTAVTABLE* format);
  void ProcessInnerTableCode(TFCODE code);

  DocumentEncoderBase& encoder_;
  const Style* const& normal_;
  ByteWriter output_;
  std::optional<Table> table_;
  size_t innerTables_ = 0;  // tables inside a cell, which become lines with tabs

  // The formats that the next text should have.
  const Style *level_ = nullptr, *paragraphStyle_ = nullptr, *linkStyle_ = nullptr;
  flt::CFltPara paragraph_;
  TextAttributes attributes_;
  // The formats of the text around each inner note that is still open (see `BeginInnerNote`).
  std::vector<std::pair<TextAttributes, flt::CFltPara>> outerFormats_;
  bool hasRecord_ = false, hasLink_ = false;

  // The current paragraph, which is written at its end.
  ByteWriter paragraphText_;
  std::vector<Change> changes_;
  bool hasContent_ = false, isAttributeChangePending_ = false;
  bool lineHasContent_ = false, hasHangingText_ = false;
  size_t lineTabs_ = 0;
  char lastCharacter_ = 0;  // 0 after anything that isn't text
  bool isMarkExpected_ = false;
  // The text of a link if WordPerfect displays the same text for this link by itself. It is only written if
  // the link doesn't end directly after it.
  std::optional<std::pair<std::string, TextAttributes>> pendingMark_;

  // The mark at the beginning of a note, such as the "*" in "* See page 5". `offset` is its position in the
  // paragraph, and later in the output.
  struct LeadingMark {
    std::string text;
    size_t offset = 0, size = 0;
  };
  LeadingMark leadingMark_;
  bool isLeadingMarkExpected_ = false, isLeadingMarkInParagraph_ = false;

  // The formats that apply at the end of the output.
  flt::CFltChar charactersInForce_, paragraphCharacters_;
  flt::CFltPara paragraphInForce_;
  std::vector<const Style*> stylesInForce_;
  const Style* paragraphStyleInForce_ = nullptr;
  // The position to which the first tab in the line leads, and at which the following lines begin.
  std::optional<int32_t> hangingIndent_;
  bool hasBeenAligned_ = false, wasStyled_ = false;
};

}  // namespace wp
