// Reads the texts of a document: the body, and the headers, notes, boxes and styles to which its codes refer.
// Derived classes interpret the codes of their version. This class keeps track of the formats, closes
// everything that a text leaves open, and limits the work that a malicious file can cause.
//
// Damage is logged with its offset. If a code is too short for one of its fields, the code is skipped. If a
// code extends beyond the end of its text, the rest of this text is skipped.
#pragma once

#include <concepts>
#include <optional>
#include <vector>

#include "filters/kit/import_size_limit.h"
#include "filters/wordperfect/reading/character_attributes.h"
#include "filters/wordperfect/reading/imported_document_stream.h"
#include "filters/wordperfect/reading/picture_importer.h"
#include "filters/wordperfect/shared/byte_range.h"

namespace wp {

class DocumentReader {
 public:
  DocumentReader(const DocumentReader&) = delete;
  DocumentReader& operator=(const DocumentReader&) = delete;

 protected:
  enum class Kind { kBody, kHeader, kNote, kBox, kStyle };

  // A header or footer, with the codes that begin and end it.
  struct PageText {
    TFCODE begin;
    ByteRange text;
    TFCODE end;
  };
  // The state of one text. The character format that is sent consists of `attributes` and `cellCharacters`.
  // The paragraph format consists of `paragraph` and the three formats after it. If several formats set the
  // same value, the last one applies.
  struct Story {
    Kind kind;
    CharacterAttributes attributes;
    flt::CFltChar cellCharacters;
    flt::CFltPara paragraph, cellParagraph, frame, thisParagraph;
    flt::CFltChar sentCharacters;
    flt::CFltPara sentParagraph;
    std::vector<tagTAVTAB> stops;  // tab stops that the tabs in the paragraph have used so far
    // Whether `stops` must be added to the paragraph's format, because one of them is at the center or the
    // right edge of the line.
    bool hasOwnStops = false;
    bool isInTable = false, isInOuterTable = false, hasLink = false, hasRedline = false;
    std::vector<PageText> afterTable;
    flt::CFltPara beforeTable;
  };
  struct Style {
    flt::CFltChar characters;
    flt::CFltPara paragraph;
  };

  DocumentReader(const flt::CFromFilter& filter, ByteRange file, Version version, int32_t fontSize);
  ~DocumentReader() = default;

  // Sends the plain characters at the start of `remainingText`, and returns the number of bytes that they
  // take.
  virtual size_t ProcessCharacters(std::string_view remainingText) = 0;
  // Returns the size of the code at the start of `remainingBytes`. The size is at least 1.
  virtual size_t GetCodeSize(ByteRange remainingBytes) const = 0;
  virtual void ProcessCode(ByteRange code, ByteRange followingBytes) = 0;
  // Processes another text with `ReadText`. The derived class must save its state for the current text first,
  // and restore it afterwards.
  virtual void ReadStory(ByteRange text) = 0;

  // Reads the body of the document, which begins at `startOffset`. Returns the result of the import.
  int32_t ReadBody(size_t startOffset);
  void ReadText(ByteRange text);
  // Returns the formats that these codes set. Nothing is sent.
  Style ReadStyle(ByteRange codes);
  // These three functions do nothing if the receiver rejects the text.
  void SendHeader(ByteRange text) { SendPageText({TF_HEADER, text, TF_END_HEADER}); }
  void SendFooter(ByteRange text) { SendPageText({TF_FOOTER, text, TF_END_FOOTER}); }
  void SendComment(ByteRange text);
  // Sends a note. The text that follows is the note's mark, until `EndNoteMark` is called.
  void SendNote(ByteRange text);
  void EndNoteMark();
  // Sends the text as separate records with a frame around them.
  void SendTextBox(ByteRange text);

  // Calls `read`. If `read` finds damaged data, logs the position of `range` and returns false.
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
  // Adds the size of data that is about to be processed to the total. Returns false if the total is too
  // large, which ends the import.
  bool CountProcessedBytes(ByteRange bytes);
  void ReportProgress(size_t offset) {
    out_.ReportProgress(static_cast<uint32_t>(offset / GetProgressStep()));
  }
  // Returns the character in Windows-1252, its nearest equivalent, or "?" if there is neither.
  std::string Map(Character character);
  // Sends the character as text, in a font that contains it.
  void SendCharacter(Character character);
  // Sends text that is encoded in Windows-1252, in a font with this character set.
  void SendText(std::string_view text);

  CharacterAttributes MakeAttributes() const { return {version_, fontSize_}; }
  // Sets the font size with which all further texts begin.
  void SetInitialFontSize(int32_t twentieths);
  void SwitchAttribute(uint8_t attribute, bool on);
  void SendCharacterFormat();
  void SendParagraphFormat();
  // These functions send the format only if it has changed since it was last sent.
  void SendChangedCharacterFormat();
  void SendChangedParagraphFormat();
  // Sends a tab that leads to this stop. If the stop is at the center or the right edge of the line, it is
  // added to the paragraph.
  void SendTab(const tagTAVTAB& tabStop);
  // Ends the paragraph with `code`, which is TF_RECORD_NEW or TF_END_PARA. The next paragraph begins without
  // formats.
  void BreakParagraph(TFCODE code);
  void BeginLink(TFCODE code, const void* data);
  void EndLink();
  // Returns false if a table isn't possible here.
  bool BeginTable(const tagTAVTABLE* format, size_t columnCount);
  void ResetParagraph();
  // Restores the alignment from before the table, because an alignment that is set in a cell ends with the
  // cell. All other formats that are set in the cell continue to apply.
  void ResetCellFormat();
  void EndTable();

  const flt::CFromFilter& filter_;
  const ByteRange file_;
  ImportedDocumentStream out_;
  PictureImporter pictures_;
  const Version version_;
  int32_t fontSize_;  // size of the text until a code changes it
  uint32_t skippedEquations_ = 0;
  Story story_;

 private:
  size_t GetOffset(ByteRange part) const { return part.Bytes().data() - file_.Bytes().data(); }
  size_t GetProgressStep() const { return file_.Size() / 100 + 1; }
  bool ReadCodes(ByteRange text);
  Story MakeStory(Kind kind) const;
  Story ReadNestedText(Story story, ByteRange text);
  void SendPageText(const PageText& page);
  void CloseStory();
  void SwitchRedline(bool on);
  // Returns the character set of the font that was last sent.
  uint8_t CurrentCharacterSet() const;
  void UseCharacterSet(uint8_t set);
  flt::CFltChar CurrentCharacterFormat() const;
  flt::CFltPara CurrentParagraphFormat() const;

  size_t depth_ = 0;
  flt::ImportSizeLimit workLimit_;
  uint32_t replacedCount_ = 0;
  bool isRedlineDefined_ = false, isBodyCut_ = false;
};

}  // namespace wp
