#include "engine/storage/database_items/changed_record_sets.h"

#include <algorithm>

#include "engine/storage/database_items/item_transaction_callbacks.h"
#include "engine/storage/record_sets/record_set_storage.h"
#include "engine/storage/records/damaged_page_exception.h"

namespace storage {

ChangedRecordSets& GetChangedRecordSets(CTransaction& transaction) {
  return static_cast<ItemTransactionCallbacks*>(transaction.GetCallbacks())->GetSets();
}

std::shared_ptr<const Set> ChangedRecordSets::Get(LocalSet setKind) {
  return Open(setKind).records.GetSet();
}

void ChangedRecordSets::Replace(LocalSet setKind, Set records) {
  OpenSet& open = OpenForChange(setKind);
  if (!replaced_.empty()) replaced_.back().try_emplace(setKind, std::move(open));
  open = MakeOpenSet(std::move(records));
  open.changed = true;
}

ChangedRecordSets::OpenSet& ChangedRecordSets::Open(LocalSet setKind) {
  auto found = sets_.find(setKind);
  if (found == sets_.end()) {
    const VHANDLE stored = transaction_.GetStream(static_cast<YELLOW_STREAM>(setKind));
    found = sets_.emplace(setKind, MakeOpenSet(LoadSet(transaction_, stored))).first;
  }
  return found->second;
}

ChangedRecordSets::OpenSet ChangedRecordSets::MakeOpenSet(Set records) const {
  OpenSet open{COpenSet(std::move(records))};
  for (size_t level = 0; level < replaced_.size(); ++level) open.records.StartTransactionLevel();
  return open;
}

// Gets write access to the file before opening the set. Another program can save while this one is waiting,
// and then the sets must be read again.
ChangedRecordSets::OpenSet& ChangedRecordSets::OpenForChange(LocalSet setKind) {
  transaction_.GetWriteControl();
  // A transaction in memory doesn't store its sets in pages. This call tells the transaction that it has
  // changes to commit.
  if (transaction_.IsMemory()) transaction_.SetStream(static_cast<YELLOW_STREAM>(setKind), {});
  OpenSet& open = Open(setKind);
  open.changed = true;
  return open;
}

void ChangedRecordSets::StartTransactionLevel() {
  if (depth_++ == 0) return;
  replaced_.emplace_back();
  for (auto& [which, open] : sets_) open.records.StartTransactionLevel();
}

// Ends a subtransaction and keeps its changes. When the outermost one ends, all sets in memory are discarded,
// because they would be wrong if the save failed. They are read from the pages when they are needed again.
void ChangedRecordSets::CommitTransactionLevel() {
  if (depth_ <= 1) return RollbackTransactionLevel();
  --depth_;
  OpenSets replaced = std::move(replaced_.back());
  replaced_.pop_back();
  for (auto& [which, open] : sets_) open.records.CommitTransactionLevel();
  if (replaced_.empty()) return;
  // If the enclosing subtransaction has also replaced a set, keep its own copy of the old content, because
  // that copy is older.
  for (auto& [which, before] : replaced) {
    before.records.CommitTransactionLevel();
    replaced_.back().try_emplace(which, std::move(before));
  }
}

void ChangedRecordSets::RollbackTransactionLevel() {
  if (depth_ <= 1) {
    depth_ = 0;
    sets_.clear();
    return;
  }
  --depth_;
  for (auto& [which, before] : replaced_.back()) sets_[which] = std::move(before);
  replaced_.pop_back();
  for (auto& [which, open] : sets_) open.records.RollbackTransactionLevel();
}

// Stores the changed sets. Each old set is deleted only after the new one was stored. If both have the same
// address, the page with the old set is damaged: for example, a faulty disk has kept an earlier version of
// this page. In this case, the function throws. Deleting the old set would also delete the new one, and the
// infobase could no longer be opened.
void ChangedRecordSets::Store() {
  for (auto& [which, open] : sets_) {
    if (!open.changed) continue;
    const auto name = static_cast<YELLOW_STREAM>(which);
    const VHANDLE before = transaction_.GetStream(name);
    const std::shared_ptr<const Set> records = open.records.GetSet();
    const VHANDLE stored = records->Empty() ? VHANDLE() : StoreSet(transaction_, *records);
    if (stored == before && !before.IsNull()) ThrowDamagedPage(transaction_, before.page);
    transaction_.SetStream(name, stored);
    FreeSet(transaction_, before);
    open.changed = false;
  }
}

bool ChangedRecordSets::HasChanges() const {
  return std::any_of(sets_.begin(), sets_.end(), [](auto& set) { return set.second.changed; });
}

void ChangedRecordSets::DropUnchangedSets() {
  std::erase_if(sets_, [](auto& set) { return !set.second.changed; });
}

namespace {

// Combines a transaction's set (`own`) with those of its masters, the layers below. Records in the masters
// are left out if they are in the transaction's set `removed`, or if the transaction has returned their
// positions to the master (LocalSet::kReturnedToMaster). `includesMaster` decides for each transaction
// whether its masters are included.
Set GetLogical(CTransaction& top, LocalSet own, LocalSet removed, bool (*includesMaster)(CTransaction&)) {
  ChangedRecordSets& sets = GetChangedRecordSets(top);
  if (!top.GetMaster() || !includesMaster(top)) return *sets.Get(own);
  const Set below = GetLogical(*top.GetMaster(), own, removed, includesMaster);
  return Union(Difference(Difference(below, *sets.Get(LocalSet::kReturnedToMaster)), *sets.Get(removed)),
               *sets.Get(own));
}

}  // namespace

Set GetLogicalReconcileNeededSet(CTransaction& topLayer) {
  return GetLogical(topLayer, LocalSet::kToReconcile, LocalSet::kNotToReconcile,
                    [](CTransaction& layer) { return layer.IsMemory(); });
}
Set GetLogicalReconciledSet(CTransaction& topLayer) {
  return GetLogical(topLayer, LocalSet::kReconciled, LocalSet::kNotReconciled,
                    [](CTransaction&) { return true; });
}

}  // namespace storage
