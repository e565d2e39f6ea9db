// Determines the new positions of the records if they are renumbered as 1, 2, 3 and so on.
#pragma once

#include "engine/storage/database_items/item_types.h"
#include "engine/storage/record_sets/smart_set.h"

namespace engine {

class RecordRenumberer {
 public:
  explicit RecordRenumberer(storage::CTransaction& source);  // reads the positions of all records

  const storage::Set& GetOldPositions() const { return records_; }

  // Returns the new position of the record at `position`, or of the next record if there is none. If no
  // record follows, returns the position after all records.
  storage::CTumbler Move(const storage::CTumbler& position) const;
  storage::Set Move(const storage::Set& set) const;  // leaves out positions without a record

  // These functions update all record positions in an item. The item can have been read from any of the trees
  // that contain items of its kind.
  void Move(storage::CBRecord& record) const { record.position = Move(record.position); }
  void Move(storage::CBUnindexRecord& record) const { record.position = Move(record.position); }
  void Move(storage::CBHeading& heading) const;
  void Move(storage::CInfobaseItem&) const {}

 private:
  storage::Set records_;
};

}  // namespace engine
