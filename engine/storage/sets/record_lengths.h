// How long each record is, for ranking.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "engine/storage/sets/record_set.h"

namespace storage {

struct LengthCodes {
  Set records;                 // those with a length
  std::vector<uint8_t> codes;  // one for each of them, in their order
};
LengthCodes RemoveLengths(LengthCodes lengths, const Set& removed);
// Where both have a record, the upper one counts.
LengthCodes Merge(const LengthCodes& upper, LengthCodes lower);

// What one transaction stores about the lengths of its records.
struct StoredLengths : LengthCodes {
  Set changedRecords;  // all that it has changed or deleted: they hide what its masters say of them
};

// What ranking some records needs to know: how long each of them is, 0 for one that has no length, and what
// RecordLengths::GetSectionLength tells of all records.
struct SelectedLengths {
  std::vector<uint32_t> lengths;
  uint32_t count = 0, total = 0;
};
// `readCodes` gives the codes of all `records` piece by piece, none at the end. None when there are not as
// many.
std::optional<SelectedLengths> SelectLengths(const Set& records,
                                             const std::function<common::Bytes()>& readCodes,
                                             const Set& selection);

// The lengths of all records that a transaction and its masters show together.
class RecordLengths {
 public:
  // From the transaction itself down to its last master.
  explicit RecordLengths(std::vector<StoredLengths> transactionLengths);

  const Set& GetRecords() const { return records_; }  // those with a length
  uint8_t GetCode(uint32_t ordinal) const { return codes_[ordinal]; }

  // In words, about; 0 for a record that has none.
  uint32_t GetRecordLength(const CTumbler& record) const;
  SelectedLengths GetSelectedLengths(const Set& records) const;
  // All records from `from` up to, not including, `to` together, as exactly as one code tells; their number
  // too.
  uint32_t GetSectionLength(const CTumbler& from, const CTumbler& to, uint32_t& count) const;

 private:
  uint64_t GetLengthBefore(uint32_t ordinal) const;

  Set records_;
  std::vector<uint8_t> codes_;
  std::vector<uint64_t> sums_;  // the length of all records before each group of codes
};

}  // namespace storage
