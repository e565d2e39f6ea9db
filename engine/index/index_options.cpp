#include "engine/index/index_options.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "common/options.h"
#include "common/planned_memory.h"
#include "engine/storage/pages/page_cache.h"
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
  return Read("IndexLog").has_value();
}

uint64_t GetIndexMemoryLimit() {
  constexpr char kReserved[] = "ReservedMem", kUsual[] = "1024";
  constexpr uint64_t kLeast = 512 * 1024, kMost = 128 * 1024 * 1024;
  std::optional<std::string> text = Read(kReserved);
  if (!text) {  // Store the default value, so that users can find the setting.
    common::WriteOption(common::kBothRoots, kPath, kReserved, kUsual);
    text = kUsual;
  }
  uint64_t reserved = 0;
  std::from_chars(text->data(), text->data() + text->size(), reserved);
  reserved = std::min(reserved, UINT64_MAX / 1024) * 1024;
  const uint64_t machine = common::HpTotalPhysicalRAM(), taken = storage::PageCache::GetMemoryUsed();
  const uint64_t room = machine - std::min(machine, taken);
  return std::clamp(room - std::min(room, reserved), kLeast, kMost);
}

}  // namespace engine
