// The walk through the texts of one document: its body, and the headers, notes, boxes and styles that codes
// lead to. A version says what its codes are; this keeps the formats, closes what a text leaves open, and
// bounds what a hostile file can ask for.
//
// Damage is logged with its offset. A code that lacks a field is left out; one that passes the end of its
// text takes the rest of that text with it.
#pragma once

#include <concepts>
#include <optional>
#include <vector>

#include "filters/wordperfect/reading/attributes.h"
#include "filters/wordperfect/reading/pictures.h"
#include "filters/wordperfect/reading/sender.h"
#include "filters/wordperfect/shared/byte_range.h"

namespace wp {

class Walker {
 public:
  Walker(const Walker&) = delete;
  Walker& operator=(const Walker&) = delete;

 protected:
  enum class Kind { kBody, kHeader, kNote, kBox, kStyle };

  // A header or footer, between its codes.
  struct PageText {
    TFCODE begin;
    ByteRange text;
    TFCODE end;
  };
  // What holds in one text. The receiver gets `attributes` and `paragraph` with the formats after them laid
  // on top.
  struct Story {
    Kind kind;
    CharacterAttributes attributes;
    flt::CFltChar cellCharacters;
    flt::CFltPara paragraph, cellParagraph, frame, thisParagraph;
    flt::CFltChar sentCharacters;
    flt::CFltPara sentParagraph;
    std::vector<tagTAVTAB> stops;  // that the paragraph's tabs have reached
    bool hasOwnStops = false;      // since one of them is at the middle or the edge
    bool isInTable = false, isInOuterTable = false, hasLink = false, hasRedline = false;
    std::vector<PageText> afterTable;
    flt::CFltPara beforeTable;
  };
  struct Style {
    flt::CFltChar characters;
    flt::CFltPara paragraph;
  };

  Walker(const flt::CFromFilter& filter, ByteRange file, Version version, int32_t fontSize);
  ~Walker() = default;

  // Takes the plain characters at the start, if there are any, and counts their bytes.
  virtual size_t ProcessCharacters(std::string_view rest) = 0;
  // Of the code at the start; at least 1.
  virtual size_t GetCodeSize(ByteRange rest) const = 0;
  virtual void ProcessCode(ByteRange code, ByteRange after) = 0;
  // Calls `Walk`, with what the version keeps for each text put aside.
  virtual void WalkStory(ByteRange text) = 0;

  // The result of the parse.
  int32_t WalkBody(size_t startOffset);
  void Walk(ByteRange text);
  // The formats that these codes set. Nothing is sent.
  Style WalkStyle(ByteRange codes);
  // These three do nothing when the receiver refuses.
  void SendHeader(ByteRange text) { SendPageText({TF_HEADER, text, TF_END_HEADER}); }
  void SendFooter(ByteRange text) { SendPageText({TF_FOOTER, text, TF_END_FOOTER}); }
  void SendComment(ByteRange text);
  // The text that follows is the note's mark, up to `EndNoteMark`.
  void SendNote(ByteRange text);
  void EndNoteMark();
  // As records of their own, inside a frame.
  void SendTextBox(ByteRange text);

  // False after damage.
  bool ReadOrReportDamage(ByteRange range, std::invocable auto&& read) {
    try {
      read();
      return true;
    } catch (const common::DamagedBytes&) {
      ReportDamage(range);
      return false;
    }
  }
  void ReportDamage(ByteRange range) const;
  // Counts work on so many bytes. False when the document has asked for too much, which ends the parse.
  bool CountWork(ByteRange bytes);
  void ReportProgress(size_t offset) {
    out_.ReportProgress(static_cast<uint32_t>(offset / GetProgressStep()));
  }
  // "?" for what has neither a byte nor a nearest form.
  std::string Map(Character character);
  // As text, in a font that has it.
  void SendCharacter(Character character);
  // Windows-1252, in a font that has it.
  void SendText(std::string_view text);

  CharacterAttributes MakeAttributes() const { return {version_, fontSize_}; }
  // What texts begin with, from now on.
  void SetInitialFontSize(int32_t twentieths);
  void SwitchAttribute(uint8_t attribute, bool on);
  void SendCharacters();
  void SendParagraph();
  // The same, unless the receiver has that already.
  void UpdateCharacters();
  void UpdateParagraph();
  // To a stop that the paragraph need not have when it is the middle of the line or its right edge.
  void SendTab(const tagTAVTAB& stop);
  // TF_RECORD_NEW or TF_END_PARA. The new paragraph has no formats yet.
  void BreakParagraph(TFCODE code);
  void BeginLink(TFCODE code, const void* data);
  void EndLink();
  // False when no table can stand here.
  bool BeginTable(const tagTAVTABLE* format, size_t columns);
  void ResetParagraph();
  // The alignment that its codes have set ends with it. All else that they set goes on.
  void ResetCellFormat();
  void EndTable();

  const flt::CFromFilter& filter_;
  const ByteRange file_;
  Sender out_;
  Pictures pictures_;
  const Version version_;
  int32_t fontSize_;  // that texts begin with
  uint32_t skippedEquations_ = 0;
  Story story_;

 private:
  size_t GetOffset(ByteRange part) const { return part.Bytes().data() - file_.Bytes().data(); }
  size_t GetProgressStep() const { return file_.Size() / 100 + 1; }
  bool IsExhausted() const;
  bool WalkCodes(ByteRange text);
  Story NewStory(Kind kind) const;
  Story WalkSeparately(Story story, ByteRange text);
  void SendPageText(const PageText& page);
  void CloseStory();
  void SwitchRedline(bool on);
  // Of the font that the receiver has.
  uint8_t CurrentCharacterSet() const;
  void UseCharacterSet(uint8_t set);
  flt::CFltChar CurrentCharacterFormat() const;
  flt::CFltPara CurrentParagraphFormat() const;

  size_t depth_ = 0;
  uint64_t processedBytes_ = 0;
  uint32_t replacedCount_ = 0;
  bool isRedlineDefined_ = false, isBodyCut_ = false;
};

}  // namespace wp
