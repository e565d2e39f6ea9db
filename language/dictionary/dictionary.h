// Spelling, word forms and synonyms for a language. They are stored in several files in one folder:
//
//   ZRMAIN.LEX, ZRMAIN.AFF   words and endings for the spell checker; required
//   ZRSTEM.LEX, ZRTHES.LEX   prepared word forms and synonyms (word_form_and_synonym_file.h); optional
//   ZREDIT.LEX               users' changes to word forms and synonyms (user_dictionary.h)
//
// In addition, each user can have a text file with their own words, one on each line. The user may also edit
// this file by hand. Therefore, when a word is added or removed, all other lines remain unchanged.
#pragma once

#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "language/dictionary/speller.h"
#include "language/dictionary/user_dictionary.h"
#include "language/dictionary/word_form_and_synonym_file.h"
#include "language/language_module_interface.h"
#include "platform/atomic_text_file.h"

namespace language {

struct Association {
  std::string text;
  uint32_t type;  // an NL_ASSOCIATION_ constant
};

// Rules that are different in each language. Each function may be empty.
struct DictionaryRules {
  // Returns plurals that a noun may have according to the rules of the language.
  std::function<std::vector<std::string>(const std::string& word)> findPlurals;
  // Reports whether a word in lowercase is one of the most frequent words. Such words are suggested before
  // most others.
  std::function<bool(const std::string& word)> isCommon;
};

// All functions can be called from any thread. Those that return int32_t return an NL_ result code.
class Dictionary {
 public:
  explicit Dictionary(std::string folder, DictionaryRules rules = {})
      : folder_(std::move(folder)), rules_(std::move(rules)) {}

  // For each successful call to Start, Stop must be called once. `userWordsPath` specifies the file that
  // contains the user's words from now on. If it is empty, the current file remains in use. Returns
  // NL_DICTIONARY_REFUSED if the file isn't a list of words. If Start fails, nothing changes.
  int32_t Start(const std::string& userWordsPath);
  void Stop();
  bool IsReady() const;

  bool IsKnownWord(const std::string& word);
  std::vector<std::string> Suggest(const std::string& word);  // returns nothing if the word is known

  // Returns the word itself, its root, its forms and its synonyms, without duplicates.
  std::vector<Association> GetAssociations(const std::string& word);

  int32_t AddWord(const std::string& word);
  int32_t RemoveWord(const std::string& word);
  int32_t AddAssociation(const std::string& word, const std::string& text, uint32_t type);
  int32_t RemoveAssociation(const std::string& word, const std::string& text);
  // Between these calls, added and removed associations are kept in memory.
  void PostponeSaving();
  int32_t SaveAssociations();

 private:
  struct Stem {
    std::string root;  // empty if the word is a root itself, or if it isn't known
    std::vector<std::string> forms;
  };

  void RefreshUserWords();
  bool IsKnownNoun(const std::string& word);
  bool IsOtherWord(const std::string& plural, const std::string& word, const Stem& stem) const;
  Stem FindStem(const std::string& word);
  Stem FindStemOfCompound(const std::string& word);
  std::vector<Association> ListAssociations(const std::string& word);
  int32_t ChangeUserWords(const std::function<std::string(const std::string&)>& change);

  const std::string folder_;
  const DictionaryRules rules_;

  mutable std::mutex mutex_;
  uint32_t startCount_ = 0;
  Speller speller_;
  WordFormAndSynonymFile stems_;
  WordFormAndSynonymFile synonyms_;
  UserDictionary edits_;
  platform::AtomicTextFile userFile_;
  std::set<std::string> userWords_;  // words that have been added to `speller_`
};

}  // namespace language
