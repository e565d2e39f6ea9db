// UTF-8 from files that may be damaged, or cut in a letter.
#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

// Takes one character off the front of text, which must not be empty. A byte that belongs to none is taken as
// Windows-1252.
char32_t ReadDamagedUtf8Character(std::string_view& text);

// Whether text is meant as UTF-8, though some of it may be damaged.
class Utf8Detector {
 public:
  // The next piece, which may end within a letter.
  void Add(std::string_view text);
  bool HasMultibyteCharacters() const { return letters_ > 0; }
  // Text in a code page has hardly any letter that is UTF-8 by chance.
  bool IsUtf8() const { return wrong_ + begun_ == 0 || letters_ > wrong_ + begun_; }

 private:
  uint64_t letters_ = 0, wrong_ = 0;  // those of several bytes, and bytes that belong to none
  uint8_t begun_ = 0, missing_ = 0;   // bytes of a letter that may go on
};

}  // namespace platform
