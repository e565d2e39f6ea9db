// Writes the terms of an index update to a transaction.
#pragma once

#include "engine/index/index_session.h"
#include "engine/storage/infobase_file/transaction.h"
#include "engine/storage/records/record_store.h"

namespace engine {

// Writes terms together with their sets of records. All sets are stored in new pages, in the order in which
// `Write` is called.
class TermWriter {
 public:
  // `hasNoMaster` is true if there is no layer below the transaction, such as a master. In this case, terms
  // without records are not stored, because they could only hide terms in a lower layer.
  TermWriter(storage::CTransaction& target, bool hasNoMaster);

  void Write(const IndexedTerm& term);
  void FinishTrees();

 private:
  template <class Item, class Value>
  void Store(const IndexedTerm& term, Value value);

  storage::CTransaction& target_;
  const bool hasNoMaster_;
  storage::Reservation sets_, frequencies_, offsets_;
};

}  // namespace engine
