// Converts a text file to records. A new record always begins after an empty line, after a page break, and at
// a line that begins with a blank or a tab.
#pragma once

#include <array>

#include "filters/text/plain/text_file_decoder.h"

namespace plain {

class FromASCII final : public flt::CFromFilter {
 public:
  static constexpr uint32_t kMode = FLTMODE_STREAM;
  // What a line break is converted to, as selected with an option. Line breaks that always begin a new record
  // are not affected.
  enum Break { kBlank, kRecord, kParagraph, kLine, kNothing };

  explicit FromASCII(const flt::FilterStartInfo& start);
  int32_t ParseStream(uikit::IZRStream& stream) override;

 private:
  void ProcessCharacter(char character, char previousCharacter);
  void AddText(char character);
  void Flush();
  void ProcessLineEnds();
  void SendBlankLines();

  const int32_t break_;
  const bool stripsBlankLines_;
  std::array<char, 256> characters_;

  const TextFileDecoder* input_ = nullptr;
  TextSender sender_;
  std::string text_;
  uint8_t characterSet_ = 0;  // character set of `text_`
  uint32_t lineEnds_ = 0;
  bool isIndented_ = false, followsPageBreak_ = false;
};

}  // namespace plain
