// Writes one story of a document: the paragraphs and tables of the body, a header or footer, or a note.
//
// A paragraph is written only when it ends, because its style and format may be set after its text. Text with
// a character format is written in a group, which contains the complete format, not only the changes since
// the previous group.
#pragma once

#include "common/picture_size_calculation.h"
#include "filters/rtf/writing/style_sheet.h"
#include "filters/rtf/writing/table.h"

namespace rtf {

// Data that the body, headers and notes of a document share.
struct Document {
  TemporaryFiles scratch;
  bool expandsCellStyles;  // In table cells, write the formats of the styles instead of references to them.
  FormattingWriter formats;
  StyleSheet styles;
};

// A note mark at the beginning of a note's text, such as the "*" in "* See page 5".
struct LeadingMark {
  std::string text;
  Range lines;  // the lines of the output that contain only this mark
};

class ParagraphWriter {
 public:
  ParagraphWriter(Document& document, RtfTextBuffer& out)
      : document_(document), out_(out), content_(document.scratch) {}

  // Returns the output for text, after writing the current formats.
  RtfTextBuffer& Run();
  void Text(std::string_view text);
  // Returns the output for the mark of a note. RTF notes have a mark of their own. Therefore, if the text of
  // the note's link is only a mark, such as "1", this text is left out.
  RtfTextBuffer& GetNoteMarkOutput();
  void BeginNoteLink() { isMarkExpected_ = true; }
  void EndNoteLink();

  // Many notes begin with their own mark, although RTF adds one there, too. If a note and the text of its
  // link have the same mark, both are left out. To make this possible, call `ExpectLeadingMark` at the
  // beginning of the note. At its end, pass the result of `GetLeadingMark` to the story that contains the
  // link. The text of the result is empty if the note doesn't begin with a mark.
  void ExpectLeadingMark() { isLeadingMarkExpected_ = true; }
  const LeadingMark& GetLeadingMark() const { return leadingMark_; }
  void SetLastNoteMark(const LeadingMark& mark) { leadingMark_ = mark; }
  // Returns the output for invisible content, such as bookmarks.
  RtfTextBuffer& GetCodeOutput() { return content_; }
  bool IsInTable() const { return table_.has_value(); }
  // Returns the width of the current paragraph, or of the cell that contains it, and the height of a page.
  common::PictureSize GetPictureSpace();

  void EndParagraph();
  // Ends the previous paragraph, if there is one, and begins a new record. Before the first record, there is
  // no paragraph to end unless text was sent without a record.
  void BeginRecord(const Style* level);
  // If `style` is null, the style of this kind ends. For levels, the normal level applies in this case.
  void SetStyle(StyleKind kind, const Style* style);
  void SetCharacterFormat(const tagTAVCHARA& format);
  // Sets the instruction of the field that surrounds the following text. An empty instruction ends the field.
  // If the field continues in the next paragraph, it is written there again.
  void SetLink(std::string instruction, const Style* style);
  void SetParagraphFormat(const tagTAVPARA& format) { state_.paragraph = format; }
  // Processes a code that begins, divides or ends a table. Returns TFERR_REFUSED if the code requires a
  // table, but there is none.
  int32_t ProcessTableCode(const flt::Code& code);

  // RTF doesn't support notes in notes. The text of the inner note is added to this story, between blanks and
  // with its own formats.
  void BeginInnerNote();
  // Returns false if no inner note is open.
  bool EndInnerNote();

  // Ends everything that is still open.
  void FinishStory();

 private:
  // The state that is saved while an inner note is written.
  struct State {
    const Style* styles[static_cast<size_t>(StyleKind::kLink) + 1] = {};
    std::string link;
    flt::CFltChar characters;
    flt::CFltPara paragraph;
    // Number of open tables that are written as lines of text, because they are inside another table or an
    // inner note.
    size_t flatTables = 0;
  };

  // The text of a note's link. It is written only if more text follows in the link.
  struct PendingMark {
    std::string text;
    State state;
  };

  const Style*& Current(StyleKind kind) { return state_.styles[static_cast<size_t>(kind)]; }
  const Style& GetLevel();
  const Style* GetCharacterStyle();
  bool ExpandsStyles() const { return table_ && document_.expandsCellStyles; }
  flt::CFltPara GetParagraphFormat();
  flt::CFltChar GetParagraphCharacterFormat();
  bool IsSuperscript();
  void WritePendingNoteMark();
  void WriteLeadingMark(std::string_view mark);

  RtfTextBuffer& WriteParagraph();
  void OpenGroup();
  void CloseGroup();
  void OpenLink();
  void CloseLink();
  void ResetParagraph();

  void BeginTable(const flt::Code& code);
  void ProcessFlatTableCode(TFCODE code);
  void EndCell();
  void EndRow();
  void EndTable(const tagTAVTABLE* format);

  Document& document_;
  RtfTextBuffer& out_;
  RtfTextBuffer content_;  // content of the current paragraph
  State state_;
  std::vector<State> outerStates_;
  std::optional<Table> table_;
  bool hasContent_ = false;                     // whether the paragraph has visible content
  bool isInRun_ = false, isGroupOpen_ = false;  // Text without a character format has no group.
  // If the text uses the font "Symbol" or one of the Wingdings fonts: this font, and no other attributes.
  std::optional<flt::CFltChar> symbolFont_;
  bool isLinkOpen_ = false;
  bool followsTable_ = false;
  bool hasRecord_ = false, isRecordEmpty_ = false;
  bool hasTextInFlatCell_ = false;
  char lastCharacter_ = 0;  // 0 after anything except text
  bool isMarkExpected_ = false;
  std::optional<PendingMark> pendingMark_;
  bool isLeadingMarkExpected_ = false, isLeadingMarkInParagraph_ = false;
  // In a note, the mark at its beginning. In other texts, the mark at the beginning of the last note. Its
  // lines are in `content_` until the paragraph is written, and then in `out_`.
  LeadingMark leadingMark_;
  std::vector<Range> omittedLines_;  // lines in `content_` that aren't written
};

}  // namespace rtf
