// Puts the terms of all batches together.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "common/bytes.h"
#include "common/tavid.h"
#include "engine/index/term_run.h"
#include "engine/storage/sets/record_set.h"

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
  explicit CIndexSession(uint64_t memory) : memory_(memory) {}

  // Returns the number by which terms refer to the record.
  uint32_t AddRecord(const storage::CTumbler& position);
  // In the order of their records.
  void AddRun(std::vector<uint8_t> run);

  // Gives every term once, in the order of the stored trees. Afterwards the session is empty.
  void Merge(const std::function<void(const IndexedTerm&)>& take);
  // Bytes of all runs, and those of them that have been merged so far.
  uint64_t GetSize() const { return size_; }
  uint64_t GetMerged() const { return merged_; }

 private:
  class TermEncoder;

  // Positions of records. Most have one or two parts: both fit into one number.
  class Positions {
   public:
    uint32_t Add(const storage::CTumbler& position);
    storage::Place At(uint32_t record) const {
      storage::Place place;
      place.key = keys_[record];
      if (!restStart_.empty()) AddRest(record, place);
      return place;
    }

   private:
    void AddRest(uint32_t record, storage::Place& place) const;

    std::vector<uint64_t> keys_;
    std::vector<uint32_t> rests_;    // of deeper positions: the number of parts behind the second, and these
    std::vector<size_t> restStart_;  // for each record, once there are any: where that begins, plus 1
  };

  uint64_t memory_;
  uint64_t size_ = 0, merged_ = 0;  // bytes of runs
  Positions positions_;
  std::vector<TermRunReader> runs_;
  std::shared_ptr<CIndexFile> file_;
};

}  // namespace engine
