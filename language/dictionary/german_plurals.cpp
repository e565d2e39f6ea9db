/*
 * Builds candidate plurals by appending endings to the noun, then to a copy with one umlaut,
 * without checking whether the results are words.
 */
#include "language/dictionary/german_plurals.h"

namespace language {

namespace {

// Changes the first a, o or u after the first letter to an umlaut. Returns an empty string if there is none.
std::string WithUmlaut(std::string_view noun) {
  constexpr std::string_view kPlain = "aouAOU", kUmlauts = "\xE4\xF6\xFC\xC4\xD6\xDC";
  // The search starts at the second letter, so "Apfel" gets no forms with an umlaut.
  const size_t at = noun.find_first_of(kPlain, 1);
  if (at == std::string_view::npos) return {};
  std::string changed(noun);
  // Both lists have the same order. The "u" in "Mutter" is at index 2, where the other list has
  // \xFC.
  changed[at] = kUmlauts[kPlain.find(changed[at])];
  return changed;
}

}  // namespace

std::vector<std::string> GuessGermanPlurals(std::string_view noun, const Collation& collation) {
  if (noun.size() < 2 || noun.find_first_of("0123456789.,/\xA7") != noun.npos) return {};
  auto endsWith = [&](std::string_view ending) {
    // The noun must be longer than the ending, so "in" alone doesn't match "in".
    return noun.size() > ending.size() &&
           collation.EqualIgnoringCase(noun.substr(noun.size() - ending.size()), ending);
  };
  std::vector<std::string> plurals;
  auto add = [&plurals](std::string_view stem, std::initializer_list<const char*> endings) {
    for (const char* ending : endings) plurals.push_back(std::string(stem) + ending);
  };
  if (endsWith("s")) add(noun, {"se"});
  add(noun, {"e", "er", "en", "n"});
  if (endsWith("in")) add(noun, {"nen"});
  add(noun, {"s", "es"});
  if (const std::string changed = WithUmlaut(noun); !changed.empty()) add(changed, {"", "e", "er"});
  return plurals;
}

}  // namespace language
