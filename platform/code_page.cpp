/*
 * Maps single bytes to Unicode and back, reads and writes UTF-8, and converts, classifies and
 * compares letters. The string conversions work one character at a time: `ToUtf8` passes the
 * result of `ToUnicode` to `AppendUtf8`, and `FromUtf8` passes that of `ReadUtf8Character` to
 * `FromUnicode`. The case functions work on the bytes directly, and `IsLetter` and `CompareNoCase`
 * build on them.
 */
#include "platform/code_page.h"

namespace platform {
namespace {

// Entries that equal their own byte, such as 0x81, are unassigned. `FromUnicode` finds them here
// too, which makes the round trip lossless.
constexpr char16_t kCodesFrom80[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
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
  return character >= 0x80 && character < 0xA0 ? kCodesFrom80[character - 0x80] : character;
}

// Code points from 0x80 to 0x9F must be looked up rather than copied: 0x81 is in the table, but
// 0x80 isn't and becomes `replacement`.
uint8_t FromUnicode(char32_t codePoint, uint8_t replacement) {
  if (codePoint < 0x80 || (codePoint >= 0xA0 && codePoint <= 0xFF)) return static_cast<uint8_t>(codePoint);
  for (int i = 0; i < 32; ++i) {
    if (kCodesFrom80[i] == codePoint) return static_cast<uint8_t>(0x80 + i);
  }
  return replacement;
}

// The first byte carries the length and the highest bits, the others 6 bits each. U+00E9 gives
// 0xC0 | 3 = 0xC3 and then 0x80 | 0x29 = 0xA9.
void AppendUtf8(char32_t codePoint, std::string* text) {
  const int extraBytes = codePoint < 0x80 ? 0 : codePoint < 0x800 ? 1 : codePoint < 0x10000 ? 2 : 3;
  constexpr uint8_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
  *text += static_cast<char>(kLead[extraBytes] | codePoint >> 6 * extraBytes);
  for (int i = extraBytes; i-- > 0;) *text += static_cast<char>(0x80 | (codePoint >> 6 * i & 0x3F));
}

std::optional<char32_t> ReadUtf8Character(std::string_view& text) {
  const auto first = static_cast<uint8_t>(text[0]);
  text.remove_prefix(1);
  if (first < 0x80) return first;
  const size_t extraBytes = first >= 0xF8 ? 0 : first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
  char32_t code = first & (0x3F >> extraBytes);
  size_t readBytes = 0;
  // Stops in front of a byte that doesn't continue the character, so that the next call can read
  // it as a start.
  for (; readBytes < extraBytes && !text.empty() && (text[0] & 0xC0) == 0x80;
       ++readBytes, text.remove_prefix(1))
    code = code << 6 | (text[0] & 0x3F);
  // Rejects overlong forms: 0xC0 0x80 yields 0, which is below the minimum of 0x80 for two bytes.
  constexpr char32_t kMinCode[] = {0, 0x80, 0x800, 0x10000};
  if (extraBytes == 0 || readBytes < extraBytes || code < kMinCode[extraBytes] || code > 0x10FFFF ||
      (code >= 0xD800 && code < 0xE000))
    return std::nullopt;
  return code;
}

bool IsUtf8(std::string_view text) {
  while (!text.empty())
    if (!ReadUtf8Character(text)) return false;
  return true;
}

std::string ToUtf8(std::string_view windowsText) {
  std::string out;
  out.reserve(windowsText.size());
  for (const char c : windowsText) AppendUtf8(ToUnicode(static_cast<uint8_t>(c)), &out);
  return out;
}

std::string FromUtf8(std::string_view utf8Text) {
  std::string out;
  out.reserve(utf8Text.size());
  while (!utf8Text.empty()) out += static_cast<char>(FromUnicode(ReadUtf8Character(utf8Text).value_or('?')));
  return out;
}

char ToLower(char character) {
  const auto c = static_cast<uint8_t>(character);
  // 0xD7 is the multiplication sign, which lies among the capital letters. Adding 0x20 would turn
  // it into the division sign.
  if ((c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xDE && c != 0xD7)) return static_cast<char>(c + 0x20);
  if (c == 0x8A || c == 0x8C || c == 0x8E) return static_cast<char>(c + 0x10);
  return c == 0x9F ? '\xFF' : character;
}

char ToUpper(char character) {
  const auto c = static_cast<uint8_t>(character);
  if ((c >= 'a' && c <= 'z') || (c >= 0xE0 && c <= 0xFE && c != 0xF7)) return static_cast<char>(c - 0x20);
  if (c == 0x9A || c == 0x9C || c == 0x9E) return static_cast<char>(c - 0x10);
  return c == 0xFF ? '\x9F' : character;
}

std::string ToLower(std::string_view text) {
  std::string out(text);
  for (char& c : out) c = ToLower(c);
  return out;
}

std::string ToUpper(std::string_view text) {
  std::string out(text);
  for (char& c : out) c = ToUpper(c);
  return out;
}

bool IsLetter(char character) {
  // These letters have no counterpart in the other case here, so comparing the two conversions
  // doesn't reveal them.
  constexpr std::string_view kWithoutCapital = "\x83\xAA\xB5\xBA\xDF";
  return ToLower(character) != ToUpper(character) ||
         kWithoutCapital.find(character) != std::string_view::npos;
}

// `char` can be signed, so the casts keep codes from 0x80 behind ASCII. If one string is a prefix
// of the other, the shorter one comes first.
int CompareNoCase(std::string_view a, std::string_view b) {
  for (size_t i = 0; i < a.size() && i < b.size(); ++i)
    if (const int order = static_cast<uint8_t>(ToLower(a[i])) - static_cast<uint8_t>(ToLower(b[i])))
      return order;
  return (a.size() > b.size()) - (a.size() < b.size());
}

}  // namespace platform
