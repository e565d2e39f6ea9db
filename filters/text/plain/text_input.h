// A text file in blocks, as records have its letters.
#pragma once

#include <string>

#include "filters/kit/filter.h"

namespace plain {

// Letters of one character set: 0 for Windows-1252, else that of the font which they need.
struct CharacterRun {
  uint8_t characterSet = 0;
  std::string_view bytes;
};

// Without the zeros behind the text, with which DOS and CP/M filled the last block. The stream then stands at
// its start.
uint32_t GetTextSize(uikit::IZRStream& stream);

class TextInput {
 public:
  // A file in UTF-8 is converted, unless the options say what its bytes mean.
  TextInput(const flt::CFilter& reader, uikit::IZRStream& stream);

  // Without bytes at the end. Throws TFERR_FILE when the stream ends early.
  CharacterRun Next();
  // Tells how many characters were lost.
  void LogReplacedCharacters() const;
  uint32_t GetPercent() const { return static_cast<uint32_t>(read_ * 100 / (size_ + 1)); }

 private:
  bool ReadBlock();
  bool IsUtf8();
  void Convert();

  const flt::CFilter& reader_;
  uikit::IZRStream& stream_;
  const uint64_t size_;
  const bool hasPadding_;  // zeros follow behind that
  uint64_t read_ = 0;
  bool isUtf8_ = false;
  std::string bytes_, incompleteBytes_, converted_;
  std::string_view unconverted_;  // of `bytes_`
  uint8_t characterSet_ = 0;      // of what is converted
  size_t replacedCount_ = 0;
};

// Sends text, with a font where its letters need one.
class TextSender {
 public:
  explicit TextSender(const flt::CodeSink& next) : next_(next) {}

  void SendText(const CharacterRun& text);
  // Before a paragraph or cell ends.
  void EndFont() { UseFont(0); }

 private:
  void UseFont(uint8_t characterSet);

  const flt::CodeSink& next_;
  uint8_t characterSet_ = 0;
};

// A control character that old word processors wrote for the section sign.
constexpr char kOldSectionSign = 21, kSectionSign = '\xA7';

}  // namespace plain
