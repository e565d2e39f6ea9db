// What items and record sets add to every transaction.
#pragma once

#include "common/tavid.h"
#include "engine/storage/items/item_commit.h"
#include "engine/storage/items/local_sets.h"
#include "engine/storage/pages/transaction_services.h"

namespace storage {

// Tells the container of all records with text, whose lengths are kept. The room that opens infobases has it.
using TextContainerGetter = STAVID (*)(engine::CInfobase& infobase);
void SetTextContainerGetter(TextContainerGetter getter);

class TransactionBase final : public TransactionServices {
 public:
  explicit TransactionBase(CTransaction& transaction) : transaction_(transaction), sets_(transaction) {}

  LocalSets& GetSets() { return sets_; }
  UnchangedWords& GetUnchangedWords() { return unchangedWords_; }

  void StartLevel() override;
  void Commit() override;
  void Rollback() override;
  void FlushCache() override { sets_.DropUnchanged(); }
  bool HasChanges() const override { return sets_.HasChanges(); }
  void CommitToMaster(engine::CInfobase* infobase, common::CompletionProc progress, void* user) override;

  void SaveValue(std::string_view name, common::Bytes value) override;
  std::optional<std::vector<uint8_t>> ReadValue(std::string_view name) override;

 private:
  CTransaction& transaction_;
  LocalSets sets_;
  size_t keptLevels_ = 0;  // inner levels of a new file: they can't be undone
  UnchangedWords unchangedWords_;
};

}  // namespace storage
