#include "platform/code_page.h"

namespace platform {
namespace {

constexpr char16_t kHigh[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

}  // namespace

char32_t ToUnicode(uint8_t character) {
  return character >= 0x80 && character < 0xA0 ? kHigh[character - 0x80] : character;
}

uint8_t FromUnicode(char32_t code, uint8_t otherwise) {
  if (code < 0x80 || (code >= 0xA0 && code <= 0xFF)) return static_cast<uint8_t>(code);
  for (int i = 0; i < 32; ++i) {
    if (kHigh[i] == code) return static_cast<uint8_t>(0x80 + i);
  }
  return otherwise;
}

std::string ToUtf8(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (char c : text) {
    const char32_t code = ToUnicode(static_cast<uint8_t>(c));
    if (code < 0x80) {
      out += c;
    } else if (code < 0x800) {
      out += static_cast<char>(0xC0 | code >> 6);
      out += static_cast<char>(0x80 | (code & 0x3F));
    } else {
      out += static_cast<char>(0xE0 | code >> 12);
      out += static_cast<char>(0x80 | (code >> 6 & 0x3F));
      out += static_cast<char>(0x80 | (code & 0x3F));
    }
  }
  return out;
}

std::string FromUtf8(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    const auto first = static_cast<uint8_t>(text[i++]);
    if (first < 0x80) {
      out += static_cast<char>(first);
      continue;
    }
    const size_t more = first >= 0xF8 ? 0 : first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
    char32_t code = first & (0x3F >> more);
    size_t got = 0;
    while (got < more && i < text.size() && (text[i] & 0xC0) == 0x80) {
      code = code << 6 | (text[i++] & 0x3F);
      ++got;
    }
    constexpr char32_t kLeast[] = {0, 0x80, 0x800, 0x10000};
    const bool valid = more > 0 && got == more && code >= kLeast[more];
    out += static_cast<char>(valid ? FromUnicode(code) : '?');
  }
  return out;
}

}  // namespace platform
