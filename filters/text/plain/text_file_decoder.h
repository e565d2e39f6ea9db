// Reads a text file in blocks, and converts it to the encoding that records use.
#pragma once

#include <string>

#include "filters/kit/filter.h"

namespace plain {

// Consecutive characters with the same character set. If `characterSet` is 0, they are in Windows-1252.
// Otherwise, they require a font with this character set.
struct CharacterRun {
  uint8_t characterSet = 0;
  std::string_view bytes;
};

// Returns the size of the text without the zeros at its end, with which DOS and CP/M filled the last block.
// Afterward, the stream is at its start.
uint32_t MeasureTextAndRewind(uikit::IZRStream& stream);

class TextFileDecoder {
 public:
  // Converts UTF-8 files, unless the options specify a different encoding. Throws TFERR_FILE if the file is
  // in UTF-16.
  TextFileDecoder(const flt::CFilter& reader, uikit::IZRStream& stream);

  // Returns the next part of the text, which is empty at the end of the file. Throws TFERR_FILE if the file
  // can't be read completely.
  CharacterRun Next();
  // Logs how many characters were lost in the conversion.
  void LogReplacedCharacters() const;
  uint32_t GetPercent() const { return static_cast<uint32_t>(read_ * 100 / (size_ + 1)); }

 private:
  bool ReadBlock();
  void RejectUtf16();
  bool IsUtf8();
  void ConvertBlock();

  const flt::CFilter& reader_;
  uikit::IZRStream& stream_;
  const uint64_t size_;
  const bool hasPadding_;  // whether the text is followed by zeros
  uint64_t read_ = 0;
  bool isUtf8_ = false;
  std::string bytes_, incompleteBytes_, converted_;
  std::string_view unconverted_;   // the part of `bytes_` that hasn't been converted yet
  uint8_t characterSet_ = 0;       // character set of `converted_`
  char previousCharacter_ = '\0';  // the character before `converted_`; 0 at the start of the file
  size_t replacedCount_ = 0;
};

// Sends text, and selects a suitable font if its characters require one.
class TextSender {
 public:
  explicit TextSender(const flt::CodeSink& next) : next_(next) {}

  void SendText(const CharacterRun& text);
  // Call this before a paragraph or cell ends.
  void ReturnToDefaultFont() { SelectFontForCharacterSet(0); }

 private:
  void SelectFontForCharacterSet(uint8_t characterSet);

  const flt::CodeSink& next_;
  uint8_t characterSet_ = 0;
};

// the control character that old word processors used for the section sign
constexpr char kOldSectionSign = 21, kSectionSign = '\xA7';

}  // namespace plain
