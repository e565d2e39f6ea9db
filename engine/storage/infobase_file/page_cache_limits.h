// Limits for the memory that the page cache uses. All numbers are in pages.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace storage {

struct PageCacheLimits {
  // Limit for all pages together. It is exceeded only if no page can be dropped or swapped out.
  uint64_t memory;
  // Limit for pages with unsaved changes. If there are more, the least recently used ones are moved to the
  // swap file.
  uint64_t maximumWork;
  // At least this many pages that were read from files stay in memory.
  uint64_t minimumRead;
  // Minimum and maximum number of pages in memory that belong to files being created.
  uint64_t minimumSaved;
  uint64_t maximumSaved;
  // Limit for the total number of pages that were read from files or belong to files being created.
  uint64_t maximumCache;
  // If more pages than this have unsaved changes, `PageCache::IsMemoryLow` returns true.
  uint64_t maximumNonCache;
};

// The user's settings, in pages. Missing values are derived from the size of the machine's memory.
struct CacheSettings {
  std::optional<uint64_t> maxRAMUsage, minReadCache, minWriteCache, maxWriteCache, maxCache, nonCacheLimit;
};

PageCacheLimits ComputeCacheLimits(uint64_t machineMemory, const CacheSettings& settings);

PageCacheLimits ReadCacheLimits();  // reads the user's settings, and uses defaults for missing ones
std::string GetSwapPath();          // folder of the swap file

}  // namespace storage
