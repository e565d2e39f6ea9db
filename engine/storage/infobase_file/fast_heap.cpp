/*
 * Hands out small pieces of memory by moving a pointer through larger blocks, which are freed only
 * together. All heaps add their blocks to one counter, and each heap compares this counter plus
 * the present size of the page cache with its own budget. A heap can therefore become full because
 * another heap or the cache has grown.
 */
#include "engine/storage/infobase_file/fast_heap.h"

#include <algorithm>

#include "common/exception.h"
#include "common/memory_budget.h"
#include "engine/storage/infobase_file/page_cache.h"
#include "language/enu/strings.h"

namespace storage {
namespace {

constexpr size_t kBlockSize = 64 * 1024;
constexpr uint64_t kMinHeapSize = 512 * 1024;  // smallest useful budget for heaps, excluding the page cache

uint64_t totalHeapSize = 0;  // bytes that all heaps have allocated

}  // namespace

uint64_t ComputeHeapBudget(uint64_t machineMemory, uint64_t reservedMemory, uint64_t cacheSize) {
  const uint64_t minimum = cacheSize + kMinHeapSize;
  if (reservedMemory == CFastHeap::kMinimumHeap) return minimum;
  // Without the inner minimum, a reserve larger than the planned memory would wrap around to a
  // huge budget.
  const uint64_t available = machineMemory - std::min(machineMemory, reservedMemory);
  return available >= minimum ? available : machineMemory >= minimum ? minimum : 0;
}

CFastHeap::CFastHeap(uint64_t reservedMemory) {
  if (reservedMemory != kMinimumHeap) PageCache::FlushCache();
  budget_ = ComputeHeapBudget(common::HpTotalPhysicalRAM(), reservedMemory, PageCache::GetMemoryUsed());
  if (budget_ == 0) common::CException::Throw(TAV_FAILED, msg::kOutOfMemory);
}

uint64_t CFastHeap::GetFreeBytes() const {
  return budget_ - std::min(budget_, totalHeapSize + PageCache::GetMemoryUsed());
}

uint8_t* CFastHeap::AddMemoryBlock(size_t bytes) {
  blocks_.push_back({std::make_unique_for_overwrite<uint8_t[]>(bytes), bytes});
  totalHeapSize += bytes;
  return blocks_.back().bytes.get();
}

void* CFastHeap::Alloc(size_t bytes) {
  // For these sizes, rounding up to a multiple of 8 would wrap around to 0.
  if (bytes > SIZE_MAX - 7) throw HeapFullError();
  bytes = (bytes + 7) & ~size_t{7};
  if (bytes > static_cast<size_t>(end_ - next_)) {
    const uint64_t room = GetFreeBytes();
    if (room < bytes) throw HeapFullError();
    // With 100 KB of room, a request for 40 bytes gets a block of 64 KB; with 10 KB of room, it
    // gets one of 10 KB. The unused end of the previous block is lost until Reset.
    const size_t size = std::max<size_t>(bytes, std::min<uint64_t>(room, kBlockSize));
    next_ = AddMemoryBlock(size);
    end_ = next_ + size;
  }
  void* taken = next_;
  next_ += bytes;
  return taken;
}

void* CFastHeap::AllocLarge(size_t bytes) {
  if (GetFreeBytes() >= bytes) {
    try {
      return AddMemoryBlock(bytes);
    } catch (const std::bad_alloc&) {
    }
  }
  common::CException::Throw(TAV_FAILED, msg::kOutOfMemory);
}

void CFastHeap::Reset() {
  for (const Block& block : blocks_) totalHeapSize -= block.size;
  blocks_.clear();
  next_ = end_ = nullptr;
}

}  // namespace storage
