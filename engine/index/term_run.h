// Terms of some records in a row, sorted, with where they occur. An index update makes one run after the
// other and merges them all at the end.
//
// A run is private to the process. Its terms follow one another in increasing order:
//
//   size                 4 bytes, of all that follows
//   shared, more         numbers: how many bytes of the key are those of the term before, how many follow
//   key                  kind (1 byte), field (16 bytes) and value, of which each orders like its bytes
//   records * 2 + set    numbers: whether the term keeps a set of its records, or only their count
//   first, more          numbers: the first record of the set, and how far behind it the last one stands
//   leading, trailing    numbers: how many members count up by one behind the first, and at the end
//   set, groups          numbers: the size of what follows, in bytes and in 4-bit groups
//   set                  the members between those two runs as storage::SetEncoder writes them
//   frequencies          of a word: as storage::FreqEncoder writes them
//   offsets              of a word that keeps its places: as storage::OffsetEncoder writes them
//
// So the parts of a set can be joined as they are: only the runs at their ends may have to become one.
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
constexpr size_t kTermValueOffset = 17;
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

// Where a term occurs.
struct TermHits {
  uint32_t first = 0, last = 0;  // records, counted through the whole index update
  uint32_t leading = 0, trailing = 0;
  common::Bytes set;
  size_t groups = 0;
  common::Bytes frequencies, offsets;
};

// Appends terms to a run.
class TermRunWriter {
 public:
  explicit TermRunWriter(std::vector<uint8_t>& run) : run_(run) {}

  void BeginTerm(const std::string& key, uint32_t recordCount, bool hasSet);
  void AddHits(const TermHits& hits);
  void EndTerm();

 private:
  std::vector<uint8_t>& run_;
  std::string key_;  // of the term before
  size_t start_ = 0;
};

// Reads a run from memory or, piece by piece, from a work file.
class TermRunReader {
 public:
  explicit TermRunReader(std::vector<uint8_t> run);
  TermRunReader(std::shared_ptr<CIndexFile> file, uint64_t offset, uint64_t size);

  bool Next();  // false at the end

  const std::string& GetKey() const { return key_; }
  size_t GetSize() const { return size_; }  // of the whole term
  uint32_t GetRecordCount() const { return records_; }
  bool HasSet() const { return hasSet_; }
  TermHits ReadHits();  // once, when it has a set and records

 private:
  uint64_t ReadNumber();
  void FillBuffer(size_t minSize);

  std::vector<uint8_t> buffer_;
  const uint8_t* next_;      // the term behind this one
  const uint8_t* filled_;    // the end of what the buffer holds
  const uint8_t* at_ = {};   // inside this term
  const uint8_t* end_ = {};  // of this term
  std::shared_ptr<CIndexFile> file_;
  uint64_t offset_ = 0, bytesLeft_ = 0;  // what is still to come from the file

  std::string key_;
  size_t size_ = 0;
  uint32_t records_ = 0;
  bool hasSet_ = false;
};

}  // namespace engine
