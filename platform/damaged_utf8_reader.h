// Reads UTF-8 from files that may be damaged or cut off in the middle of a character.
#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Removes the first character from the text, which must not be empty, and returns it. A byte that isn't part
// of a valid UTF-8 character is decoded as Windows-1252.
char32_t ReadDamagedUtf8Character(std::string_view& text);

// If a text is read in blocks, a block must end before this position, because the last character may be
// incomplete, and the next block may begin with an accent that belongs to the last letter. Also works for
// text in other encodings.
size_t FindLastLetter(std::string_view block);

// Detects whether text is encoded in UTF-8, even if some of it is damaged.
class Utf8Detector {
 public:
  // Adds the next piece of the text. A piece may end in the middle of a character.
  void Add(std::string_view text);
  bool HasMultibyteCharacters() const { return validCharacters_ > 0; }
  // Returns true if there are no invalid bytes, or more valid multibyte characters than invalid bytes. Text
  // in other encodings rarely contains valid multibyte characters by chance.
  bool IsUtf8() const {
    return invalidBytes_ + pendingBytes_ == 0 || validCharacters_ > invalidBytes_ + pendingBytes_;
  }

 private:
  uint64_t validCharacters_ = 0;  // only counts characters that consist of several bytes
  uint64_t invalidBytes_ = 0;
  // For an incomplete character: how many of its bytes have been read, and how many are still missing.
  uint8_t pendingBytes_ = 0, expectedBytes_ = 0;
};

}  // namespace platform
