// The prepared files of a dictionary: a line a word, sorted, so that several processes share one mapped copy
// and find a word by halves.
//
//   word, then a tab before every further text
//
//   ZRSTEM.LEX   the word's root (nothing when the word is one), then the forms that it has itself
//   ZRTHES.LEX   its synonyms, those of one meaning together
//
// Words are in small letters. Text is in the code page of stored text.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/mapped_file.h"

namespace language {

// The form in which words are compared: small letters.
std::string MakeLexiconKey(std::string_view word);

class Lexicon {
 public:
  // False when there is no such file; then no word is found.
  bool Open(const std::string& path) { return file_.Open(path); }
  void Close() { file_ = {}; }

  // What stands behind the word. Valid while the lexicon is open.
  std::vector<std::string_view> Find(std::string_view word) const;

 private:
  platform::MappedFile file_;
};

}  // namespace language
