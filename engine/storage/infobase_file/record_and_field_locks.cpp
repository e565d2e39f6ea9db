/*
 * Stores locks one after another in a single byte vector, each as an 8-byte head with kind, number
 * and item length, followed by the item. Offsets passed in must lie between two locks.
 */
#include "engine/storage/infobase_file/record_and_field_locks.h"

namespace storage {

void LoggedItemLocks::Add(uint16_t kind, uint32_t number, common::Bytes item) {
  uint8_t head[8];
  common::StoreLittleEndian(head, kind);
  common::StoreLittleEndian(head + 2, number);
  // An item can have at most 65535 bytes.
  common::StoreLittleEndian(head + 6, static_cast<uint16_t>(item.size()));
  bytes_.insert(bytes_.end(), std::begin(head), std::end(head));
  bytes_.insert(bytes_.end(), item.begin(), item.end());
}

void LoggedItemLocks::Append(const LoggedItemLocks& locks) {
  bytes_.insert(bytes_.end(), locks.bytes_.begin(), locks.bytes_.end());
}

void LoggedItemLocks::TruncateAt(size_t endOffset) {
  bytes_.resize(endOffset);
  // `resize` alone would keep the memory.
  if (endOffset == 0) bytes_.shrink_to_fit();
}

LoggedItemLocks LoggedItemLocks::GetLocksFrom(size_t startOffset) const {
  LoggedItemLocks rest;
  rest.bytes_.assign(bytes_.begin() + static_cast<ptrdiff_t>(startOffset), bytes_.end());
  return rest;
}

}  // namespace storage
