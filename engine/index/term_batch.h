// Collects the terms of some records and converts them to a run (sorted_term_run.h).
#pragma once

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "engine/index/record_number_to_position_map.h"
#include "engine/index/sorted_term_run.h"

namespace engine {

// Collects the terms of some records. First, the batch stores all occurrences in the order of the text. When
// the text is complete, the number of occurrences of each term is known, so they can be sorted by term in a
// single pass.
class TermBatch {
 public:
  // Identifies all terms of one kind and field. The number remains valid as long as the batch exists.
  using Group = uint32_t;
  Group GetGroup(TermKind kind, const STAVID& field);

  void ReserveOccurrences(size_t count) { occurrences_.reserve(count); }  // the actual number may be higher

  // `recordNumber` identifies the record in the index update. The number and the position must be higher than
  // those of the previous record.
  void BeginRecord(uint32_t recordNumber, const storage::CTumbler& position);

  // Adds a word. `wordPosition` is 0 if the index doesn't store its position. If the same word was already
  // added to this record at this position or a higher one, this occurrence has been added before, and the
  // call is ignored. To save time, set `isSameValue` if `value` is the same as in the previous call.
  void AddWord(Group group, common::Bytes value, uint32_t wordPosition, bool isSameValue = false);
  // Adds a word for which the index stores only how many records contain it.
  void AddTermWithoutPositions(Group group, common::Bytes value, bool isSameValue = false);
  // Adds a number, a field, or another term for which the index stores only which records contain it.
  void Add(Group group, common::Bytes value);
  // Adds a term that was removed from a record. The index entry of the term is then updated, even if no
  // record contains the term any more.
  void AddTermWithoutRecord(Group group, common::Bytes value) { FindTerm(group, value, false); }

  bool Empty() const { return terms_.empty(); }
  size_t GetMemoryUsed() const;

  std::vector<uint8_t> EncodeTerms();  // afterwards, the batch is empty

 private:
  struct Term {
    uint32_t hash;
    uint32_t value;  // offset in `values_`
    uint32_t length;
    Group group;
    uint32_t recordCount = 0;
    uint32_t occurrenceCount = 0;  // number of entries in `occurrences_`
    uint32_t lastRecord = 0;       // index in `records_` plus 1
    uint32_t lastPosition = 0;

    // Reports whether the index stores the set of records for this term. If it stores only their number, the
    // term has records, but no occurrences.
    bool HasRecordSet() const { return occurrenceCount || !recordCount; }
  };
  struct Occurrence {
    uint32_t term;
    uint32_t position;
  };
  struct Record {
    uint32_t number;
    uint32_t firstOccurrence;
  };

  Term& FindTerm(Group group, common::Bytes value, bool isSameValue);
  void GrowHashTable();
  bool AddToCurrentRecord(Term& term);
  void Note(Term& term, uint32_t wordPosition);
  std::vector<uint32_t> GetSortedTermIndexes() const;
  void WriteHits(const Term& term, const Occurrence* first, TermRunWriter& out);
  void EncodePositions(const Occurrence* begin, const Occurrence* end);

  std::vector<std::pair<TermKind, STAVID>> groups_;
  std::map<std::pair<TermKind, STAVID>, Group> groupNumbers_;
  std::vector<uint8_t> values_;
  std::vector<Term> terms_;
  std::vector<uint32_t> table_;  // hash table; contains the index of a term plus 1
  uint32_t lastHash_ = 0;        // hash of the value in the previous call, not including the group
  // `occurrences_` is in the order of the text, and `sortedOccurrences_` is sorted by term.
  std::vector<Occurrence> occurrences_, sortedOccurrences_;
  std::vector<Record> records_;
  RecordNumberToPositionMap positions_;
  std::vector<uint8_t> set_, frequencies_, offsets_;  // for the term that is being written
};

}  // namespace engine
