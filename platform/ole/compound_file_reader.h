// An open compound file. Its tables and directory are read and checked immediately. The sector chain of a
// stream is only checked when the stream is opened.
#pragma once

#include "platform/ole/compound_file_format.h"
#include "platform/ole/data_source.h"
#include "platform/ole/storage_tree.h"

namespace ole {

class CompoundFileReader {
 public:
  struct Entry {
    std::u16string name;
    uint8_t kind = 0;
    uint32_t left = kNoEntry, right = kNoEntry, child = kNoEntry;
    ClassId classId = {};
    uint32_t firstSector = kEndOfChain;
    uint64_t size = 0;
    std::vector<uint32_t> children;  // sorted by name
  };

  // Returns null if this is not a compound file, or if it is damaged.
  static std::shared_ptr<const CompoundFileReader> Open(SourcePtr source);

  // `entryIndex` is kRootEntry or one of the `children` of another entry.
  const Entry& GetEntry(uint32_t entryIndex) const { return entries_[entryIndex]; }
  std::optional<uint32_t> Find(uint32_t storageIndex, std::string_view name, EntryKind kind) const;
  // Returns null if the stream is damaged.
  SourcePtr OpenStream(uint32_t entryIndex) const;
  // Reads a storage with its whole content. Returns std::nullopt if any part is damaged.
  std::optional<StorageTree> Load(uint32_t storageIndex) const;

 private:
  void ReadHeader();
  void ReadSectorTable(uint32_t tableSectors, std::vector<uint32_t> sectors, uint32_t firstIndexSector);
  void ReadDirectory(uint32_t firstSector);
  void LinkEntries();
  // If `size` is missing, the stream ends where its sector chain ends.
  SourcePtr OpenSectorChain(uint32_t firstSector, std::optional<uint64_t> size) const;
  StorageTree LoadEntry(uint32_t entryIndex, uint64_t* bytesLeft) const;

  SourcePtr source_;
  uint32_t shift_ = 0;
  std::vector<uint32_t> table_, miniTable_;
  SourcePtr miniSectors_;  // null if they are damaged; long streams can still be read
  std::vector<Entry> entries_;
};

}  // namespace ole
