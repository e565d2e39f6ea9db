#include "engine/storage/infobase_file/page_cache.h"

#include <unistd.h>

#include <algorithm>
#include <cassert>
#include <cstring>

#include "common/encrypted_temp_file.h"
#include "common/exception.h"
#include "engine/storage/infobase_file/page_cache_hash_table.h"
#include "engine/storage/infobase_file/page_cache_limits.h"
#include "language/enu/strings.h"
#include "platform/path.h"

namespace storage {
namespace {

using Memory = std::unique_ptr<uint8_t[]>;

struct Page {
  Memory bytes;                // null until the page is first locked, and while it is in the swap file
  PageOwner* owner = nullptr;  // null if the page is free
  uint32_t key = 0;
  uint32_t locks = 0;
  PageId previous = 0, next = 0;  // neighbors in the list of the owner's pages; free pages use only `next`
  PageId older = 0, newer = 0;    // neighbors in the `AgeList`, while the page is in memory
  PageId image = 0;               // the last saved copy of this page
  PageId imageOf = 0;
  bool wasUsed = false;  // whether the page was used since `FindVictim` last checked it
  bool swapped = false;
};

// The pages of one kind that are in memory, ordered by age. The oldest page is the first to be removed. If it
// is locked, or was used since `FindVictim` last checked it, it becomes the newest page instead.
struct AgeList {
  PageId oldest = 0, newest = 0;
  uint64_t count = 0;
};

class Cache {
 public:
  Cache() : limits_(ReadCacheLimits()), configured_(limits_) {}

  Page* Find(PageId id) {
    const size_t block = id / kBlock;
    if (block >= blocks_.size()) return nullptr;
    Page* page = &blocks_[block][id % kBlock];
    return page->owner ? page : nullptr;
  }
  Page& Get(PageId id) { return blocks_[id / kBlock][id % kBlock]; }

  PageId Allocate() {
    if (firstFree_ == 0) AddBlock();
    PageId id = firstFree_;
    Page& page = Get(id);
    firstFree_ = page.next;
    page.next = 0;
    return id;
  }

  void ReturnToFreeList(PageId id) {
    Page& page = Get(id);
    if (page.swapped) --swapped_;
    if (page.bytes && spare_.size() < kMaxSpareBuffers) spare_.push_back(std::move(page.bytes));
    page = Page();
    page.next = firstFree_;
    firstFree_ = id;
  }

  AgeList& GetAgeList(PageKind kind) { return ages_[static_cast<size_t>(kind)]; }
  uint64_t CacheCount() { return GetAgeList(PageKind::kRead).count + GetAgeList(PageKind::kSaved).count; }
  uint64_t MemoryCount() { return CacheCount() + GetAgeList(PageKind::kWork).count; }

  void AddNewest(AgeList& age, PageId id) {
    Page& page = Get(id);
    page.newer = 0;
    page.older = age.newest;
    (age.newest ? Get(age.newest).newer : age.oldest) = id;
    age.newest = id;
    ++age.count;
  }
  void Remove(AgeList& age, PageId id) {
    Page& page = Get(id);
    (page.older ? Get(page.older).newer : age.oldest) = page.newer;
    (page.newer ? Get(page.newer).older : age.newest) = page.older;
    page.older = page.newer = 0;
    --age.count;
  }

  // Deletes the last saved copy of a page.
  void DropImage(PageId id) {
    const PageId image = Get(id).image;
    Page& saved = Get(image);
    Get(id).image = saved.image;
    if (saved.image) Get(saved.image).imageOf = id;
    saved.image = saved.imageOf = 0;
    PageCache::Free(image);
  }

  void AllocateMemory(PageId id, PageKind kind);
  Memory MakeRoom(PageKind kind);
  Memory DropCachePage();
  Memory SwapPage();

  PageCacheLimits limits_;
  const PageCacheLimits configured_;
  uint64_t swapped_ = 0;

 private:
  static constexpr size_t kBlock = 256;

  void AddBlock() {
    const PageId first = static_cast<PageId>(blocks_.size() * kBlock);
    blocks_.push_back(std::make_unique<Page[]>(kBlock));
    for (PageId id = first + kBlock; id-- > std::max<PageId>(first, 2);) {
      Get(id).next = firstFree_;
      firstFree_ = id;
    }
  }

  PageId FindVictim(PageKind kind);
  Memory Drop(PageKind kind);
  bool OpenSwapFile();

  // Maximum number of buffers that are kept for reuse after their pages were freed. Because buffers are
  // reused, a few of them are sufficient for all pages of a long record that is read once.
  static constexpr size_t kMaxSpareBuffers = 32;
  std::vector<Memory> spare_;
  std::vector<std::unique_ptr<Page[]>> blocks_;
  PageId firstFree_ = 0;
  AgeList ages_[3];
  bool dropSavedNext_ = false;
  bool saving_ = false;
  common::EncryptedTempFile swapFile_;
  int swapProcess_ = 0;  // the process that has created the swap file
  bool canSwap_ = true;
};

Cache& TheCache() {
  static Cache& cache = *new Cache;
  return cache;
}

void Cache::AllocateMemory(PageId id, PageKind kind) {
  Memory memory = MakeRoom(kind);
  if (!memory && !spare_.empty()) {
    memory = std::move(spare_.back());
    spare_.pop_back();
  }
  if (!memory) memory.reset(new uint8_t[kPageSize]);
  Page& page = Get(id);
  if (page.swapped) {
    const uint64_t at = uint64_t{id} * kPageSize;
    if (swapFile_.ReadAt(at, memory.get(), kPageSize) != kPageSize)
      common::CException::ThrowSystem(TAV_FAILED, swapFile_.SystemError(), msg::kCannotRead,
                                      {kPageSize, at >> 32, at & 0xFFFFFFFF, swapFile_.GetPath()});
    page.swapped = false;
    --swapped_;
  } else {
    memset(memory.get(), 0, kPageSize);
  }
  page.bytes = std::move(memory);
  AddNewest(GetAgeList(kind), id);
}

// Enforces the limits before a page gets memory. If another page had to be removed from memory, returns the
// buffer of that page.
Memory Cache::MakeRoom(PageKind kind) {
  Memory memory;
  if (GetAgeList(PageKind::kSaved).count >= limits_.maximumSaved) memory = Drop(PageKind::kSaved);
  while (CacheCount() >= limits_.maximumCache) {
    Memory dropped = DropCachePage();
    if (!dropped) break;
    memory = std::move(dropped);
  }
  if (!memory && MemoryCount() >= limits_.memory) memory = DropCachePage();
  const bool hasTooManyChanges = kind == PageKind::kWork && GetAgeList(kind).count >= limits_.maximumWork;
  if (!memory && (hasTooManyChanges || MemoryCount() >= limits_.memory)) memory = SwapPage();
  return memory;
}

PageId Cache::FindVictim(PageKind kind) {
  AgeList& age = GetAgeList(kind);
  for (uint64_t left = 2 * age.count; left > 0; --left) {
    PageId id = age.oldest;
    Page& page = Get(id);
    if (page.locks == 0 && !page.wasUsed) return id;
    page.wasUsed = false;
    Remove(age, id);
    AddNewest(age, id);
  }
  return 0;
}

Memory Cache::Drop(PageKind kind) {
  if (kind == PageKind::kSaved && saving_) return nullptr;
  const PageId id = FindVictim(kind);
  if (id == 0) return nullptr;
  if (kind == PageKind::kSaved) {
    struct Saving {
      bool& flag;
      explicit Saving(bool& f) : flag(f) { flag = true; }
      ~Saving() { flag = false; }
    } saving(saving_);
    PageOwner* owner = Get(id).owner;
    owner->GetSaver()->SavePage(id, Get(id).key);
    if (Get(id).owner != owner || Get(id).locks != 0) return nullptr;
  }
  Memory memory = std::move(Get(id).bytes);
  Remove(GetAgeList(kind), id);
  PageCache::Free(id);
  return memory;
}

// Drops a page that was read from a file, or one that belongs to a new file. The two kinds take turns, unless
// one of them has reached its minimum.
Memory Cache::DropCachePage() {
  for (int i = 0; i < 2; ++i) {
    dropSavedNext_ = !dropSavedNext_;
    const PageKind kind = dropSavedNext_ ? PageKind::kSaved : PageKind::kRead;
    const uint64_t minimum = dropSavedNext_ ? limits_.minimumSaved : limits_.minimumRead;
    if (GetAgeList(kind).count <= minimum) continue;
    if (Memory memory = Drop(kind)) return memory;
  }
  return nullptr;
}

bool Cache::OpenSwapFile() {
  // After `fork`, both processes would write to the same swap file. Therefore, the new process keeps its
  // pages in memory.
  if (swapFile_.IsOpen()) return swapProcess_ == getpid();
  if (!canSwap_) return false;
  for (const std::string& directory : {GetSwapPath(), platform::GetTempPath()}) {
    if (!directory.empty() && swapFile_.Create(directory + "/TavSwp?????.tmp", platform::kOpenRandom) == 0) {
      swapProcess_ = getpid();
      return true;
    }
  }
  return canSwap_ = false;
}

// Moves a changed page to the swap file. If the swap file can't grow, the page stays in memory, and the cache
// exceeds its limit.
Memory Cache::SwapPage() {
  if (!OpenSwapFile()) return nullptr;
  const PageId id = FindVictim(PageKind::kWork);
  if (id == 0) return nullptr;
  Page& page = Get(id);
  if (!swapFile_.WriteAt(uint64_t{id} * kPageSize, page.bytes.get(), kPageSize)) return nullptr;
  Remove(GetAgeList(PageKind::kWork), id);
  page.swapped = true;
  ++swapped_;
  return std::move(page.bytes);
}

}  // namespace

PageOwner::PageOwner(PageKind kind, PageSaver* saver) : kind_(kind), saver_(saver) {
  assert((kind == PageKind::kSaved) == (saver != nullptr));
}

PageOwner::~PageOwner() {
  FreePages();
}

PageId PageOwner::Allocate() {
  Cache& cache = TheCache();
  PageId id = cache.Allocate();
  cache.Get(id).owner = this;
  Link(id);
  return id;
}

void PageOwner::Link(PageId id) {
  Cache& cache = TheCache();
  Page& page = cache.Get(id);
  page.owner = this;
  page.previous = 0;
  page.next = first_;
  if (first_) cache.Get(first_).previous = id;
  first_ = id;
  ++count_;
}

void PageOwner::Unlink(PageId id) {
  Cache& cache = TheCache();
  Page& page = cache.Get(id);
  SetKey(id, 0);
  (page.previous ? cache.Get(page.previous).next : first_) = page.next;
  if (page.next) cache.Get(page.next).previous = page.previous;
  page.previous = page.next = 0;
  --count_;
}

std::vector<PageId> PageOwner::GetPages() const {
  Cache& cache = TheCache();
  std::vector<PageId> pages;
  pages.reserve(count_);
  for (PageId id = first_; id != 0; id = cache.Get(id).next) pages.push_back(id);
  std::sort(pages.begin(), pages.end(),
            [&](PageId a, PageId b) { return cache.Get(a).key < cache.Get(b).key; });
  return pages;
}

void PageOwner::FreePages() {
  keys_.reset();
  while (first_) {
    TheCache().Get(first_).key = 0;
    PageCache::Free(first_);
  }
}

PageId PageOwner::Find(uint32_t key) const {
  return keys_ ? keys_->Find(key) : 0;
}

void PageOwner::SetKey(PageId id, uint32_t key) {
  Page& page = TheCache().Get(id);
  assert(page.owner == this);
  if (page.key == key) return;
  if (page.key != 0) keys_->EraseKey(page.key);
  page.key = 0;
  if (key == 0) return;
  if (PageId other = Find(key)) RemoveKey(other);
  if (!keys_) keys_ = std::make_unique<PageCacheHashTable>();
  keys_->Set(key, id);
  page.key = key;
}

// Removes the key of a page. If the page was read from a file, it is also freed, because nobody can find it
// without the key.
void PageOwner::RemoveKey(PageId id) {
  Page& page = TheCache().Get(id);
  if (page.key != 0 && keys_) keys_->EraseKey(page.key);
  page.key = 0;
  if (kind_ == PageKind::kRead && page.locks == 0) PageCache::Free(id);
}

void PageOwner::FreePagesByKey(uint8_t keyModulo256) {
  assert(kind_ == PageKind::kRead);
  if (!keys_) return;
  for (PageId id : keys_->RemoveKeysByRemainder(keyModulo256)) {
    TheCache().Get(id).key = 0;
    RemoveKey(id);
  }
}

uint8_t* PageCache::Lock(PageId id) {
  Cache& cache = TheCache();
  Page* page = cache.Find(id);
  if (!page) return nullptr;
  if (!page->bytes) cache.AllocateMemory(id, page->owner->kind_);
  ++page->locks;
  return page->bytes.get();
}

void PageCache::Unlock(PageId id) noexcept {
  Page* page = TheCache().Find(id);
  assert(page && page->locks > 0);
  if (!page || page->locks == 0) return;
  page->wasUsed = true;
  if (--page->locks == 0 && page->key == 0 && page->owner->kind_ == PageKind::kRead) Free(id);
}

uint32_t PageCache::GetLockCount(PageId id) {
  const Page* page = TheCache().Find(id);
  return page ? page->locks : 0;
}

void PageCache::Free(PageId id) {
  Cache& cache = TheCache();
  Page* page = cache.Find(id);
  if (!page) return;
  if (page->image) Free(page->image);
  if (page->imageOf) cache.Get(page->imageOf).image = 0;
  if (page->bytes) cache.Remove(cache.GetAgeList(page->owner->kind_), id);
  page->owner->Unlink(id);
  cache.ReturnToFreeList(id);
}

PageOwner* PageCache::GetOwner(PageId id) {
  const Page* page = TheCache().Find(id);
  return page ? page->owner : nullptr;
}

uint32_t PageCache::GetKey(PageId id) {
  const Page* page = TheCache().Find(id);
  return page ? page->key : 0;
}

void PageCache::Move(PageId id, PageOwner& owner) {
  Cache& cache = TheCache();
  Page* page = cache.Find(id);
  if (!page || page->owner == &owner) return;
  if (page->bytes) cache.Remove(cache.GetAgeList(page->owner->kind_), id);
  page->owner->Unlink(id);
  owner.Link(id);
  if (page->bytes) cache.AddNewest(cache.GetAgeList(owner.kind_), id);
}

void PageCache::SavePageCopy(PageId id, PageOwner& owner) {
  Cache& cache = TheCache();
  Page* page = cache.Find(id);
  if (!page) return;
  PageLock original(id);
  const PageId copy = page->owner->Allocate();
  try {
    memcpy(PageLock(copy).Bytes(), original.Bytes(), kPageSize);
  } catch (...) {
    Free(copy);
    throw;
  }
  Page& saved = cache.Get(copy);
  saved.image = page->image;
  if (saved.image) cache.Get(saved.image).imageOf = copy;
  saved.imageOf = id;
  page->image = copy;
  Move(id, owner);
}

void PageCache::RestorePageCopy(PageId id) {
  Cache& cache = TheCache();
  Page* page = cache.Find(id);
  if (!page || !page->image) return;
  memcpy(PageLock(id).Bytes(), PageLock(page->image).Bytes(), kPageSize);
  Move(id, *cache.Get(page->image).owner);
  cache.DropImage(id);
}

void PageCache::CommitPageChanges(PageId id, PageOwner& owner) {
  Cache& cache = TheCache();
  Page* page = cache.Find(id);
  if (!page) return;
  if (page->image && cache.Get(page->image).owner == &owner) cache.DropImage(id);
  Move(id, owner);
}

bool PageCache::HasPageCopy(PageId id) {
  const Page* page = TheCache().Find(id);
  return page && page->image != 0;
}

namespace {
uint64_t ToBytes(uint64_t pages) {
  return pages * kPageSize;
}
}  // namespace

bool PageCache::IsMemoryLow() {
  Cache& cache = TheCache();
  return cache.GetAgeList(PageKind::kWork).count > cache.limits_.maximumNonCache;
}

uint64_t PageCache::GetMemoryUsed() {
  Cache& cache = TheCache();
  return ToBytes(std::max(cache.MemoryCount(), cache.limits_.minimumRead + cache.limits_.minimumSaved));
}

uint64_t PageCache::GetSwappedBytes() {
  return ToBytes(TheCache().swapped_);
}
uint64_t PageCache::GetMemoryLimit() {
  return ToBytes(TheCache().limits_.memory);
}

void PageCache::SetMemoryLimit(uint64_t maxBytes, bool enforceNow) {
  Cache& cache = TheCache();
  cache.limits_.memory = maxBytes / kPageSize;
  cache.limits_.maximumNonCache = std::min(cache.configured_.maximumNonCache, cache.limits_.memory / 2);
  if (enforceNow) ReleaseMemory(0);
}

void PageCache::RestoreMemoryLimit() {
  TheCache().limits_.memory = TheCache().configured_.memory;
  TheCache().limits_.maximumNonCache = TheCache().configured_.maximumNonCache;
}

uint64_t PageCache::GetMinimumCacheBytes() {
  const PageCacheLimits& limits = TheCache().limits_;
  return ToBytes(limits.minimumRead + limits.minimumSaved);
}

void PageCache::ShrinkToMinimum() {
  PageCacheLimits& limits = TheCache().limits_;
  limits.maximumCache = limits.minimumRead + limits.minimumSaved;
}

void PageCache::RestoreCacheSize() {
  TheCache().limits_.maximumCache = TheCache().configured_.maximumCache;
}

void PageCache::FlushCache() {
  while (TheCache().DropCachePage()) {
  }
}

uint64_t PageCache::ReleaseMemory(uint64_t byteCount) {
  Cache& cache = TheCache();
  uint64_t released = 0;
  while (released < byteCount || cache.MemoryCount() > cache.limits_.memory) {
    if (!cache.DropCachePage() && !cache.SwapPage()) break;
    released += kPageSize;
  }
  return released;
}

}  // namespace storage
