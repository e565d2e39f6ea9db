// Collects the terms of some records and turns them into a run.
#pragma once

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "engine/index/record_positions.h"
#include "engine/index/term_run.h"

namespace engine {

// Every occurrence is noted in the order of the text. Once all are known, each term's share of the notes has
// an exact size, and one pass puts them where they belong.
class TermBatch {
 public:
  // Terms of one kind and field. The number stays valid.
  using Group = uint32_t;
  Group GetGroup(TermKind kind, const STAVID& field);

  void ReserveOccurrences(size_t count) { occurrences_.reserve(count); }  // there may be more

  // `record`: its number in the index update. Both are greater than those of the one before.
  void BeginRecord(uint32_t recordNumber, const storage::CTumbler& position);

  // A word at a place; 0: it keeps none. At the same or an earlier place than the one before in this record
  // it is the same occurrence again, and not noted. `sameValue`: that of the last call.
  void AddWord(Group group, common::Bytes value, uint32_t wordPosition, bool isSameValue = false);
  // A word of which only the records are counted.
  void AddWithoutPositions(Group group, common::Bytes value, bool isSameValue = false);
  // A number, a field: whatever has no more than a set of records.
  void Add(Group group, common::Bytes value);
  // The index must say of this term what it says at the end, be it that no record has it any more.
  void AddWithoutRecord(Group group, common::Bytes value) { FindTerm(group, value, false); }

  bool Empty() const { return terms_.empty(); }
  size_t GetMemory() const;

  std::vector<uint8_t> Finish();  // afterwards the batch is empty

 private:
  struct Term {
    uint32_t hash;
    uint32_t value;  // where it begins in `values_`
    uint32_t length;
    Group group;
    uint32_t recordCount = 0;
    uint32_t occurrenceCount = 0;  // noted ones
    uint32_t lastRecord = 0;       // counted from 1
    uint32_t lastPlace = 0;

    // A term that is only counted has records, but no notes.
    bool HasSet() const { return occurrenceCount || !recordCount; }
  };
  struct Occurrence {
    uint32_t term;
    uint32_t place;
  };
  struct Record {
    uint32_t number;
    uint32_t firstOccurrence;
  };

  Term& FindTerm(Group group, common::Bytes value, bool isSameValue);
  void Grow();
  bool AddToCurrentRecord(Term& term);
  void Note(Term& term, uint32_t wordPosition);
  std::vector<uint32_t> SortTerms() const;
  void WriteHits(const Term& term, const Occurrence* first, TermRunWriter& out);
  void EncodePositions(const Occurrence* begin, const Occurrence* end);

  std::vector<std::pair<TermKind, STAVID>> groups_;
  std::map<std::pair<TermKind, STAVID>, Group> groupNumbers_;
  std::vector<uint8_t> values_;
  std::vector<Term> terms_;
  std::vector<uint32_t> table_;                              // hash table: number of a term plus 1
  uint32_t lastHash_ = 0;                                    // of the last value alone
  std::vector<Occurrence> occurrences_, sortedOccurrences_;  // in the order of the text, and of the terms
  std::vector<Record> records_;
  RecordPositions positions_;
  std::vector<uint8_t> set_, frequencies_, offsets_;  // of the term that is being written
};

}  // namespace engine
