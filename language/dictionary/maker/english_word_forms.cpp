#include <algorithm>
#include <unordered_map>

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

// Returns the same text for words that differ only in their spelling, such as "colour" and "color",
// "programme" and "program" or "e-mail" and "email". Words with different meanings can have the same key,
// too.
std::string MakeSpellingKey(std::string word) {
  // Pairs of a text and its replacement. They are applied in this order.
  static const std::vector<std::string> replacements = Split(
      "moustache mustache aluminium aluminum doughnut donut draught draft plough plow pyjama pajama "
      "enquir inquir ellery elry iality ialty gement gment artef artif geing ging logue log gogue gog "
      "gaol jail kerb curb grey gray xion ction que k ph f ae e oe e ou o ck k ey y c s k s z s y i",
      ' ');
  std::erase_if(word, [](char c) { return c == '-' || c == '\''; });
  for (size_t i = 0; i < replacements.size(); i += 2) {
    const std::string &from = replacements[i], &to = replacements[i + 1];
    for (size_t at = 0; (at = word.find(from, at)) != word.npos; at += to.size())
      word.replace(at, from.size(), to);
  }
  word.erase(std::unique(word.begin(), word.end()), word.end());  // as in "traveller" and "traveler"
  if (word.ends_with("re")) word.replace(word.size() - 2, 2, "er");
  if (word.ends_with("e")) word.pop_back();
  return word;
}

class Maker {
 public:
  Maker(const std::string& wordNet, const std::string& speller, const std::string& otherSpeller,
        const std::string& ownWords)
      : speller_((speller + ".aff").c_str(), (speller + ".dic").c_str()),
        otherSpeller_((otherSpeller + ".aff").c_str(), (otherSpeller + ".dic").c_str()) {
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
    for (int kind = 0; kind < kKinds; ++kind) {
      ForEachLine(wordNet + "/data." + kKindNames[kind],
                  [&](const std::string& line) { ReadSynonyms(line, static_cast<Kind>(kind)); });
    }
  }

  Stems Make() {
    for (const auto& [word, counts] : words_) {
      if (!IsKnown(word)) continue;
      for (int kind = 0; kind < kKinds; ++kind) {
        if (!counts[kind]) continue;
        const auto isKnown = [&](const std::string& form) { return IsKnown(form); };
        for (const std::string& form : FindForms(word, static_cast<Kind>(kind), counts[kind], isKnown))
          AddForm(word, form, counts[kind]);
      }
    }
    for (const auto& [form, best] : bestRoots_) {
      if (form != best.root) stems_[form].root = best.root;
    }
    AddFormsFromOtherSpeller();
    for (const auto& [pair, frequency] : spellings_) {
      if (IsUsualMeaning(pair.other, frequency)) AddOtherSpelling(pair);
    }
    return std::move(stems_);
  }

 private:
  struct BestRoot {
    std::string root;
    int64_t weight = -1;
  };

  // Two spellings of a word with the same meaning.
  struct SpellingPair {
    std::string word, other;
    Kind kind;
    auto operator<=>(const SpellingPair&) const = default;
  };

  // Reads a line such as "run%2:38:00:: 1 106". It contains a word, the number of its part of speech, the two
  // numbers of its meaning, and how many times the word was found with this meaning.
  void AddFrequency(const std::string& line) {
    const size_t percent = line.find('%');
    const int frequency = std::stoi(line.substr(line.rfind(' ') + 1));
    frequencyOfMeaning_[line.substr(0, line.find(':', line.find(':', line.find(':') + 1) + 1))] += frequency;
    totalFrequency_[line.substr(0, percent)] += frequency;
    const auto found = words_.find(line.substr(0, percent));
    if (found == words_.end()) return;
    const int kind = line[percent + 1] - '1';
    found->second[kind == 4 ? kAdjective : kind] += frequency;
  }

  // Reads a line such as "00165942 04 n 02 colour 0 color 2 ...". It contains the first number of a meaning,
  // a part of speech, the hexadecimal number of words with this meaning, and for each of them, the word and
  // the second number of its meaning. Stores those words that differ only in their spelling.
  void ReadSynonyms(const std::string& line, Kind kind) {
    constexpr std::string_view kPartsOfSpeech = " nvars";
    const std::vector<std::string> parts = Split(line, ' ');
    if (line.starts_with(' ') || parts.size() < 4) return;
    struct Synonym {
      std::string word, key;
      int frequency;  // how many times the word was found with this meaning
    };
    std::vector<Synonym> synonyms;
    const size_t count = std::stoul(parts[3], nullptr, 16);
    for (size_t i = 4; i + 1 < parts.size() && i < 4 + 2 * count; i += 2) {
      std::string word = parts[i].substr(0, parts[i].find('('));
      for (char& c : word) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
      if (!IsWord(word)) continue;
      const int number = std::stoi(parts[i + 1], nullptr, 16);
      const std::string meaning = word + '%' + std::to_string(kPartsOfSpeech.find(parts[2])) + ':' +
                                  parts[1] + (number < 10 ? ":0" : ":") + std::to_string(number);
      const auto found = frequencyOfMeaning_.find(meaning);
      synonyms.push_back(
          {word, MakeSpellingKey(word), found == frequencyOfMeaning_.end() ? 0 : found->second});
    }
    for (const Synonym& a : synonyms) {
      for (const Synonym& b : synonyms) {
        if (a.word != b.word && a.key == b.key) spellings_[{a.word, b.word, kind}] += b.frequency;
      }
    }
  }

  bool IsKnownInLowercase(const std::string& word) {
    return speller_.spell(word) || otherSpeller_.spell(word);
  }

  // Adds words that only the other speller knows, such as "neighbour", and different spellings of known
  // forms, such as "travelled". Doesn't change the roots of known words. Other forms are left out, because
  // each speller accepts forms that are almost always different words, such as "bing" for "be".
  void AddFormsFromOtherSpeller() {
    for (const auto& [word, counts] : words_) {
      const bool isNew = !speller_.spell(word) && otherSpeller_.spell(word);
      if (!isNew && !IsKnown(word)) continue;
      std::set<std::string> knownKeys;
      if (const auto known = stems_.find(word); known != stems_.end()) {
        for (const std::string& form : known->second.forms) knownKeys.insert(MakeSpellingKey(form));
      }
      for (int kind = 0; kind < kKinds; ++kind) {
        if (!counts[kind]) continue;
        for (const std::string& form : FindFormsInBothSpellers(word, static_cast<Kind>(kind))) {
          if (!isNew && !knownKeys.contains(MakeSpellingKey(form))) continue;
          stems_[word].forms.insert(form);
          if (!stems_.contains(form) && !exceptions_.contains(form)) stems_[form].root = word;
        }
      }
    }
  }

  // Returns false if a word usually has a different meaning. For example, "story" rarely means "storey".
  bool IsUsualMeaning(const std::string& word, int frequency) const {
    constexpr int kMinShare = 4, kRare = 8;  // at least a fourth of all occurrences, unless the word is rare
    const auto total = totalFrequency_.find(word);
    return total == totalFrequency_.end() || frequency * kMinShare + kRare >= total->second;
  }

  void AddOtherSpelling(const SpellingPair& pair) {
    if (exceptions_.contains(pair.word) || exceptions_.contains(pair.other)) return;
    if (!IsKnownInLowercase(pair.word) || !IsKnownInLowercase(pair.other)) return;
    std::set<std::string>& forms = stems_[pair.word].forms;
    const std::set<std::string>& otherForms = stems_[pair.other].forms;
    forms.insert(pair.other);
    for (const std::string& form : FindFormsInBothSpellers(pair.other, pair.kind)) {
      if (form != pair.word && otherForms.contains(form)) forms.insert(form);
    }
  }

  std::set<std::string> FindFormsInBothSpellers(const std::string& word, Kind kind) {
    const auto counts = words_.find(word);
    const int64_t weight = counts == words_.end() ? 0 : counts->second[kind];
    return FindForms(word, kind, weight, [&](const std::string& form) { return IsKnownInLowercase(form); });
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

  template <class IsKnownForm>
  std::set<std::string> FindForms(const std::string& word, Kind kind, int64_t weight, IsKnownForm isKnown) {
    std::set<std::string> forms;
    if (const auto irregular = irregular_.find(word); irregular != irregular_.end()) {
      for (const std::string& form : irregular->second[kind]) {
        if (IsWord(form)) forms.insert(form);
      }
    }
    for (const std::string& form : RegularForms(word, kind)) {
      // If a form that looks like a comparative is more frequent than the word, it is a different word. For
      // example, "number" isn't a form of "numb", and "after" isn't a form of "aft".
      const bool isOther = (kind == kAdjective || kind == kAdverb) && Weight(form) > weight;
      if (!isOther && !exceptions_.contains(form) && isKnown(form)) forms.insert(form);
    }
    forms.erase(word);
    return forms;
  }

  void AddForm(const std::string& word, const std::string& form, int64_t weight) {
    stems_[word].forms.insert(form);
    // A form that is much more frequent than the word is a root itself. For example, "evening" doesn't come
    // from "even".
    if (exceptions_.contains(form) || weight * 8 < Weight(form)) return;
    BestRoot& best = bestRoots_[form];
    if (weight > best.weight) best = {word, weight};
  }

  Hunspell speller_, otherSpeller_;
  std::set<std::string> exceptions_;  // words that look like forms of other words, but aren't
  std::map<std::string, std::array<int64_t, kKinds>> words_;
  std::map<std::string, std::array<std::set<std::string>, kKinds>> irregular_;
  std::unordered_map<std::string, int> frequencyOfMeaning_, totalFrequency_;
  // Maps words with the same meaning and different spellings to the frequency of `other` with this meaning.
  std::map<SpellingPair, int> spellings_;
  Stems stems_;
  std::map<std::string, BestRoot> bestRoots_;
};

}  // namespace

Stems MakeEnglishStems(const std::string& wordNetPath, const std::string& spellerPath,
                       const std::string& otherSpellerPath, const std::string& exceptionsPath) {
  return Maker(wordNetPath, spellerPath, otherSpellerPath, exceptionsPath).Make();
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
