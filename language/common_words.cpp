// The table contains words that end with a NUL, beginning with the most frequent one. An empty word ends the
// table. If the first word is a number other than 0, it specifies how many stop words follow. Otherwise, the
// first 50 words are stop words.
#include "language/common_words.h"

#include <charconv>

namespace language {

namespace {
constexpr size_t kDefaultStopWords = 50;
}

CommonWords::CommonWords(common::Bytes table, const Collation& collation)
    : table_(reinterpret_cast<const char*>(table.data())) {
  std::vector<std::string_view> words;
  for (common::ByteReader reader(table);;) {
    const char* word = reinterpret_cast<const char*>(reader.Position());
    while (reader.ReadU8() != 0) {
    }
    words.emplace_back(word);
    if (words.back().empty()) break;
  }
  words.pop_back();

  size_t stopWords = kDefaultStopWords, first = 0;
  if (!words.empty()) {
    size_t count = 0;
    std::from_chars(words[0].data(), words[0].data() + words[0].size(), count);
    if (count != 0) {
      stopWords = count;
      first = 1;
    }
  }
  for (size_t i = first; i < words.size() && i - first < stopWords; ++i) {
    Group& group = stopWords_[collation.ToLower(static_cast<uint8_t>(words[i][0]))];
    group.words.push_back(words[i]);
    group.lengths |= LengthBit(words[i].size());
  }
}

bool CommonWords::IsStopWord(std::string_view word, const Collation& collation) const {
  if (word.empty()) return false;
  const Group& group = stopWords_[collation.ToLower(static_cast<uint8_t>(word[0]))];
  if (!(group.lengths & LengthBit(word.size()))) return false;
  for (std::string_view stopWord : group.words)
    if (stopWord.size() == word.size() && collation.EqualIgnoringCase(stopWord, word)) return true;
  return false;
}

}  // namespace language
