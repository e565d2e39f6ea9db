// The format of a compound file, which contains folders ("storages") and files ("streams"). The header takes
// up one sector. The following sectors are numbered from 0. Below, each field is preceded by its size in
// bytes.
//
//   header   8 signature   16 zeros   2 minor version   2 major version (3: 512 bytes per sector, 4: 4096)
//            2 0xFFFE   2 log2 of the sector size   2 log2 of the mini sector size (6)   10 zeros
//            4 number of table sectors   4 first directory sector   4 zeros   4 cutoff (4096)
//            4 first sector of the mini table   4 number of its sectors
//            4 first sector of the index   4 number of its sectors
//            109 x 4 table sectors (the first 109)
//   table    for each sector: 4 next sector of its chain, or one of the constants below
//   index    4 for each further sector of the table; the last 4 bytes of a sector are the next index sector
//   entry    64 name in UTF-16   2 size of the name, including a zero   1 kind   1 color (0 red, 1 black)
//            4 left   4 right   4 child   16 class ID   20 flags and times   4 first sector   8 size
//
// The directory consists of entries. The children of a storage form a red-black tree. A stream that is
// shorter than the cutoff is stored in mini sectors. All mini sectors are part of the root entry's stream,
// and the mini table contains their chains.
#pragma once

#include <cstdint>
#include <string_view>

namespace ole {

constexpr std::string_view kSignature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
constexpr uint32_t kHeaderSize = 512, kEntrySize = 128, kNameSize = 64;
constexpr uint32_t kSmallSectorShift = 9, kLargeSectorShift = 12, kMiniSectorShift = 6;
constexpr uint32_t kCutoff = 4096;
constexpr uint32_t kTableSectorsInHeader = 109;

constexpr uint32_t kIndexSector = 0xFFFFFFFC, kTableSector = 0xFFFFFFFD, kEndOfChain = 0xFFFFFFFE,
                   kFreeSector = 0xFFFFFFFF;
constexpr uint32_t kRootEntry = 0, kNoEntry = 0xFFFFFFFF;
enum EntryKind : uint8_t { kStorageKind = 1, kStreamKind = 2, kRootKind = 5 };

constexpr uint64_t CountSectors(uint64_t bytes, uint32_t shift) {
  return (bytes + (uint64_t{1} << shift) - 1) >> shift;
}

}  // namespace ole
