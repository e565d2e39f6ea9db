// Alternative spellings of a word, such as "Straße" for "Strasse".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"

namespace language {

class EquivalentSpellings {
 public:
  EquivalentSpellings() = default;
  explicit EquivalentSpellings(common::Bytes table);

  // Calls `callback` for each alternative spelling until it returns nonzero, and returns its last result.
  // Only the first eight parts of a word that have alternatives are varied, because each additional one would
  // double the number of spellings.
  template <typename Use>
  int32_t ForEachSpelling(std::string_view word, Use callback) const {
    if (alternatives_.empty()) return 0;
    std::vector<Variation> variations = FindVariations(word);
    while (NextCombination(variations))
      if (const int32_t result = callback(std::string_view(Write(word, variations)))) return result;
    return 0;
  }

 private:
  struct Alternative {
    std::string text, equivalent;
  };
  // A part of a word that has alternative spellings. These are `count` entries of `alternatives_`, beginning
  // with the index `first`.
  struct Variation {
    size_t start, length;
    size_t first, count;
    size_t choice = 0;  // 0 is the word's own spelling
  };

  std::vector<Variation> FindVariations(std::string_view word) const;
  static bool NextCombination(std::vector<Variation>& variations);
  std::string Write(std::string_view word, const std::vector<Variation>& variations) const;

  // The longest texts come first, and entries with the same text are next to each other.
  std::vector<Alternative> alternatives_;
};

}  // namespace language
