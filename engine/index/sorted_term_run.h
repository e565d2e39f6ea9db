// A run contains the sorted terms of several consecutive records, and where they occur. An index update
// creates one run at a time, and merges all of them at the end.
//
// Runs are never stored in an infobase. They contain the terms in ascending order, each with the following
// data. Numbers have a variable length (varint.h).
//
//   size                 4 bytes: the size of everything that follows
//   shared, more         numbers: how many bytes at the beginning of the key are the same as in the
//                        previous term, and how many bytes of the key follow
//   key                  kind (1 byte), field (16 bytes) and value, encoded so that comparing the bytes
//                        sorts the terms correctly
//   records * 2 + set    number: how many records contain the term. `set` is 1 if the index stores the set
//                        of these records, and 0 if it stores only their number
//   first, more          numbers: the first record of the set, and the distance to the last one
//   leading, trailing    numbers: how many records with consecutive positions follow the first one, and
//                        how many records with consecutive positions are at the end of the set
//   set, groups          numbers: the size of the encoded set below in bytes, and of the frequencies in
//                        4-bit groups
//   set                  the records between the leading and the trailing ones, as written by
//                        storage::SetEncoder
//   frequencies          only for words, as written by storage::FreqEncoder
//   offsets              only for words with positions, as written by storage::OffsetEncoder
//
// In this format, the sets from several runs can be joined without decoding them. Only the leading and
// trailing records may have to be combined.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "common/tavid.h"
#include "engine/index/temporary_file.h"

namespace engine {

enum class TermKind : uint8_t { kDouble, kLong, kUser, kText, kContainer };

// The terms in a run are sorted by their keys. In a key, the value of the term begins at `kTermValueOffset`.
// For a container, which is a stored set of records, the value is its ID, and the field is zero.
constexpr size_t kTermValueOffset = 17;
std::string MakeTermKey(TermKind kind, const STAVID& field, common::Bytes value);
TermKind GetTermKind(const std::string& key);
STAVID GetTermField(const std::string& key);

// These functions convert numbers and IDs to bytes that sort in the same order, and back.
std::string MakeLongValue(int32_t value);
std::string MakeDoubleValue(double value);
std::string MakeIdValue(const STAVID& id);
int32_t ReadLongValue(common::Bytes value);
double ReadDoubleValue(common::Bytes value);
STAVID ReadIdValue(common::Bytes value);

// The records in which a term occurs, and its positions there. The members are explained in the description
// of runs at the top of this file.
struct TermHits {
  uint32_t first = 0, last = 0;  // numbers that the index update has assigned to the records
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
  std::string key_;  // key of the previous term
  size_t start_ = 0;
};

// Reads a run from memory, or in several pieces from a temporary file.
class TermRunReader {
 public:
  explicit TermRunReader(std::vector<uint8_t> run);
  TermRunReader(std::shared_ptr<CIndexFile> file, uint64_t offset, uint64_t size);

  bool Next();  // returns false at the end

  const std::string& GetKey() const { return key_; }
  size_t GetSize() const { return size_; }  // size of the whole term in bytes
  uint32_t GetRecordCount() const { return records_; }
  bool HasRecordSet() const { return hasSet_; }
  TermHits ReadHits();  // may be called only once for each term, and only if it has a set and records

 private:
  uint64_t ReadNumber();
  void FillBuffer(size_t minSize);

  std::vector<uint8_t> buffer_;
  const uint8_t* next_;      // the next term
  const uint8_t* filled_;    // the end of the data in the buffer
  const uint8_t* at_ = {};   // current position in this term
  const uint8_t* end_ = {};  // end of this term
  std::shared_ptr<CIndexFile> file_;
  uint64_t offset_ = 0, bytesLeft_ = 0;  // the part that has not been read from the file yet

  std::string key_;
  size_t size_ = 0;
  uint32_t records_ = 0;
  bool hasSet_ = false;
};

}  // namespace engine
