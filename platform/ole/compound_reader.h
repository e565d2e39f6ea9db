// An open compound file. Its tables and directory are read and checked at once, a stream's chain when the
// stream is opened.
#pragma once

#include "platform/ole/compound_format.h"
#include "platform/ole/source.h"
#include "platform/ole/tree.h"

namespace ole {

class CompoundReader {
 public:
  struct Entry {
    std::u16string name;
    uint8_t kind = 0;
    uint32_t left = kNoEntry, right = kNoEntry, child = kNoEntry;
    ClassId classId = {};
    uint32_t firstSector = kEndOfChain;
    uint64_t size = 0;
    std::vector<uint32_t> children;  // in the order of their names
  };

  // Null when it is no compound file, or damaged.
  static std::shared_ptr<const CompoundReader> Open(SourcePtr source);

  // An entry's number is kRootEntry or one of another entry's children.
  const Entry& GetEntry(uint32_t entry) const { return entries_[entry]; }
  std::optional<uint32_t> Find(uint32_t storage, std::string_view name, EntryKind kind) const;
  // Null, and none, after damage.
  SourcePtr OpenStream(uint32_t entry) const;
  std::optional<Tree> Load(uint32_t storage) const;

 private:
  void ReadHeader();
  void ReadTable(uint32_t tableSectors, std::vector<uint32_t> sectors, uint32_t firstIndexSector);
  void ReadDirectory(uint32_t firstSector);
  void LinkEntries();
  // Without a size, to the end of the chain.
  SourcePtr OpenChain(uint32_t firstSector, std::optional<uint64_t> size) const;
  Tree LoadEntry(uint32_t entry, uint64_t* bytesLeft) const;

  SourcePtr source_;
  uint32_t shift_ = 0;
  std::vector<uint32_t> table_, miniTable_;
  SourcePtr miniSectors_;  // null when they are damaged, which leaves the long streams readable
  std::vector<Entry> entries_;
};

}  // namespace ole
