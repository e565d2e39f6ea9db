// The numbered record sets of one transaction: what it has touched, what waits for the index, what is to be
// reconciled.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "engine/storage/pages/transaction.h"
#include "engine/storage/sets/open_set.h"

namespace storage {

enum class LocalSet : YELLOW_STREAM {  // stored
  kChanged = 3,    // positions that this transaction has written or deleted: they hide the masters' own
  kToUnindex = 4,  // with old text still in the index
  kToIndex = 5,    // with new text not yet in the index
  kReturnedToMaster = 6,  // positions left to the master again
  kToReconcile = 7,       // records that a new master edition has changed too
  kReconciled = 8,
  kNotToReconcile = 9,  // taken out of the master's set 7
  kNotReconciled = 10,  // taken out of the master's set 8
};

// Changes follow the levels of the transaction: they are undone with the level in which they were made, and
// reach its pages with the outermost one.
class LocalSets {
 public:
  explicit LocalSets(CTransaction& transaction) : transaction_(transaction) {}

  // Shared with whoever still reads it; never null.
  std::shared_ptr<const Set> Get(LocalSet setKind);
  void Add(LocalSet setKind, const CTumbler& record) { OpenForChange(setKind).records.Add(record); }
  void Remove(LocalSet setKind, const CTumbler& record) { OpenForChange(setKind).records.Remove(record); }
  void Replace(LocalSet setKind, Set records);

 private:
  friend class TransactionBase;
  struct OpenSet {
    COpenSet records;
    bool changed = false;
  };
  using OpenSets = std::map<LocalSet, OpenSet>;

  OpenSet& Open(LocalSet setKind);
  OpenSet& OpenForChange(LocalSet setKind);
  OpenSet MakeOpenSet(Set records) const;

  size_t GetDepth() const { return depth_; }
  void StartLevel();
  void CommitLevel();
  void RollbackLevel();
  void Store();  // into the transaction's pages
  void DropUnchanged();
  bool HasChanges() const;

  CTransaction& transaction_;
  OpenSets sets_;
  size_t depth_ = 0;
  // For each level but the outermost, which ends without its sets: those replaced in it, as they were before.
  std::vector<OpenSets> replaced_;
};

LocalSets& GetLocalSets(CTransaction& transaction);

// Records to reconcile, and reconciled ones, as the transaction and its masters show them: what a save would
// store.
Set GetLogicalReconcileNeededSet(CTransaction& top);
Set GetLogicalReconciledSet(CTransaction& top);

}  // namespace storage
