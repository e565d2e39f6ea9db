// The most common words of a language.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "language/collation.h"

namespace language {

// The first words in the list are stop words, which don't need to be indexed. The whole list is also used to
// compress stored text. An infobase can only be read with exactly the same list that was used to write it.
class CommonWords {
 public:
  CommonWords() = default;
  // The table must outlive this object.
  CommonWords(common::Bytes table, const Collation& collation);

  const char* Table() const { return table_; }  // null if there is no table
  bool IsStopWord(std::string_view word, const Collation& collation) const;

 private:
  const char* table_ = nullptr;
  // The stop words that begin with a certain letter. `lengths` has one bit for each length that occurs.
  struct Group {
    std::vector<std::string_view> words;
    uint64_t lengths = 0;
  };
  static constexpr uint64_t LengthBit(size_t length) { return uint64_t{1} << (length < 63 ? length : 63); }
  std::array<Group, 256> stopWords_;  // indexed by the first letter in lowercase
};

}  // namespace language
