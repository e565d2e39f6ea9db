// A document of Word 2.0, 6.0 or 95. All of it lies in one stream: that of a compound file since Word 6.0,
// the file itself before.
#pragma once

#include "filters/word/model/document.h"

namespace word::early {

constexpr int32_t kRejected = -1;  // the result for a file that is not read at all
constexpr char kNormalLevel[] = "Normal Level";

struct Section {
  uint8_t headers = 0;       // a bit for each of its six stories that exists
  std::string_view outline;  // its descriptors of numbers
};

class Document27 final : public Document {
 public:
  // Throws, after a message, when the file is refused.
  explicit Document27(Output& out);

  bool IsWord2() const { return isWord2_; }
  // The stories before the first header, which separate notes from the text.
  size_t GetSeparatorCount() const { return separatorCount_; }
  Section ReadSection(size_t index) const;
  std::vector<Range> GetTextBoxesAt(uint32_t position) const override;

  void ApplyToCharacters(std::string_view modifiers, Chp* chp) const override;
  Border ReadBorder(Cursor& in) const override;
  const std::string* GetPictureStream() const override { return &stream_; }

 private:
  // A modifier changes the record of its kind, when that is given.
  struct Targets {
    Pap* pap = nullptr;
    Chp* chp = nullptr;
    Tap* row = nullptr;
    Section* section = nullptr;
  };

  uint16_t ReadStyleNumber(Cursor& stored) const override;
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
  // These have the numbers of Word 6.0. Each is false for a modifier that it does not know.
  bool ApplyModifier(uint8_t code, std::string_view operand, const Targets& targets) const;
  bool ModifyParagraph(uint8_t code, std::string_view operand, Pap* pap) const;
  bool ModifyCharacters(uint8_t code, std::string_view operand, Chp* chp) const;
  bool ModifyRow(uint8_t code, std::string_view operand, Tap* row) const;

  std::string stream_;
  bool isWord2_ = false;
  size_t separatorCount_ = 0;
  std::map<uint32_t, std::vector<Range>> textBoxes_;  // by their anchors
};

// Word 2.0 stores a run's format as the beginning of a record of differences from its style.
void ApplyWord2Chpx(std::string_view differences, Chp* chp);

}  // namespace word::early
