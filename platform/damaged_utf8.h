// Reads UTF-8 from files that may be damaged or cut off in the middle of a character.
#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Removes the first character from the text, which must not be empty, and returns it. A byte that isn't part
// of a valid UTF-8 character is decoded as Windows-1252.
char32_t ReadDamagedUtf8Character(std::string_view& text);

// Detects whether text is encoded in UTF-8, even if some of it is damaged.
class Utf8Detector {
 public:
  // Adds the next piece of the text. A piece may end in the middle of a character.
  void Add(std::string_view text);
  bool HasMultibyteCharacters() const { return letters_ > 0; }
  // Returns true if there are no invalid bytes, or fewer than valid multibyte characters. Text in other
  // encodings rarely contains valid multibyte characters by chance.
  bool IsUtf8() const { return wrong_ + begun_ == 0 || letters_ > wrong_ + begun_; }

 private:
  uint64_t letters_ = 0, wrong_ = 0;  // valid multibyte characters, and bytes outside of valid characters
  uint8_t begun_ = 0, missing_ = 0;   // bytes read and bytes missing of an incomplete character
};

}  // namespace platform
