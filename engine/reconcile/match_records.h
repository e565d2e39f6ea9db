// Which records of a new edition are those of the edition before it. Knows no infobase.
//
// Pairs are found in this order, each with what is still without a partner:
//
//   the same ID, where the new edition's source has chosen it: such a record is found by nothing else
//   the same words below the same headings, when they stand there once in each edition
//   the same words beside a pair, behind it and before it
//   the same words, when they stand once in each edition; then once more beside pairs
//   all this again without numbers and capitals: items are numbered anew, headings get another look
//   between two pairs: half of the words
//
// A heading continues headings only, of whatever level, and ordinary text only ordinary text.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "common/tavid.h"

namespace engine {

struct EditionRecord {
  STAVID id;
  uint64_t words = 0;       // a hash of all of them; 0: an empty record, which is only found beside others
  uint64_t plainWords = 0;  // the same without numbers, and whatever is a capital
  uint32_t depth = 0;       // of its level; ordinary text is the deepest
  bool isChosen = false;    // by the source, in the new edition
};

struct Edition {
  std::vector<EditionRecord> records;  // in order
  uint32_t textDepth;                  // of ordinary text
  // A hash of each word of a record, sorted; capitals do not count.
  std::function<std::vector<uint32_t>(uint32_t record)> loadWords;
};

constexpr uint32_t kNoRecord = UINT32_MAX;

// For each record of the new edition its number in the old one, or kNoRecord. `report` hears now and then how
// many of the new records are done with.
std::vector<uint32_t> MatchRecords(const Edition& before, const Edition& now,
                                   const std::function<void(uint32_t done)>& report);

}  // namespace engine
