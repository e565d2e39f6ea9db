/*
 * Opens a compound file and turns its sector chains into continuous data sources. The steps of
 * opening depend on each other: the header locates the sector table, the table is needed to follow
 * the directory's chain, and the root entry in the directory locates the mini sectors. Damage is
 * reported by an exception from `Require` or the byte reader, which the public functions that read
 * data turn into an empty result. After opening, the tables and entries no longer change, and
 * streams are views that read from the source on demand.
 */
#include "platform/ole/compound_file_reader.h"

#include <algorithm>

#include "platform/ole/binary_serialization.h"

namespace ole {
namespace {

// Limits how deeply storages are nested, and with it the recursion of `LoadEntry`. Siblings don't
// count.
constexpr uint32_t kMaxDepth = 64;

void Require(bool condition) {
  if (!condition) throw common::DamagedBytes();
}

// Presents sectors of another source as continuous data.
class ChainSource : public DataSource {
 public:
  ChainSource(SourcePtr base, uint32_t shift, std::vector<uint64_t> offsets, uint64_t size)
      : base_(std::move(base)),
        sectorSize_(uint64_t{1} << shift),
        offsets_(std::move(offsets)),
        size_(size) {}

  uint64_t Size() const override { return size_; }

  bool ReadAt(uint64_t offset, void* buffer, size_t count) const override {
    // Comparing `count` with the remaining size avoids the sum of offset and count, which could
    // overflow.
    if (offset > size_ || count > size_ - offset) return false;
    for (auto* to = static_cast<char*>(buffer); count > 0;) {
      size_t sector = offset / sectorSize_;
      const uint64_t from = offsets_[sector] + offset % sectorSize_;
      // Sectors that are adjacent in the base are combined into one read. With 512-byte sectors at
      // 512, 1024 and 4096, a read of 1200 bytes from offset 100 takes 412 + 512 = 924 bytes at
      // 612, and then 276 bytes at 4096. The index stays in range, because a run shorter than
      // `count` means that the data continues in another sector.
      uint64_t run = sectorSize_ - offset % sectorSize_;
      while (run < count && offsets_[++sector] == from + run) run += sectorSize_;
      run = std::min<uint64_t>(run, count);
      if (!base_->ReadAt(from, to, run)) return false;
      to += run, offset += run, count -= run;
    }
    return true;
  }

 private:
  SourcePtr base_;
  uint64_t sectorSize_;
  std::vector<uint64_t> offsets_;
  uint64_t size_;
};

// Returns the data in a chain of sectors. `start` is the position of sector 0 in `base`. If `size` is
// missing, the data ends where the chain ends.
SourcePtr FollowChain(const SourcePtr& base, uint64_t start, uint32_t shift,
                      const std::vector<uint32_t>& table, uint32_t sector, std::optional<uint64_t> size) {
  // Rejects an absurd size before any offsets are collected for it.
  Require(size.value_or(0) <= base->Size());
  std::vector<uint64_t> offsets;
  // With a known size, only the necessary sectors are followed, and the rest of the chain is
  // ignored: 5000 bytes need ten sectors of 512. A chain that ends too early fails the check
  // below, because the end mark is not a valid index into the table.
  while (size ? offsets.size() < CountSectors(*size, shift)
              : sector != kEndOfChain && sector != kFreeSector) {
    // A chain can't have more sectors than the table has entries, so a circular chain without a
    // known size ends here.
    Require(sector < table.size() && offsets.size() < table.size());
    offsets.push_back(start + (uint64_t{sector} << shift));
    Require(offsets.back() < base->Size());
    sector = table[sector];
  }
  // Finds sectors that occur twice, such as 3, 4, 3 in a circular chain that is cut off by its
  // size. A copy is sorted, because the order of `offsets` is the order of the data.
  std::vector<uint64_t> sorted = offsets;
  std::ranges::sort(sorted);
  Require(std::ranges::adjacent_find(sorted) == sorted.end());
  const uint64_t length = size.value_or(uint64_t{offsets.size()} << shift);
  return std::make_shared<ChainSource>(base, shift, std::move(offsets), length);
}

std::string ReadAll(const SourcePtr& source) {
  std::optional<std::string> bytes = source ? source->ReadAll() : std::nullopt;
  Require(bytes.has_value());
  return std::move(*bytes);
}

void AppendWords(std::string_view bytes, std::vector<uint32_t>* words) {
  for (common::ByteReader reader = MakeReader(bytes); reader.Remaining() >= 4;)
    words->push_back(reader.ReadU32());
}

CompoundFileReader::Entry ReadEntry(common::ByteReader& reader, uint32_t shift) {
  CompoundFileReader::Entry entry;
  common::ByteReader name(reader.ReadBytes(kNameSize));
  // The stored size is in bytes and includes the closing zero: 22 bytes are 11 units, of which 10
  // belong to the name. Limiting it to the field keeps the loop inside `name`. Adding 1 on the
  // left, instead of subtracting it from `length`, also handles a size of 0.
  const uint32_t length = std::min<uint32_t>(reader.ReadU16(), kNameSize) / 2;
  while (entry.name.size() + 1 < length) entry.name += static_cast<char16_t>(name.ReadU16());
  entry.kind = reader.ReadU8();
  reader.Skip(1);
  entry.left = reader.ReadU32();
  entry.right = reader.ReadU32();
  entry.child = reader.ReadU32();
  std::ranges::copy(reader.ReadBytes(entry.classId.size()), entry.classId.begin());
  reader.Skip(20);
  entry.firstSector = reader.ReadU32();
  // In files with small sectors, the upper 32 bits are ignored, because older programs store arbitrary values
  // there.
  entry.size = reader.ReadU64() & (shift == kSmallSectorShift ? UINT32_MAX : UINT64_MAX);
  return entry;
}

}  // namespace

std::shared_ptr<const CompoundFileReader> CompoundFileReader::Open(SourcePtr source) {
  return ReadIfIntact([&] {
    Require(source != nullptr);
    auto file = std::make_shared<CompoundFileReader>();
    file->source_ = std::move(source);
    file->ReadHeader();
    return file;
  });
}

void CompoundFileReader::ReadHeader() {
  std::string bytes(kHeaderSize, '\0');
  Require(source_->ReadAt(0, bytes.data(), bytes.size()) && IsCompoundFile(bytes));
  common::ByteReader header = MakeReader(bytes);
  // Skips everything up to the sector size, including the version. The sector size alone decides
  // how the file is read.
  header.Skip(30);
  shift_ = header.ReadU16();
  Require((shift_ == kSmallSectorShift || shift_ == kLargeSectorShift) &&
          header.ReadU16() == kMiniSectorShift);
  header.Skip(10);
  const uint32_t tableSectors = header.ReadU32(), directory = header.ReadU32();
  header.Skip(8);
  const uint32_t miniTable = header.ReadU32();
  header.Skip(4);
  const uint32_t index = header.ReadU32();
  header.Skip(4);
  std::vector<uint32_t> firstTableSectors;
  // The rest of the 512 bytes is the list of the first 109 table sectors.
  AppendWords(ReadBytes(header, header.Remaining()), &firstTableSectors);

  ReadSectorTable(tableSectors, std::move(firstTableSectors), index);
  ReadDirectory(directory);
  // This has its own handler, so that a damaged mini table doesn't make `Open` fail. The mini
  // sectors are an ordinary chain that begins at the root entry's first sector.
  miniSectors_ = ReadIfIntact([&] {
    AppendWords(ReadAll(OpenSectorChain(miniTable, std::nullopt)), &miniTable_);
    return OpenSectorChain(entries_[kRootEntry].firstSector, entries_[kRootEntry].size);
  });
}

void CompoundFileReader::ReadSectorTable(uint32_t tableSectors, std::vector<uint32_t> sectors,
                                         uint32_t firstIndexSector) {
  std::string bytes(size_t{1} << shift_, '\0');
  // The header takes up the space of one sector, so sector 0 begins at 1 << shift_. The 64-bit
  // parameter keeps the shift from overflowing for large sector numbers.
  const auto readWords = [&](uint64_t sector, std::vector<uint32_t>* words) {
    Require(source_->ReadAt((sector + 1) << shift_, bytes.data(), bytes.size()));
    AppendWords(bytes, words);
  };
  // Table entries for sectors beyond the end of the file are not needed.
  const uint64_t needed =
      std::min<uint64_t>(tableSectors, CountSectors(4 * CountSectors(source_->Size(), shift_), shift_));
  // Each index sector adds its table sectors and, as the last word, the number of the next index
  // sector, which is removed again after use. With 512-byte sectors, the list grows from 109 to
  // 236. As it grows in each round and `needed` is limited by the file's size, even a circular
  // index ends.
  for (uint32_t next = firstIndexSector; sectors.size() < needed; sectors.pop_back()) {
    readWords(next, &sectors);
    next = sectors.back();
  }
  // The table may become shorter than announced. `FollowChain` rejects sectors that it doesn't
  // cover.
  for (size_t i = 0; i < needed && sectors[i] != kFreeSector; ++i) readWords(sectors[i], &table_);
}

void CompoundFileReader::ReadDirectory(uint32_t firstSector) {
  const std::string bytes = ReadAll(OpenSectorChain(firstSector, std::nullopt));
  for (common::ByteReader reader = MakeReader(bytes); !reader.AtEnd();)
    entries_.push_back(ReadEntry(reader, shift_));
  // Other functions access the root entry without a check, so a directory without one can't be
  // accepted.
  Require(!entries_.empty() && entries_[kRootEntry].kind == kRootKind);
  LinkEntries();
}

// Lists the children of each storage. They are sorted here, because not every program stores them in the
// right order. If an entry is linked twice, the file is considered damaged.
void CompoundFileReader::LinkEntries() {
  struct Link {
    uint32_t entry, storage, depth;
  };
  std::vector<bool> isReached(entries_.size());
  isReached[kRootEntry] = true;
  // Uses its own stack instead of recursion, because a badly balanced tree of siblings can be as
  // deep as the directory is long.
  for (std::vector<Link> open = {{entries_[kRootEntry].child, kRootEntry, 0}}; !open.empty();) {
    const Link link = open.back();
    open.pop_back();
    if (link.entry == kNoEntry) continue;
    // Each entry is accepted once, which also ends circular links. The root is marked in advance,
    // so a link back to it fails too.
    Require(link.entry < entries_.size() && !isReached[link.entry] && link.depth < kMaxDepth);
    isReached[link.entry] = true;
    const Entry& entry = entries_[link.entry];
    if (entry.kind != kStorageKind && entry.kind != kStreamKind)
      continue;  // a deleted entry to which others
                 // still refer
    entries_[link.storage].children.push_back(link.entry);
    open.push_back({entry.left, link.storage, link.depth});
    open.push_back({entry.right, link.storage, link.depth});
    if (entry.kind == kStorageKind) open.push_back({entry.child, link.entry, link.depth + 1});
  }
  for (Entry& entry : entries_) {
    std::ranges::sort(entry.children, [&](uint32_t a, uint32_t b) {
      const int order = CompareNames(entries_[a].name, entries_[b].name);
      // Entries with equal names are ordered by number, which makes the result independent of the
      // order in which the tree was walked.
      return order != 0 ? order < 0 : a < b;
    });
  }
}

SourcePtr CompoundFileReader::OpenSectorChain(uint32_t firstSector, std::optional<uint64_t> size) const {
  // Sector 0 comes after the header. Mini sectors have no header before them, so `OpenStream`
  // passes 0 as their start.
  return FollowChain(source_, uint64_t{1} << shift_, shift_, table_, firstSector, size);
}

std::optional<uint32_t> CompoundFileReader::Find(uint32_t storageIndex, std::string_view name,
                                                 EntryKind kind) const {
  const std::u16string wanted = ToStoredName(name);
  // The kind is part of the search, so a stream is not found when a storage is wanted. Of several
  // equal names, the one with the lowest number is returned.
  for (const uint32_t child : entries_[storageIndex].children) {
    if (entries_[child].kind == kind && CompareNames(entries_[child].name, wanted) == 0) return child;
  }
  return std::nullopt;
}

SourcePtr CompoundFileReader::OpenStream(uint32_t entryIndex) const {
  const Entry& stream = entries_[entryIndex];
  // The first sector of an empty stream is not examined, so an arbitrary value there does no harm.
  if (stream.size == 0) return MakeBytesSource({});
  return ReadIfIntact([&] {
    // A stream of exactly 4096 bytes is in ordinary sectors, one of 4095 bytes in 64 mini sectors.
    if (stream.size >= kCutoff) return OpenSectorChain(stream.firstSector, stream.size);
    Require(miniSectors_ != nullptr);
    return FollowChain(miniSectors_, 0, kMiniSectorShift, miniTable_, stream.firstSector, stream.size);
  });
}

std::optional<StorageTree> CompoundFileReader::Load(uint32_t storageIndex) const {
  return ReadIfIntact([&] {
    // Limit the total size of all streams to the size of the file. In a damaged file, several streams could
    // share the same sectors, and together be many times larger than the file.
    uint64_t bytesLeft = source_->Size();
    std::optional<StorageTree> tree = LoadEntry(storageIndex, &bytesLeft);
    // `tree` has a value here, because `LoadEntry` throws if anything is damaged. The loaded
    // storage becomes the root of its own tree and needs no name.
    tree->name.clear();
    return tree;
  });
}

StorageTree CompoundFileReader::LoadEntry(uint32_t entryIndex, uint64_t* bytesLeft) const {
  const Entry& stored = entries_[entryIndex];
  if (stored.kind == kStreamKind) {
    // The check must precede the subtraction, because the unsigned budget would otherwise wrap
    // around. All streams below the loaded storage share this budget.
    Require(stored.size <= *bytesLeft);
    *bytesLeft -= stored.size;
    return {.name = stored.name, .isStorage = false, .bytes = ReadAll(OpenStream(entryIndex))};
  }
  StorageTree tree{.name = stored.name, .classId = stored.classId};
  for (const uint32_t child : stored.children) tree.children.push_back(LoadEntry(child, bytesLeft));
  return tree;
}

}  // namespace ole
