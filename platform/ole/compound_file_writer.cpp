// Writes a compound file in this order: long streams, mini sectors, mini table, directory, table, index.
#include <algorithm>
#include <bit>
#include <span>

#include "platform/ole/binary_serialization.h"
#include "platform/ole/compound_file_format.h"
#include "platform/ole/storage_tree.h"

namespace ole {
namespace {

constexpr uint32_t kShift = kSmallSectorShift;
constexpr uint32_t kWordsInSector = (1 << kShift) / 4;
// With sectors of 512 bytes, this allows about four million sectors, so 32-bit sector numbers are
// sufficient.
constexpr uint64_t kMaxFileSize = INT32_MAX;
constexpr uint16_t kMinorVersion = 0x3E, kMajorVersion = 3, kByteOrder = 0xFFFE;

// Sectors of the same size, and the table that contains their chains.
struct Sectors {
  // Stores the content in new sectors, and returns the first one.
  uint32_t AddChain(std::string_view content) {
    if (content.empty()) return kEndOfChain;
    const auto first = static_cast<uint32_t>(table.size());
    // If the table has 4 entries, 1300 bytes become sectors 4, 5 and 6, and the entries 5, 6 and
    // the end mark are added.
    for (uint32_t i = 1; i < CountSectors(content.size(), shift); ++i) table.push_back(first + i);
    table.push_back(kEndOfChain);
    bytes += content;
    // Fills the last sector with zeros. `bytes` must have one complete sector for each table
    // entry, or the next chain would not begin at the sector that its number denotes.
    bytes.resize(table.size() << shift);
    return first;
  }

  uint32_t shift;
  std::string bytes;
  std::vector<uint32_t> table;
};

// Returns the words as bytes, padded to complete sectors.
std::string MakeSectors(const std::vector<uint32_t>& words) {
  common::ByteWriter writer;
  // In the table, the padding marks sectors that don't exist as free.
  for (const uint32_t word : words) writer.WriteU32(word);
  while (writer.Size() % (1 << kShift) != 0) writer.WriteU32(kFreeSector);
  return ToString(writer);
}

struct Entry {
  void Write(common::ByteWriter& writer) const {
    for (const char16_t unit : name) writer.WriteU16(unit);
    // Names must have fewer than 32 units, or this difference would wrap around. `CanBeWritten`
    // ensures this. The zeros also end the name.
    writer.AppendZeros(kNameSize - 2 * name.size());
    // The size includes the closing zero: the 10 units of "Root Entry" give 22. Unused entries,
    // which have kind 0, store 0.
    writer.WriteU16(kind == 0 ? 0 : static_cast<uint16_t>(2 * name.size() + 2));
    writer.WriteU8(kind);
    writer.WriteU8(isBlack);
    for (const uint32_t link : {left, right, child}) writer.WriteU32(link);
    writer.Append(classId);
    writer.AppendZeros(20);
    writer.WriteU32(firstSector);
    writer.WriteU64(size);
  }

  // Refers to the text in the caller's tree, which must exist until the directory is written.
  std::u16string_view name;
  uint8_t kind = 0;
  bool isBlack = false;
  uint32_t left = kNoEntry, right = kNoEntry, child = kNoEntry;
  ClassId classId = {};
  uint32_t firstSector = 0;
  uint64_t size = 0;
};

class Writer {
 public:
  std::string Write(const StorageTree& root) {
    // The root must be added first, so that it gets the number kRootEntry.
    entries_.push_back({.name = u"Root Entry", .kind = kRootKind, .isBlack = true, .classId = root.classId});
    const uint32_t child = AddChildren(root);
    entries_[kRootEntry].child = child;
    // This has to wait until `AddChildren` has visited all storages, because only then are all
    // short streams in `mini_`.
    entries_[kRootEntry].firstSector = sectors_.AddChain(mini_.bytes);
    entries_[kRootEntry].size = mini_.bytes.size();
    miniTable_ = sectors_.AddChain(MakeSectors(mini_.table));

    common::ByteWriter directory;
    // A sector holds four entries. The last one is filled with unused entries, so five entries are
    // followed by three empty ones.
    for (const Entry& entry : entries_) entry.Write(directory);
    while (directory.Size() % (1 << kShift) != 0) Entry().Write(directory);
    directory_ = sectors_.AddChain(ToString(directory));
    // The table describes all sectors, so it comes after everything else. The header is created
    // last, because it contains the positions determined here.
    AddTable();
    return Header() + sectors_.bytes;
  }

 private:
  uint32_t AddChildren(const StorageTree& storage) {
    std::vector<const StorageTree*> sorted;
    for (const StorageTree& child : storage.children) sorted.push_back(&child);
    std::ranges::stable_sort(sorted, [](const StorageTree* a, const StorageTree* b) {
      return CompareNames(a->name, b->name) < 0;
    });
    // Calculates the number of complete levels. Four siblings fill two levels with 1 + 2 entries,
    // and the fourth is red: the bit width of 5 is 3, minus 1 is 2.
    return AddSiblings(sorted, std::bit_width(sorted.size() + 1) - 1);
  }

  // Creates a balanced tree and returns its root. All complete levels are black, and the entries below them
  // are red. The entries are numbered in sorted order. A damaged file may have contained two entries with the
  // same name. `CompoundFileReader` sorts such entries by number, so that they keep their order.
  uint32_t AddSiblings(std::span<const StorageTree* const> siblings, int64_t blackLevels) {
    if (siblings.empty()) return kNoEntry;
    // Of five siblings, the third becomes the root, the second and fifth its black children, and
    // the first and fourth are red.
    const size_t middle = siblings.size() / 2;
    const StorageTree& tree = *siblings[middle];
    Entry entry{
        .name = tree.name, .kind = tree.isStorage ? kStorageKind : kStreamKind, .isBlack = blackLevels > 0};
    // The left half is added before this entry and the right half after it, which gives siblings
    // ascending numbers in sorted order.
    entry.left = AddSiblings(siblings.first(middle), blackLevels - 1);
    if (tree.isStorage) {
      entry.classId = tree.classId;
      entry.child = AddChildren(tree);
    } else {
      entry.size = tree.bytes.size();
      // The limit must be the same as in `CompoundFileReader::OpenStream`, which chooses the kind
      // of sector by the size alone.
      entry.firstSector = (entry.size < kCutoff ? mini_ : sectors_).AddChain(tree.bytes);
    }
    const auto number = static_cast<uint32_t>(entries_.size());
    entries_.push_back(entry);
    const uint32_t right = AddSiblings(siblings.subspan(middle + 1), blackLevels - 1);
    // The entry is accessed by number, because adding the right half can move the elements of
    // `entries_`.
    entries_[number].right = right;
    return number;
  }

  // Adds the table and its index. The table also has entries for its own sectors and for those of the index.
  void AddTable() {
    firstTableSector_ = static_cast<uint32_t>(sectors_.table.size());
    // Each added sector needs a table entry itself, so the number is increased until all fit. 127
    // sectors of content need one table sector, which then has 128 entries in use, but 128 sectors
    // of content need two. From the 110th table sector on, index sectors are added as well, one
    // for every 127.
    while (tableSectors_ * kWordsInSector < firstTableSector_ + tableSectors_ + indexSectors_) {
      if (++tableSectors_ > kTableSectorsInHeader + indexSectors_ * (kWordsInSector - 1)) ++indexSectors_;
    }
    // The order of these two blocks must match the order in which their bytes are appended, and
    // the numbers that `TableSector` and `IndexSector` calculate.
    sectors_.table.insert(sectors_.table.end(), tableSectors_, kTableSector);
    sectors_.table.insert(sectors_.table.end(), indexSectors_, kIndexSector);
    sectors_.bytes += MakeSectors(sectors_.table);

    std::vector<uint32_t> index;
    // The index continues where the list in the header ends. Unused places are filled with free
    // sectors by `TableSector`, and the last word links to the next index sector or ends the
    // chain.
    for (uint32_t sector = 0, listed = kTableSectorsInHeader; sector < indexSectors_; ++sector) {
      for (uint32_t i = 0; i < kWordsInSector - 1; ++i) index.push_back(TableSector(listed++));
      index.push_back(IndexSector(sector + 1));
    }
    sectors_.bytes += MakeSectors(index);
  }

  uint32_t TableSector(uint32_t number) const {
    return number < tableSectors_ ? firstTableSector_ + number : kFreeSector;
  }
  uint32_t IndexSector(uint32_t number) const {
    return number < indexSectors_ ? firstTableSector_ + tableSectors_ + number : kEndOfChain;
  }

  std::string Header() const {
    common::ByteWriter header;
    header.Append(kSignature);
    header.AppendZeros(16);
    for (const uint16_t word :
         {kMinorVersion, kMajorVersion, kByteOrder, uint16_t{kShift}, uint16_t{kMiniSectorShift}})
      header.WriteU16(word);
    header.AppendZeros(10);
    // A table entry has 4 bytes, so this is one sector for every 128 mini sectors, and 0 if there
    // are none.
    const auto miniTableSectors = static_cast<uint32_t>(CountSectors(4 * mini_.table.size(), kShift));
    for (const uint32_t word : {tableSectors_, directory_, 0u, kCutoff, miniTable_, miniTableSectors,
                                IndexSector(0), indexSectors_}) {
      header.WriteU32(word);
    }
    for (uint32_t i = 0; i < kTableSectorsInHeader; ++i) header.WriteU32(TableSector(i));
    return ToString(header);
  }

  Sectors sectors_{kShift}, mini_{kMiniSectorShift};
  std::vector<Entry> entries_;
  uint32_t miniTable_ = kEndOfChain, directory_ = kEndOfChain;
  uint32_t firstTableSector_ = 0, tableSectors_ = 0, indexSectors_ = 0;
};

bool CanBeWritten(const StorageTree& storage, uint64_t* size) {
  return std::ranges::all_of(storage.children, [&](const StorageTree& child) {
    *size += child.bytes.size();
    // A name can have 31 units, because the field also holds a closing zero. The root's name is
    // not checked, as it is replaced with a fixed one. The size is tested before the descent, so
    // the search stops as soon as the sum is too large.
    return child.name.size() < kNameSize / 2 && *size <= kMaxFileSize && CanBeWritten(child, size);
  });
}

}  // namespace

std::optional<std::string> WriteCompoundFile(const StorageTree& root) {
  uint64_t size = 0;
  if (!CanBeWritten(root, &size)) return std::nullopt;
  std::string bytes = Writer().Write(root);
  // The first check only added up the contents. Padding, tables and the directory can still push
  // the file over the limit.
  if (bytes.size() > kMaxFileSize) return std::nullopt;
  return bytes;
}

}  // namespace ole
