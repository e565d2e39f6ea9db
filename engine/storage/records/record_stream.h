// Records read and written piece by piece.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "common/bytes.h"
#include "engine/storage/records/record_block.h"
#include "engine/storage/records/record_store.h"

namespace storage {

// Reads a stored record forwards and backwards. It holds one page while it stands in a record, so it ends
// before the level of its transaction does. `CVRTLSession::Read` gives a whole record at once.
class CReadBlob {
 public:
  // Stands at the start; a null handle is empty. `intent`: kReadOnce when it is read to its end and kept.
  CReadBlob(const CVRTLSession& session, VHANDLE record, Intent intent = Intent::kRead);

  size_t Read(uint8_t* out, size_t count);  // bytes copied: less than asked for only at the end
  common::Bytes ReadChunk();                // what comes next, valid until the next call; none at the end
  VHANDLE GetBlock() const { return block_->Handle(); }  // that it stands in
  bool ReadForward(uint8_t& byte);                       // false at the end
  bool ReadBackward(uint8_t& byte);                      // the byte before the position; false at the start
  // Variable-length numbers, as `CReadWriteBlob::WriteNumber` stores them.
  bool ReadForward(uint32_t& number);
  bool ReadBackward(uint32_t& number);
  uint64_t SeekForward(uint64_t count);  // the distance moved
  uint64_t SeekBackward(uint64_t count);
  uint64_t Size();  // of the whole record; the position stays

 private:
  template <typename Take>
  uint64_t MoveForward(uint64_t count, Take visit);
  bool NextBlock();
  bool PreviousBlock();

  CVRTLSession session_;
  VHANDLE first_;
  Intent intent_;
  std::optional<RecordBlock> block_;
  size_t at_ = 0;  // in the block's data
};

// Stores a new record of any length. What was stored is freed again unless `Flush` has finished the record,
// so the writer ends before the level of its transaction does.
class CReadWriteBlob {
 public:
  explicit CReadWriteBlob(const CVRTLSession& session) : session_(session) {}
  CReadWriteBlob(const CReadWriteBlob&) = delete;
  CReadWriteBlob& operator=(const CReadWriteBlob&) = delete;
  ~CReadWriteBlob();

  void Write(common::Bytes bytes);
  void Write(uint8_t byte);
  void WriteNumber(uint32_t number);  // 1 to 5 bytes
  void CopyFrom(CReadBlob& source);   // all that follows the source's position

  // Ends the record and returns its handle; nothing can be written afterwards.
  VHANDLE Flush();

 private:
  void StoreBlock(size_t count);

  CVRTLSession session_;
  std::vector<uint8_t> buffer_;
  VHANDLE first_;
  VHANDLE last_;
  bool flushed_ = false;
};

// A copy of the record in another transaction or partition. A null handle gives a null handle.
VHANDLE CopyBlob(const CVRTLSession& source, VHANDLE record, const CVRTLSession& target);

}  // namespace storage
