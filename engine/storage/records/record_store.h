// Records of any length, packed into pages of their kind.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/bytes.h"
#include "engine/storage/pages/transaction.h"
#include "engine/storage/pages/vhandle.h"
#include "engine/storage/records/splice.h"

namespace storage {

// What a record holds. Records of one partition share pages with each other and with nothing else.
enum class VSTREAM_PARTITION : uint16_t {
  kRecordText = 0,
  kResource = 1,
  kTumblerSet = 2,
  kOldText = 3,
  kFrequencySet = 4,
  kOffsetData = 5,
  kDeleteSet = 6,
  kRegistry = 7,
  kFastResource = 8,
  kStyle = 9,
  kCompression = 10,
  kContainer = 11,  // simple containers and record lengths
};
constexpr uint16_t kPartitionCount = 12;

class RecordBlock;

struct BlockPosition {
  VHANDLE block;
  size_t start;  // in its record
};

// The records of one partition in one transaction. Cheap to make and to copy; it holds no page between calls.
// A chain of blocks that cannot be what was stored ends in an exception, never in a wrong record.
class CVRTLSession {
 public:
  CVRTLSession(CTransaction& transaction, VSTREAM_PARTITION partition);

  CTransaction& GetTransaction() const { return *transaction_; }
  VSTREAM_PARTITION GetPartition() const { return partition_; }

  // Stores a record, which may be empty, and returns where. The handle is never null.
  VHANDLE Alloc(common::Bytes record) const;
  // The whole record; empty for a null handle.
  std::vector<uint8_t> Read(VHANDLE record) const;
  // The same for one that the caller keeps: its pages need not stay in memory as well. `room`: a generous
  // guess at its size.
  std::vector<uint8_t> ReadWithoutCaching(VHANDLE record, size_t expectedSize) const;
  // Changes a record at places that follow one another, each as the record was before. Only the pages around
  // them are written, however long the record is. Returns where it is now. The record must not become empty.
  // `known`: blocks in their order, so that the way to the places need not be gone again.
  VHANDLE Replace(VHANDLE record, std::span<const Splice> changes,
                  std::span<const BlockPosition> knownBlocks = {}) const;
  // Gives the record's space back. A null handle is no record: nothing happens.
  void Free(VHANDLE record) const;

  // Adds blocks behind `last`, the last block of a record that is being written (null: starts one), and
  // returns the first of them. `last` becomes the new last block. `more`: others will follow it.
  VHANDLE Append(common::Bytes bytes, VHANDLE& last, bool hasMore) const;

 private:
  struct ReplaceProgress : BlockPosition {  // by the changes of a record so far
    size_t end = 0;                         // of the last change, with the blocks that it has built anew
  };
  VHANDLE Replace(VHANDLE record, ReplaceProgress& progress, size_t position, size_t removedCount,
                  common::Bytes inserted) const;
  bool Resize(RecordBlock changedBlock, size_t position, size_t removedCount, common::Bytes inserted) const;
  VHANDLE Rebuild(VHANDLE record, ReplaceProgress& progress, size_t position, size_t removedCount,
                  common::Bytes inserted) const;
  void FreeBlock(VHANDLE block) const;

  CTransaction* transaction_;
  VSTREAM_PARTITION partition_;
};

// Stores many records. They fill fresh neighbouring pages one after the other, without a search for room.
// Only the small ones that fit into what an earlier page has left go there.
class Reservation {
 public:
  explicit Reservation(const CVRTLSession& session) : session_(session) {}
  Reservation(const Reservation&) = delete;
  Reservation& operator=(const Reservation&) = delete;
  ~Reservation();  // finishes; use `Finish` to learn of a failure

  VHANDLE Store(common::Bytes record);
  // Gives back the pages that were not needed.
  void Finish();

 private:
  void FinishPage();
  void StartNextPage();

  CVRTLSession session_;
  PageHandle page_;          // the page being filled
  PageHandle pageWithRoom_;  // of those before it the one with most room
  size_t roomLeft_ = 0;
  PageRun reserved_;        // reserved behind it
  uint32_t usedPages_ = 0;  // pages: few records reserve few
  bool endsInTail_ = false;
};

}  // namespace storage
