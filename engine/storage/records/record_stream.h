// Reads and writes long records in parts.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/records/partial_record_in_page.h"
#include "engine/storage/records/record_store.h"

namespace storage {

// Reads a record forward and backward. The reader keeps a page in use, so it must be destroyed before the
// current subtransaction ends. To read a whole record at once, use `CVRTLSession::Read`.
class CReadBlob {
 public:
  // The reader starts at the beginning of the record. A null handle stands for an empty record. Pass
  // kReadOnce if you read the whole record and keep it: its pages then don't stay in the cache.
  CReadBlob(const CVRTLSession& session, VHANDLE record, Intent intent = Intent::kRead);

  // Returns the number of bytes read, which is less than `maxBytes` only at the end.
  size_t Read(uint8_t* out, size_t maxBytes);
  common::Bytes ReadChunk();  // returns the next part, valid until the reader moves; empty at the end
  VHANDLE GetCurrentBlock() const { return block_->Handle(); }
  bool ReadForward(uint8_t& byte);   // returns false at the end
  bool ReadBackward(uint8_t& byte);  // reads the previous byte; returns false at the start
  // These functions read a variable-length number that was written by `CReadWriteBlob::WriteNumber`. They
  // return false at the end or at the start of the record.
  bool ReadForward(uint32_t& number);
  bool ReadBackward(uint32_t& number);
  uint64_t SeekForward(uint64_t byteCount);  // returns the distance moved
  uint64_t SeekBackward(uint64_t byteCount);
  uint64_t Size();  // size of the whole record; doesn't change the position

 private:
  template <typename Take>
  uint64_t MoveForward(uint64_t byteCount, Take visit);
  bool MoveToNextBlock();
  bool MoveToPreviousBlock();

  CVRTLSession session_;
  VHANDLE first_;
  Intent intent_;
  std::optional<RecordBlock> block_;
  size_t at_ = 0;  // position in the data of the current block
};

// Writes a new record of any length. If `Flush` isn't called, the destructor deletes the incomplete record.
// The writer must therefore be destroyed before the current subtransaction ends.
class CReadWriteBlob {
 public:
  explicit CReadWriteBlob(const CVRTLSession& session) : session_(session) {}
  CReadWriteBlob(const CReadWriteBlob&) = delete;
  CReadWriteBlob& operator=(const CReadWriteBlob&) = delete;
  ~CReadWriteBlob();

  void Write(common::Bytes bytes);
  void Write(uint8_t byte);
  void WriteNumber(uint32_t number);  // writes a variable-length number of 1 to 5 bytes
  void CopyFrom(CReadBlob& source);   // copies the source from its current position to its end

  // Completes the record and returns its handle. Nothing more can be written after that.
  VHANDLE Flush();

 private:
  void StoreBlock(size_t byteCount);

  CVRTLSession session_;
  std::vector<uint8_t> buffer_;
  VHANDLE first_;
  VHANDLE last_;
  bool flushed_ = false;
};

// Copies a record to another transaction or partition, and returns the handle of the copy. If the handle of
// the record is null, the result is null, too.
VHANDLE CopyBlob(const CVRTLSession& source, VHANDLE record, const CVRTLSession& target);

}  // namespace storage
