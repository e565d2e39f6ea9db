// The functions for items and record sets that every transaction has.
#pragma once

#include "common/tavid.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_commit.h"
#include "engine/storage/infobase_file/transaction_callbacks.h"

namespace storage {

// Returns the ID of the container that lists all records with text. Their lengths are stored in the same
// order. `engine/model/` provides this function.
using TextContainerGetter = STAVID (*)(engine::CInfobase& infobase);
void SetTextContainerGetter(TextContainerGetter getter);

class ItemTransactionCallbacks final : public TransactionCallbacks {
 public:
  explicit ItemTransactionCallbacks(CTransaction& transaction)
      : transaction_(transaction), sets_(transaction) {}

  ChangedRecordSets& GetSets() { return sets_; }
  UnchangedWords& GetUnchangedWords() { return unchangedWords_; }

  void StartTransactionLevel() override;
  void Commit() override;
  void Rollback() override;
  void FlushCache() override { sets_.DropUnchangedSets(); }
  bool HasChanges() const override { return sets_.HasChanges(); }
  void CommitToMaster(engine::CInfobase* infobase, common::CompletionProc progress, void* user) override;

  void SaveValue(std::string_view name, common::Bytes value) override;
  std::optional<std::vector<uint8_t>> ReadValue(std::string_view name) override;

 private:
  CTransaction& transaction_;
  ChangedRecordSets sets_;
  size_t keptLevels_ = 0;  // number of open inner subtransactions in a new file, which can't be rolled back
  UnchangedWords unchangedWords_;
};

}  // namespace storage
