// Records of a large change that nobody looks at, in the form in which they are stored.
#pragma once

#include <deque>
#include <optional>

#include "common/encrypted_temp_file.h"
#include "controls/document/text/record.h"

namespace document {

// Above some size they lie in a file that nobody else can read, or in memory when there is no room for it.
class PackedRecords {
 public:
  void Add(const Record& record);
  size_t size() const { return locations_.size(); }
  const tagTAVID& IdAt(size_t index) const { return locations_[index].id; }
  // As it would be stored. Throws when the file can't be read.
  Record GetRecord(size_t index);
  // Throws when one of them can't be stored.
  void CheckStorable() const;

 private:
  struct Location {
    tagTAVID id;
    uint32_t block;
    uint32_t offset;
  };
  struct Block {
    std::string bytes;  // none once they are in the file
    uint64_t start = 0;
    size_t size = 0;
  };

  void MoveToFile(Block& block);
  std::string_view GetBlockBytes(size_t block);

  std::deque<Location> locations_;
  std::deque<Block> blocks_;
  std::vector<std::pair<size_t, Record>> unstorable_;
  common::EncryptedTempFile file_;
  std::optional<size_t> readBlock_;  // of the file, whose bytes are these
  std::string readBytes_;
};

// Neighbouring records. Only the first and the last are at hand: what lies between them no edit changes.
struct AdjacentRecords {
  std::vector<Record> ends;  // a single one, or both
  std::shared_ptr<PackedRecords> middle;

  void Add(Record record);
  size_t size() const { return ends.size() + (middle ? middle->size() : 0); }
  const tagTAVID& IdAt(size_t index) const;
  Record GetRecord(size_t index) const;
  // Nothing when it is none of them.
  std::optional<size_t> IndexOf(const tagTAVID& id) const;
};

}  // namespace document
