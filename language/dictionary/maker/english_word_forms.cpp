#include <algorithm>

#include "language/dictionary/maker/dictionary_file_writer.h"

namespace language::maker {
namespace {

enum Kind { kNoun, kVerb, kAdjective, kAdverb, kKinds };
constexpr const char* kKindNames[] = {"noun", "verb", "adj", "adv"};

bool IsWord(const std::string& text) {
  return std::all_of(text.begin(), text.end(),
                     [](char c) { return (c >= 'a' && c <= 'z') || c == '-' || c == '\''; });
}

bool IsVowel(char c) {
  return std::string_view("aeiou").find(c) != std::string_view::npos;
}

bool EndsWithAny(const std::string& word, std::initializer_list<const char*> endings) {
  return std::any_of(endings.begin(), endings.end(),
                     [&](const char* ending) { return word.ends_with(ending); });
}

// Reports whether the last letter may have to be doubled before an ending, as in "stop" and "visit", but not
// in "look", "play" or "fix".
bool EndsInOneConsonant(const std::string& word) {
  const size_t n = word.size();
  return n >= 3 && !IsVowel(word[n - 1]) &&
         std::string_view("wxy").find(word[n - 1]) == std::string_view::npos && IsVowel(word[n - 2]) &&
         (!IsVowel(word[n - 3]) || word.substr(n - 3, 2) == "ui");
}

bool HasOneSyllable(const std::string& word) {
  size_t vowels = 0;
  for (size_t i = 0; i < word.size(); ++i) vowels += IsVowel(word[i]) && (i == 0 || !IsVowel(word[i - 1]));
  return vowels == 1;
}

// Returns the form that a word has before an ending that starts with this vowel, such as "stopp" for "stop".
// If the spelling doesn't show which form is right, returns both possible forms.
std::vector<std::string> BeforeVowel(const std::string& word, char vowel) {
  const std::string shorter = word.substr(0, word.size() - 1);
  if (vowel == 'i' && word.ends_with("ie")) return {word.substr(0, word.size() - 2) + "y"};
  if (vowel == 'e' && word.ends_with("e")) return {shorter};
  if (word.ends_with("e") && !EndsWithAny(word, {"ee", "oe", "ye"})) return {shorter, word};
  const bool afterConsonant = word.size() > 1 && !IsVowel(word[word.size() - 2]);
  if (vowel == 'e' && word.ends_with("y") && afterConsonant) return {shorter + "i"};
  if (word.ends_with("c")) return {word + "k"};
  if (!EndsInOneConsonant(word)) return {word};
  const std::string doubled = word + word.back();
  return HasOneSyllable(word) ? std::vector{doubled} : std::vector{word, doubled};
}

std::vector<std::string> WithS(const std::string& word) {
  if (word.size() > 1 && word.ends_with("y") && !IsVowel(word[word.size() - 2])) {
    return {word.substr(0, word.size() - 1) + "ies"};
  }
  if (EndsWithAny(word, {"s", "x", "z", "sh"})) return {word + "es"};
  if (EndsWithAny(word, {"ch", "o"})) return {word + "es", word + "s"};
  return {word + "s"};
}

std::vector<std::string> RegularForms(const std::string& word, Kind kind) {
  std::vector<std::string> forms;
  if (kind == kNoun || kind == kVerb) forms = WithS(word);
  if (kind == kNoun && word.ends_with("man")) forms.push_back(word.substr(0, word.size() - 2) + "en");
  if (kind == kVerb) {
    for (const std::string& stem : BeforeVowel(word, 'i')) forms.push_back(stem + "ing");
    for (const std::string& stem : BeforeVowel(word, 'e')) forms.push_back(stem + "ed");
  }
  if (kind == kAdjective || kind == kAdverb) {
    for (const std::string& stem : BeforeVowel(word, 'e')) {
      forms.push_back(stem + "er");
      forms.push_back(stem + "est");
    }
  }
  return forms;
}

class Maker {
 public:
  Maker(const std::string& wordNet, const std::string& speller, const std::string& ownWords)
      : speller_((speller + ".aff").c_str(), (speller + ".dic").c_str()) {
    ForEachLine(ownWords, [&](const std::string& line) {
      if (line.starts_with('#')) return;
      for (const std::string& word : Split(line, ' ')) exceptions_.insert(word);
    });
    for (int kind = 0; kind < kKinds; ++kind) {
      ForEachLine(wordNet + "/index." + kKindNames[kind], [&](const std::string& line) {
        const std::string word = line.substr(0, line.find(' '));
        if (!word.empty() && IsWord(word)) words_[word][kind] = 1;
      });
    }
    ForEachLine(wordNet + "/cntlist.rev", [&](const std::string& line) { AddFrequency(line); });
    for (int kind = 0; kind < kKinds; ++kind) {
      ForEachLine(wordNet + "/" + kKindNames[kind] + ".exc", [&](const std::string& line) {
        const std::vector<std::string> parts = Split(line, ' ');
        for (size_t i = 1; i < parts.size(); ++i) irregular_[parts[i]][kind].insert(parts[0]);
      });
    }
  }

  Stems Make() {
    for (const auto& [word, counts] : words_) {
      if (!IsKnown(word)) continue;
      for (int kind = 0; kind < kKinds; ++kind) {
        if (counts[kind]) AddForms(word, static_cast<Kind>(kind), counts[kind]);
      }
    }
    for (const auto& [form, best] : bestRoots_) {
      if (form != best.root) stems_[form].root = best.root;
    }
    return std::move(stems_);
  }

 private:
  struct BestRoot {
    std::string root;
    int64_t weight = -1;
  };

  // Reads a line such as "run%2:38:00:: 1 106". It contains a word, the number of its part of speech, and how
  // many times the word was found with this meaning.
  void AddFrequency(const std::string& line) {
    const size_t percent = line.find('%');
    const auto found = words_.find(line.substr(0, percent));
    if (found == words_.end()) return;
    const int kind = line[percent + 1] - '1';
    found->second[kind == 4 ? kAdjective : kind] += std::stoi(line.substr(line.rfind(' ') + 1));
  }

  bool IsKnown(std::string word) {
    if (speller_.spell(word)) return true;
    word[0] = static_cast<char>(word[0] - 'a' + 'A');
    return word[0] >= 'A' && word[0] <= 'Z' && speller_.spell(word);
  }

  int64_t Weight(const std::string& word) const {
    const auto found = words_.find(word);
    return found == words_.end() ? 0 : *std::max_element(found->second.begin(), found->second.end());
  }

  void AddForms(const std::string& word, Kind kind, int64_t weight) {
    const auto irregular = irregular_.find(word);
    const std::set<std::string> none;
    const std::set<std::string>& exceptions = irregular == irregular_.end() ? none : irregular->second[kind];
    for (const std::string& form : exceptions) {
      if (IsWord(form)) AddForm(word, form, weight);
    }
    for (const std::string& form : RegularForms(word, kind)) {
      // If a form that looks like a comparative is more frequent than the word, it is a different word. For
      // example, "number" isn't a form of "numb", and "after" isn't a form of "aft".
      const bool isOther = (kind == kAdjective || kind == kAdverb) && Weight(form) > weight;
      if (!isOther && !exceptions_.contains(form) && IsKnown(form)) AddForm(word, form, weight);
    }
  }

  void AddForm(const std::string& word, const std::string& form, int64_t weight) {
    if (form == word) return;
    stems_[word].forms.insert(form);
    // A form that is much more frequent than the word is a root itself. For example, "evening" doesn't come
    // from "even".
    if (exceptions_.contains(form) || weight * 8 < Weight(form)) return;
    BestRoot& best = bestRoots_[form];
    if (weight > best.weight) best = {word, weight};
  }

  Hunspell speller_;
  std::set<std::string> exceptions_;  // words that look like forms of other words, but aren't
  std::map<std::string, std::array<int64_t, kKinds>> words_;
  std::map<std::string, std::array<std::set<std::string>, kKinds>> irregular_;
  Stems stems_;
  std::map<std::string, BestRoot> bestRoots_;
};

}  // namespace

Stems MakeEnglishStems(const std::string& wordNetPath, const std::string& spellerPath,
                       const std::string& exceptionsPath) {
  return Maker(wordNetPath, spellerPath, exceptionsPath).Make();
}

void WriteEnglishEndings(const std::string& path, const std::string& sourcePath) {
  std::ofstream file(path, std::ios::binary);
  std::vector<std::string> replacements;
  ForEachLine(sourcePath, [&](const std::string& line) {
    const std::vector<std::string> parts = Split(line, ' ');
    if (parts.empty() || parts[0] != "REP")
      file << line << '\n';
    else if (parts.size() > 2 && parts[1].size() > 3)
      replacements.push_back(line);
  });
  if (!replacements.empty()) file << "REP " << replacements.size() << '\n';
  for (const std::string& line : replacements) file << line << '\n';
  file.close();
  if (!file) throw std::runtime_error("can't write " + path);
}

}  // namespace language::maker
