// The records of an open infobase: finding, making, changing and removing them.
//
// Records are kept in the order of their positions and known to the world by their IDs. A record that was
// written waits in two sets of the working transaction until the index is brought up to date: with its new
// text, and with the old text that the index still holds.
#pragma once

#include <list>
#include <memory>
#include <optional>

#include "engine/model/infobase.h"
#include "engine/model/new_content.h"

// A record that a client is writing.
struct tagSRVRECORD {
  engine::CInfobase& infobase;
  tagSRVPAGE* page;          // where the client writes it, or null
  storage::CBRecord record;  // as it stands, or a new one with position and ID
  STAVID predecessor{};      // of a new one: the record behind which the client has put it
  bool isNew = false;
  bool isIdFixed = true;      // otherwise closing may give it another one
  bool isRestored = false;    // a new one that was deleted, at its place
  engine::NewContent text{};  // all of it
};

namespace engine {

// ---- Reading. Complete records; throw TAV_NOT_FOUND when there is none: for an ID with msg::kIdNotFound,
// for a position with msg::kRecordDeletedByOther.
storage::CBRecord GetRecord(CInfobase& infobase, const STAVID& id);
storage::CBRecord GetRecord(CInfobase& infobase, const storage::CTumbler& position);
// Another number after each change that others have saved. A shadow counts its versions apart from its
// master.
uint32_t GetRecordVersion(CInfobase& infobase, const storage::CBRecord& record);
std::string GetHeading(CInfobase& infobase, const storage::CTumbler& position,
                       size_t maxLength = std::string::npos);

// Where a record at this position stands in the page's view, or would stand.
uint32_t GetIndexInPage(tagSRVPAGE& page, const storage::CTumbler& position);

// ---- Writing. All of it runs inside a change entry, which undoes what was done when it throws.

// The records that clients have open.
class OpenRecords final : public InfobasePart {
 public:
  explicit OpenRecords(CInfobase& infobase) : infobase_(infobase) {}

  // A new record behind the one with the ID `after`, or before all others when that is zero. Nothing shows of
  // it until it is closed. One that was deleted since the last save is back at its place when the page has
  // that directly behind `after`; in a sorted page, behind any.
  tagSRVRECORD& Create(tagSRVPAGE* page, const STAVID& predecessor, const STAVID& preferredId);
  tagSRVRECORD& Open(tagSRVPAGE* page, const STAVID& id);
  // Stores what was written, and gives the record as it is now. The handle stays, so that this can begin
  // again. `wanted`: an ID for a new record, taken when it is free.
  storage::CBRecord Store(tagSRVRECORD& openRecord, const STAVID& level, const STAVID& preferredId);
  void Free(const tagSRVRECORD& openRecord);

  const tagSRVRECORD* Find(const STAVID& id) const;       // null: it is not open
  storage::CTumbler GetPosition(const STAVID& id) const;  // of a record, open or not; empty: there is none
  // Of an infobase that continues another one: the IDs that clients gave its records. In order.
  const std::vector<STAVID>& GetChosenIds();
  bool HasOpenHandles() const override { return !open_.empty(); }
  template <class Visit>
  void ForEach(Visit visit) const {
    for (const auto& open : open_) visit(*open);
  }

 private:
  using CTumbler = storage::CTumbler;

  STAVID ChooseId(const STAVID& preferredId);
  bool IsIdTaken(const STAVID& id) const;
  CTumbler FindFormerPosition(tagSRVPAGE* page, const STAVID& predecessor,
                              const STAVID& preferredId);  // or an empty one
  void StoreFormerText(const STAVID& id);

  CInfobase& infobase_;
  std::list<std::unique_ptr<tagSRVRECORD>> open_;
  std::vector<STAVID> chosenIds_;
};

// Gives a record its text and level, and queues it for the index. A record that was never retrieved is new.
void StoreRecord(CInfobase& infobase, storage::CBRecord& record, const STAVID& level, common::Bytes text);
void DeleteRecord(CInfobase& infobase, storage::CBRecord record);
// The record once nobody else can change it until the infobase is saved or rolled back. Throws TAV_FAILED
// when there is none.
storage::CBRecord LockRecord(CInfobase& infobase, const STAVID& id);
// Queues the text that the index holds of a record. Only the first one counts until the index is updated.
void QueueForUnindexing(CInfobase& infobase, const storage::CBRecord& record,
                        bool isPositionReturned = false);
// Remembers in a shadow what a text of its master was when the shadow began to have its own, or was brought
// in line with it. Null: the master no longer has the record.
void StoreMasterText(CInfobase& infobase, const STAVID& id, const storage::CBRecord* masterRecord);
// In a shadow: a record that is written is no longer to be reconciled, nor a reconciled one.
void RemoveFromReconciledSet(CInfobase& infobase, const storage::CTumbler& position);

// Keeps other users off a run of records of a set, until the infobase is saved or rolled back.
void LockRecords(CInfobase& infobase, const storage::CBasicSet& records, uint32_t first, uint32_t count);

}  // namespace engine
