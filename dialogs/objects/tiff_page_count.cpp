#include "dialogs/objects/tiff_page_count.h"

#include <algorithm>
#include <string_view>

#include "platform/file.h"
#include "platform/little_endian_reader.h"

namespace dialogs {

// The file starts with a byte order mark ("II" or "MM"), the u16 number 42 and the u32 offset of the first
// page's directory. A directory consists of a u16 number of entries, the entries, and the u32 offset of the
// next directory, which is 0 after the last page. Each entry consists of a u16 tag, u16 type, u32 count, and
// u32 value.
size_t CountTiffPages(const std::string& path) {
  constexpr uint32_t kKindOfPage = 254, kIsReducedCopy = 1;
  constexpr uint64_t kEntrySize = 12, kMaxEntries = 1'000'000;  // a damaged file can be an endless loop
  platform::CFile file;
  std::string mark(4, '\0');
  if (file.TryOpen(platform::kOpenShared, path) != 0 || file.ReadAt(0, mark.data(), 4) != 4) return 0;
  const bool isBigEndian = mark == std::string_view("MM\0*", 4);
  if (!isBigEndian && mark != std::string_view("II*\0", 4)) return 0;
  const auto read = [&](uint64_t offset, size_t size) {
    std::string bytes(size, '\0');
    if (file.ReadAt(offset, bytes.data(), size) != size) return uint32_t{0};
    if (isBigEndian) std::ranges::reverse(bytes);
    bytes.resize(4);
    return platform::LittleEndianReader(bytes).ReadU32();
  };

  size_t pages = 0;
  uint64_t readEntries = 0;
  for (uint64_t directory = read(4, 4); directory != 0 && readEntries < kMaxEntries;) {
    const uint64_t count = read(directory, 2), end = directory + 2 + kEntrySize * count;
    bool isCopy = false;
    for (uint64_t entry = directory + 2; entry < end; entry += kEntrySize)
      if (read(entry, 2) == kKindOfPage) isCopy = read(entry + 8, 4) & kIsReducedCopy;
    pages += !isCopy;
    readEntries += count + 1;
    directory = read(end, 4);
  }
  return pages;
}

}  // namespace dialogs
