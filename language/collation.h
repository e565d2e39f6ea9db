// How the characters of a language are sorted, and which of them are capitals.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "language/language_module_interface.h"

namespace language {

// Converts text to sort keys and back.
//
// A key has up to four sections, one after another. Their values don't overlap, so no separators are needed.
// If a key lacks a section that another key has, it is sorted before the other one:
//
//   primary    one byte for each letter or digit, without accent and case
//   secondary  accents, from the last character back to the first one with an accent; missing if there are none
//   tertiary   case, from the first character to the last one that isn't lowercase; only if `withCase` is set
//   others     01, then the position (counted from 1) and the code of each character without weights
class Collation {
 public:
  Collation() = default;
  explicit Collation(common::Bytes table);
  Collation(Collation&&) = default;
  Collation& operator=(Collation&&) = default;

  // Creates the key for a text and returns its length. If the key doesn't fit into the buffer, creates the
  // key for the longest prefix of the text whose key fits.
  size_t MakeSortKey(std::string_view text, bool withCase, std::span<uint8_t> key) const {
    if (text.size() <= key.size()) {
      uint8_t needs = 0;
      for (size_t i = 0; i < text.size(); ++i) {
        const FastWeight quick = fastWeights_[static_cast<uint8_t>(text[i])];
        key[i] = quick.primary;
        needs |= quick.needs;
      }
      if (!(needs & (withCase ? kMore | kCase : kMore))) return text.size();
    }
    return MakeFullSortKey(text, withCase, key);
  }

  // Converts a key back to the text from which it was created, as far as this is possible. Returns the length
  // of the text, which is never greater than the buffer.
  size_t RestoreText(common::Bytes sortKey, bool withCase, std::span<char> text) const;

  // Sets the lower and the upper limit for the sort keys of words that match this pattern.
  void CompleteMatchPattern(tagNLMATCHPATTERN* pattern) const;

  bool IsUpper(uint8_t character) const { return case_[character] == kUpper; }
  bool IsLower(uint8_t character) const { return case_[character] == kLower; }  // also true for digits
  uint8_t ToUpper(uint8_t character) const { return upper_[character]; }
  uint8_t ToLower(uint8_t character) const { return lower_[character]; }
  bool EqualIgnoringCase(std::string_view a, std::string_view b) const;

 private:
  struct Weight {
    uint8_t primary = 0, secondary = 0, tertiary = 0;
  };
  // A character, or a sequence of characters that are sorted as one, and its weights. A ligature has several
  // weights, one for each of its letters.
  struct Entry {
    std::string characters;
    std::vector<Weight> weights;
  };
  enum Case : uint8_t { kNone, kLower, kUpper };
  enum KeyNeeds : uint8_t { kMore = 1, kCase = 2 };
  struct FastWeight {  // lets `MakeSortKey` convert simple characters without a search
    uint8_t primary = 0;
    uint8_t needs = kMore;
  };

  void FindWeightRanges();
  void FillCharacterTables(uint8_t lowerCase, uint8_t upperCase);
  const Entry* FindCharacters(std::string_view text) const;
  const Entry* FindEntryByWeight(Weight weight) const;
  size_t MakeFullSortKey(std::string_view text, bool withCase, std::span<uint8_t> key) const;
  bool TryFullKey(std::string_view text, bool withCase, std::span<uint8_t> key, size_t* length) const;
  size_t RestoreFullKeyText(common::Bytes sortKey, bool withCase, std::span<char> text) const;
  size_t CountPrimaryWeights(common::Bytes key) const;

  static constexpr std::array<uint8_t, 256> MakeIdentityTable() {
    std::array<uint8_t, 256> table{};
    for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<uint8_t>(i);
    return table;
  }

  std::vector<Entry> entries_;
  std::array<std::vector<const Entry*>, 256> byFirstCharacter_;
  std::array<std::vector<const Entry*>, 256> byPrimary_;
  size_t maxEntryLength_ = 1;  // maximum number of characters in an entry
  Weight minWeight_;
  Weight defaultWeight_;  // the most frequent secondary and tertiary weights, which mean "no accent" and
                          // "lowercase"
  std::array<FastWeight, 256> fastWeights_{};
  std::array<uint8_t, 256> plain_{};  // for each primary weight: the lowercase letter without accent, or 0
  std::array<Case, 256> case_{};
  std::array<uint8_t, 256> upper_ = MakeIdentityTable(), lower_ = MakeIdentityTable();
};

}  // namespace language
