// A level of changes that is undone unless it is committed.
#pragma once

#include <utility>

#include "engine/storage/pages/transaction.h"

namespace engine {

class SubTransaction {
 public:
  explicit SubTransaction(storage::CTransaction& transaction) : transaction_(&transaction) {
    transaction.StartSubtransaction();
  }
  ~SubTransaction() {
    if (!transaction_) return;
    try {
      transaction_->Rollback();
    } catch (...) {  // the failure that led here is the one to report
    }
  }
  SubTransaction(const SubTransaction&) = delete;
  SubTransaction& operator=(const SubTransaction&) = delete;

  void Commit() { std::exchange(transaction_, nullptr)->Commit(); }

 private:
  storage::CTransaction* transaction_;
};

}  // namespace engine
