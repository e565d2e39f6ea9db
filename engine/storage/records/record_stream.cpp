/*
 * Moves through the chain of blocks that make up a record, and writes such a chain in parts. The
 * reader holds one block and a position in it, and changes to a neighbour only when it needs data
 * from there. The writer collects bytes in a buffer and passes on full blocks; `Flush` must then
 * store the rest as the last block, or the destructor deletes what was written.
 */
#include "engine/storage/records/record_stream.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/storage/encoding/varint.h"
#include "engine/storage/records/damaged_page_exception.h"
#include "engine/storage/records/record_page.h"

namespace storage {
namespace {

// Larger than `kWholeRecord`, so a full buffer proves that the record needs several blocks, and
// some bytes remain for the next block after one is taken out.
constexpr size_t kBuffer = 4096;
// The amount of data in a full block: in the only block of a record, in the first of several blocks, and in
// those between the first and the last. The more links a block contains, the less space there is for data.
constexpr size_t kWholeRecord = kEmptyPageRoom;
constexpr size_t kFirstBlock = kWholeRecord - kLinkSize;
constexpr size_t kMiddleBlock = kFirstBlock - kLinkSize;

}  // namespace

CReadBlob::CReadBlob(const CVRTLSession& session, VHANDLE record, Intent intent)
    : session_(session), first_(record), intent_(intent) {
  if (!record.IsNull()) block_ = RecordBlock::First(session_.GetTransaction(), record);
}

// Moves to the next block that contains data. At the end of the record, returns false and doesn't move.
bool CReadBlob::MoveToNextBlock() {
  if (!block_ || !block_->HasNext()) return false;
  // Searches with a local block, so that `block_` and `at_` stay unchanged if only empty blocks
  // follow.
  RecordBlock next = block_->Next(intent_);
  while (next.Data().empty() && next.HasNext()) next = next.Next(intent_);
  if (next.Data().empty()) return false;
  block_ = std::move(next);
  at_ = 0;
  return true;
}

bool CReadBlob::MoveToPreviousBlock() {
  if (!block_ || !block_->HasPrevious()) return false;
  RecordBlock previous = block_->Previous();
  while (previous.Data().empty() && previous.HasPrevious()) previous = previous.Previous();
  if (previous.Data().empty()) return false;
  block_ = std::move(previous);
  at_ = block_->Data().size();
  return true;
}

// Moves forward by up to `byteCount` bytes, and passes the bytes in each block to `visit`. Returns the number
// of bytes by which the reader has moved.
template <typename Take>
uint64_t CReadBlob::MoveForward(uint64_t byteCount, Take visit) {
  uint64_t left = byteCount;
  // A block is left only when another byte is needed. With 68 bytes left in the block, a move by
  // 100 takes these 68, then goes to the next block and takes 32.
  while (left && block_ && (at_ < block_->Data().size() || MoveToNextBlock())) {
    size_t step = std::min<uint64_t>(left, block_->Data().size() - at_);
    visit(block_->Data().subspan(at_, step));
    at_ += step;
    left -= step;
  }
  return byteCount - left;
}

size_t CReadBlob::Read(uint8_t* out, size_t maxBytes) {
  return MoveForward(maxBytes, [&out](common::Bytes part) {
    std::memcpy(out, part.data(), part.size());
    out += part.size();
  });
}

common::Bytes CReadBlob::ReadChunk() {
  if (!block_ || (at_ == block_->Data().size() && !MoveToNextBlock())) return {};
  // Returns the rest of the block: `exchange` yields the old position and sets the new one to the
  // end.
  return block_->Data().subspan(std::exchange(at_, block_->Data().size()));
}

uint64_t CReadBlob::SeekForward(uint64_t byteCount) {
  return MoveForward(byteCount, [](common::Bytes) {});
}

uint64_t CReadBlob::SeekBackward(uint64_t byteCount) {
  uint64_t left = byteCount;
  while (left && (at_ || MoveToPreviousBlock())) {
    size_t step = std::min<uint64_t>(left, at_);
    at_ -= step;
    left -= step;
  }
  return byteCount - left;
}

bool CReadBlob::ReadForward(uint8_t& byte) {
  return Read(&byte, 1) == 1;
}

bool CReadBlob::ReadBackward(uint8_t& byte) {
  if (!at_ && !MoveToPreviousBlock()) return false;
  byte = block_->Data()[--at_];
  return true;
}

bool CReadBlob::ReadForward(uint32_t& number) {
  uint8_t bytes[kMaxVarint32];
  size_t size = 0;
  do {
    if (size == kMaxVarint32 || !ReadForward(bytes[size])) {
      // Stopping before the first byte is the normal end of the record. Stopping within a number,
      // or after too many bytes with the high bit set, means damage.
      if (!size) return false;
      ThrowDamagedPage(session_.GetTransaction(), block_->Page());
    }
  } while (bytes[size++] & 0x80);
  common::ByteReader in(common::Bytes(bytes, size));
  number = ReadVarint32(in);
  return true;
}

bool CReadBlob::ReadBackward(uint32_t& number) {
  uint8_t byte;
  if (!ReadBackward(byte)) return false;
  uint64_t size = 1;
  if (byte & 0x80) ThrowDamagedPage(session_.GetTransaction(), block_->Page());
  // Goes back to the byte that ends the previous number, recognized by its clear high bit, and
  // steps forward over it. For the bytes 05 AC 02, it reads 02, AC and 05, then returns to AC with
  // `size` 2. If too many bytes have the high bit, `ReadForward` throws.
  while (size <= kMaxVarint32 && ReadBackward(byte)) {
    if (!(byte & 0x80)) {
      SeekForward(1);
      break;
    }
    ++size;
  }
  ReadForward(number);
  SeekBackward(size);
  return true;
}

uint64_t CReadBlob::Size() {
  if (!block_) return 0;
  RecordBlock block = RecordBlock::First(session_.GetTransaction(), first_);
  uint64_t size = block.Data().size();
  while (block.HasNext()) {
    block = block.Next();
    size += block.Data().size();
  }
  return size;
}

CReadWriteBlob::~CReadWriteBlob() {
  if (flushed_ || first_.IsNull()) return;
  try {
    session_.Free(first_);
  } catch (...) {
    // If this fails, the transaction can only be rolled back. The rollback also deletes the blocks.
  }
}

void CReadWriteBlob::StoreBlock(size_t byteCount) {
  VHANDLE placed = session_.Append(common::Bytes(buffer_).first(byteCount), last_, true);
  if (first_.IsNull()) first_ = placed;
  buffer_.erase(buffer_.begin(), buffer_.begin() + static_cast<ptrdiff_t>(byteCount));
}

void CReadWriteBlob::Write(common::Bytes bytes) {
  while (!bytes.empty()) {
    size_t count = std::min(bytes.size(), kBuffer - buffer_.size());
    buffer_.insert(buffer_.end(), bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(count));
    bytes = bytes.subspan(count);
    if (buffer_.size() == kBuffer) StoreBlock(first_.IsNull() ? kFirstBlock : kMiddleBlock);
  }
}

void CReadWriteBlob::Write(uint8_t byte) {
  Write(common::Bytes(&byte, 1));
}

void CReadWriteBlob::WriteNumber(uint32_t number) {
  uint8_t bytes[kMaxVarint32];
  Write(common::Bytes(bytes, PutVarint(bytes, number)));
}

void CReadWriteBlob::CopyFrom(CReadBlob& source) {
  uint8_t part[kBuffer];
  while (size_t count = source.Read(part, sizeof(part))) Write(common::Bytes(part, count));
}

VHANDLE CReadWriteBlob::Flush() {
  // The last block has only one link and holds up to `kFirstBlock` bytes, so a larger rest is
  // split once more. Of 8137 bytes, 4069 are left here: 4062 are stored now, and 7 go into the
  // last block.
  if (!first_.IsNull() && buffer_.size() > kFirstBlock) StoreBlock(kMiddleBlock);
  if (first_.IsNull() && buffer_.size() > kWholeRecord) StoreBlock(kFirstBlock);
  VHANDLE placed = session_.Append(buffer_, last_, false);
  if (first_.IsNull()) first_ = placed;
  buffer_.clear();
  // Set last: if `Append` throws, the destructor still deletes the blocks stored so far.
  flushed_ = true;
  return first_;
}

VHANDLE CopyBlob(const CVRTLSession& source, VHANDLE record, const CVRTLSession& target) {
  if (record.IsNull()) return {};
  CReadBlob reader(source, record);
  CReadWriteBlob writer(target);
  writer.CopyFrom(reader);
  return writer.Flush();
}

}  // namespace storage
