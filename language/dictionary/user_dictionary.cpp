#include "language/dictionary/user_dictionary.h"

#include <algorithm>
#include <charconv>

#include "language/dictionary/word_form_and_synonym_file.h"

namespace language {

UserDictionary::Words UserDictionary::Parse(std::string_view text) {
  Words words;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    const size_t type = line.find('\t');
    const size_t word = type == line.npos ? type : line.find('\t', type + 1);
    if (word == line.npos) continue;
    AssociationEdit edit{.text = std::string(line.substr(word + 1))};
    edit.isRemoved = line[type + 1] == '-';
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

const std::vector<AssociationEdit>& UserDictionary::GetEdits(const std::string& word) {
  static const std::vector<AssociationEdit> none;
  if (file_.Refresh()) words_ = Parse(file_.Get());
  const auto found = words_.find(MakeLexiconKey(word));
  return found == words_.end() ? none : found->second;
}

bool UserDictionary::Set(const std::string& word, const AssociationEdit& edit) {
  return file_.ChangeText(0644, [&](const std::string& text) {
    Words words = Parse(text);
    std::vector<AssociationEdit>& edits = words[MakeLexiconKey(word)];
    std::erase_if(edits, [key = MakeLexiconKey(edit.text)](const auto& old) {
      return MakeLexiconKey(old.text) == key;
    });
    edits.push_back(edit);
    return FormatAsText(words);
  });
}

}  // namespace language
