// The lengths of records, which are used to rank search results.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "engine/storage/record_sets/record_set.h"

namespace storage {

struct LengthCodes {
  Set records;                 // records that have a length
  std::vector<uint8_t> codes;  // their length codes (record_length_code.h), in the same order
};
LengthCodes RemoveLengths(LengthCodes lengths, const Set& removedRecords);
// If both contain a record, its length in `upper` is used.
LengthCodes Merge(const LengthCodes& upper, LengthCodes lower);

// The record lengths that a transaction stores.
struct StoredLengths : LengthCodes {
  // The records that this transaction has changed or deleted. Their lengths in the masters (the layers below)
  // are ignored.
  Set changedRecords;
};

// The lengths that are needed to rank certain records. `lengths` contains 0 for a record that has no length.
// `count` and `total` are the number and the total length of all records, as returned by
// RecordLengths::GetSectionLength.
struct SelectedLengths {
  std::vector<uint32_t> lengths;
  uint32_t count = 0, total = 0;
};
// Returns the lengths of the records in `selectedRecords`. `readCodes` returns the next chunk of the length
// codes for `records`, or an empty one at the end. If there are fewer codes than records, the function
// returns std::nullopt.
std::optional<SelectedLengths> SelectLengths(const Set& records,
                                             const std::function<common::Bytes()>& readCodes,
                                             const Set& selectedRecords);

// The lengths of all records in a transaction and its masters.
class RecordLengths {
 public:
  // The first element is the transaction itself. Its masters follow.
  explicit RecordLengths(std::vector<StoredLengths> transactionLengths);

  const Set& GetRecords() const { return records_; }  // records that have a length
  uint8_t GetLengthCode(uint32_t ordinal) const { return codes_[ordinal]; }

  // Returns the approximate number of words in a record, or 0 if the record has no length.
  uint32_t GetRecordLength(const CTumbler& record) const;
  SelectedLengths GetSelectedLengths(const Set& records) const;
  // Returns the total length of the records from `from` to `to`, excluding `to`. It is rounded to a value
  // that a length code can represent. `recordCount` is set to the number of records.
  uint32_t GetSectionLength(const CTumbler& from, const CTumbler& to, uint32_t& recordCount) const;

 private:
  uint64_t GetTotalLengthBefore(uint32_t ordinal) const;

  Set records_;
  std::vector<uint8_t> codes_;
  std::vector<uint64_t> sums_;  // total length of the records before each group of 256 codes
};

}  // namespace storage
