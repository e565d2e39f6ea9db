// A page that a transaction holds in memory for somebody.
#pragma once

#include <cassert>
#include <cstdint>
#include <utility>

#include "common/bytes.h"

namespace storage {

class CTransaction;

// What a page holds, as its owner says: 0 is an untouched page, 1 a free one.
constexpr uint16_t kFreePage = 1;
inline uint16_t GetPageKind(const uint8_t* page) {
  return common::LoadLittleEndian<uint16_t>(page) & 0x3FFF;
}

// Holds its page until it is released, given another page or destroyed. The transaction must outlive it.
//
// A page taken for reading keeps the bytes that it had when it was taken, or shows what the same transaction
// writes to it since: callers who read and change one page in turn take it for writing once.
class PageHandle {
 public:
  PageHandle() = default;
  PageHandle(CTransaction* transaction, uint32_t pageNumber, uint8_t* bytes, uintptr_t cacheId, bool writable)
      : transaction_(transaction),
        bytes_(bytes),
        cacheId_(cacheId),
        number_(pageNumber),
        writable_(writable) {}
  PageHandle(PageHandle&& other) noexcept { Swap(other); }
  PageHandle& operator=(PageHandle&& other) noexcept {
    PageHandle taken(std::move(other));
    Swap(taken);
    return *this;
  }
  ~PageHandle() { Release(); }

  explicit operator bool() const { return bytes_ != nullptr; }
  uint32_t Number() const { return number_; }
  // The page's 4096 bytes. Its owner uses bytes 0 and 1 (but for the two top bits) for the kind of the page,
  // and everything from byte 8 on; bytes 2 to 7 belong to the transaction.
  const uint8_t* Bytes() const { return bytes_; }
  // The same, to be changed: only of a page that is new or was taken for writing.
  uint8_t* WritableBytes() const {
    assert(writable_);
    return bytes_;
  }
  bool IsWritable() const { return writable_; }
  uintptr_t CacheId() const { return cacheId_; }  // the transaction's own name for it

  void Release();

 private:
  void Swap(PageHandle& other) noexcept {
    std::swap(transaction_, other.transaction_);
    std::swap(bytes_, other.bytes_);
    std::swap(cacheId_, other.cacheId_);
    std::swap(number_, other.number_);
    std::swap(writable_, other.writable_);
  }

  CTransaction* transaction_ = nullptr;
  uint8_t* bytes_ = nullptr;
  uintptr_t cacheId_ = 0;
  uint32_t number_ = 0;
  bool writable_ = false;
};

}  // namespace storage
