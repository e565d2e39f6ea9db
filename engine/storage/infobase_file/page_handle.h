// Access to a page that a transaction keeps in memory.
#pragma once

#include <cassert>
#include <cstdint>
#include <utility>

#include "common/byte_reader_and_writer.h"

namespace storage {

class CTransaction;

// The page type, which is stored at the beginning of each page. 0 is a page that was never used, and 1 is a
// free page. All other types are defined by the code that uses the page.
constexpr uint16_t kFreePage = 1;
inline uint16_t GetPageKind(const uint8_t* page) {
  return common::LoadLittleEndian<uint16_t>(page) & 0x3FFF;
}

// Keeps a page in memory until `Release` is called, another page is assigned, or the handle is destroyed. The
// transaction must outlive its handles.
//
// If you open a page for reading, and the same transaction then changes this page, the handle may show the
// old or the new content. To read and change a page alternately, open it once for writing.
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
  uint32_t PageNumber() const { return number_; }
  // The 4096 bytes of the page. The code that uses the page stores the page type in the lower 14 bits of
  // bytes 0 and 1, and its data from byte 8 on. Bytes 2 to 7 belong to the transaction.
  const uint8_t* Bytes() const { return bytes_; }
  // The same bytes, for changing them. This is allowed only if the page is new or was opened for writing.
  uint8_t* WritableBytes() const {
    assert(writable_);
    return bytes_;
  }
  bool IsWritable() const { return writable_; }
  uintptr_t CacheId() const { return cacheId_; }  // identifies the page within its transaction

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
