// Stores records of any length in the pages of a file. In the source code of this folder, a record is a
// sequence of bytes, such as a text, a set or a style.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/infobase_file/transaction.h"
#include "engine/storage/infobase_file/vhandle.h"
#include "engine/storage/records/byte_range_replacement.h"

namespace storage {

// The partitions. Each contains one kind of record, and has its own pages.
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
  kContainer = 11,  // other item data, and the lengths of the records with text
};
constexpr uint16_t kPartitionCount = 12;

class RecordBlock;

// The position of a block, which is a contiguous part of a stored record.
struct BlockPosition {
  VHANDLE block;
  size_t start;  // offset of the block's data in the record
};

// Reads and writes the records of one partition in a transaction. Objects of this class are cheap to create
// and to copy, and keep no pages in use between calls.
//
// If the blocks of a record are damaged, an exception is thrown. No function returns a wrong record.
class CVRTLSession {
 public:
  CVRTLSession(CTransaction& transaction, VSTREAM_PARTITION partition);

  CTransaction& GetTransaction() const { return *transaction_; }
  VSTREAM_PARTITION GetPartition() const { return partition_; }

  // Stores a record, which can be empty, and returns its handle. The handle is never null.
  VHANDLE Alloc(common::Bytes record) const;
  // Returns the whole record, or an empty one if the handle is null.
  std::vector<uint8_t> Read(VHANDLE record) const;
  // Like `Read`, but doesn't keep the pages of the record in the cache. Use this function for records that
  // you keep in memory yourself. `expectedSize` is only used to reserve memory. It should be at least the
  // size of the record, but it can be wrong.
  std::vector<uint8_t> ReadWithoutCaching(VHANDLE record, size_t expectedSize) const;
  // Replaces parts of a record and returns its new handle. Only pages near the changes are written, even if
  // the record is long. The changes must be sorted, and their offsets refer to the unchanged record. The
  // record must not become empty.
  //
  // `knownBlocks` can contain some of the record's blocks, in order. The function then finds the parts to
  // replace faster.
  VHANDLE Replace(VHANDLE record, std::span<const ByteRangeReplacement> changes,
                  std::span<const BlockPosition> knownBlocks = {}) const;
  // Deletes a record. Does nothing if the handle is null.
  void Free(VHANDLE record) const;

  // Appends bytes to a record that is being written, and returns the first new block. `last` is the last
  // block of the record, or null to start a new record. It is set to the new last block. `hasMore` must be
  // true if more blocks will follow.
  VHANDLE Append(common::Bytes bytes, VHANDLE& last, bool hasMore) const;

 private:
  // The block from which `Replace` starts searching for the next change.
  struct ReplaceProgress : BlockPosition {
    size_t end = 0;  // offset at which the last change ends, including all blocks written again for it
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

// Stores many records quickly. They fill new, consecutive pages, so there is no need to search for pages with
// free space. If a record fits into the remaining space of an earlier page, it is stored there instead.
class Reservation {
 public:
  explicit Reservation(const CVRTLSession& session) : session_(session) {}
  Reservation(const Reservation&) = delete;
  Reservation& operator=(const Reservation&) = delete;
  ~Reservation();  // calls `FinishReservation`, but ignores errors

  VHANDLE Store(common::Bytes record);
  // Ends the reservation and releases the pages that weren't needed.
  void FinishReservation();

 private:
  void FinishCurrentPage();
  void StartNextPage();

  CVRTLSession session_;
  PageHandle page_;          // page that is being filled
  PageHandle pageWithRoom_;  // earlier page with the most free space
  size_t roomLeft_ = 0;
  PageRun reserved_;        // pages that are reserved, but not used yet
  uint32_t usedPages_ = 0;  // number of pages used so far; the more there are, the more are reserved at once
  bool endsInTail_ = false;
};

}  // namespace storage
