// The table of equivalent spellings begins with the number of its entries (16 bits). Each entry consists of a
// text and its equivalent, such as "ss" and "ß". Both end with a NUL.
#include "language/equivalent_spellings.h"

#include <algorithm>

#include "common/ascii_case.h"
#include "language/language_table_reading.h"

namespace language {

namespace {
constexpr size_t kMaxText = 3, kMaxVariations = 8;
}

EquivalentSpellings::EquivalentSpellings(common::Bytes table) {
  common::ByteReader reader(table);
  alternatives_.resize(reader.ReadU16());
  for (Alternative& alternative : alternatives_) {
    alternative.text = ReadText(reader, kMaxText);
    alternative.equivalent = ReadText(reader, kMaxText);
    if (alternative.text.empty()) throw common::DamagedBytes();
  }
  std::stable_sort(alternatives_.begin(), alternatives_.end(),
                   [](const Alternative& a, const Alternative& b) {
                     return a.text.size() != b.text.size() ? a.text.size() > b.text.size() : a.text < b.text;
                   });
}

std::vector<EquivalentSpellings::Variation> EquivalentSpellings::FindVariations(std::string_view word) const {
  std::vector<Variation> variations;
  for (size_t at = 0; at < word.size() && variations.size() < kMaxVariations;) {
    const std::string_view rest = word.substr(at);
    // Ignore case, because a word in capitals can also have another spelling: "STRASSE" means "Straße".
    const auto first = std::find_if(alternatives_.begin(), alternatives_.end(), [&](const Alternative& a) {
      return common::EqualIgnoringAsciiCase(rest.substr(0, a.text.size()), a.text);
    });
    if (first == alternatives_.end()) {
      ++at;
      continue;
    }
    const auto end =
        std::find_if(first, alternatives_.end(), [&](const Alternative& a) { return a.text != first->text; });
    variations.push_back({at, first->text.size(), static_cast<size_t>(first - alternatives_.begin()),
                          static_cast<size_t>(end - first)});
    at += first->text.size();
  }
  return variations;
}

// Moves to the next combination of spellings. This works like a counter: the first variation changes with
// each call, and the others less often. Returns false after the last combination, when all variations have
// the word's own spelling again.
bool EquivalentSpellings::NextCombination(std::vector<Variation>& variations) {
  for (Variation& variation : variations) {
    if (variation.choice < variation.count) {
      ++variation.choice;
      return true;
    }
    variation.choice = 0;
  }
  return false;
}

std::string EquivalentSpellings::Write(std::string_view word,
                                       const std::vector<Variation>& variations) const {
  std::string text;
  size_t at = 0;
  for (const Variation& variation : variations) {
    text += word.substr(at, variation.start - at);
    at = variation.start + variation.length;
    text += variation.choice == 0
                ? word.substr(variation.start, variation.length)
                : std::string_view(alternatives_[variation.first + variation.choice - 1].equivalent);
  }
  return text += word.substr(at);
}

}  // namespace language
