// Converts between Unicode and Windows-1252, the single-byte encoding in which text is stored and exchanged.
// Five byte values have no character in Windows-1252. They are converted to the code points with the same
// numbers, and back again, so that no stored byte is lost.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

char32_t ToUnicode(uint8_t character);
// Returns the Windows-1252 character for a code point, or `replacement` if there is none.
uint8_t FromUnicode(char32_t codePoint, uint8_t replacement = '?');

std::string ToUtf8(std::string_view windowsText);
// Invalid UTF-8 and characters that Windows-1252 doesn't contain become question marks.
std::string FromUtf8(std::string_view utf8Text);

// ---- Transliteration: characters that Windows-1252 doesn't contain are replaced with similar ones. This
// works for typographic variants, ligatures, special spaces and letters with accents.

// Appends the character or a similar one. The appended text can have several characters, or none if the
// character can be left out. Returns false if there is nothing similar. A combining accent is added to the
// last letter of `text`.
//
// A fraction such as ⅓ is separated from a preceding digit by a blank, because 1⅓ would otherwise become
// 11/3. If `text` is empty, the preceding character is `previous`.
bool AppendTransliterated(char32_t codePoint, std::string* text, char previous = '\0');
// Transliterates a whole string. Characters without a replacement become question marks, and `unmappedCount`
// is increased by 1 for each of them.
std::string Transliterate(std::u32string_view text, size_t* unmappedCount = nullptr);

// ---- Other encodings. Invalid bytes are decoded as U+FFFD.

constexpr char32_t kReplacementCharacter = 0xFFFD;
enum CodePage : uint32_t {
  kOem = 437,
  kUtf16 = 1200,  // little-endian
  kUtf16BigEndian = 1201,
  kWindowsLatin = 1252,
  kMacintosh = 10000,
  kUtf8 = 65001,
};

// Removes the first character from a UTF-8 string and returns it. The string must not be empty. If it doesn't
// start with a valid character, removes at least one byte and returns std::nullopt.
std::optional<char32_t> ReadUtf8Character(std::string_view& text);
bool IsUtf8(std::string_view text);
void AppendUtf8(char32_t codePoint, std::string* text);

// These functions take the Windows number of a code page, such as 1252. They support the code pages above and
// the usual Windows, DOS, Macintosh and ISO code pages, including those with two bytes per character. Text in
// an unknown code page is decoded as Windows-1252.
bool IsKnownCodePage(uint32_t codePage);
std::u32string Decode(std::string_view bytes, uint32_t codePage);
// Returns the bytes of a character in a Windows or DOS code page, or an empty string if the code page doesn't
// contain the character.
std::string Encode(char32_t codePoint, uint32_t codePage);
// Returns the character that a byte represents in the font "Symbol", or 0 if the font has no character there.
char32_t SymbolToUnicode(uint8_t character);

// ---- Case and character classes in Windows-1252. A letter without a counterpart in the other case remains
// unchanged.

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
// Returns true for spaces, non-breaking spaces, and the control characters from tab to carriage return.
inline bool IsSpace(char character) {
  return character == ' ' || character == '\xA0' || (character >= '\t' && character <= '\r');
}
// Compares two strings by their character codes after converting both to lowercase. Returns a negative number
// if `a` comes first, 0 if they are equal, and a positive number otherwise.
int CompareNoCase(std::string_view a, std::string_view b);
inline bool EqualNoCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareNoCase(a, b) == 0;
}

}  // namespace platform
