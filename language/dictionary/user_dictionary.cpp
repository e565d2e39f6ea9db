/*
 * Keeps a user's edits in a map from lexicon key to a list of edits. A query rebuilds the map from
 * the file when Refresh returns true, then lays the unsaved edits over it. A save applies the same
 * edits to the text that ChangeText passes in, not to the map. Both paths go through Apply, so
 * pending and saved edits replace earlier ones by the same rule.
 */
#include "language/dictionary/user_dictionary.h"

#include <algorithm>
#include <cerrno>
#include <charconv>

#include "language/dictionary/word_form_and_synonym_file.h"

namespace language {

UserDictionary::Words UserDictionary::Parse(std::string_view text) {
  Words words;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    const size_t type = line.find('\t');
    // Without a first tab, npos + 1 would wrap to 0 and the search would start over, hence the
    // check.
    const size_t word = type == line.npos ? type : line.find('\t', type + 1);
    if (word == line.npos) continue;
    AssociationEdit edit{.text = std::string(line.substr(word + 1))};
    edit.isRemoved = line[type + 1] == '-';
    // For "-" no number can be read, so the type stays 0.
    std::from_chars(&line[type + 1], &line[word], edit.type);
    words[std::string(line.substr(0, type))].push_back(std::move(edit));
  }
  return words;
}

std::string UserDictionary::FormatAsText(const Words& words) {
  std::string text;
  for (const auto& [word, edits] : words) {
    for (const AssociationEdit& edit : edits) {
      text += word + "\t" + (edit.isRemoved ? "-" : std::to_string(edit.type)) + "\t" + edit.text + "\n";
    }
  }
  return text;
}

void UserDictionary::Apply(const Change& change, Words& words) {
  const auto& [word, edit] = change;
  std::vector<AssociationEdit>& edits = words[word];
  // Texts are compared by key, so an edit for "Ran" replaces an earlier one for "ran".
  std::erase_if(
      edits, [key = MakeLexiconKey(edit.text)](const auto& old) { return MakeLexiconKey(old.text) == key; });
  edits.push_back(edit);
}

// The result refers to the map or to the shared empty list. Don't keep it beyond the next call,
// which may rebuild the map.
const std::vector<AssociationEdit>& UserDictionary::GetEdits(const std::string& word) {
  static const std::vector<AssociationEdit> none;
  if (file_.Refresh()) {
    words_ = Parse(file_.Get());
    // The new map lacks the unsaved edits, so all of them must be applied again.
    appliedCount_ = 0;
  }
  while (appliedCount_ < unsaved_.size()) Apply(unsaved_[appliedCount_++], words_);
  const auto found = words_.find(MakeLexiconKey(word));
  return found == words_.end() ? none : found->second;
}

bool UserDictionary::Set(const std::string& word, const AssociationEdit& edit) {
  unsaved_.emplace_back(MakeLexiconKey(word), edit);
  // While saving is postponed, true only means that the edit is queued; a write error shows up in
  // Save.
  return isSavingPostponed_ || Save();
}

bool UserDictionary::Save() {
  isSavingPostponed_ = false;
  const std::vector<Change> changes = std::exchange(unsaved_, {});
  if (changes.empty()) return true;
  const bool isSaved = file_.ChangeText(0644, [&](const std::string& text) {
    Words words = Parse(text);
    for (const Change& change : changes) Apply(change, words);
    return FormatAsText(words);
  });
  // Read the file again before the next query, because `words_` may contain changes that couldn't be saved.
  const int error = errno;
  file_ = platform::AtomicTextFile(file_.GetPath());
  errno = error;
  return isSaved;
}

}  // namespace language
