/*
 * Translates between WordPerfect's characters, each given by a set and a number, and Windows-1252
 * or Unicode. `kUpperHalf` leads from a byte to a character. `kBytes`, filled at compile time from
 * it and from the likeness tables, leads back. `MapExtended` asks `kSymbols` first and `kBytes`
 * second, while Greek and Cyrillic letters are found in `kLetters`, whose numbering depends on the
 * version. `AppendToName` combines both lookups, and `ToCharacter` goes in the opposite direction
 * for the bytes of a font. All tables are constants, so no call depends on an earlier one.
 */
#include "filters/wordperfect/shared/character_sets.h"

#include <array>
#include <span>
#include <string_view>

#include "filters/kit/character_and_paragraph_formats.h"
#include "platform/code_page.h"

namespace wp {
namespace {

// The highest set with entries is 12. A set from 13 on has no row in `kBytes` and must be ruled
// out before indexing.
constexpr size_t kSets = 13, kFirstUpperByte = 0x80;
enum Set : uint8_t {
  kAscii = 0,
  kMultinational = 1,
  kAccents = 2,
  kBoxes = 3,
  kTypographic = 4,
  kIconic = 5,
  kMathematical = 6,
  kGreek = 8,
  kCyrillic = 10,
  kUserDefined = 12
};

// WordPerfect's characters for the bytes of Windows-1252 from 128 on.
// clang-format off
constexpr Character kUpperHalf[] = {
    {4, 72},   {12, 129}, {4, 62},   {4, 14},   {4, 63},   {4, 56},   {4, 39},   {4, 40},
    {1, 3},    {4, 75},   {1, 176},  {4, 35},   {1, 166},  {12, 141}, {1, 206},  {12, 143},
    {12, 144}, {4, 29},   {4, 28},   {4, 32},   {4, 31},   {4, 0},    {4, 33},   {4, 34},
    {1, 2},    {4, 41},   {1, 177},  {4, 36},   {1, 167},  {12, 157}, {1, 207},  {1, 74},
    {12, 160}, {4, 7},    {4, 19},   {4, 11},   {4, 24},   {4, 12},   {12, 166}, {4, 6},
    {1, 7},    {4, 23},   {4, 15},   {4, 9},    {6, 20},   {4, 77},   {4, 22},   {1, 21},
    {1, 14},   {6, 1},    {4, 20},   {4, 26},   {1, 6},    {8, 25},   {4, 5},    {4, 3},
    {1, 17},   {4, 78},   {4, 16},   {4, 10},   {4, 18},   {4, 17},   {4, 25},   {4, 8},
    {1, 32},   {1, 26},   {1, 28},   {1, 76},   {1, 30},   {1, 34},   {1, 36},   {1, 38},
    {1, 46},   {1, 40},   {1, 42},   {1, 44},   {1, 54},   {1, 48},   {1, 50},   {1, 52},
    {1, 86},   {1, 56},   {1, 64},   {1, 58},   {1, 60},   {1, 82},   {1, 62},   {6, 39},
    {1, 80},   {1, 72},   {1, 66},   {1, 68},   {1, 70},   {1, 84},   {1, 88},   {1, 23},
    {1, 33},   {1, 27},   {1, 29},   {1, 77},   {1, 31},   {1, 35},   {1, 37},   {1, 39},
    {1, 47},   {1, 41},   {1, 43},   {1, 45},   {1, 55},   {1, 49},   {1, 51},   {1, 53},
    {1, 87},   {1, 57},   {1, 65},   {1, 59},   {1, 61},   {1, 83},   {1, 63},   {6, 8},
    {1, 81},   {1, 73},   {1, 67},   {1, 69},   {1, 71},   {1, 85},   {1, 89},   {1, 75},
};

// Assigns a Windows-1252 byte to a character that is the same or looks similar. `number` is the character's
// number in its WordPerfect set.
struct Likeness {
  uint8_t number, byte;
};
constexpr Likeness kMultinationalLikenesses[] = {
    {0, 96}, {1, 46}, {4, 95}, {5, 47}, {8, 175}, {9, 39}, {10, 39}, {11, 39}, {12, 44}, {13, 44},
    {15, 183}, {16, 34}, {20, 47}, {78, 208}, {79, 240},
};
constexpr Likeness kAccentLikenesses[] = {
    {0, 46}, {2, 176}, {4, 39}, {7, 95}, {15, 184}, {18, 39},
};
// Number 77 also occurs in `kUpperHalf`, as byte 0xAD. The entry here replaces that one in
// `kBytes`, so {4, 77} gives byte 151.
constexpr Likeness kTypographicLikenesses[] = {
    {27, 39}, {30, 34}, {45, 176}, {50, 150}, {57, 36}, {61, 163}, {77, 151},
};
constexpr Likeness kIconicLikenesses[] = {
    {27, 35},
};
constexpr Likeness kMathematicalLikenesses[] = {
    {0, 45}, {5, 47}, {6, 47}, {7, 92}, {9, 124}, {10, 60}, {11, 62}, {12, 126}, {31, 183}, {32, 183},
    {33, 176}, {35, 197}, {36, 176}, {37, 181}, {38, 45}, {44, 39}, {72, 216}, {77, 171}, {78, 187},
};
// Windows-1252 has no Cyrillic letters, so most of these are Latin letters of the same shape:
// number 26 is М in `kLetters` and gets 77, "M".
constexpr Likeness kCyrillicLikenesses[] = {
    {0, 65}, {1, 97}, {4, 66}, {5, 98}, {10, 69}, {11, 101}, {12, 203}, {13, 235}, {26, 77}, {27, 109},
    {28, 72}, {29, 104}, {30, 79}, {31, 111}, {34, 80}, {35, 112}, {36, 67}, {37, 99}, {38, 84}, {39, 116},
    {40, 89}, {41, 121}, {44, 88}, {45, 120}, {74, 83}, {75, 115}, {76, 73}, {77, 105}, {78, 207},
    {79, 239}, {80, 74}, {81, 106},
};
// `kUpperHalf` assigns the bytes 128, 142 and 158 to characters of other sets, so these three
// numbers need entries of their own to get their byte.
constexpr Likeness kUserDefinedLikenesses[] = {
    {128, 128}, {142, 142}, {158, 158},
};
// clang-format on

// From this number on, the multinational set contains a capital and a small letter for each of these base
// letters.
constexpr size_t kFirstPair = 90;
// The position in this string gives the number: the letter at 43 is "S", so 90 + 2 * 43 = 176 is
// its capital and 177 its small letter. The 60 letters cover the numbers 90 to 209.
constexpr std::string_view kBaseLetters = "AAACCCCDEEEEGGGGGGHHIIIIIJKLLLLLNNNNOOORRRSSSSTTTUUUUUUWYZZZ";

// Holds the byte for each set and number, where 0 means that there is none. A row has 256 places,
// so an 8-bit number can't pass its end. Later steps overwrite earlier ones, so their order
// decides which byte remains.
constexpr auto kBytes = [] {
  std::array<std::array<uint8_t, 256>, kSets> bytes{};
  for (uint8_t byte = ' '; byte <= '~'; ++byte) bytes[kAscii][byte] = byte;
  for (size_t pair = 0; pair < kBaseLetters.size(); ++pair) {
    bytes[kMultinational][kFirstPair + 2 * pair] = kBaseLetters[pair];
    bytes[kMultinational][kFirstPair + 2 * pair + 1] = kBaseLetters[pair] - 'A' + 'a';
  }
  // Must follow the loop over the base letters: {1, 176} got a plain "S" there and gets its exact
  // byte, 0x80 + 10 = 0x8A, here.
  for (size_t i = 0; i < std::size(kUpperHalf); ++i)
    bytes[kUpperHalf[i].set][kUpperHalf[i].number] = static_cast<uint8_t>(kFirstUpperByte + i);
  const auto add = [&](Set set, std::span<const Likeness> likenesses) {
    for (const auto [number, byte] : likenesses) bytes[set][number] = byte;
  };
  add(kMultinational, kMultinationalLikenesses);
  add(kAccents, kAccentLikenesses);
  add(kTypographic, kTypographicLikenesses);
  add(kIconic, kIconicLikenesses);
  add(kMathematical, kMathematicalLikenesses);
  add(kCyrillic, kCyrillicLikenesses);
  add(kUserDefined, kUserDefinedLikenesses);
  return bytes;
}();

// The Unicode characters for some WordPerfect characters, which `NearestForm` then replaces with similar ones
// that the output can contain. `codes` starts with the character that has the number `first` in the set.
struct Symbols {
  Set set;
  uint8_t first;
  std::u32string_view codes;
};
// Within a set the ranges must not overlap, since `NearestForm` appends the form of each entry
// that matches.
constexpr Symbols kSymbols[] = {
    {kMultinational, 138, U"\u0132\u0133"},                                      // IJ
    {kMultinational, 226, U"\u1EF2\u1EF3\u010E\u010F\u01A0\u01A1\u01AF\u01B0"},  // accented letters
    {kMultinational, 234, U"\u0114\u0115\u012C\u012DI\u0131\u014E\u014F"},
    {kBoxes, 8, U"\u2500\u2502\u250C\u2510\u2518\u2514\u251C\u252C\u2524\u2534\u253C"},
    {kBoxes, 19, U"\u2550\u2551\u2554\u2557\u255D\u255A\u2560\u2566\u2563\u2569\u256C"},
    {kTypographic, 1, U"\u25CB\u25A0"},
    {kTypographic, 44, U"\u25CF\u25E6\u25A0\u25AA\u25A1\u25AB"},  // bullets
    {kTypographic, 51, U"\uFB00\uFB03\uFB04\uFB01\uFB02"},        // ligatures
    {kTypographic, 64, U"\u2153\u2154\u215B\u215C\u215D\u215E"},  // fractions
    {kTypographic, 73, U"\u2105"},
    {kTypographic, 76, U"\u2116"},
    {kIconic, 51, U"\u2713\u2714\u2715\u2716\u2717\u2718"},  // ticks and crosses
    {kIconic, 108, U"\u25CF"},
    {kIconic, 110, U"\u25A0"},
    {kMathematical, 2, U"\u2264\u2265"},
    {kMathematical, 13, U"\u2248"},
    {kMathematical, 21, U"\u2192\u2190\u2191\u2193\u2194"},  // arrows
    {kMathematical, 34, U"\u2219"},
    {kMathematical, 45, U"\u2032\u2033"},  // minutes and seconds
    {kMathematical, 94, U"\u25A0"},
    {kMathematical, 99, U"\u2260"},
};

// The Greek and Cyrillic letters in the order of their numbers.
struct Letters {
  Version version;
  Set set;
  std::u32string_view codes;
};
// The position of a letter is its number. The versions differ after the basic letters: Greek 52 is
// ά in version 5 and Ά in version 6. A blank marks a number without a letter.
constexpr Letters kLetters[] = {
    {Version::k5, kGreek, U"ΑαΒβΒϐΓγΔδΕεΖζΗηΘθΙιΚκΛλΜμΝνΞξΟοΠπΡρΣσΣςΤτΥυΦφΧχΨψΩωάέήίϊόύϋώ"},
    {Version::k5, kCyrillic,
     U"АаБбВвГгДдЕеЁёЖжЗзИиЙйКкЛлМмНнОоПпРрСсТтУуФфХхЦцЧчШшЩщЪъЫыЬьЭэЮюЯя"
     U"ҐґЂђЃѓЄєЅѕІіЇїЈјЉљЊњЋћЌќЎўЏџ"},
    {Version::k6, kGreek, U"ΑαΒβΒϐΓγΔδΕεΖζΗηΘθΙιΚκΛλΜμΝνΞξΟοΠπΡρΣσΣςΤτΥυΦφΧχΨψΩωΆάΈέΉήΊίΪϊΌόΎύΫϋΏώ"},
    {Version::k6, kCyrillic,
     U"АаБбВвГгДдЕеЁёЖжЗзИиЙйКкЛлМмНнОоПпРрСсТтУуФфХхЦцЧчШшЩщЪъЫыЬьЭэЮюЯя"
     U"ӘәЃѓҐґҒғЂђЄєЄєҖҗЅѕ  ИиІіЇї  ЈјЌќҚқӃӄҜҝЉљҢңЊњѺѻѠѡЋћЎў"}};

// Returns an empty string if no entry covers the character, which makes `MapExtended` go on to
// `kBytes`.
std::string NearestForm(Character character, char previous) {
  std::string text;
  for (const auto& [set, first, codes] : kSymbols) {
    // The index wraps around to a large number if the character precedes `first`.
    const size_t index = size_t{character.number} - first;
    if (set == character.set && index < codes.size())
      platform::AppendTransliterated(codes[index], &text, previous);
  }
  return text;
}

}  // namespace

std::string MapExtended(Character character, Version version, char previous) {
  const auto [set, number] = character;
  if (version == Version::k6) {
    if (set == kAccents) return {};  // in version 6, this is the number of another set
    // Here the number is the byte itself: {0, 233} gives byte 233 in version 6, but nothing in
    // version 5, because `kBytes` has no ASCII entry above "~".
    if (set == kAscii && number > '~') return {static_cast<char>(number)};
  }
  // The symbols come first because `kBytes` may hold a poorer form: multinational 138 is only "I"
  // there, but the ligature IJ in `kSymbols`.
  if (std::string nearest = set == kAscii ? "" : NearestForm(character, previous); !nearest.empty())
    return nearest;
  const char byte = set < kSets ? static_cast<char>(kBytes[set][number]) : '\0';
  return byte ? std::string(1, byte) : std::string();
}

// Both the version and the set must match. A number past the end of the letters gives 0, as a
// blank does.
char32_t FindLetter(Character character, Version version) {
  for (const Letters& letters : kLetters)
    if (letters.version == version && letters.set == character.set && character.number < letters.codes.size())
      return letters.codes[character.number] == ' ' ? 0 : letters.codes[character.number];
  return 0;
}

// Letters are tried before `MapExtended`, which would merge some of them with Latin ones: Cyrillic
// 0 would become "A". The private codes can't collide, because a number is below 256: {3, 5}
// becomes 0xF0000 + 3 * 256 + 5 = 0xF0305.
void AppendToName(Character character, Version version, std::u32string* name) {
  constexpr char32_t kPrivate = 0xF0000;
  if (const char32_t letter = FindLetter(character, version)) {
    *name += letter;
  } else if (const std::string form = MapExtended(character, version); !form.empty()) {
    *name += platform::Decode(form, platform::kWindowsLatin);
  } else {
    *name += kPrivate + 256 * character.set + character.number;
  }
}

// With a foreign code page, the byte is decoded and looked up among the letters of this version.
// The search finds the lowest number, so the Greek capital Β, which stands at 2 and 4, gives 2.
// Without such a code page, the byte must be from 128 on, since it is used as an index without a
// check.
Character ToCharacter(uint8_t byte, uint8_t characterSet, Version version) {
  if (const uint32_t codePage = flt::FltForeignCodePage(characterSet)) {
    const char character = static_cast<char>(byte);
    const char32_t code = platform::Decode({&character, 1}, codePage).front();
    for (const Letters& letters : kLetters)
      if (const size_t number = letters.codes.find(code);
          letters.version == version && number != letters.codes.npos)
        return {letters.set, static_cast<uint8_t>(number)};
    byte = platform::FromUnicode(code);
    // The conversion from Unicode can yield a byte below 128, for which `kUpperHalf` has no entry.
    if (byte < kFirstUpperByte) return {kAscii, byte};
  }
  return kUpperHalf[byte - kFirstUpperByte];
}

}  // namespace wp
