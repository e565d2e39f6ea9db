#include "engine/storage/infobase_file/page_cache_limits.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "common/registry_options.h"
#include "engine/storage/infobase_file/open_mode.h"
#include "platform/path.h"
#include "platform/process_memory_limits.h"

namespace storage {

PageCacheLimits ComputeCacheLimits(uint64_t machineMemory, const CacheSettings& settings) {
  // By default, the page cache uses no more memory than this. On larger machines, the rest is left to the
  // operating system's file cache.
  constexpr uint64_t kMaxDefaultMemory = (uint64_t{1} << 30) / kPageSize;
  // On machines with more memory than this, the default values for `minimumRead`, `minimumSaved` and
  // `maximumSaved` don't grow any further. Pages of new files don't need more memory, because they are
  // written when they are full, and are rarely needed again.
  constexpr uint64_t kSmallMachine = (uint64_t{256} << 20) / kPageSize;
  // A large edit changes one page after another, and rarely returns to a page before the save. Therefore, not
  // all changed pages have to stay in memory.
  constexpr uint64_t kDefaultMaximumWork = (uint64_t{128} << 20) / kPageSize;
  const uint64_t machine = machineMemory, small = std::min(machine, kSmallMachine);
  PageCacheLimits limits{};
  limits.memory = settings.maxRAMUsage.value_or(std::min(machine * 8 / 10, kMaxDefaultMemory));
  limits.memory = std::max<uint64_t>(std::min(limits.memory, machine), 256);
  limits.maximumWork = std::max(limits.memory / 8, std::min(limits.memory, kDefaultMaximumWork));
  limits.minimumRead =
      std::min(settings.minReadCache.value_or(std::max<uint64_t>(20, small / 100)), limits.memory / 10);
  limits.minimumSaved =
      std::min(settings.minWriteCache.value_or(std::max<uint64_t>(10, small / 200)), limits.memory / 10);
  limits.maximumSaved =
      std::min(settings.maxWriteCache.value_or(std::max<uint64_t>(20, small * 5 / 100)), machine / 2);
  limits.maximumSaved = std::max(limits.maximumSaved, limits.minimumRead + limits.minimumSaved);
  // The cache may use only half of the memory, because decoded terms and running queries need the other half.
  limits.maximumCache = std::min(settings.maxCache.value_or(limits.memory), limits.memory / 2);
  limits.maximumNonCache =
      settings.nonCacheLimit ? std::max<uint64_t>(*settings.nonCacheLimit, 50) : limits.memory / 2;
  limits.maximumNonCache = std::min(
      {limits.maximumNonCache, machine / 10 * 9, limits.memory - limits.minimumRead - limits.minimumSaved});
  return limits;
}

namespace {

constexpr char kServer[] = "Software\\Brixa\\4\\Server";

// Reads a setting that the user enters in bytes. Returns it in pages.
std::optional<uint64_t> ReadBytes(const char* name) {
  const auto text = common::ReadOption(common::kBothRoots, kServer, name);
  uint64_t bytes;
  if (!text || std::from_chars(text->data(), text->data() + text->size(), bytes).ec != std::errc()) return {};
  return bytes / kPageSize;
}

}  // namespace

// Reads the limits from the settings. If MaxCacheBytes, NonCacheByteLimit or SwapPath is missing, its default
// value is also written to the settings file, where users can find and change it.
PageCacheLimits ReadCacheLimits() {
  CacheSettings settings;
  settings.maxRAMUsage = ReadBytes("MaxRAMUsage");
  settings.minReadCache = ReadBytes("MinReadCacheBytes");
  settings.minWriteCache = ReadBytes("MinWriteCacheBytes");
  settings.maxWriteCache = ReadBytes("MaxWriteCacheBytes");
  settings.maxCache = ReadBytes("MaxCacheBytes");
  settings.nonCacheLimit = ReadBytes("NonCacheByteLimit");
  const PageCacheLimits limits = ComputeCacheLimits(platform::GetPhysicalMemory() / kPageSize, settings);

  std::vector<common::Option> missing;
  auto addMissing = [&](const char* name, uint64_t pages) {
    missing.push_back({kServer, name, std::to_string(pages * kPageSize)});
  };
  if (!settings.maxCache) addMissing("MaxCacheBytes", limits.memory * 9 / 10);
  if (!settings.nonCacheLimit) addMissing("NonCacheByteLimit", limits.memory / 2);
  if (!common::ReadOption(common::kBothRoots, kServer, "SwapPath")) {
    missing.push_back({kServer, "SwapPath", platform::GetLargeTempPath()});
  }
  if (!missing.empty()) common::WriteOptions(common::kBothRoots, missing);
  return limits;
}

// Returns the folder of the swap file. The setting "/tmp" is replaced with the default, because earlier
// versions of this software wrote it automatically.
std::string GetSwapPath() {
  const std::string path =
      common::ReadOption(common::kBothRoots, kServer, "SwapPath").value_or(std::string());
  return path == "/tmp" ? platform::GetLargeTempPath() : path;
}

}  // namespace storage
