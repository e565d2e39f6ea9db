/*
 * Connects a transaction's start, commit and rollback to the record sets that belong to it, and
 * copies a transaction's items into its master. A factory registered during static initialization
 * creates one callbacks object for a transaction. Subtransaction levels normally go to `sets_`,
 * but inner levels of a new file are only counted, so each start must be matched by one commit or
 * rollback.
 */
#include "engine/storage/database_items/item_transaction_callbacks.h"

#include "common/progress_callbacks.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_commit.h"
#include "engine/storage/infobase_file/page_file_transaction.h"

namespace storage {
namespace {

// Stays null until `SetTextContainerGetter` is called; `CommitToMaster` then uses an empty ID.
TextContainerGetter getTextContainer = nullptr;

// The variable exists only so that its initializer runs and registers the factory.
[[maybe_unused]] const bool ready = [] {
  SetTransactionCallbacksFactory([](CTransaction& transaction) -> std::unique_ptr<TransactionCallbacks> {
    return std::make_unique<ItemTransactionCallbacks>(transaction);
  });
  return true;
}();

// Returns true for a new file. Its inner subtransactions can't be rolled back, so their changes to items
// remain.
bool KeepsInnerLevels(const CTransaction& transaction) {
  auto* file = dynamic_cast<const CPageFileTransaction*>(&transaction);
  return file && file->GetView().IsNew();
}

}  // namespace

void SetTextContainerGetter(TextContainerGetter getter) {
  getTextContainer = getter;
}

void ItemTransactionCallbacks::StartTransactionLevel() {
  // The outermost level is opened in `sets_` even for a new file, so that `Commit` has a level at
  // which to store the sets.
  if (sets_.GetTransactionDepth() != 0 && KeepsInnerLevels(transaction_))
    ++keptLevels_;
  else
    sets_.StartTransactionLevel();
}

void ItemTransactionCallbacks::Commit() {
  if (keptLevels_ != 0) return void(--keptLevels_);
  // Depth 1 means that the outermost level is closing. The sets must be stored before that level
  // is gone, and memory transactions skip this step.
  if (sets_.GetTransactionDepth() == 1 && !transaction_.IsMemory()) sets_.Store();
  sets_.CommitTransactionLevel();
}

void ItemTransactionCallbacks::Rollback() {
  // Ends a counted level without undoing anything, so the sets keep the changes, just as the file
  // does.
  if (keptLevels_ != 0) return void(--keptLevels_);
  sets_.RollbackTransactionLevel();
}

void ItemTransactionCallbacks::CommitToMaster(engine::CInfobase* infobase, common::CompletionProc progress,
                                              void* user) {
  // The transaction must have a master, because the pointer is used unchecked.
  CTransaction& master = *transaction_.GetMaster();
  const STAVID text = getTextContainer && infobase ? getTextContainer(*infobase) : STAVID{};
  // Progress is split by weight: 50 for copying the items, 20 for the title and 30 for the
  // master's commit, which add up to 100.
  common::MultiCompletion job{progress, user, 0, 100, 0, 50};
  master.StartSubtransaction();
  try {
    master.GetWriteControl();
    CommitAllItems(transaction_, master, text, progress ? common::MultiCompletionProc : nullptr, &job);
    job.weightDone = 50;
    job.stepWeight = 20;
    transaction_.CommitInfobaseTitle();
    common::MultiCompletionProc(&job, 100, "Commit-TP4");
    job.weightDone = 70;
    job.stepWeight = 30;
    master.Commit(common::MultiCompletionProc, &job);
    common::MultiCompletionProc(&job, 100, "MR-01-100");
  } catch (...) {
    // Undoes the partial copy in the master, then passes the error on to the caller.
    master.Rollback();
    throw;
  }
}

void ItemTransactionCallbacks::SaveValue(std::string_view name, common::Bytes value) {
  RegistryBinarySave(transaction_, name, value);
}
std::optional<std::vector<uint8_t>> ItemTransactionCallbacks::ReadValue(std::string_view name) {
  // Reads only this transaction's own value, so a value that exists just in a master gives no
  // result.
  return RegistryBinaryRetrieve(transaction_, name, FromMaster::kNo);
}

}  // namespace storage
