// A heap for bulk work, whose memory is given back as a whole. Its budget is what the page cache and the rest
// of the machine leave free.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <vector>

namespace storage {

// Thrown when the budget is used up. The caller writes out what it has, and goes on with an empty heap
// (`Reset`).
struct HeapFullError : std::bad_alloc {};

class CFastHeap {
 public:
  static constexpr uint64_t kMinimumHeap = UINT64_MAX;  // as a reserve: the least that one can work with

  // `reserve` bytes of the machine's memory stay free. Throws msg::kOutOfMemory when that leaves too little.
  explicit CFastHeap(uint64_t reservedMemory);
  ~CFastHeap() { Reset(); }
  CFastHeap(const CFastHeap&) = delete;
  CFastHeap& operator=(const CFastHeap&) = delete;

  void* Alloc(size_t bytes);       // on a multiple of 8
  void* AllocLarge(size_t bytes);  // a block of its own; throws msg::kOutOfMemory instead of HeapIsFull
  uint64_t GetRoom() const;        // what the budget leaves now
  void Reset();                    // everything is free again

 private:
  uint8_t* AddBlock(size_t bytes);

  struct Block {
    std::unique_ptr<uint8_t[]> bytes;
    size_t size;
  };
  std::vector<Block> blocks_;
  uint8_t* next_ = nullptr;
  uint8_t* end_ = nullptr;
  uint64_t budget_;
};

// For all heaps and the page cache together, which uses `cache` bytes now; 0 when there is too little.
uint64_t ComputeHeapBudget(uint64_t machineMemory, uint64_t reservedMemory, uint64_t cacheSize);

}  // namespace storage
