// Users' changes to the word forms and synonyms in a dictionary. They are stored in a small text file,
// separate from the prepared files that are part of the product (word_form_and_synonym_file.h). This way, a
// change can be saved quickly, and the prepared files can be replaced with newer versions. Each line contains
// a change:
//
//   word, tab, type as a number, tab, text     the text was added
//   word, tab, "-", tab, text                  the text was removed
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/atomic_text_file.h"

namespace language {

struct AssociationEdit {
  std::string text;
  uint32_t type = 0;
  bool isRemoved = false;
};

class UserDictionary {
 public:
  UserDictionary() = default;
  explicit UserDictionary(std::string path) : file_(std::move(path)) {}

  const std::vector<AssociationEdit>& GetEdits(const std::string& word);

  // Stores a change for a word. It replaces an earlier change for the same text. Returns false if the file
  // can't be written.
  bool Set(const std::string& word, const AssociationEdit& edit);

  // After this call, `Set` keeps the changes in memory until `Save` writes all of them at once. This is much
  // faster if there are thousands of them.
  void PostponeSaving() { isSavingPostponed_ = true; }
  bool Save();

 private:
  using Words = std::map<std::string, std::vector<AssociationEdit>>;
  using Change = std::pair<std::string, AssociationEdit>;  // the string is from `MakeLexiconKey`
  static void Apply(const Change& change, Words& words);
  static Words Parse(std::string_view text);
  static std::string FormatAsText(const Words& words);

  platform::AtomicTextFile file_;
  Words words_;  // the keys are from `MakeLexiconKey`
  std::vector<Change> unsaved_;
  size_t appliedCount_ = 0;  // the number of unsaved changes that `words_` contains
  bool isSavingPostponed_ = false;
};

}  // namespace language
