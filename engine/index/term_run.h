// Terms of some records in a row, sorted, with where they occur. An index update makes one run after the
// other and merges them all at the end.
//
// A run is private to the process. Its terms follow one another in increasing order:
//
//   size                 4 bytes, of all that follows
//   shared, more         numbers: how many bytes of the key are those of the term before, how many follow
//   key                  kind (1 byte), field (16 bytes) and value, of which each orders like its bytes
//   records * 2 + set    numbers: whether the term keeps a set of its records, or only their count
//   hits                 for each record of the set: the distance from the one before, times 2; plus 1 when
//                        the term occurs more than once, then the frequency less 2
//   offsets              of a word that keeps its places: all of them as storage::OffsetEncoder writes them
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/bytes.h"
#include "common/tavid.h"
#include "engine/index/work_file.h"

namespace engine {

enum class TermKind : uint8_t { kDouble, kLong, kUser, kText, kContainer };

// What orders the terms of all runs. The value of a container is its ID, and its field none.
constexpr size_t kTermValueAt = 17;
std::string MakeTermKey(TermKind kind, const STAVID& field, common::Bytes value);
TermKind GetTermKind(const std::string& key);
STAVID GetTermField(const std::string& key);

// Values of numbers and IDs as bytes that sort like them.
std::string MakeLongValue(int32_t value);
std::string MakeDoubleValue(double value);
std::string MakeIdValue(const STAVID& id);
int32_t ReadLongValue(common::Bytes value);
double ReadDoubleValue(common::Bytes value);
STAVID ReadIdValue(common::Bytes value);

// Appends terms to a run.
class TermRunWriter {
 public:
  explicit TermRunWriter(std::vector<uint8_t>& run) : run_(run) {}

  void Begin(const std::string& key, uint32_t records, bool hasSet);
  void AddRecord(uint32_t record, uint32_t frequency);  // counted through the whole index update
  std::vector<uint8_t>& GetOffsets() { return run_; }   // to be appended behind the last record
  void End();

 private:
  std::vector<uint8_t>& run_;
  std::string key_;  // of the term before
  size_t start_ = 0;
  uint32_t record_ = 0;
};

// Reads a run from memory or, piece by piece, from a work file.
class TermRunReader {
 public:
  explicit TermRunReader(std::vector<uint8_t> run);
  TermRunReader(std::shared_ptr<CIndexFile> file, uint64_t offset, uint64_t size);

  bool Next();  // false at the end

  const std::string& GetKey() const { return key_; }
  size_t GetSize() const { return size_; }  // of the whole term
  uint32_t GetRecords() const { return records_; }
  bool HasSet() const { return hasSet_; }
  template <class Take>  // called with the record and the frequency
  void ReadHits(Take take) {
    uint32_t record = 0;
    for (uint32_t i = 0; i < records_; ++i) {
      const uint64_t hit = ReadNumber();
      record += static_cast<uint32_t>(hit >> 1);
      take(record, hit & 1 ? static_cast<uint32_t>(ReadNumber()) + 2 : 1);
    }
  }
  common::Bytes GetOffsets() const { return {at_, end_}; }  // after the hits; empty: they have no places

 private:
  uint64_t ReadNumber();
  void Fill(size_t needed);

  std::vector<uint8_t> buffer_;
  const uint8_t* next_;      // the term behind this one
  const uint8_t* filled_;    // the end of what the buffer holds
  const uint8_t* at_ = {};   // inside this term
  const uint8_t* end_ = {};  // of this term
  std::shared_ptr<CIndexFile> file_;
  uint64_t offset_ = 0, left_ = 0;  // what is still to come from the file

  std::string key_;
  size_t size_ = 0;
  uint32_t records_ = 0;
  bool hasSet_ = false;
};

}  // namespace engine
