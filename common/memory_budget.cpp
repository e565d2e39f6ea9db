#include "common/memory_budget.h"

#include <algorithm>
#include <atomic>
#include <charconv>

#include "platform/process_memory_limits.h"
#include "platform/user_and_machine_settings.h"

namespace common {
namespace {

constexpr uint64_t kMegabyte = 1 << 20;
std::atomic<uint64_t> storedSize = 0;

}  // namespace

uint64_t HpMaxProcessPhysicalRAM() {
  const uint64_t physicalMemory = platform::GetPhysicalMemory();
  if (auto text =
          platform::ReadSetting(platform::SettingsRoot::kMachine, {"Software", "Brixa", "MaxRAMUsage"})) {
    uint64_t configuredSize = 0;
    std::from_chars(text->data(), text->data() + text->size(), configuredSize);
    if (configuredSize != 0) return std::min(configuredSize, physicalMemory);
  }
  // Leave some memory for other programs.
  uint64_t usable = std::min(physicalMemory, 1024 * kMegabyte);
  usable -= usable < 64 * kMegabyte ? usable / 4 : 16 * kMegabyte;
  return std::max(usable / 100 * 75, 2 * kMegabyte);
}

uint64_t HpTotalPhysicalRAM() {
  if (storedSize == 0) HpRefreshMemorySettings();
  return storedSize;
}

void HpRefreshMemorySettings() {
  storedSize = HpMaxProcessPhysicalRAM();
}

}  // namespace common
