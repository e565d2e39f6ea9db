// Finds out which record of the old edition each record of a new edition continues. Two such records are
// called a pair, and each of them is the partner of the other. Finding them only requires hashes, and no open
// infobase.
//
// The following rules are applied one after another. Except for rule 7, they only apply to records that have
// no partner yet:
//
//   1  The records have the same ID, which the source of the new edition has specified. No other rule applies
//      to such a record.
//   2  The records have the same words and are below the same headings. The words occur there only once in
//      each edition.
//   3  The records have the same words and are directly after or before a pair.
//   4  The records have the same words, which occur only once in each edition. After that, rule 3 is applied
//      again.
//   5  Rules 2 to 4 are applied again, but ignore capitalization and item numbers, because items are
//      often renumbered, and headings are often reformatted.
//   6  Rules 2 to 4 are applied again, but ignore capitalization and all numbers.
//   7  All headings are paired again. Of those that differ only in numbers and capital letters, the ones with
//      the most text in common are paired.
//   8  Between two pairs, records are paired if they have at least half of their words in common, or almost
//      all words of the shorter text.
//   9  Headings are paired if more than half of the texts directly below the new heading come from the
//      old one.
//
// If a text occurs several times, or is the same only if numbers are ignored, it may be a different text of
// the same kind, such as a new article. In this case, two records are only paired if they are next to a pair,
// or if they are between the same two pairs in both editions.
//
// Headings only continue headings, although their level may be different, and ordinary text only continues
// ordinary text.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "common/tavid.h"

namespace engine {

struct EditionRecord {
  STAVID id;
  uint64_t words = 0;  // hash of all words, or of the pictures if there are no words; 0 if there are neither
  uint64_t itemWords = 0;   // hash of the words in lowercase, without numbers at the beginning
  uint64_t plainWords = 0;  // hash of the words in lowercase, without any numbers
  uint32_t depth = 0;       // depth of the level; ordinary text has the greatest depth
  bool isChosen = false;    // whether the source of the new edition has specified the ID
};

struct Edition {
  std::vector<EditionRecord> records;  // in the order of the text
  uint32_t textDepth;                  // depth of ordinary text
  // Returns a sorted list with a hash of each word in a record. Upper and lower case don't matter.
  std::function<std::vector<uint32_t>(uint32_t record)> loadWords;
};

constexpr uint32_t kNoRecord = UINT32_MAX;

// For each record of the new edition, returns the number of the record in the old edition that it continues,
// or kNoRecord. Regularly calls `reportMatchedCount` with the number of new records that are finished.
std::vector<uint32_t> MatchRecords(const Edition& oldEdition, const Edition& newEdition,
                                   const std::function<void(uint32_t done)>& reportMatchedCount);

}  // namespace engine
