/*
 * Decodes possibly damaged UTF-8 character by character, finds where a block can be cut, and
 * counts valid characters and invalid bytes across pieces to judge the encoding.
 */
#include "platform/damaged_utf8_reader.h"

#include "platform/code_page.h"

namespace platform {

char32_t ReadDamagedUtf8Character(std::string_view& text) {
  const std::string_view before = text;
  if (const std::optional<char32_t> code = ReadUtf8Character(text)) return *code;
  text = before.substr(1);
  return ToUnicode(static_cast<uint8_t>(before[0]));
}

size_t FindLastLetter(std::string_view block) {
  constexpr size_t kMaxLength = 64;  // of a letter with all its accents; nearly all have fewer than 8 bytes
  size_t last = block.size();
  for (size_t at = last; at > 0 && block.size() - at < kMaxLength;) {
    const auto byte = static_cast<uint8_t>(block[--at]);
    // 0xCC and 0xCD begin combining accents, so the search goes on to their letter: for "e", 0xCC,
    // 0x81 the result is 0.
    const bool isInCharacter = (byte & 0xC0) == 0x80, isAccent = byte == 0xCC || byte == 0xCD;
    if (!isInCharacter) last = at;
    if (!isInCharacter && !isAccent) break;
  }
  return last;
}

void Utf8Detector::Add(std::string_view text) {
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    if (expectedBytes_ > 0 && (byte & 0xC0) == 0x80) {
      ++pendingBytes_;
      if (--expectedBytes_ > 0) continue;
      ++validCharacters_;
    } else {
      // If a character broke off, its bytes so far count as invalid, and this byte is judged
      // afresh.
      invalidBytes_ += pendingBytes_;
      expectedBytes_ = byte < 0xC2 || byte > 0xF4 ? 0 : byte >= 0xF0 ? 3 : byte >= 0xE0 ? 2 : 1;
      if (expectedBytes_ == 0) invalidBytes_ += byte >= 0x80;
    }
    pendingBytes_ = expectedBytes_ > 0;
  }
}

}  // namespace platform
