// Stores the records of a large change in the compact form that infobases use. This is meant for records that
// are moved or deleted as a whole, because nothing needs to access their text.
#pragma once

#include <deque>
#include <optional>

#include "common/encrypted_temp_file.h"
#include "controls/document/text/formatted_record_text.h"

namespace document {

// If there are many records, their data is moved to an encrypted temporary file. If the disk is full, the
// data stays in memory.
class DiskBackedRecordList {
 public:
  void Add(const Record& record);
  size_t size() const { return locations_.size(); }
  const tagTAVID& IdAt(size_t index) const { return locations_[index].id; }
  // Returns the record as it would be after storing and loading it. Throws if the temporary file can't be
  // read.
  Record GetRecord(size_t index);
  // Throws if one of the records can't be stored in an infobase.
  void CheckStorable() const;

 private:
  struct Location {
    tagTAVID id;
    uint32_t block;
    uint32_t offset;
  };
  struct Block {
    std::string bytes;  // empty after the data was moved to the file
    uint64_t start = 0;
    size_t size = 0;
  };

  void MoveBlockToFile(Block& block);
  std::string_view GetBlockBytes(size_t blockIndex);

  std::deque<Location> locations_;
  std::deque<Block> blocks_;
  std::vector<std::pair<size_t, Record>> unstorable_;
  common::EncryptedTempFile file_;
  std::optional<size_t> readBlock_;  // index of the block that `readBytes_` contains
  std::string readBytes_;
};

// Consecutive records of a page. Only the first and the last one are directly accessible, because an edit
// never changes the text of the records between them.
struct AdjacentRecords {
  std::vector<Record> ends;  // the first and the last record, or a single one
  std::shared_ptr<DiskBackedRecordList> middle;
  // Only set if the page hides records: the IDs of the records that are directly above these records in the
  // infobase. Empty IDs stand for the start of the infobase.
  std::vector<tagTAVID> idsAbove;

  void Add(Record record);
  size_t size() const { return ends.size() + (middle ? middle->size() : 0); }
  const tagTAVID& IdAt(size_t index) const;
  Record GetRecord(size_t index) const;
  // Returns nothing if none of the records has this ID.
  std::optional<size_t> FindIndex(const tagTAVID& id) const;
};

}  // namespace document
