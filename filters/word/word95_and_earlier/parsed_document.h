// A document of Word 2.0, 6.0 or 95. All its data is in a single stream. Since Word 6.0, this is a stream in
// a compound file; in Word 2.0, it is the file itself.
#pragma once

#include "filters/word/model/document.h"

namespace word::early {

constexpr int32_t kRejected = -1;  // result for a file that this filter doesn't import
constexpr char kNormalLevel[] = "Normal Level";

struct Section {
  uint8_t headers = 0;       // one bit for each of the six possible headers and footers
  std::string_view outline;  // descriptors of the section's numbering
  bool startsPage = true;
};

class ParsedDocument27 final : public Document {
 public:
  // Logs a message and throws if the file is rejected.
  explicit ParsedDocument27(ImportedDocumentStream& out);

  bool IsWord2() const { return isWord2_; }
  // Returns the number of stories before the first header. They contain the separators between the text and
  // the notes.
  size_t GetSeparatorCount() const { return separatorCount_; }
  Section ReadSection(size_t index) const;
  bool StartsPage(size_t sectionIndex) const override { return ReadSection(sectionIndex).startsPage; }
  std::vector<Range> GetTextBoxesAt(uint32_t position) const override;

  void ApplyToCharacters(std::string_view modifiers, Chp* chp) const override;
  Border ReadBorder(LittleEndianReader& in) const override;
  const std::string* GetPictureStream() const override { return &stream_; }

 private:
  // The formats that a list of modifiers can change. Modifiers for a format that is null are ignored.
  struct Targets {
    Pap* pap = nullptr;
    Chp* chp = nullptr;
    Tap* row = nullptr;
    Section* section = nullptr;
  };

  uint16_t ReadStyleNumber(LittleEndianReader& stored) const override;
  void ApplyToParagraph(std::string_view modifiers, Paragraph* paragraph, Tap* row) const override;

  void ReadStream();
  void ReadHeader();
  Runs ReadRuns(uint32_t table, PageLayout layout) const;
  void ReadFonts();
  uint32_t GetNameCodePage() const;
  void ReadTextBoxes();
  void ReadWord6Styles(uint16_t tabWidth);
  void ReadWord2Styles(uint16_t tabWidth);

  void Apply(std::string_view modifiers, const Targets& targets) const;
  // These functions expect Word 6.0 codes. They return false if they don't support the modifier.
  bool ApplyModifier(uint8_t code, std::string_view operand, const Targets& targets) const;
  bool ModifyParagraph(uint8_t code, std::string_view operand, Pap* pap) const;
  bool ModifyCharacters(uint8_t code, std::string_view operand, Chp* chp) const;
  bool ModifyRow(uint8_t code, std::string_view operand, Tap* row) const;

  std::string stream_;
  bool isWord2_ = false;
  size_t separatorCount_ = 0;
  // The texts of the text boxes, by the position of their anchor.
  std::map<uint32_t, std::vector<Range>> textBoxes_;
};

// Applies the format of a run. Word 2.0 stores it as a record of differences from the style, and may omit the
// end of this record.
void ApplyWord2Chpx(std::string_view formatDifferences, Chp* chp);

}  // namespace word::early
