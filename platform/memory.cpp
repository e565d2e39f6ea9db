#include "platform/memory.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <fstream>
#include <string>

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

}  // namespace

uint64_t GetPhysicalMemory() {
  const long pages = sysconf(_SC_PHYS_PAGES), size = sysconf(_SC_PAGESIZE);
  const uint64_t all = pages > 0 && size > 0 ? static_cast<uint64_t>(pages) * static_cast<uint64_t>(size) : 0;
  return std::min(all, GetControlGroupLimit());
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
