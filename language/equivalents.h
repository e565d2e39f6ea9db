// Other spellings of a word, such as "Straße" for "Strasse".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/bytes.h"

namespace language {

class Equivalents {
 public:
  Equivalents() = default;
  explicit Equivalents(common::Bytes table);

  // Hands every other spelling to `use` until that returns nonzero, and returns its last result. Only the
  // first eight places of a word vary: every further one would double the number of spellings.
  template <typename Use>
  int32_t ForEachSpelling(std::string_view word, Use callback) const {
    if (alternatives_.empty()) return 0;
    std::vector<Variation> places = FindVariations(word);
    while (NextCombination(places))
      if (const int32_t result = callback(std::string_view(Write(word, places)))) return result;
    return 0;
  }

 private:
  struct Alternative {
    std::string text, equivalent;
  };
  // A part of the word that can be written otherwise: `alternatives_[first]` and the `count` from there on.
  struct Variation {
    size_t start, length;
    size_t first, count;
    size_t choice = 0;  // 0: as the word has it
  };

  std::vector<Variation> FindVariations(std::string_view word) const;
  static bool NextCombination(std::vector<Variation>& variations);
  std::string Write(std::string_view word, const std::vector<Variation>& variations) const;

  std::vector<Alternative> alternatives_;  // longest text first; those of one text together
};

}  // namespace language
