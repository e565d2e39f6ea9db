// The most common words of a language.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "common/bytes.h"
#include "language/collation.h"

namespace language {

// The first of them are stop words, which an index can leave out. The whole list also seeds the compression
// of stored text: every infobase made with it needs the very same list to be read again.
class CommonWords {
 public:
  CommonWords() = default;
  // The table must outlive this object.
  CommonWords(common::Bytes table, const Collation& collation);

  const char* Table() const { return table_; }  // null when there is none
  bool IsStopWord(std::string_view word, const Collation& collation) const;

 private:
  const char* table_ = nullptr;
  // The stop words that begin with one letter, and a bit for each length that one of them has.
  struct Group {
    std::vector<std::string_view> words;
    uint64_t lengths = 0;
  };
  static constexpr uint64_t LengthBit(size_t length) { return uint64_t{1} << (length < 63 ? length : 63); }
  std::array<Group, 256> stopWords_;  // by their letter in lower case
};

}  // namespace language
