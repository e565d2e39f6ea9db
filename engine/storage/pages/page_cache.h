// Every page that the engine holds in memory, under one limit for the whole process.
//
// A page belongs to an owner, and the owner's kind says what happens to its unlocked pages when memory gets
// short: pages read from a file are dropped, pages of a file being created are saved by their owner and then
// dropped, all others go to a temporary file and come back by themselves. Pages that hold changes go there
// earlier, when they are many (cache_limits.h).
//
// Used under the engine's server lock.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "engine/storage/pages/open_type.h"

namespace storage {

using PageId = uint32_t;  // names a page as long as it is not freed; 0 is none

enum class PageKind : uint8_t { kWork, kRead, kSaved };

// Writes the content of a page where it can be read again. The page is gone afterwards.
class PageSaver {
 public:
  virtual void SavePage(PageId page, uint32_t key) = 0;

 protected:
  ~PageSaver() = default;
};

class PageKeys;

class PageOwner {
 public:
  explicit PageOwner(PageKind kind, PageSaver* saver = nullptr);  // kSaved needs a saver
  ~PageOwner();                                                   // frees its pages
  PageOwner(const PageOwner&) = delete;
  PageOwner& operator=(const PageOwner&) = delete;

  // A new page, all zero. It takes memory when it is first locked.
  PageId Allocate();
  size_t GetPageCount() const { return count_; }
  std::vector<PageId> GetPages() const;  // in the order of their keys; those without one first
  void FreePages();

  // A key names at most one page of the owner, and a page has at most one. 0 is none.
  PageId Find(uint32_t key) const;
  void SetKey(PageId page, uint32_t key);
  // Takes its key from a page; one of kind kRead is freed as soon as nobody has it locked.
  void RemoveKey(PageId page);
  // Frees the pages of kind kRead whose keys are equal to this modulo 256; locked ones when they are
  // unlocked.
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
  std::unique_ptr<PageKeys> keys_;
};

// The address of a locked page stays the same until its last lock is gone. Of a page that does not exist
// (any number may be asked for) the address is null and the owner too.
class PageCache {
 public:
  static uint8_t* Lock(PageId page);
  static void Unlock(PageId page) noexcept;
  static uint32_t GetLockCount(PageId page);
  static void Free(PageId page);  // whatever locks it has
  static PageOwner* GetOwner(PageId page);
  static uint32_t GetKey(PageId page);
  static void Move(PageId page, PageOwner& owner);  // its key is forgotten

  // Saved images, for levels of changes. `SaveImage` leaves a copy with the page's owner and gives the page
  // to another one. `RestoreImage` brings back the last copy and its owner. `KeepImage` gives the page to the
  // owner below and drops the copy that this owner has of it, when it has one.
  static void SaveImage(PageId page, PageOwner& owner);
  static void RestoreImage(PageId page);
  static void CommitImage(PageId page, PageOwner& owner);
  static bool HasImage(PageId page);

  // Memory, in bytes.
  static bool IsRunningLow();  // pages that can't be dropped take more than their share
  static uint64_t GetMemoryUsed();
  static uint64_t GetSwappedBytes();
  static uint64_t GetMemoryLimit();
  static void SetMemoryLimit(uint64_t bytes, bool enforceNow);
  static void RestoreMemoryLimit();
  static uint64_t GetMinimumCacheBytes();
  static void MinimizeCache();  // from now on, until `RestoreCache`
  static void RestoreCache();
  static void FlushCache();                       // drops what is above the minimum, once
  static uint64_t ReleaseMemory(uint64_t bytes);  // bytes that came free
};

// Locks a page for as long as it lives.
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
  // Gives up the guard; the page stays locked until `PageCache::Unlock`.
  PageId Detach() {
    bytes_ = nullptr;
    return std::exchange(page_, 0);
  }

 private:
  PageId page_ = 0;
  uint8_t* bytes_ = nullptr;
};

}  // namespace storage
