// Merges the terms from all batches of an index update.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "common/tavid.h"
#include "engine/index/record_number_to_position_map.h"
#include "engine/index/sorted_term_run.h"

namespace engine {

// A term with all its records, in the form in which the index stores them. The byte arrays are valid only
// until the callback that receives the term returns.
struct IndexedTerm {
  TermKind kind;
  STAVID field;         // zero if `kind` is kContainer
  common::Bytes value;  // the format is described in sorted_term_run.h
  uint32_t records;     // number of records; 0 if the term doesn't occur any more
  bool hasSet;          // if this is false, the index stores only the number of records
  common::Bytes set;
  common::Bytes frequencies;  // only for words
  common::Bytes offsets;      // only for words whose positions are stored
};

// Collects the runs of an index update. Each run contains the terms of some records. Runs that don't fit into
// memory are stored in a temporary file.
class CIndexSession {
 public:
  explicit CIndexSession(uint64_t memoryLimit) : memoryLimit_(memoryLimit) {}

  void ReserveRecords(size_t recordCount) { positions_.ReserveRecords(recordCount); }
  // Returns the number that identifies the record in the runs.
  uint32_t AddRecord(const storage::CTumbler& position);
  // Runs must be added in the order of their records.
  void AddTermRun(std::vector<uint8_t> encodedTerms);

  // Passes each term to `visitTerm` once, in the order in which the infobase stores them. Afterwards, the
  // session is empty.
  void Merge(const std::function<void(const IndexedTerm&)>& visitTerm);
  // The size of all runs in bytes, and the size of the part that has been merged so far.
  uint64_t GetSize() const { return size_; }
  uint64_t GetMergedSize() const { return merged_; }

 private:
  class TermEncoder;

  uint64_t memoryLimit_;
  uint64_t size_ = 0, merged_ = 0;  // in bytes
  RecordNumberToPositionMap positions_;
  std::vector<TermRunReader> runs_;
  std::shared_ptr<CIndexFile> file_;
};

}  // namespace engine
