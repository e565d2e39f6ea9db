// The cache for all pages that the engine holds in memory. A single memory limit applies to the entire
// process.
//
// Each page belongs to an owner. When memory runs low, the owner's kind determines what happens to pages that
// are not locked:
// - kRead: the pages were read from a file, and are dropped.
// - kSaved: the pages belong to a file that is being created. The owner writes them to the file before they
// are dropped.
// - kWork: all other pages are moved to a temporary file, and are read back automatically. If they contain
// unsaved changes and there are many of them, this happens even before memory runs low (page_cache_limits.h).
//
// The cache may only be used while holding the engine's lock (`engine::GlobalEngineLock`).
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "engine/storage/infobase_file/open_mode.h"

namespace storage {

using PageId = uint32_t;  // identifies a page until it is freed; 0 means no page

enum class PageKind : uint8_t { kWork, kRead, kSaved };

// Interface for writing the pages of a new file. Before the cache removes such a page from memory, it calls
// `SavePage`, which writes the page to the file. The page can then be read back from there.
class PageSaver {
 public:
  virtual void SavePage(PageId page, uint32_t key) = 0;

 protected:
  ~PageSaver() = default;
};

class PageCacheHashTable;

class PageOwner {
 public:
  explicit PageOwner(PageKind kind, PageSaver* saver = nullptr);  // `saver` is required for kSaved
  ~PageOwner();                                                   // frees all pages of this owner
  PageOwner(const PageOwner&) = delete;
  PageOwner& operator=(const PageOwner&) = delete;

  // Creates a page that is filled with zeros. It uses no memory until it is first locked.
  PageId Allocate();
  size_t GetPageCount() const { return count_; }
  std::vector<PageId> GetPages() const;  // sorted by key; pages without a key come first
  void FreePages();

  // A page can have a key, such as its number in a file. Each key belongs to only one page of the owner. 0
  // means no key.
  PageId Find(uint32_t key) const;
  void SetKey(PageId page, uint32_t key);
  // Removes the key of a page. If the page is of kind kRead, it is freed as soon as it is no longer locked.
  void RemoveKey(PageId page);
  // Frees all pages of kind kRead whose key modulo 256 has this value. Pages that are locked are freed when
  // they are unlocked.
  void FreePagesByKey(uint8_t keyModulo256);

  PageSaver* GetSaver() const { return saver_; }

 private:
  friend class PageCache;
  void Link(PageId page);
  void Unlink(PageId page);

  const PageKind kind_;
  PageSaver* const saver_;
  PageId first_ = 0;
  size_t count_ = 0;
  std::unique_ptr<PageCacheHashTable> keys_;
};

// The memory address of a page stays the same while the page is locked. Any number may be passed as an ID. If
// there is no such page, `Lock` and `GetOwner` return null.
class PageCache {
 public:
  static uint8_t* Lock(PageId page);
  static void Unlock(PageId page) noexcept;
  static uint32_t GetLockCount(PageId page);
  static void Free(PageId page);  // frees the page even if it is locked
  static PageOwner* GetOwner(PageId page);
  static uint32_t GetKey(PageId page);
  static void Move(PageId page, PageOwner& owner);  // changes the owner; the page loses its key

  // These functions save copies of a page, called images, so that changes can be undone level by level.
  // `SavePageCopy` leaves a copy of the page with its current owner and moves the page itself to `owner`.
  // `RestorePageCopy` restores the content of the last copy, and moves the page back to the owner of that
  // copy. `CommitPageChanges` keeps the new content and moves the page to `owner`. If this owner has a copy
  // of the page, that copy is deleted.
  static void SavePageCopy(PageId page, PageOwner& owner);
  static void RestorePageCopy(PageId page);
  static void CommitPageChanges(PageId page, PageOwner& owner);
  static bool HasPageCopy(PageId page);

  // Memory usage and limits. All numbers are in bytes.
  static bool IsMemoryLow();  // whether pages with unsaved changes use too much memory
  static uint64_t GetMemoryUsed();
  static uint64_t GetSwappedBytes();
  static uint64_t GetMemoryLimit();
  static void SetMemoryLimit(uint64_t maxBytes, bool enforceNow);
  static void RestoreMemoryLimit();
  static uint64_t GetMinimumCacheBytes();
  static void ShrinkToMinimum();  // limits the cache to its minimum size until `RestoreCacheSize` is called
  static void RestoreCacheSize();
  static void FlushCache();                           // reduces the cache to its minimum size once
  static uint64_t ReleaseMemory(uint64_t byteCount);  // returns the number of bytes that were released
};

// Keeps a page locked until this object is destroyed.
class PageLock {
 public:
  PageLock() = default;
  explicit PageLock(PageId page) : page_(page), bytes_(PageCache::Lock(page)) {}
  PageLock(PageLock&& other) noexcept
      : page_(std::exchange(other.page_, 0)), bytes_(std::exchange(other.bytes_, nullptr)) {}
  PageLock& operator=(PageLock&& other) noexcept {
    std::swap(page_, other.page_);
    std::swap(bytes_, other.bytes_);
    return *this;
  }
  ~PageLock() {
    if (bytes_) PageCache::Unlock(page_);
  }

  explicit operator bool() const { return bytes_ != nullptr; }
  PageId Id() const { return page_; }
  uint8_t* Bytes() const { return bytes_; }
  // Gives up control of the lock. The page stays locked until the caller calls `PageCache::Unlock`.
  PageId Detach() {
    bytes_ = nullptr;
    return std::exchange(page_, 0);
  }

 private:
  PageId page_ = 0;
  uint8_t* bytes_ = nullptr;
};

}  // namespace storage
