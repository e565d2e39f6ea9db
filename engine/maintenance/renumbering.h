// Where the records of an infobase stand once they are numbered 1, 2, 3 and so on.
#pragma once

#include "engine/storage/items/item_kinds.h"
#include "engine/storage/sets/smart_set.h"

namespace engine {

class Renumbering {
 public:
  explicit Renumbering(storage::CTransaction& source);  // reads the positions of all its records

  const storage::Set& GetRecords() const { return records_; }

  // Of the record there, or of the first one behind it. Where no record follows it is the end of all.
  storage::CTumbler Move(const storage::CTumbler& position) const;
  storage::Set Move(const storage::Set& set) const;  // without positions that have no record

  // Every position in an item, whichever of its trees it comes from.
  void Move(storage::CBRecord& record) const { record.position = Move(record.position); }
  void Move(storage::CBUnindexRecord& record) const { record.position = Move(record.position); }
  void Move(storage::CBHeading& heading) const;
  void Move(storage::CInfobaseItem&) const {}

 private:
  storage::Set records_;
};

}  // namespace engine
