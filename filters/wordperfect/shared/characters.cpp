/*
 * Maps a character, given by its set and number, to a single Windows-1252 byte, and a byte from
 * 128 on to a character. `kUpperHalf` serves the second direction directly. For the first,
 * `kBytes` is computed at compile time from the same table, the base letters and the likenesses,
 * so that `MapExtended` needs only a lookup after its special cases for version 6.
 */
#include "filters/wordperfect/shared/characters.h"

#include <array>
#include <span>
#include <string_view>

namespace wp {
namespace {

// `kSets` is the number of rows in `kBytes`, one more than the highest set listed below. Sets
// without a name still have a row, and `kUpperHalf` fills one place in the row of set 8.
constexpr size_t kSets = 13, kFirstUpperByte = 0x80;
enum Set : uint8_t {
  kAscii = 0,
  kMultinational = 1,
  kAccents = 2,
  kBoxes = 3,
  kTypographic = 4,
  kIconic = 5,
  kMathematical = 6,
  kCyrillic = 10,
  kUserDefined = 12
};

// The bytes from 128 on.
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

// What else has a byte, or one that looks like it.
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
constexpr Likeness kBoxLikenesses[] = {
    {8, 218}, {11, 172},
};
// The entry for 77 replaces byte 0xAD, which `kUpperHalf` gives to the same character.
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
constexpr Likeness kCyrillicLikenesses[] = {
    {0, 65}, {1, 97}, {4, 66}, {5, 98}, {10, 69}, {11, 101}, {12, 203}, {13, 235}, {26, 77}, {27, 109},
    {28, 72}, {29, 104}, {30, 79}, {31, 111}, {34, 80}, {35, 112}, {36, 67}, {37, 99}, {38, 84}, {39, 116},
    {40, 89}, {41, 121}, {44, 88}, {45, 120}, {74, 83}, {75, 115}, {76, 73}, {77, 105}, {78, 207},
    {79, 239}, {80, 74}, {81, 106},
};
// The other numbers of this set that have a byte come from `kUpperHalf`, where number and byte are
// equal, such as {12, 129} for byte 129.
constexpr Likeness kUserDefinedLikenesses[] = {
    {128, 128}, {142, 142}, {158, 158},
};
// clang-format on

// From this number on, the multinational set has a capital and a small letter for each of these.
constexpr size_t kFirstPair = 90;
// Only the base letter is kept, without its accent. The first three pairs, 90 to 95, all become
// "A" and "a".
constexpr std::string_view kBaseLetters = "AAACCCCDEEEEGGGGGGHHIIIIIJKLLLLLNNNNOOORRRSSSSTTTUUUUUUWYZZZ";

// Starts with zeros, which mean "no byte", and lets each step overwrite the one before: base
// letters, then exact bytes, then likenesses.
constexpr auto kBytes = [] {
  std::array<std::array<uint8_t, 256>, kSets> bytes{};
  for (uint8_t byte = ' '; byte <= '~'; ++byte) bytes[kAscii][byte] = byte;
  for (size_t pair = 0; pair < kBaseLetters.size(); ++pair) {
    bytes[kMultinational][kFirstPair + 2 * pair] = kBaseLetters[pair];
    bytes[kMultinational][kFirstPair + 2 * pair + 1] = kBaseLetters[pair] - 'A' + 'a';
  }
  // Replaces some base letters with exact bytes: {1, 166} was "O" and becomes 0x80 + 12 = 0x8C.
  // Running this before the loop above would lose them.
  for (size_t i = 0; i < std::size(kUpperHalf); ++i)
    bytes[kUpperHalf[i].set][kUpperHalf[i].number] = static_cast<uint8_t>(kFirstUpperByte + i);
  const auto add = [&](Set set, std::span<const Likeness> likenesses) {
    for (const auto [number, byte] : likenesses) bytes[set][number] = byte;
  };
  add(kMultinational, kMultinationalLikenesses);
  add(kAccents, kAccentLikenesses);
  add(kBoxes, kBoxLikenesses);
  add(kTypographic, kTypographicLikenesses);
  add(kIconic, kIconicLikenesses);
  add(kMathematical, kMathematicalLikenesses);
  add(kCyrillic, kCyrillicLikenesses);
  add(kUserDefined, kUserDefinedLikenesses);
  return bytes;
}();

}  // namespace

// Returns 0 if the character has no byte, so callers must check for 0 before they add the result
// to a text.
char MapExtended(Character character, Version version) {
  const auto [set, number] = character;
  if (version == Version::k6) {
    if (set == kAccents) return 0;  // that number stands for another set there
    // From 127 on, version 6 uses the number as the byte. In version 5 such a number reaches an
    // empty place in `kBytes` and gives 0.
    if (set == kAscii && number > '~') return static_cast<char>(number);
  }
  // A set can be any 8-bit value, so it is compared with the number of rows first. The number
  // needs no check, because a row has 256 places.
  return set < kSets ? static_cast<char>(kBytes[set][number]) : 0;
}

// The byte must be from 128 on, since the index isn't checked. Byte 0xE9 has the index 105 and
// gives {1, 41}, which `MapExtended` turns back into 0xE9.
Character ToCharacter(uint8_t byte) {
  return kUpperHalf[byte - kFirstUpperByte];
}

}  // namespace wp
