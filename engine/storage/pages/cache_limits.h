// How much memory the page cache may take. All numbers are pages.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace storage {

struct CacheLimits {
  uint64_t memory;        // for all pages; more only when nothing can be dropped or swapped
  uint64_t maximumWork;   // of the pages that hold changes; those used longest ago wait in the swap file
  uint64_t minimumRead;   // of the pages read from files, that many stay
  uint64_t minimumSaved;  // the same of pages of files being created
  uint64_t maximumSaved;
  uint64_t maximumCache;     // of both together
  uint64_t maximumNonCache;  // beyond it memory is running low
};

// In pages; what is not set follows from the machine's memory.
struct CacheSettings {
  std::optional<uint64_t> maxRAMUsage, minReadCache, minWriteCache, maxWriteCache, maxCache, nonCacheLimit;
};

CacheLimits ComputeCacheLimits(uint64_t machineMemory, const CacheSettings& settings);

CacheLimits ReadCacheLimits();  // for this machine, from the options
std::string GetSwapPath();      // the directory of the swap file

}  // namespace storage
