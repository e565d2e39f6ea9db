// The bytes of a compound file: a header in the room of one sector, then the sectors, counted from 0.
//
//   header   8 signature   16 zeros   2 minor version   2 major version (3: sectors of 512, 4: of 4096)
//            2 0xFFFE   2 log2 of the sector size   2 log2 of the mini sector size (6)   10 zeros
//            4 sectors of the table   4 first sector of the directory   4 zeros   4 cutoff (4096)
//            4 first sector of the mini table   4 its sectors   4 first sector of the index   4 its sectors
//            109 x 4 the first sectors of the table
//   table    4 for each sector: the next of its chain, or one of the marks below
//   index    the further sectors of the table; the last word of each sector is the next sector
//   entry    64 name, UTF-16   2 its bytes with the zero   1 kind   1 colour (0 red, 1 black)
//            4 left   4 right   4 child   16 class   20 flags and times   4 first sector   8 size
//
// The children of a storage form a red-black tree. A stream shorter than the cutoff lies in mini sectors,
// which the mini table chains, inside the stream of the root entry.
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
