#include "platform/process_memory_limits.h"

#include <malloc.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <fstream>
#include <string>
#include <string_view>

namespace platform {
namespace {

// Reads a limit from one of the system's control files. Returns UINT64_MAX if the file contains no number
// ("max").
uint64_t ReadLimit(const std::string& path) {
  std::ifstream file(path);
  std::string text;
  uint64_t limit = UINT64_MAX;
  if (file >> text) std::from_chars(text.data(), text.data() + text.size(), limit);
  return limit;
}

// Returns the lowest memory limit of this process's control group and all its parent groups.
uint64_t GetControlGroupLimit() {
  uint64_t limit = UINT64_MAX;
  std::ifstream groups("/proc/self/cgroup");
  for (std::string line; std::getline(groups, line);) {
    const size_t controllers = line.find(':') + 1;
    const size_t path = line.find(':', controllers) + 1;
    if (controllers == 0 || path == 0) continue;
    const std::string names = line.substr(controllers, path - 1 - controllers);
    const bool unified = names.empty();
    if (!unified && names.find("memory") == std::string::npos) continue;
    const std::string root = unified ? "/sys/fs/cgroup" : "/sys/fs/cgroup/memory";
    const std::string file = unified ? "/memory.max" : "/memory.limit_in_bytes";
    for (std::string group = line.substr(path);;) {
      if (group == "/") group.clear();
      limit = std::min(limit, ReadLimit(root + group + file));
      if (group.empty()) break;
      group.resize(group.rfind('/') == std::string::npos ? 0 : group.rfind('/'));
    }
  }
  return limit;
}

// Adds the values of the given lines of a file such as `/proc/meminfo`, which contains "MemFree:   2804536
// kB". Returns 0 if the file can't be read.
uint64_t AddValues(const char* path, std::initializer_list<std::string_view> names) {
  std::ifstream file(path);
  uint64_t sum = 0;
  for (std::string line; std::getline(file, line);) {
    const size_t end = line.find(':');
    if (end == std::string::npos || std::ranges::find(names, line.substr(0, end)) == names.end()) continue;
    sum += std::strtoull(line.c_str() + end + 1, nullptr, 10) * 1024;
  }
  return sum;
}

// Returns the memory that is left below a limit.
uint64_t GetRest(uint64_t limit, uint64_t used) {
  return limit - std::min(used, limit);
}

}  // namespace

uint64_t GetPhysicalMemory() {
  const long pages = sysconf(_SC_PHYS_PAGES), size = sysconf(_SC_PAGESIZE);
  const uint64_t all = pages > 0 && size > 0 ? static_cast<uint64_t>(pages) * static_cast<uint64_t>(size) : 0;
  return std::min(all, GetControlGroupLimit());
}

bool IsMemoryLow(uint64_t plannedSize) {
  const uint64_t needed = plannedSize + std::min<uint64_t>(GetPhysicalMemory() / 16, 128 << 20);
  rlimit data{};
  getrlimit(RLIMIT_DATA, &data);
  const char* const self = "/proc/self/status";
  const uint64_t available = AddValues("/proc/meminfo", {"MemAvailable", "SwapFree"});
  return (available > 0 && available < needed) ||
         GetRest(GetControlGroupLimit(), AddValues(self, {"RssAnon"})) < needed ||
         GetRest(data.rlim_cur, AddValues(self, {"VmData"})) < needed;
}

void UseLargePages(const void* memory, size_t size) {
  constexpr uintptr_t kLargePage = 2 << 20;
  const auto first = reinterpret_cast<uintptr_t>(memory);
  const uintptr_t begin = (first + kLargePage - 1) & -kLargePage, end = first + size;
  if (begin < end) madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
}

void ReleaseFreeMemory() {
  // Free memory up to this size is kept, because repeatedly saving a few hundred records would soon need it
  // again.
  constexpr size_t kKeptMemory = 128 << 20;
  if (mallinfo2().fordblks > kKeptMemory) malloc_trim(0);
}

}  // namespace platform
