// Spelling, word forms and synonyms of one language, from the files in one folder:
//
//   ZRMAIN.LEX, ZRMAIN.AFF   words and endings of the speller; without them nothing starts
//   ZRSTEM.LEX, ZRTHES.LEX   prepared forms and synonyms (lexicon.h); may be missing
//   ZREDIT.LEX               what users have added to the two and taken out (association_edits.h)
//
// The user's own words are a text file of their own, a line a word. It may be a list that somebody keeps by
// hand: only the lines of words that are added or removed change.
#pragma once

#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "language/dictionary/association_edits.h"
#include "language/dictionary/lexicon.h"
#include "language/dictionary/speller.h"
#include "language/nl.h"
#include "platform/shared_text.h"

namespace language {

struct Association {
  std::string text;
  uint32_t type;  // NL_ASSOCIATION_...
};

// What a dictionary asks of its language. Either may be empty.
struct DictionaryRules {
  // Plurals that a noun could have by the rules of the language.
  std::function<std::vector<std::string>(const std::string& word)> findPlurals;
  // Whether a word is one of the most frequent, and so rather meant than others.
  std::function<bool(const std::string& word)> isCommon;
};

// Any thread may call. Results are NL_ codes.
class Dictionary {
 public:
  explicit Dictionary(std::string folder, DictionaryRules rules = {})
      : folder_(std::move(folder)), rules_(std::move(rules)) {}

  // Counted. A path of user words replaces the one before it; an empty one leaves it. What is no
  // list of words is refused. A start that fails changes nothing.
  int32_t Start(const std::string& userWordsPath);
  void Stop();
  bool IsReady() const;

  bool IsKnownWord(const std::string& word);
  std::vector<std::string> Suggest(const std::string& word);  // nothing for a word that it knows

  // The word itself, its root, its forms and its synonyms, each once.
  std::vector<Association> GetAssociations(const std::string& word);

  int32_t AddWord(const std::string& word);
  int32_t RemoveWord(const std::string& word);
  int32_t AddAssociation(const std::string& word, const std::string& text, uint32_t type);
  int32_t RemoveAssociation(const std::string& word, const std::string& text);

 private:
  struct Stem {
    std::string root;  // empty: the word is one, or is not known
    std::vector<std::string> forms;
  };

  void RefreshUserWords();
  bool IsKnownNoun(const std::string& word);
  Stem FindStem(const std::string& word);
  Stem FindStemOfCompound(const std::string& word);
  std::vector<Association> List(const std::string& word);
  int32_t ChangeUserWords(const std::function<std::string(const std::string&)>& change);

  const std::string folder_;
  const DictionaryRules rules_;

  mutable std::mutex mutex_;
  uint32_t startCount_ = 0;
  Speller speller_;
  Lexicon stems_;
  Lexicon synonyms_;
  AssociationEdits edits_;
  platform::SharedText userFile_;
  std::set<std::string> userWords_;  // that the speller has been told
};

}  // namespace language
