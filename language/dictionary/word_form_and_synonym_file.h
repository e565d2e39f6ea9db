// The prepared files of a dictionary, which are created during the build. They are sorted and contain one
// line for each word. This way, several processes can share a file in memory, and find words with a binary
// search.
//
// Each line consists of a word and several texts. There is a tab before each text:
//
//   ZRSTEM.LEX   the root of the word (empty if the word is a root itself), then the forms of the word
//   ZRTHES.LEX   synonyms of the word, grouped by meaning
//
// The words are in lowercase. Text is Windows-1252.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/mapped_file.h"

namespace language {

// Converts a word to lowercase. Words are compared in this form.
std::string MakeLexiconKey(std::string_view word);

class WordFormAndSynonymFile {
 public:
  // Returns false if there is no such file. No words are found in this case.
  bool Open(const std::string& path) { return file_.Open(path); }
  void Close() { file_ = {}; }

  // Returns the texts for a word. They are valid while the file is open.
  std::vector<std::string_view> Find(std::string_view word) const;

 private:
  platform::MappedFile file_;
};

}  // namespace language
