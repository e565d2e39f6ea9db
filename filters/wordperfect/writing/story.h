// One text of a document while it is written: the body, a header or a note.
//
// A code of WordPerfect holds until another one changes it, so the story keeps what is in force and writes
// the difference to what is wanted. It holds each paragraph back, since its style and format may come after
// its text.
#pragma once

#include "filters/wordperfect/writing/encoder.h"

namespace wp {

class Story {
 public:
  // `normal` is the style of records without a level. It may change until the story ends, and be null.
  Story(Encoder& encoder, const Style* const& normal);

  // Where visible content goes, in the formats that hold now.
  FieldWriter& Run();
  void Text(std::string_view text);
  void AddTab();
  // Where a code goes that shows nothing.
  FieldWriter& GetCodeOutput() { return paragraphText_; }
  // For the mark of a note, which raises itself. So the text of its link is left out when that is only a
  // mark.
  FieldWriter& GetNoteMarkOutput();
  void BeginNoteLink() { isMarkExpected_ = true; }

  void BeginRecord(const Style* level);
  void EndParagraph();
  // The paragraph goes on after it.
  void EndLine(Break kind);
  void SetCharacters(const tagTAVCHARA& format);
  void SetParagraph(const tagTAVPARA& format) { paragraph_ = format; }
  void ApplyStyle(const Style& style);
  void EndStyle(const Style& style);
  void BeginLink(std::string_view destination, const Style* style);
  void EndLink();
  // Its answer.
  int32_t ProcessTableCode(const flt::Code& code);

  // A note that can't stand here adds its text to this story, between blanks.
  void BeginInnerNote();
  // False when none is open.
  bool EndInnerNote();

  // Adds a complete text that has found no other place, in paragraphs of its own. This one goes on behind it.
  void Insert(const Story& text);

  // Closes all that is open.
  void Finish();
  // What is complete. The owner may take it away at any time.
  FieldWriter& Output() { return output_; }

 private:
  struct TextAttributes {
    flt::CFltChar direct;
    std::vector<const Style*> styles;
  };
  // What happens at a place in the held paragraph: a line ends, or the look changes, or a tab stands
  // there. That depends on the paragraph's format.
  struct Change {
    size_t offset;
    std::optional<Break> lineEnd;
    TextAttributes attributes;
    size_t tab = 0;  // in its line, counted from 1
    bool isAfterText = false;
  };

  flt::CFltChar CurrentCharacterFormat() const;
  bool IsSuperscript() const;
  void WritePendingMark();
  void WriteParagraph(std::optional<Break> end);
  void BeginLine(FieldWriter& out, bool isFirst);
  void WriteTab(FieldWriter& out, const Change& tab);
  void FinishLine(FieldWriter& out, std::optional<Break> end);
  void WriteAttributes(FieldWriter& out, const TextAttributes& attributes);
  void EndStylesFrom(FieldWriter& out, size_t first);
  void WriteFormatChanges(FieldWriter& out, const flt::CFltChar& target);
  void WriteFormatChanges(FieldWriter& out, const flt::CFltPara& target);
  FieldWriter& CurrentOutput() { return table_ ? table_->OpenCell().content : output_; }
  void EndCell();
  void EndTable(const tagTAVTABLE* format);
  void ProcessInnerTableCode(TFCODE code);

  Encoder& encoder_;
  const Style* const& normal_;
  FieldWriter output_;
  std::optional<Table> table_;
  size_t innerTables_ = 0;  // they become lines with tabs

  // What is wanted.
  const Style *level_ = nullptr, *paragraphStyle_ = nullptr, *linkStyle_ = nullptr;
  flt::CFltPara paragraph_;
  TextAttributes attributes_;
  std::vector<std::pair<TextAttributes, flt::CFltPara>> outerFormats_;  // of the text around inner notes
  bool hasRecord_ = false, hasLink_ = false;

  // The held paragraph.
  FieldWriter paragraphText_;
  std::vector<Change> changes_;
  bool hasContent_ = false, isAttributeChangePending_ = false;
  bool lineHasContent_ = false, hasHangingText_ = false;
  size_t lineTabs_ = 0;
  char lastCharacter_ = 0;  // 0 behind what is no text
  bool isMarkExpected_ = false;
  // The text of a link that shows the same by itself, as long as no more follows.
  std::optional<std::pair<std::string, TextAttributes>> pendingMark_;

  // What is in force in the output.
  flt::CFltChar charactersInForce_, paragraphCharacters_;
  flt::CFltPara paragraphInForce_;
  std::vector<const Style*> stylesInForce_;
  const Style* paragraphStyleInForce_ = nullptr;
  std::optional<int32_t> hangingIndent_;  // where the line's first tab leads, and the lines below begin
  bool hasBeenAligned_ = false, wasStyled_ = false;
};

}  // namespace wp
