// Finds, creates, changes and deletes the records of an open infobase.
//
// Records are stored in the order of their positions. Clients identify them by their IDs. After a record was
// changed, its position is added to two sets of the working transaction: one for new texts that must be added
// to the index, and one for old texts that must be removed from it. The next update of the index clears these
// sets.
#pragma once

#include <list>
#include <memory>
#include <optional>

#include "engine/model/disk_backed_buffer.h"
#include "engine/model/infobase.h"

// A record that a client has opened for writing.
struct tagSRVRECORD {
  engine::CInfobase& infobase;
  tagSRVPAGE* page;  // the view of search results in which the client is writing, or null
  // The existing record, or a new one that has only a position and an ID so far.
  storage::CBRecord record;
  // For a new record, the ID of the record after which the client has inserted it.
  STAVID predecessor{};
  bool isNew = false;
  bool isIdFixed = true;            // if this is false, the record may get a different ID when it is closed
  bool isRestored = false;          // this new record restores a deleted one at its old position
  engine::DiskBackedBuffer text{};  // the complete new text
};

namespace engine {

// ---- Reading.

// These functions return the complete record. They throw TAV_NOT_FOUND if there is no such record. The
// message is msg::kIdNotFound for an ID, and msg::kRecordDeletedByOther for a position.
storage::CBRecord GetRecord(CInfobase& infobase, const STAVID& id);
storage::CBRecord GetRecord(CInfobase& infobase, const storage::CTumbler& position);
// Returns a number that changes whenever others have saved a change to the record. Shadows and their masters
// have separate version numbers, so the number also depends on which of them contains the record.
uint32_t GetRecordVersion(CInfobase& infobase, const storage::CBRecord& record);
std::string GetHeading(CInfobase& infobase, const storage::CTumbler& position,
                       size_t maxLength = std::string::npos);

// Returns the index at which the page, which is a view of search results, shows a record with this position,
// or would show it.
uint32_t GetIndexInPage(tagSRVPAGE& page, const storage::CTumbler& position);

// ---- Writing. These functions must be called inside `RunForChanging`, which undoes their changes if they
// throw.

// The records that clients have opened for writing.
class OpenRecords final : public InfobasePart {
 public:
  explicit OpenRecords(CInfobase& infobase) : infobase_(infobase) {}

  // Creates a record after the one with the ID `predecessor`, or before all others if this ID is zero. The
  // record is not visible until it is closed.
  //
  // If a record with the ID `preferredId` was deleted since the last save, it is restored at its old
  // position. This requires that `page` is given, and that the old position directly follows `predecessor` in
  // this page. If the page is sorted, `predecessor` can be any record.
  tagSRVRECORD& Create(tagSRVPAGE* page, const STAVID& predecessor, const STAVID& preferredId);
  tagSRVRECORD& Open(tagSRVPAGE* page, const STAVID& id);
  // Stores the new text and returns the record with its new data. If possible, a new record gets the ID
  // `preferredId`. The handle remains open, so that the text can be stored again if an error occurs.
  storage::CBRecord Store(tagSRVRECORD& openRecord, const STAVID& level, const STAVID& preferredId);
  void Free(const tagSRVRECORD& openRecord);

  const tagSRVRECORD* Find(const STAVID& id) const;  // returns null if the record is not open
  // Returns the position of a record, whether it is open or not. Returns an empty position if there is no
  // such record.
  storage::CTumbler GetPosition(const STAVID& id) const;
  // If the infobase is a new edition of its template, returns all IDs that clients have requested for new
  // records, in ascending order. Otherwise, returns an empty list.
  const std::vector<STAVID>& GetRequestedIds();
  bool HasOpenHandles() const override { return !open_.empty(); }
  template <class Visit>
  void ForEach(Visit visit) const {
    for (const auto& open : open_) visit(*open);
  }

 private:
  using CTumbler = storage::CTumbler;

  STAVID ChooseRecordId(const STAVID& preferredId);
  bool IsIdTaken(const STAVID& id) const;
  // Returns the old position of a deleted record, or an empty position if the record can't be restored there.
  CTumbler FindFormerPosition(tagSRVPAGE* page, const STAVID& predecessor, const STAVID& preferredId);
  void StoreFormerText(const STAVID& id);

  CInfobase& infobase_;
  std::list<std::unique_ptr<tagSRVRECORD>> open_;
  std::vector<STAVID> chosenIds_;
};

// Stores the text and the level of a record, and marks it for the next update of the index. If the record was
// not retrieved from the infobase, it is a new one.
void StoreRecord(CInfobase& infobase, storage::CBRecord& record, const STAVID& level, common::Bytes text);
void DeleteRecord(CInfobase& infobase, storage::CBRecord record);
// Locks a record and returns its current data. Other users can't change it until the infobase is saved or
// rolled back. Throws TAV_FAILED if there is no such record.
storage::CBRecord LockRecord(CInfobase& infobase, const STAVID& id);
// Stores a copy of the text that the index contains for a record, so that the next update of the index can
// remove it. Further calls for the same record have no effect until then. `isPositionReturned` must be true
// if a shadow no longer has its own record at this position, and therefore shows the master's record there
// again.
void QueueForUnindexing(CInfobase& infobase, const storage::CBRecord& record,
                        bool isPositionReturned = false);
// Marks records for the next update of the index, although their texts haven't changed. This is necessary if
// the parser now finds different words in them. In a shadow, the master's records are skipped. Throws if
// another user is changing one of the records.
void QueueForReindexing(CInfobase& infobase, const storage::Set& records);
// Stores a copy of the master's text in a shadow. This is necessary when the shadow gets its own text for the
// record, and after this text was reconciled with the master's text. `masterRecord` is null if the master no
// longer contains the record.
void StoreMasterText(CInfobase& infobase, const STAVID& id, const storage::CBRecord* masterRecord);
// Must be called when a record is changed or deleted. In a shadow, removes the record from the set of records
// that must be reconciled, and from the set of records that have been reconciled.
void RemoveFromReconciledSet(CInfobase& infobase, const storage::CTumbler& position);

// Locks `count` records of a set, starting at the index `first`. Other users can't change them until the
// infobase is saved or rolled back.
void LockRecords(CInfobase& infobase, const storage::CBasicSet& records, uint32_t first, uint32_t count);

}  // namespace engine
