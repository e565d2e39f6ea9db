#include "common/planned_memory.h"

#include <algorithm>
#include <atomic>
#include <charconv>

#include "platform/memory.h"
#include "platform/settings.h"

namespace common {
namespace {

constexpr uint64_t kMegabyte = 1 << 20;
std::atomic<uint64_t> kept = 0;

}  // namespace

uint64_t HpMaxProcessPhysicalRAM() {
  const uint64_t real = platform::GetPhysicalMemory();
  if (auto text =
          platform::ReadSetting(platform::SettingsRoot::kMachine, {"Software", "Brixa", "MaxRAMUsage"})) {
    uint64_t wanted = 0;
    std::from_chars(text->data(), text->data() + text->size(), wanted);
    if (wanted != 0) return std::min(wanted, real);
  }
  // Leave some memory for other programs.
  uint64_t usable = std::min(real, 1024 * kMegabyte);
  usable -= usable < 64 * kMegabyte ? usable / 4 : 16 * kMegabyte;
  return std::max(usable / 100 * 75, 2 * kMegabyte);
}

uint64_t HpTotalPhysicalRAM() {
  if (kept == 0) HpRefreshMemorySettings();
  return kept;
}

void HpRefreshMemorySettings() {
  kept = HpMaxProcessPhysicalRAM();
}

}  // namespace common
