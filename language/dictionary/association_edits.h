// What users have changed in the prepared files of a dictionary. A small text file, so that a change costs
// little and the prepared files can be replaced by newer ones.
//
//   word, tab, type as a number, tab, text     added
//   word, tab, "-", tab, text                  taken out
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "platform/shared_text.h"

namespace language {

struct AssociationEdit {
  std::string text;
  uint32_t type = 0;
  bool isRemoved = false;
};

class AssociationEdits {
 public:
  AssociationEdits() = default;
  explicit AssociationEdits(std::string path) : file_(std::move(path)) {}

  const std::vector<AssociationEdit>& GetEdits(const std::string& word);

  // Puts the edit in place of the one that the word has for this text. False when the file can't be written.
  bool Set(const std::string& word, const AssociationEdit& edit);

 private:
  using Words = std::map<std::string, std::vector<AssociationEdit>>;
  static Words Parse(std::string_view text);
  static std::string Write(const Words& words);

  platform::SharedText file_;
  Words words_;  // by lexicon key
};

}  // namespace language
