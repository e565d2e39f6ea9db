// A level of changes that is rolled back by the destructor unless `Commit` was called.
#pragma once

#include <utility>

#include "engine/storage/infobase_file/transaction.h"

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
    } catch (...) {  // the exception that has caused the rollback must not be replaced by this one
    }
  }
  SubTransaction(const SubTransaction&) = delete;
  SubTransaction& operator=(const SubTransaction&) = delete;

  void Commit() { std::exchange(transaction_, nullptr)->Commit(); }

 private:
  storage::CTransaction* transaction_;
};

}  // namespace engine
