// Writes the terms of an index update to a transaction.
#pragma once

#include "engine/index/index_session.h"
#include "engine/storage/pages/transaction.h"
#include "engine/storage/records/record_store.h"

namespace engine {

// The sets of all terms are stored in new pages, in the order in which `Write` is called.
class TermWriter {
 public:
  // `hasNoMaster` is true if the transaction has no master. In this case, terms without records are not
  // stored, because they could only hide terms of a master.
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
