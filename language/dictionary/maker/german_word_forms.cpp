#include <algorithm>

#include "language/dictionary/maker/dictionary_file_writer.h"
#include "language/dictionary/word_form_and_synonym_file.h"
#include "platform/code_page.h"

namespace language::maker {
namespace {

// The speller's flags for endings that inflect a word. Other endings create new words or parts of compounds.
constexpr std::string_view kInflectionFlags = "ENPpRSTqQfACDIXYZWO";
// Flags for endings that create new words, such as "Wohnung" and "Lehrerin". In the speller's files, these
// flags also create the plurals of these words. Here, the plurals are created with one of kInflectionFlags or
// with kFemalePluralFlag instead.
constexpr std::string_view kDerivationFlags = "JF";
constexpr char kFemalePluralFlag = '+';  // not one of the speller's flags; for plurals such as "Lehrerinnen"
constexpr char kInfinitiveFlag = 'I';    // for forms such as "reiche"; also used for some participles
constexpr char kParticipleFlag = 'D';    // for forms such as "reichend"; not used for past participles, but
                                         // missing for some infinitives
// Flags for words that exist only inside compounds or with an ending, or that are misspelled.
constexpr std::string_view kExcludedFlags = "ohd";

// Prefixes that always stay with their verb. All others, such as "ein" in "einreichen", come from the
// speller's file, which contains infinitives such as "einzureichen".
constexpr std::string_view kInseparablePrefixes[] = {"",     "be",   "ent",   "er",  "ge",    "hinter",
                                                     "miss", "über", "unter", "ver", "wider", "zer"};

std::string ToWindows1252(std::string_view text) {
  return platform::FromUtf8(text);
}

bool HasAny(std::string_view flags, std::string_view some) {
  return flags.find_first_of(some) != std::string_view::npos;
}

// A rule for an ending from the speller's files, such as "SFX p aus äuser [hH]aus". If the end of a word
// matches the condition ("[hH]aus"), `cut` ("aus") is replaced with `add` ("äuser").
struct Ending {
  char flag;
  std::string cut, add;
  std::vector<std::string> condition;  // a set for each character; "^" at its beginning means "not in this
                                       // set", and "." is any character
};

std::vector<std::string> ReadCondition(const std::string& text) {
  std::vector<std::string> sets;
  for (size_t at = 0; at < text.size(); ++at) {
    if (text[at] != '[') {
      sets.emplace_back(1, text[at]);
      continue;
    }
    const size_t end = std::min(text.find(']', at), text.size());
    sets.push_back(text.substr(at + 1, end - at - 1));
    at = end;
  }
  return sets;
}

bool Applies(const Ending& ending, const std::string& word) {
  if (!word.ends_with(ending.cut) || word.size() < ending.condition.size()) return false;
  size_t at = word.size() - ending.condition.size();
  return std::all_of(ending.condition.begin(), ending.condition.end(), [&](const std::string& set) {
    const char c = word[at++];
    if (set == ".") return true;
    return set[0] == '^' ? set.find(c, 1) == set.npos : set.find(c) != set.npos;
  });
}

std::string WithEnding(const std::string& word, const Ending& ending) {
  return word.substr(0, word.size() - ending.cut.size()) + ending.add;
}

bool IsNoun(const std::string& word) {
  return MakeLexiconKey(word) != word;
}

// Replaces the last umlaut in a word with a, o or u. Returns an empty string if there is no umlaut.
std::string WithoutUmlaut(std::string word) {
  static const std::string umlauts = ToWindows1252("äöüÄÖÜ");
  const size_t at = word.find_last_of(umlauts);
  if (at == word.npos) return {};
  word[at] = "aouAOU"[umlauts.find(word[at])];
  return word;
}

class Maker {
 public:
  Maker(const std::string& speller, const std::string& irregularWords, const std::string& ambiguousForms,
        const std::string& ownWords) {
    for (const std::string_view prefix : kInseparablePrefixes) prefixes_.insert(ToWindows1252(prefix));
    ForEachLine(ownWords, [&](const std::string& line) {
      if (!line.starts_with('#')) exceptions_.merge(SetOf(Split(ToWindows1252(line), ' ')));
    });
    ForEachLine(speller + ".aff", [&](const std::string& line) {
      std::vector<std::string> parts;
      for (const std::string& part : Split(ToWindows1252(line), ' ')) {
        for (std::string& piece : Split(part, '\t')) parts.push_back(std::move(piece));
      }
      if (parts.size() < 5 || parts[0] != "SFX") return;
      const auto text = [&](size_t i) { return parts[i] == "0" ? std::string() : parts[i]; };
      const Ending ending{parts[1][0], text(2), text(3), ReadCondition(parts[4])};
      if (HasAny(kInflectionFlags, parts[1])) endings_.push_back(ending);
      const bool isNewWord = ending.add.ends_with("ung") || ending.add == "in";
      if (HasAny(kDerivationFlags, parts[1]) && isNewWord) derivations_.push_back(ending);
    });
    endings_.push_back({kFemalePluralFlag, "", "nen", {"i", "n"}});
    ForEachLine(speller + ".dic", [&](const std::string& line) { AddEntry(ToWindows1252(line)); });
    for (const auto& [word, flags] : entries_) AddSeparableVerb(word, flags);
    ForEachLine(irregularWords, [&](const std::string& line) {
      if (!line.starts_with('#')) AddIrregular(Split(ToWindows1252(line), ' '));
    });
    ForEachLine(ambiguousForms, [&](const std::string& line) {
      if (!line.starts_with('#')) ambiguousForms_.push_back(Split(ToWindows1252(line), ' '));
    });
    for (const auto& [word, flags] : entries_) {
      if (IsNoun(word)) {
        AddPlural(word, flags);
      } else {
        AddParticiple(word, flags);
        AddComparison(word, flags);
      }
    }
  }

  Stems Make() {
    for (const auto& [word, flags] : entries_) {
      const auto link = roots_.find(word);
      const std::string& root = link == roots_.end() ? word : link->second;
      AddForm(root, word, root == word ? 4 : 5);
      const int weight = IsNoun(word) ? 3 : HasAny(flags, "IXYZ") ? 2 : 1;
      for (const Ending& ending : endings_) {
        if (flags.find(ending.flag) == flags.npos || !Applies(ending, word)) continue;
        AddForm(root, WithEnding(word, ending), weight);
      }
    }
    for (const auto& [form, best] : bestRoots_) {
      if (MakeLexiconKey(best.root) != form) stems_[form].root = best.root;
    }
    for (const std::vector<std::string>& words : ambiguousForms_) {
      for (size_t i = 1; i < words.size(); ++i) AddAmbiguousForm(words[0], words[i]);
    }
    return std::move(stems_);
  }

 private:
  struct BestRoot {
    std::string root;
    int weight = 0;
  };

  static std::set<std::string> SetOf(const std::vector<std::string>& words) {
    return {words.begin(), words.end()};
  }

  void AddEntry(const std::string& line) {
    const size_t slash = line.find('/');
    const std::string word = line.substr(0, slash);
    const std::string flags = slash == line.npos ? "" : line.substr(slash + 1);
    if (word.size() < 2 || HasAny(flags, kExcludedFlags) || HasAny(word, "0123456789.")) return;
    entries_[word] += flags;
    for (const Ending& ending : derivations_) {
      if (flags.find(ending.flag) == flags.npos || !Applies(ending, word) || !IsNoun(word)) continue;
      entries_[WithEnding(word, ending)] += ending.flag == 'J' ? 'P' : kFemalePluralFlag;
    }
    if (HasAny(flags, "V")) entries_["ver" + word] += flags;
    if (HasAny(flags, "U")) entries_["un" + word] += flags;
  }

  void Link(const std::string& form, const std::string& root) {
    if (form != root && entries_.contains(form) && !IsException(form)) roots_.emplace(form, root);
  }

  bool HasFlag(const std::string& word, char flag) const {
    const auto entry = entries_.find(word);
    return entry != entries_.end() && entry->second.find(flag) != word.npos;
  }

  // If the word is an infinitive such as "einzureichen", stores "einreichen" as its root, and "ein" as a
  // prefix. Some words of this form are verbs themselves, such as "hinzuziehen".
  void AddSeparableVerb(const std::string& word, const std::string& flags) {
    constexpr std::string_view kMiddle = "zu";
    if (flags.find(kInfinitiveFlag) != flags.npos) return;
    for (size_t at = word.find(kMiddle, 1); at != word.npos; at = word.find(kMiddle, at + 1)) {
      const std::string prefix = word.substr(0, at), verb = word.substr(at + kMiddle.size());
      if (!HasFlag(prefix + verb, kInfinitiveFlag)) continue;
      prefixes_.insert(prefix);
      Link(word, prefix + verb);
    }
  }

  void AddIrregular(const std::vector<std::string>& words) {
    for (const std::string& prefix : prefixes_) {
      const std::string root = prefix + words[0];
      if (!entries_.contains(root)) continue;
      for (size_t i = 1; i < words.size(); ++i) {
        Link(prefix + words[i], root);
        if (prefix.empty() || !words[i].starts_with("ge")) continue;
        // For example, "verlegen" isn't a form of "verliegen", although "gelegen" is a form of "liegen".
        const std::string participle = prefix + words[i].substr(2);
        if (!HasFlag(participle, kParticipleFlag)) Link(participle, root);
      }
    }
  }

  // Stores the verb as the root of its participles. For example, "fragen" is the root of "gefragt", and
  // "anfragen" is the root of "angefragt".
  void AddParticiple(const std::string& word, const std::string& flags) {
    if (!HasAny(flags, "I") || !word.ends_with("n")) return;
    const std::string stem = word.substr(0, word.size() - (word.ends_with("en") ? 2 : 1));
    for (const std::string& prefix : prefixes_) {
      if (!stem.starts_with(prefix)) continue;
      const std::string participle = prefix + "ge" + stem.substr(prefix.size());
      Link(participle + "t", word);
      Link(participle + "et", word);
    }
  }

  // If the word is a plural with an umlaut, such as "Häuser" or "Väter", stores the singular as its root. The
  // speller's file contains these plurals as separate words.
  void AddPlural(const std::string& word, const std::string& flags) {
    const std::string plain = WithoutUmlaut(word);
    if (plain.empty() || HasAny(flags, "STPEpRFJ") || IsException(word)) return;
    for (const std::string_view ending : {"er", "e", ""}) {
      const std::string root = plain.substr(0, plain.size() - ending.size());
      if (word.ends_with(ending) && root.size() > 2 && IsNoun(root) && entries_.contains(root)) {
        return Link(word, root);
      }
    }
  }

  // If the word is a comparative or superlative with an umlaut, such as "älter" or "größte", stores the basic
  // form of the adjective as its root.
  void AddComparison(const std::string& word, const std::string& flags) {
    const std::string plain = WithoutUmlaut(word);
    if (plain.empty() || !HasAny(flags, "A")) return;
    for (const std::string_view ending : {"este", "ste", "te", "er"}) {
      if (!word.ends_with(ending)) continue;
      const auto root = entries_.find(plain.substr(0, plain.size() - ending.size()));
      if (root != entries_.end() && HasAny(root->second, "A")) return Link(word, root->first);
    }
  }

  bool IsException(const std::string& word) const {
    const std::string key = MakeLexiconKey(word);
    return std::any_of(exceptions_.begin(), exceptions_.end(),
                       [&](const std::string& own) { return key.ends_with(own); });
  }

  // Unlike AddForm, doesn't change the root of a form that is already known.
  void AddAmbiguousForm(const std::string& root, const std::string& form) {
    stems_[MakeLexiconKey(root)].forms.insert(form);
    Stem& own = stems_[MakeLexiconKey(form)];
    const bool isOtherWord = own.root.empty() && !own.forms.empty();  // for example, "weiß" is also a color
    if (own.root.empty() && !isOtherWord) own.root = root;
    if (!own.root.empty() && own.root != root) own.forms.insert(root);
  }

  void AddForm(const std::string& root, const std::string& form, int weight) {
    const std::string key = MakeLexiconKey(form);
    if (exceptions_.contains(key)) return;
    if (form != root) stems_[MakeLexiconKey(root)].forms.insert(form);
    BestRoot& best = bestRoots_[key];
    if (weight > best.weight) best = {root, weight};
  }

  std::set<std::string> exceptions_;
  std::set<std::string> prefixes_;  // of verbs; includes the empty string
  std::vector<Ending> endings_;
  std::vector<Ending> derivations_;
  std::map<std::string, std::string> entries_;  // words with their flags
  std::map<std::string, std::string> roots_;    // maps each word that is a form of another word to its root
  std::vector<std::vector<std::string>> ambiguousForms_;  // lists of a word and its forms
  Stems stems_;
  std::map<std::string, BestRoot> bestRoots_;
};

}  // namespace

Stems MakeGermanStems(const std::string& spellerPath, const std::string& irregularWordsPath,
                      const std::string& ambiguousFormsPath, const std::string& exceptionsPath) {
  return Maker(spellerPath, irregularWordsPath, ambiguousFormsPath, exceptionsPath).Make();
}

}  // namespace language::maker
