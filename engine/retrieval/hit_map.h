// Finds the hits of a query in the text of a record, and the words around them.
//
// Character positions are counted as in engine/text/word_and_value_parser.h, where the code for a break is
// one character.
#pragma once

#include <vector>

#include "engine/retrieval/hit_list.h"

namespace retrieval {

struct TextSpan {
  uint32_t start, end;  // `end` is the position after the last character
  friend bool operator==(const TextSpan&, const TextSpan&) = default;
};

class CHitMap {
 public:
  struct Hit : TextSpan {
    uint32_t firstWord;  // number of the hit's first word in the record, starting with 1
    uint32_t wordCount;  // number of words in the hit
  };

  // If `isMerged` is set, the hit is combined with the one before it, unless there are other words between
  // them.
  void AddHit(const Hit& hit, bool isMerged);

  // Returns the hits in the order of the text. They don't overlap.
  const std::vector<Hit>& GetHits() const { return hits_; }

 private:
  std::vector<Hit> hits_;
};

// Finds the hits in a text. `terms` are hits wherever they occur, and can be null. `hitOffsets` contains the
// word positions of all other hits in increasing order.
CHitMap FindHits(QueryBackend& infobase, common::Bytes text, const CHitList* terms,
                 std::vector<uint32_t> hitOffsets);

// Returns the hits with up to `contextWords` words before and after each of them. These words are always from
// the same paragraph as the hit.
std::vector<TextSpan> FindKeyWordsInContext(QueryBackend& infobase, common::Bytes text, const CHitMap& hits,
                                            uint32_t contextWords);

}  // namespace retrieval
