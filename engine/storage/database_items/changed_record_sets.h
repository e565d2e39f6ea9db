// The record sets that every transaction has: the records that it has changed, those that are waiting to be
// indexed, and those that must be reconciled with a new edition of the master.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "engine/storage/infobase_file/transaction.h"
#include "engine/storage/record_sets/open_set.h"

namespace storage {

enum class LocalSet : YELLOW_STREAM {  // these numbers are stored in infobases
  kChanged = 3,    // positions written or deleted in this transaction; they hide the masters' data
  kToUnindex = 4,  // records whose old text must still be removed from the index
  kToIndex = 5,    // records whose new text must still be added to the index
  // Positions that a shadow returns to its master: the shadow's record is removed, so that the master's
  // record appears there again.
  kReturnedToMaster = 6,
  // Records that were also changed in the new edition of the master. They must still be reconciled with it
  // (kToReconcile), or have already been reconciled (kReconciled).
  kToReconcile = 7,
  kReconciled = 8,
  kNotToReconcile = 9,  // records removed from the master's set 7 (kToReconcile)
  kNotReconciled = 10,  // records removed from the master's set 8 (kReconciled)
};

// A transaction can contain nested subtransactions (levels). If one of them is rolled back, its changes to
// the sets are undone. When the outermost one is committed, the sets are written to the pages of the
// transaction.
class ChangedRecordSets {
 public:
  explicit ChangedRecordSets(CTransaction& transaction) : transaction_(transaction) {}

  // Returns the current set, which is never null. Later changes don't affect it.
  std::shared_ptr<const Set> Get(LocalSet setKind);
  void Add(LocalSet setKind, const CTumbler& record) { OpenForChange(setKind).records.Add(record); }
  void Remove(LocalSet setKind, const CTumbler& record) { OpenForChange(setKind).records.Remove(record); }
  void Replace(LocalSet setKind, Set records);

 private:
  friend class ItemTransactionCallbacks;
  struct OpenSet {
    COpenSet records;
    bool changed = false;
  };
  using OpenSets = std::map<LocalSet, OpenSet>;

  OpenSet& Open(LocalSet setKind);
  OpenSet& OpenForChange(LocalSet setKind);
  OpenSet MakeOpenSet(Set records) const;

  size_t GetTransactionDepth() const { return depth_; }
  void StartTransactionLevel();
  void CommitTransactionLevel();
  void RollbackTransactionLevel();
  void Store();  // writes the changed sets to pages of the transaction
  void DropUnchangedSets();
  bool HasChanges() const;

  CTransaction& transaction_;
  OpenSets sets_;
  size_t depth_ = 0;
  // The old content of the sets that `Replace` has replaced, for each nested subtransaction. The outermost
  // one doesn't need it, because all sets are discarded when it ends.
  std::vector<OpenSets> replaced_;
};

ChangedRecordSets& GetChangedRecordSets(CTransaction& transaction);

// `GetLogicalReconcileNeededSet` returns the records that must still be reconciled, and
// `GetLogicalReconciledSet` returns those that have been. The results are what a save would store: the sets
// of the transaction combined with those of its masters.
Set GetLogicalReconcileNeededSet(CTransaction& topLayer);
Set GetLogicalReconciledSet(CTransaction& topLayer);

}  // namespace storage
