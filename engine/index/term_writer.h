// Puts finished terms into a transaction.
#pragma once

#include "engine/index/index_session.h"
#include "engine/storage/pages/transaction.h"
#include "engine/storage/records/record_store.h"

namespace engine {

// The sets of all terms fill fresh pages in the order in which they come.
class TermWriter {
 public:
  // `hidesNothing`: the transaction has no master, so that a term without records is of no use to it.
  TermWriter(storage::CTransaction& target, bool hasNoMaster);

  void Write(const IndexedTerm& term);
  void Finish();

 private:
  template <class Item, class Value>
  void Store(const IndexedTerm& term, Value value);

  storage::CTransaction& target_;
  const bool hasNoMaster_;
  storage::Reservation sets_, frequencies_, offsets_;
};

}  // namespace engine
