/*
 * Turns the machine's memory and optional settings into page counts for the cache. The total is
 * fixed first, because the later limits are shares of it or are cut to fit it.
 */
#include "engine/storage/pages/cache_limits.h"

#include <unistd.h>

#include <algorithm>

namespace storage {

CacheLimits ComputeCacheLimits(uint64_t machineMemory, const CacheSettings& settings) {
  // Unless told otherwise the cache leaves the rest of a large machine to the system's own file cache.
  constexpr uint64_t kMost = (uint64_t{1} << 30) / 4096;
  const uint64_t machine = machineMemory;
  CacheLimits limits{};
  // With 1,000,000 pages and no setting, the cap of 262,144 wins over 800,000.
  limits.memory = settings.maxRAMUsage.value_or(std::min(machine * 8 / 10, kMost));
  // The floor comes last, so it wins even over the machine's size, and the tenths below are at
  // least 25.
  limits.memory = std::max<uint64_t>(std::min(limits.memory, machine), 256);
  limits.minimumRead =
      std::min(settings.minReadCache.value_or(std::max<uint64_t>(20, machine / 100)), limits.memory / 10);
  limits.minimumSaved =
      std::min(settings.minWriteCache.value_or(std::max<uint64_t>(10, machine / 200)), limits.memory / 10);
  limits.maximumSaved =
      std::min(settings.maxWriteCache.value_or(std::max<uint64_t>(20, machine * 5 / 100)), machine / 2);
  // Both minimums must fit, even if this exceeds the setting.
  limits.maximumSaved = std::max(limits.maximumSaved, limits.minimumRead + limits.minimumSaved);
  limits.maximumCache = std::min(settings.maxCache.value_or(limits.memory * 9 / 10), machine / 10 * 9);
  limits.maximumNonCache =
      settings.nonCacheLimit ? std::max<uint64_t>(*settings.nonCacheLimit, 50) : limits.memory / 2;
  // The subtraction can't wrap: each minimum is at most a tenth of the memory.
  limits.maximumNonCache = std::min(
      {limits.maximumNonCache, machine / 10 * 9, limits.memory - limits.minimumRead - limits.minimumSaved});
  return limits;
}

CacheLimits ReadCacheLimits() {
  // Converts system pages to 4096-byte ones: 1,000 of 16 KiB count as 4,000.
  return ComputeCacheLimits(static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 4096,
                            {});
}

std::string GetSwapPath() {
  return {};
}

}  // namespace storage
