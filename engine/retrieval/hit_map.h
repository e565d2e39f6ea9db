// Where the hits of a query stand in the text of one record, and the words around them.
//
// Characters are counted as the record parser counts them: codes for breaks count as one.
#pragma once

#include <vector>

#include "engine/retrieval/hit_list.h"

namespace retrieval {

struct TextSpan {
  uint32_t start, end;  // behind its last character
  friend bool operator==(const TextSpan&, const TextSpan&) = default;
};

class CHitMap {
 public:
  struct Hit : TextSpan {
    uint32_t firstWord;  // number of its first word
    uint32_t wordCount;  // how many it covers
  };

  // `isMerged`: it goes on with the hit before it when that ends at the word before.
  void AddHit(const Hit& hit, bool isMerged);

  // In the order of the text, apart from one another.
  const std::vector<Hit>& GetHits() const { return hits_; }

 private:
  std::vector<Hit> hits_;
};

// `terms` are hits wherever they stand; `offsets` are the numbers of further words, in order.
CHitMap FindHits(SearchedInfobase& infobase, common::Bytes text, const CHitList* terms,
                 std::vector<uint32_t> offsets);

// The hits with up to `width` words before and behind each, but never across the end of a paragraph.
std::vector<TextSpan> FindKeyWords(SearchedInfobase& infobase, common::Bytes text, const CHitMap& hits,
                                   uint32_t contextWords);

}  // namespace retrieval
