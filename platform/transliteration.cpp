/*
 * Turns Unicode text into Windows-1252 bytes, replacing characters that this code page lacks with
 * similar letters, signs or short strings. Each code point goes through a fixed chain that stops
 * at the first match: exact conversion, the sorted replacement table, Roman numerals, single
 * letters and digits, and finally enclosed numbers and letters. The output string is also an
 * input, because a combining accent changes its last character and a fraction checks whether that
 * character is a digit. Characters must therefore be appended in text order. If nothing matches,
 * the single-character function leaves the string as it was, and the whole-text function writes a
 * question mark.
 */
#include <algorithm>

#include "platform/code_page.h"

namespace platform {
namespace {

// These two tables contain the letter without its accents for each character from U+0100 on
// (`kLatinExtended`) and from U+1E00 on (`kLatinAdditional`). A space means that there is no such letter.
constexpr std::string_view kLatinExtended =
    "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIi  JjKkkLlLlLlL"
    "lLlNnNnNnnNnOoOoOo  RrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs"
    "b        D       F     I  l    OOo         t  TUu    Zz         "
    "             AaIiOoUuUuUuUuUu AaAa  GgGgKkOoOo  j   Gg  NnAa    "
    "AaAaEeEeIiIiOoOoRrRrUuUuSsTt  Hh      AaEeOoOoOoOoYy   j        ";
// Spaces also mark characters that are handled earlier. U+1E9E, for example, has a space here
// because `kReplacements` turns it into "SS".
constexpr std::string_view kLatinAdditional =
    "AaBbBbBbCcDdDdDdDdDdEeEeEeEeEeFfGgHhHhHhHhHhIiIiKkKkKkLlLlLlLlMm"
    "MmMmNnNnNnNnOoOoOoOoPpPpRrRrRrRrSsSsSsSsSsTtTtTtTtUuUuUuUuUuVvVv"
    "WwWwWwWwWwXxXxYyZzZzZzhtwy      AaAaAaAaAaAaAaAaAaAaAaAaEeEeEeEe"
    "EeEeEeEeIiIiOoOoOoOoOoOoOoOoOoOoOoOoUuUuUuUuUuUuUuYyYyYyYy      ";

struct Replacement {
  // Both ends belong to the range. The ranges must not overlap and must stay in ascending order,
  // because the table is searched by binary search on `last`.
  char32_t first, last;
  // Windows-1252 bytes; an empty text removes the character. If a hexadecimal digit follows an
  // escape, the literal must be split, as in "\xB0" "C", since the escape would otherwise include
  // the "C".
  std::string_view text;
};

// Replacements for ranges of characters, sorted by code point. Characters that only control the layout are
// removed.
// clang-format off
constexpr Replacement kReplacements[] = {
    {0x0132, 0x0132, "IJ"}, {0x0133, 0x0133, "ij"}, {0x01C4, 0x01C4, "D\x8E"}, {0x01C5, 0x01C5, "D\x9E"},
    {0x01C6, 0x01C6, "d\x9E"}, {0x01C7, 0x01C7, "LJ"}, {0x01C8, 0x01C8, "Lj"}, {0x01C9, 0x01C9, "lj"},
    {0x01CA, 0x01CA, "NJ"}, {0x01CB, 0x01CB, "Nj"}, {0x01CC, 0x01CC, "nj"}, {0x01FC, 0x01FC, "\xC6"},
    {0x01FD, 0x01FD, "\xE6"}, {0x01FE, 0x01FE, "\xD8"}, {0x01FF, 0x01FF, "\xF8"}, {0x02B9, 0x02B9, "'"},
    {0x02BA, 0x02BA, "\""}, {0x02BB, 0x02BB, "\x91"}, {0x02BC, 0x02BC, "\x92"}, {0x02C8, 0x02C8, "'"},
    {0x02C9, 0x02C9, "\xAF"}, {0x02CA, 0x02CA, "\xB4"}, {0x02CB, 0x02CB, "`"}, {0x02DA, 0x02DA, "\xB0"},
    {0x02DD, 0x02DD, "\""}, {0x0300, 0x036F, ""}, {0x037E, 0x037E, ";"}, {0x0387, 0x0387, "\xB7"},
    {0x03BC, 0x03BC, "\xB5"},
    {0x1E9E, 0x1E9E, "SS"}, {0x2000, 0x2006, " "}, {0x2007, 0x2007, "\xA0"}, {0x2008, 0x200A, " "},
    {0x200B, 0x200F, ""}, {0x2010, 0x2011, "-"}, {0x2012, 0x2012, "\x96"}, {0x2015, 0x2015, "\x97"},
    {0x2016, 0x2016, "||"}, {0x2017, 0x2017, "_"}, {0x201B, 0x201B, "\x91"}, {0x201F, 0x201F, "\x93"},
    {0x2023, 0x2023, "\x95"}, {0x2024, 0x2024, "."}, {0x2025, 0x2025, ".."}, {0x2027, 0x2027, "\xB7"},
    {0x2028, 0x2029, " "}, {0x202A, 0x202E, ""}, {0x202F, 0x202F, "\xA0"}, {0x2032, 0x2032, "'"},
    {0x2033, 0x2033, "\""}, {0x2035, 0x2035, "`"}, {0x203C, 0x203C, "!!"}, {0x203E, 0x203E, "\xAF"},
    {0x2043, 0x2043, "-"}, {0x2044, 0x2044, "/"}, {0x204E, 0x204E, "*"}, {0x205F, 0x205F, " "},
    {0x2060, 0x206F, ""}, {0x2070, 0x2070, "0"}, {0x207A, 0x207A, "+"}, {0x207B, 0x207B, "-"},
    {0x207F, 0x207F, "n"}, {0x20A4, 0x20A4, "\xA3"}, {0x2103, 0x2103, "\xB0" "C"}, {0x2105, 0x2105, "c/o"},
    {0x2109, 0x2109, "\xB0" "F"}, {0x2113, 0x2113, "l"}, {0x2116, 0x2116, "No"}, {0x2117, 0x2117, "(P)"},
    {0x2120, 0x2120, "SM"}, {0x212A, 0x212A, "K"}, {0x212B, 0x212B, "\xC5"}, {0x2150, 0x2150, "1/7"},
    {0x2151, 0x2151, "1/9"}, {0x2152, 0x2152, "1/10"}, {0x2153, 0x2153, "1/3"}, {0x2154, 0x2154, "2/3"},
    {0x2155, 0x2155, "1/5"}, {0x2156, 0x2156, "2/5"}, {0x2157, 0x2157, "3/5"}, {0x2158, 0x2158, "4/5"},
    {0x2159, 0x2159, "1/6"}, {0x215A, 0x215A, "5/6"},
    {0x215B, 0x215B, "1/8"}, {0x215C, 0x215C, "3/8"}, {0x215D, 0x215D, "5/8"},
    {0x215E, 0x215E, "7/8"}, {0x2190, 0x2190, "<-"}, {0x2191, 0x2191, "^"}, {0x2192, 0x2192, "->"},
    {0x2193, 0x2193, "v"}, {0x2194, 0x2194, "<->"}, {0x21A9, 0x21A9, "<-"}, {0x21AA, 0x21AA, "->"},
    {0x21D0, 0x21D0, "<="}, {0x21D2, 0x21D2, "=>"}, {0x21D4, 0x21D4, "<=>"}, {0x2212, 0x2212, "-"},
    {0x2215, 0x2215, "/"}, {0x2216, 0x2216, "\\"}, {0x2217, 0x2217, "*"}, {0x2219, 0x2219, "\xB7"},
    {0x2223, 0x2223, "|"}, {0x2236, 0x2236, ":"}, {0x223C, 0x223C, "~"}, {0x2248, 0x2248, "~"},
    {0x2260, 0x2260, "<>"}, {0x2264, 0x2264, "<="}, {0x2265, 0x2265, ">="}, {0x226A, 0x226A, "\xAB"},
    {0x226B, 0x226B, "\xBB"}, {0x22C5, 0x22C5, "\xB7"}, {0x22EF, 0x22EF, "\x85"}, {0x2329, 0x2329, "<"},
    {0x232A, 0x232A, ">"}, {0x2500, 0x2501, "-"}, {0x2502, 0x2503, "|"}, {0x250C, 0x254B, "+"},
    {0x2550, 0x2550, "="}, {0x2551, 0x2551, "|"}, {0x2552, 0x2570, "+"}, {0x2588, 0x2588, "#"},
    {0x25A0, 0x25A0, "\x95"}, {0x25A1, 0x25A1, "o"}, {0x25A2, 0x25AA, "\x95"}, {0x25AB, 0x25AB, "o"},
    {0x25B2, 0x25B5, "^"}, {0x25B6, 0x25BB, ">"}, {0x25BC, 0x25BF, "v"}, {0x25C0, 0x25C5, "<"},
    {0x25CB, 0x25CB, "o"}, {0x25CF, 0x25CF, "\x95"}, {0x25E6, 0x25E6, "\x95"}, {0x2610, 0x2610, "o"},
    {0x2611, 0x2612, "x"}, {0x2713, 0x2714, "v"}, {0x2715, 0x2718, "x"}, {0x27E8, 0x27E8, "<"},
    {0x27E9, 0x27E9, ">"},
    {0x3000, 0x3000, " "}, {0x3008, 0x3008, "<"}, {0x3009, 0x3009, ">"},
    {0xFB00, 0xFB00, "ff"}, {0xFB01, 0xFB01, "fi"},
    {0xFB02, 0xFB02, "fl"}, {0xFB03, 0xFB03, "ffi"}, {0xFB04, 0xFB04, "ffl"}, {0xFB05, 0xFB06, "st"},
    {0xFE00, 0xFE0F, ""}, {0xFEFF, 0xFEFF, ""}};
// clang-format on

// Letters that Windows-1252 contains with this accent, and the letters with the accent.
struct Accent {
  char32_t mark;
  // Both strings run in parallel: the byte at an index of `combined` is the letter at the same
  // index of `letters` with the accent. They must have equal lengths.
  std::string_view letters, combined;
};
constexpr Accent kAccents[] = {{0x0300, "AEIOUaeiou", "\xC0\xC8\xCC\xD2\xD9\xE0\xE8\xEC\xF2\xF9"},
                               {0x0301, "AEIOUYaeiouy", "\xC1\xC9\xCD\xD3\xDA\xDD\xE1\xE9\xED\xF3\xFA\xFD"},
                               {0x0302, "AEIOUaeiou", "\xC2\xCA\xCE\xD4\xDB\xE2\xEA\xEE\xF4\xFB"},
                               {0x0303, "ANOano", "\xC3\xD1\xD5\xE3\xF1\xF5"},
                               {0x0308, "AEIOUYaeiouy", "\xC4\xCB\xCF\xD6\xDC\x9F\xE4\xEB\xEF\xF6\xFC\xFF"},
                               {0x030A, "Aa", "\xC5\xE5"},
                               {0x030C, "SZsz", "\x8A\x8E\x9A\x9E"},
                               {0x0327, "Cc", "\xC7\xE7"}};

// Some programs store "ü" as two characters: "u" and a combining accent. Returns the letter with the accent,
// or the letter itself if Windows-1252 doesn't contain the combination.
char AddAccent(char letter, char32_t mark) {
  // For "u" and U+0308, "u" is at index 10 of `letters`, and `combined[10]` is 0xFC, "ü". An
  // unknown mark and a letter that isn't listed both lead to `npos`, so the letter stays
  // unchanged.
  const Accent* const accent = std::ranges::find(kAccents, mark, &Accent::mark);
  const size_t index = accent == std::end(kAccents) ? std::string_view::npos : accent->letters.find(letter);
  return index == std::string_view::npos ? letter : accent->combined[index];
}

// In the order of U+2160 to U+216F, so that the lowest four bits of the code point are the index.
// U+2170 to U+217F use the same entries in lower case.
constexpr std::string_view kRoman[] = {"I",  "II", "III", "IV",  "V", "VI", "VII", "VIII",
                                       "IX", "X",  "XI",  "XII", "L", "C",  "D",   "M"};

// Returns the single character that replaces this one, or 0 if there is none.
char GetSingleReplacement(char32_t code) {
  char letter = ' ';
  // The subtraction is unsigned, so a code below the start of the table wraps to a huge number and
  // fails the comparison. One test thus checks both ends. U+0101 gives index 1, "a".
  if (code - 0x100 < kLatinExtended.size()) letter = kLatinExtended[code - 0x100];
  if (code - 0x1E00 < kLatinAdditional.size()) letter = kLatinAdditional[code - 0x1E00];
  if (letter != ' ') return letter;
  // U+2074 gives "4". The superscript zero, U+2070, never gets here because `kReplacements`
  // contains it.
  if (code >= 0x2074 && code <= 0x2079) return static_cast<char>('0' + code - 0x2070);  // superscript digits
  if (code >= 0x2080 && code <= 0x2089) return static_cast<char>('0' + code - 0x2080);  // subscript digits
  // These characters are in the same order as ASCII: U+FF21 minus 0xFEE0 is 0x41, "A".
  if (code >= 0xFF01 && code <= 0xFF5E) return static_cast<char>(code - 0xFEE0);  // full-width characters
  return 0;
}

// Appends a circled or parenthesized number or letter, such as "(1)". Returns false for other characters.
bool AppendEnclosed(char32_t code, std::string* text) {
  constexpr struct {
    char32_t first, last;
    int value;  // the number or letter of the first character
  } kEnclosed[] = {{0x2460, 0x2473, 1},   {0x2474, 0x2487, 1}, {0x249C, 0x24B5, 'a'}, {0x24B6, 0x24CF, 'A'},
                   {0x24D0, 0x24E9, 'a'}, {0x24EA, 0x24EA, 0}, {0x24EB, 0x24F4, 11},  {0x24F5, 0x24FE, 1},
                   {0x24FF, 0x24FF, 0},   {0x2776, 0x277F, 1}, {0x2780, 0x2789, 1},   {0x278A, 0x2793, 1}};
  // Codes in the gaps between the ranges, such as U+2488, match no entry and leave the text
  // unchanged.
  for (const auto& [first, last, value] : kEnclosed) {
    if (code < first || code > last) continue;
    // U+2469 is 9 after U+2460, whose value is 1, so the result is "(10)". The numbers end at 20,
    // far below "A" (65), so the start value alone tells letters from numbers.
    const int own = value + static_cast<int>(code - first);
    *text += '(' + (value >= 'A' ? std::string(1, static_cast<char>(own)) : std::to_string(own)) + ')';
    return true;
  }
  return false;
}

}  // namespace

// `previous` is the character before `text`. It only matters if `text` is empty and a fraction
// follows.
bool AppendTransliterated(char32_t codePoint, std::string* text, char previous) {
  // Zero from `FromUnicode` means that there is no exact match, so the null character needs its
  // own test to be kept.
  if (const uint8_t exact = FromUnicode(codePoint, 0); exact || codePoint == 0) {
    *text += static_cast<char>(exact);
  } else if (const Replacement* replacement =
                 std::ranges::lower_bound(kReplacements, codePoint, {}, &Replacement::last);
             replacement != std::end(kReplacements) && replacement->first <= codePoint) {
    // Without the space, "2" and U+2153 would become "21/3" instead of "2 1/3".
    const bool isFraction = codePoint >= 0x2150 && codePoint <= 0x215E;
    if (isFraction && IsDigit(text->empty() ? previous : text->back())) *text += ' ';
    // Only combining accents are in `kAccents`, so other replacements leave the last character as
    // it is. The accent itself has an empty replacement and disappears, even if the text is empty
    // or the letter can't take it.
    if (!text->empty()) text->back() = AddAccent(text->back(), codePoint);
    *text += replacement->text;
  } else if (codePoint >= 0x2160 && codePoint <= 0x217F) {
    // U+2163 has index 3 and becomes "IV", and U+2173 becomes "iv".
    for (const char c : kRoman[codePoint & 15]) *text += codePoint < 0x2170 ? c : ToLower(c);
  } else if (const char single = GetSingleReplacement(codePoint)) {
    *text += single;
  } else {
    return AppendEnclosed(codePoint, text);
  }
  return true;
}

// `unmappedCount` may be null. It is increased, not reset, so a caller can add up several texts
// but must initialize it.
std::string Transliterate(std::u32string_view text, size_t* unmappedCount) {
  std::string out;
  out.reserve(text.size());
  for (const char32_t code : text) {
    if (AppendTransliterated(code, &out)) continue;
    out += '?';
    if (unmappedCount) ++*unmappedCount;
  }
  return out;
}

}  // namespace platform
