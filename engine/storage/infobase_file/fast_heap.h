// A heap for large operations. All its memory is freed at once. The size of a heap is limited, so that all
// heaps and the page cache together don't use more than the memory that is planned for this process
// (`common::HpTotalPhysicalRAM`).
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <vector>

namespace storage {

// Thrown when the heap has used up its budget. The caller then writes its data to a file, frees the memory
// with `Reset`, and continues.
struct HeapFullError : std::bad_alloc {};

class CFastHeap {
 public:
  // Value for `reservedMemory` that creates the smallest heap that is useful.
  static constexpr uint64_t kMinimumHeap = UINT64_MAX;

  // Creates a heap that leaves `reservedMemory` bytes of the planned memory free for other purposes. If the
  // rest isn't enough for a useful heap, uses some of the reserved memory, too. Throws msg::kOutOfMemory if
  // even the entire planned memory isn't enough.
  explicit CFastHeap(uint64_t reservedMemory);
  ~CFastHeap() { Reset(); }
  CFastHeap(const CFastHeap&) = delete;
  CFastHeap& operator=(const CFastHeap&) = delete;

  void* Alloc(size_t bytes);  // aligned to 8 bytes
  // Allocates a memory block that isn't shared with other allocations. If there is too little memory, throws
  // msg::kOutOfMemory instead of HeapFullError.
  void* AllocLarge(size_t bytes);
  uint64_t GetFreeBytes() const;  // remaining budget in bytes
  void Reset();                   // frees all memory of the heap

 private:
  uint8_t* AddMemoryBlock(size_t bytes);

  struct Block {
    std::unique_ptr<uint8_t[]> bytes;
    size_t size;
  };
  std::vector<Block> blocks_;
  uint8_t* next_ = nullptr;
  uint8_t* end_ = nullptr;
  uint64_t budget_;
};

// Returns how many bytes all heaps and the page cache may use together, or 0 if there is too little memory.
// `cacheSize` is the number of bytes that the page cache uses now.
uint64_t ComputeHeapBudget(uint64_t machineMemory, uint64_t reservedMemory, uint64_t cacheSize);

}  // namespace storage
