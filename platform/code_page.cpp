#include "platform/code_page.h"

namespace platform {
namespace {

constexpr char16_t kHigh[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

struct CaseTables {
  uint8_t lower[256], upper[256];
};
constexpr CaseTables kCase = [] {
  CaseTables tables{};
  for (int c = 0; c < 256; ++c) tables.lower[c] = tables.upper[c] = static_cast<uint8_t>(c);
  const auto pair = [&](int upper, int lower) {
    tables.lower[upper] = static_cast<uint8_t>(lower);
    tables.upper[lower] = static_cast<uint8_t>(upper);
  };
  constexpr int kTimesSign = 0xD7;
  for (int c = 'A'; c <= 0xDE; ++c)
    if (c <= 'Z' || (c >= 0xC0 && c != kTimesSign)) pair(c, c + 0x20);
  for (const int c : {0x8A, 0x8C, 0x8E}) pair(c, c + 0x10);
  pair(0x9F, 0xFF);
  return tables;
}();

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

char ToLower(char character) {
  return static_cast<char>(kCase.lower[static_cast<uint8_t>(character)]);
}

char ToUpper(char character) {
  return static_cast<char>(kCase.upper[static_cast<uint8_t>(character)]);
}

bool IsLetter(char character) {
  constexpr std::string_view kOfOneCase = "\x83\xAA\xB5\xBA\xDF";
  return ToLower(character) != ToUpper(character) || kOfOneCase.find(character) != kOfOneCase.npos;
}

bool IsAlphanumeric(char character) {
  return (character >= '0' && character <= '9') || IsLetter(character);
}

int CompareNoCase(std::string_view a, std::string_view b) {
  for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
    const int order = kCase.lower[static_cast<uint8_t>(a[i])] - kCase.lower[static_cast<uint8_t>(b[i])];
    if (order != 0) return order;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size();
}

}  // namespace platform
