// Puts the terms of all batches together.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "common/bytes.h"
#include "common/tavid.h"
#include "engine/index/record_positions.h"
#include "engine/index/term_run.h"

namespace engine {

// A finished term with its records as they are stored. Valid during the call that gives it.
struct IndexedTerm {
  TermKind kind;
  STAVID field;         // of a container none
  common::Bytes value;  // see term_run.h
  uint32_t records;     // 0: nobody has the term any more
  bool hasSet;          // otherwise only the number of its records is kept
  common::Bytes set;
  common::Bytes frequencies;  // of a word
  common::Bytes offsets;      // of a word that keeps its places, else empty
};

// Holds the runs of an index update: in memory as far as that goes, behind it in a work file.
class CIndexSession {
 public:
  explicit CIndexSession(uint64_t memoryLimit) : memoryLimit_(memoryLimit) {}

  void ReserveRecords(size_t count) { positions_.Reserve(count); }
  // Returns the number by which terms refer to the record.
  uint32_t AddRecord(const storage::CTumbler& position);
  // In the order of their records.
  void AddRun(std::vector<uint8_t> run);

  // Gives every term once, in the order of the stored trees. Afterwards the session is empty.
  void Merge(const std::function<void(const IndexedTerm&)>& visit);
  // Bytes of all runs, and those of them that have been merged so far.
  uint64_t GetSize() const { return size_; }
  uint64_t GetMergedSize() const { return merged_; }

 private:
  class TermEncoder;

  uint64_t memoryLimit_;
  uint64_t size_ = 0, merged_ = 0;  // bytes of runs
  RecordPositions positions_;
  std::vector<TermRunReader> runs_;
  std::shared_ptr<CIndexFile> file_;
};

}  // namespace engine
