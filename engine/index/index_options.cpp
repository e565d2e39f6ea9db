/*
 * Turns the settings below one registry path into a folder, a log switch and a memory limit, with
 * a fallback for missing values.
 */
#include "engine/index/index_options.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "common/memory_budget.h"
#include "common/registry_options.h"
#include "engine/storage/infobase_file/page_cache.h"
#include "platform/path.h"

namespace engine {
namespace {

constexpr char kPath[] = "Software\\Brixa\\4\\Server\\Index";

std::optional<std::string> Read(const char* name) {
  return common::ReadOption(common::kBothRoots, kPath, name);
}

}  // namespace

std::string GetIndexTempPath() {
  std::string path = Read("TempPath").value_or(std::string());
  if (path.empty()) path = platform::GetLargeTempPath();
  while (path.size() > 1 && (path.back() == '/' || path.back() == '\\')) path.pop_back();
  return path;
}

bool IsIndexLogEnabled() {
  // The content doesn't matter: even the value "0" turns the log on.
  return Read("IndexLog").has_value();
}

uint64_t GetIndexMemoryLimit() {
  constexpr char kReserved[] = "ReservedMem", kDefault[] = "1024";
  constexpr uint64_t kMin = 512 * 1024, kMax = 128 * 1024 * 1024;
  std::optional<std::string> text = Read(kReserved);
  if (!text) {  // Store the default value, so that users can find the setting.
    common::WriteOption(common::kBothRoots, kPath, kReserved, kDefault);
    text = kDefault;
  }
  uint64_t reserved = 0;
  // Text that doesn't start with a number, or whose number is too large, leaves 0 here, so nothing
  // is reserved.
  std::from_chars(text->data(), text->data() + text->size(), reserved);
  // The cap keeps the conversion to bytes from overflowing.
  reserved = std::min(reserved, UINT64_MAX / 1024) * 1024;
  const uint64_t totalMemory = common::HpTotalPhysicalRAM(), usedMemory = storage::PageCache::GetMemoryUsed();
  const uint64_t available = totalMemory - std::min(totalMemory, usedMemory);
  // Both subtractions stop at 0 instead of wrapping. Of 1000 MB in total, with 900 MB used and 1
  // MB reserved, 99 MB remain, which is within the limits.
  return std::clamp(available - std::min(available, reserved), kMin, kMax);
}

}  // namespace engine
