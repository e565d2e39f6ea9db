// How the characters of a language sort, and which of them are capitals.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/bytes.h"
#include "language/nl.h"

namespace language {

// Turns text into sort keys and back.
//
// A key has up to four sections, one after another. Their values don't overlap, so that nothing needs to
// separate them, and where one key lacks a section that the other has, it sorts first:
//
//   primary    one byte for every letter or digit: what it is without accent and case
//   secondary  accents, last character first, back to the first one that is not plain; none when all are
//   plain tertiary   case, from the first character to the last one that is not lower-case; only when asked
//   for others     01, then place (counted from 1) and code of every character that has no weights
class Collation {
 public:
  Collation() = default;
  explicit Collation(common::Bytes table);
  Collation(Collation&&) = default;
  Collation& operator=(Collation&&) = default;

  // The length of the key of the longest beginning of the text whose key fits.
  size_t MakeKey(std::string_view text, bool withCase, std::span<uint8_t> key) const {
    if (text.size() <= key.size()) {
      uint8_t needs = 0;
      for (size_t i = 0; i < text.size(); ++i) {
        const FastWeight quick = fastWeights_[static_cast<uint8_t>(text[i])];
        key[i] = quick.primary;
        needs |= quick.needs;
      }
      if (!(needs & (withCase ? kMore | kCase : kMore))) return text.size();
    }
    return MakeFullKey(text, withCase, key);
  }

  // The text that a key was made from, as far as the key tells. Returns its length, at most the buffer's.
  size_t RestoreText(common::Bytes key, bool withCase, std::span<char> text) const;

  // Fills the keys between which every match sorts.
  void CompleteMatchPattern(tagNLMATCHPATTERN* pattern) const;

  bool IsUpper(uint8_t character) const { return case_[character] == kUpper; }
  bool IsLower(uint8_t character) const { return case_[character] == kLower; }  // digits too
  uint8_t ToUpper(uint8_t character) const { return upper_[character]; }
  uint8_t ToLower(uint8_t character) const { return lower_[character]; }
  bool EqualIgnoringCase(std::string_view a, std::string_view b) const;

 private:
  struct Weight {
    uint8_t primary = 0, secondary = 0, tertiary = 0;
  };
  // A character, or a few that sort as one, and its weights: several for a ligature.
  struct Entry {
    std::string characters;
    std::vector<Weight> weights;
  };
  enum Case : uint8_t { kNone, kLower, kUpper };
  enum KeyNeeds : uint8_t { kMore = 1, kCase = 2 };
  struct FastWeight {  // the whole story of a character with one plain weight
    uint8_t primary = 0;
    uint8_t needs = kMore;
  };

  void FindWeightRanges();
  void FillCharacterTables(uint8_t lowerCase, uint8_t upperCase);
  const Entry* FindCharacters(std::string_view text) const;
  const Entry* FindEntryByWeight(Weight weight) const;
  size_t MakeFullKey(std::string_view text, bool withCase, std::span<uint8_t> key) const;
  bool TryFullKey(std::string_view text, bool withCase, std::span<uint8_t> key, size_t* length) const;
  size_t MakeFullText(common::Bytes key, bool withCase, std::span<char> text) const;
  size_t CountPrimaryWeights(common::Bytes key) const;

  static constexpr std::array<uint8_t, 256> MakeIdentityTable() {
    std::array<uint8_t, 256> table{};
    for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<uint8_t>(i);
    return table;
  }

  std::vector<Entry> entries_;
  std::array<std::vector<const Entry*>, 256> byFirstCharacter_;
  std::array<std::vector<const Entry*>, 256> byPrimary_;
  size_t maxEntryLength_ = 1;  // characters of an entry
  Weight minWeight_;
  Weight defaultWeight_;  // the most frequent secondary and tertiary weight: no accent, lower-case
  std::array<FastWeight, 256> fastWeights_{};
  std::array<uint8_t, 256> plain_{};  // the lower-case letter without accent of a primary weight, 0 if none
  std::array<Case, 256> case_{};
  std::array<uint8_t, 256> upper_ = MakeIdentityTable(), lower_ = MakeIdentityTable();
};

}  // namespace language
