// A run of paragraphs and tables: the body, a header or footer, or a note.
//
// A paragraph is held back until its end, since its style and format may come after its text. Characters
// stand in one group at a time, which holds their whole format and not the change since the last.
#pragma once

#include "filters/rtf/writing/style_sheet.h"
#include "filters/rtf/writing/table.h"

namespace rtf {

// What the stories of one document share.
struct Document {
  Scratch scratch;
  bool expandsCellStyles;  // in cells, formats stand in the place of styles
  FormatWriter formats;
  StyleSheet styles;
};

class Story {
 public:
  Story(Document& document, Section& out) : document_(document), out_(out), content_(document.scratch) {}

  // Where text goes, with all formats in force.
  Section& Run();
  void Text(std::string_view text);
  // Where a note is marked. It marks itself, so the text of its link is left out when that is only a mark.
  Section& GetNoteMarkOutput();
  void BeginNoteLink() { isMarkExpected_ = true; }
  void EndNoteLink();
  // Where what is not seen goes.
  Section& GetCodeOutput() { return content_; }
  bool IsInTable() const { return table_.has_value(); }

  void EndParagraph();
  // The first record has no paragraph before it to end, unless text came without a record.
  void BeginRecord(const Style* level);
  // Null ends the style of that kind; the level is then the normal one.
  void SetStyle(StyleKind kind, const Style* style);
  void SetCharacters(const tagTAVCHARA& format);
  // The instruction of the field around what follows; none ends it. Each paragraph has fields of its own.
  void SetLink(std::string instruction, const Style* style);
  void SetParagraph(const tagTAVPARA& format) { state_.paragraph = format; }
  // Any code that begins, parts or ends a table. TFERR_REFUSED when it needs one and there is none.
  int32_t ProcessTableCode(const flt::Code& code);

  // RTF has no note inside a note. Its text goes on in this story, between blanks and in formats of its own.
  void BeginInnerNote();
  // False when none is open.
  bool EndInnerNote();

  // Ends all that is open.
  void Finish();

 private:
  // What an inner note sets aside.
  struct State {
    const Style* styles[static_cast<size_t>(StyleKind::kLink) + 1] = {};
    std::string link;
    flt::CFltChar characters;
    flt::CFltPara paragraph;
    size_t flatTables = 0;  // open tables inside a table or an inner note, which become lines of text
  };

  // The text of a note's link as long as no more follows.
  struct PendingMark {
    std::string text;
    State state;
  };

  const Style*& Current(StyleKind kind) { return state_.styles[static_cast<size_t>(kind)]; }
  const Style& GetLevel();
  const Style* GetCharacterStyle();
  bool ExpandsStyles() const { return table_ && document_.expandsCellStyles; }
  flt::CFltChar GetParagraphCharacters();
  bool IsSuperscript();
  void WritePendingMark();

  Section& WriteParagraph();
  void OpenGroup();
  void CloseGroup();
  void OpenLink();
  void CloseLink();
  void ResetParagraph();

  void BeginTable(const tagTAVTABLE* format);
  void ProcessFlatTableCode(TFCODE code);
  void EndCell();
  void EndRow();
  void EndTable(const tagTAVTABLE* format);

  Document& document_;
  Section& out_;
  Section content_;  // of the open paragraph
  State state_;
  std::vector<State> outerStates_;
  std::optional<Table> table_;
  bool hasContent_ = false;                     // that is seen
  bool isInRun_ = false, isGroupOpen_ = false;  // a run without a format has no group
  bool isInSymbols_ = false;                    // the run's text is of the face "Symbol"
  bool isLinkOpen_ = false;
  bool followsTable_ = false;
  bool hasRecord_ = false, isRecordEmpty_ = false;
  bool hasTextInFlatCell_ = false;
  char lastCharacter_ = 0;  // 0 behind what is no text
  bool isMarkExpected_ = false;
  std::optional<PendingMark> pendingMark_;
};

}  // namespace rtf
