// The one-byte characters of stored and exchanged text (Windows-1252) and Unicode. The five codes that the
// code page leaves unused stand for themselves, so that nothing stored gets lost on the way.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

char32_t ToUnicode(uint8_t character);
// The character for a code point, or `otherwise` when the code page lacks it.
uint8_t FromUnicode(char32_t code, uint8_t defaultValue = '?');

std::string ToUtf8(std::string_view text);
// What is no UTF-8 and what the code page lacks becomes a question mark.
std::string FromUtf8(std::string_view text);

// ---- Nearest forms: typographic variants, ligatures, spaces, letters without their accents.

// Appends the character, or its nearest form, which may be several characters or none. False when it has no
// form.
bool AppendTransliterated(char32_t code, std::string* text);
// What has no form becomes a question mark, and is added to `missing`.
std::string Transliterate(std::u32string_view text, size_t* missingCount = nullptr);

// ---- Other encodings. What they do not allow is decoded as U+FFFD.

constexpr char32_t kReplacementCharacter = 0xFFFD;
enum CodePage : uint32_t {
  kOem = 437,
  kUtf16 = 1200,  // the low byte first
  kUtf16BigEndian = 1201,
  kWindowsLatin = 1252,
  kMacintosh = 10000,
  kUtf8 = 65001,
};

// Takes one character off the front of UTF-8 text, which must not be empty. None, after one byte at least,
// where it is not well-formed.
std::optional<char32_t> ReadUtf8Character(std::string_view& text);
bool IsUtf8(std::string_view text);
void AppendUtf8(char32_t code, std::string* text);

// A code page by its number: those above, and the Windows, OEM, Macintosh and ISO ones, also of two bytes.
// One that is not known reads as Windows-1252.
bool IsKnownCodePage(uint32_t codePage);
std::u32string Decode(std::string_view bytes, uint32_t codePage);
// The bytes of a character in a Windows or OEM code page; empty when it lacks the character.
std::string Encode(char32_t code, uint32_t codePage);
// What a byte means in the face "Symbol"; 0 where that has no character.
char32_t SymbolToUnicode(uint8_t character);

// ---- Case and classes of the one-byte characters. A letter without a form in the other case stays as it is.

char ToLower(char character);
char ToUpper(char character);
std::string ToLower(std::string_view text);
std::string ToUpper(std::string_view text);
bool IsLetter(char character);
inline bool IsUpper(char character) {
  return ToLower(character) != character;
}
inline bool IsLower(char character) {
  return IsLetter(character) && !IsUpper(character);
}
inline bool IsDigit(char character) {
  return character >= '0' && character <= '9';
}
inline bool IsAlphanumeric(char character) {
  return IsDigit(character) || IsLetter(character);
}
// The blank, the one that does not break, and tab to carriage return.
inline bool IsSpace(char character) {
  return character == ' ' || character == '\xA0' || (character >= '\t' && character <= '\r');
}
// Negative, 0 or positive, by the codes of the small letters.
int CompareNoCase(std::string_view a, std::string_view b);
inline bool EqualNoCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareNoCase(a, b) == 0;
}

}  // namespace platform
