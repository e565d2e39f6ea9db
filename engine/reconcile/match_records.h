// Finds for each record of a new edition the one of the old edition that it continues. Works on hashes,
// without an infobase.
//
// These rules are tried one after another, each on the records that have no partner yet:
//
//   the same ID, if the source of the new edition has chosen it; no other rule applies to such a record
//   the same words below the same headings, if they stand there only once in each edition
//   the same words directly behind or before a pair
//   the same words, if they stand only once in each edition; then again directly beside pairs
//   all this again without capitals and the number of an item, since items are numbered anew and headings
//   change their look
//   all this again without any number
//   of headings that differ only in these ways: those with the most text in common
//   between two pairs: at least half of the words, or nearly all of the shorter text
//   of headings: the one from which more than half of the texts right below come
//
// What stands several times, or is the same only without its numbers, may be another of its kind, such as a
// new article. It continues a record that is not beside it only between the partners of the nearest pairs.
//
// A heading only continues a heading, of any level, and ordinary text only ordinary text.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "common/tavid.h"

namespace engine {

struct EditionRecord {
  STAVID id;
  uint64_t words = 0;       // a hash of all of them, or without any of the pictures; 0: there is neither
  uint64_t itemWords = 0;   // the same without numbers at the start, all in small letters
  uint64_t plainWords = 0;  // the same without any number, all in small letters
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

// Returns for each record of the new edition its number in the old one, or kNoRecord. Calls `report` now and
// then with the number of new records that are finished.
std::vector<uint32_t> MatchRecords(const Edition& oldEdition, const Edition& newEdition,
                                   const std::function<void(uint32_t done)>& reportProgress);

}  // namespace engine
