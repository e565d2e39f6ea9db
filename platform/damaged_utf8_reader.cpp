#include "platform/damaged_utf8_reader.h"

#include "platform/code_page.h"

namespace platform {

char32_t ReadDamagedUtf8Character(std::string_view& text) {
  const std::string_view before = text;
  if (const std::optional<char32_t> code = ReadUtf8Character(text)) return *code;
  text = before.substr(1);
  return ToUnicode(static_cast<uint8_t>(before[0]));
}

void Utf8Detector::Add(std::string_view text) {
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    if (expectedBytes_ > 0 && (byte & 0xC0) == 0x80) {
      ++pendingBytes_;
      if (--expectedBytes_ > 0) continue;
      ++validCharacters_;
    } else {
      invalidBytes_ += pendingBytes_;
      expectedBytes_ = byte < 0xC2 || byte > 0xF4 ? 0 : byte >= 0xF0 ? 3 : byte >= 0xE0 ? 2 : 1;
      if (expectedBytes_ == 0) invalidBytes_ += byte >= 0x80;
    }
    pendingBytes_ = expectedBytes_ > 0;
  }
}

}  // namespace platform
