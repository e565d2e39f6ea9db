#include "engine/model/records.h"

#include <algorithm>
#include <set>

#include "common/exception.h"
#include "common/message.h"
#include "engine/model/heading_levels.h"
#include "engine/model/heading_text_lists.h"
#include "engine/model/headings.h"
#include "engine/model/multi_user_edit_locking.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/record_position_reservation.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/stored_compression_table.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/records/record_stream.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBRecord;
using storage::CBUnindexRecord;
using storage::CTransaction;
using storage::CTumbler;
using storage::CVRTLSession;
using storage::LocalSet;
using storage::VSTREAM_PARTITION;

namespace {

// Returns the record with this ID. Returns nothing if there is none, or if a different record has the same
// position. This is possible in a shadow that was not reconciled: one of its own records may have the
// position of a new record in the master.
std::optional<CBRecord> FindRecord(CTransaction& top, const STAVID& id) {
  auto record = storage::Retrieve(top, CBRecord::KeyForId(id));
  if (record) record = storage::Retrieve(top, CBRecord::KeyForPosition(record->position));
  return record && record->id == id ? std::move(record) : std::nullopt;
}
std::optional<CBRecord> FindRecord(CInfobase& infobase, const STAVID& id) {
  return FindRecord(infobase.GetWorkingTransaction(), id);
}

// If the record was deleted since the last save, returns its old position. Otherwise, returns an empty
// position. The old position can't have been given to another record: new records in this infobase skip it,
// and other users can't change the record that they still see there, because it is locked.
CTumbler FindDeleted(CInfobase& infobase, const STAVID& id) {
  CBRecord record;
  const auto status =
      storage::PhysicalRetrieve(infobase.GetWorkingTransaction(), CBRecord::KeyForId(id), &record);
  return status == storage::EntryStatus::Deleted ? record.position : CTumbler();
}

// Locks the ID of a record that may have been deleted, so that two users can't restore the same record.
// Returns false if another user has already started to restore it.
bool LockId(CInfobase& infobase, const STAVID& id) {
  if (!FindDeleted(infobase, id).Empty()) return true;
  std::string name = "record";
  for (const uint32_t word : {id.serial, id.second, id.replicaLow, id.replicaHigh})
    name += ':' + std::to_string(word);
  try {
    LockItems(infobase, storage::CBLockMisc::MakeLock(name));
  } catch (const CException& failure) {
    if (failure.GetCode() == TAV_CHANGED) throw;
    return false;
  }
  return true;
}

[[noreturn]] void ThrowRecordError(int32_t code, uint32_t message, const STAVID& id) {
  CException::Throw(
      code, message,
      {common::GetMessageText(msg::kRecordWord), id.serial, id.second, id.replicaLow, id.replicaHigh});
}

bool IsSorted(tagSRVPAGE& page) {
  const storage::SetType type = GetServiceRegistry().pages->GetVisibleRecords(page).GetType();
  return type == storage::SetType::RankedRecords || type == storage::SetType::RankedRanges;
}

template <class Item>
bool ContainsItem(CTransaction& layer, const storage::ItemKey<Item>& key) {
  const storage::EntryStatus status = storage::PhysicalRetrieve(layer, key);
  return status != storage::EntryStatus::NotFound && !storage::IsDeletionMarker(status);
}

}  // namespace

// ---- Reading.

CBRecord GetRecord(CInfobase& infobase, const STAVID& id) {
  if (auto record = FindRecord(infobase, id)) return std::move(*record);
  ThrowNotFound(msg::kRecordWord, id);
}

CBRecord GetRecord(CInfobase& infobase, const CTumbler& position) {
  if (auto record = storage::Retrieve(infobase.GetWorkingTransaction(), CBRecord::KeyForPosition(position)))
    return std::move(*record);
  CException::Throw(TAV_NOT_FOUND, msg::kRecordDeletedByOther);
}

uint32_t GetRecordVersion(CInfobase& infobase, const CBRecord& record) {
  constexpr uint32_t kVersionBits = 28;
  uint32_t masters = 0;  // number of masters down to the one that contains the record
  if (record.source != &infobase.GetWorkingTransaction())
    for (const CTransaction* layer = &infobase.GetFileTransaction(); layer != record.source; ++masters)
      layer = layer->GetMaster();
  return record.version ^ masters << kVersionBits;
}

std::string GetHeading(CInfobase& infobase, const CTumbler& position, size_t maxLength) {
  return SelectHeading(LoadText(infobase, GetRecord(infobase, position)), maxLength);
}

CBRecord LockRecord(CInfobase& infobase, const STAVID& id) {
  for (CTumbler lockedPosition;;) {
    auto record = FindRecord(infobase, id);
    if (!record) ThrowRecordError(TAV_FAILED, msg::kIdNotFound, id);
    if (record->position == lockedPosition) return std::move(*record);
    lockedPosition = record->position;
    {
      storage::CALockFileScope locks(infobase.GetFileTransaction());
      const auto lock = storage::CBLockRecord::MakeLock(*record);
      // If this user has already locked the record, nobody else can have changed it since then.
      if (locks.IsLockedByMe(lock)) return std::move(*record);
      locks.Lock(lock);
      locks.Commit();
    }
    if (!infobase.IsNew()) infobase.GetView().FlushCache(true);
  }
}

uint32_t GetIndexInPage(tagSRVPAGE& page, const CTumbler& position) {
  const storage::SearchResult found =
      GetServiceRegistry().pages->GetVisibleRecords(page).FindTumbler(position);
  return found.order < 0 ? found.ordinal + 1 : found.ordinal;
}

// ---- Open records.

const tagSRVRECORD* OpenRecords::Find(const STAVID& id) const {
  for (const auto& open : open_)
    if (open->record.id == id) return open.get();
  return nullptr;
}

CTumbler OpenRecords::GetPosition(const STAVID& id) const {
  if (const tagSRVRECORD* open = Find(id)) return open->record.position;
  const auto record = IsNone(id) ? std::nullopt : FindRecord(infobase_, id);
  return record ? record->position : CTumbler();
}

bool OpenRecords::IsIdTaken(const STAVID& id) const {
  return Find(id) || storage::Exists(infobase_.GetWorkingTransaction(), CBRecord::KeyForId(id));
}

tagSRVRECORD& OpenRecords::Create(tagSRVPAGE* page, const STAVID& predecessor, const STAVID& preferredId) {
  if (!IsNone(preferredId) && (!LockId(infobase_, preferredId) || IsIdTaken(preferredId)))
    ThrowRecordError(TAV_EXISTS, msg::kIdInUse, preferredId);
  CBRecord record;
  record.position = FindFormerPosition(page, predecessor, preferredId);
  const bool isRestored = !record.position.Empty();
  auto& places = infobase_.Get<RecordPositionReservation>();
  if (isRestored) {
    places.ResetNeighbors();
  } else {
    record.position = places.ReservePosition(predecessor);
  }
  record.id = ChooseRecordId(preferredId);
  infobase_.RaiseMaxTumbler(record.position.Count());
  places.SetLastId(record.id);
  open_.push_back(std::unique_ptr<tagSRVRECORD>(new tagSRVRECORD{
      infobase_, page, std::move(record), predecessor, true, !IsNone(preferredId), isRestored}));
  return *open_.back();
}

const std::vector<STAVID>& OpenRecords::GetRequestedIds() {
  std::ranges::sort(chosenIds_);
  return chosenIds_;
}

STAVID OpenRecords::ChooseRecordId(const STAVID& preferredId) {
  if (!IsNone(preferredId) && infobase_.ContinuesTemplate()) chosenIds_.push_back(preferredId);
  if (!IsNone(preferredId) && !FindDeleted(infobase_, preferredId).Empty()) return preferredId;
  storage::CPageFileView& view = infobase_.GetView();
  STAVID id = IsNone(preferredId) ? view.GetNextUniqueID(storage::kRecordIds) : preferredId;
  // In a new infobase, all IDs have been assigned by this function, so a new one can't be in use.
  if (IsNone(preferredId) && (infobase_.IsNew() || !IsIdTaken(id))) return id;
  while (IsNone(preferredId) && IsIdTaken(id)) id = storage::NextId(id);
  view.SetNextUniqueID(storage::kRecordIds, id);
  return id;
}

// ---- Restoring deleted records.

// Returns the old position of a deleted record if the record directly followed `predecessor` in the page,
// which is a view of search results. There may be records in between that the page doesn't show. If the page
// doesn't show `predecessor` itself, the record must have followed it directly in the infobase.
CTumbler OpenRecords::FindFormerPosition(tagSRVPAGE* page, const STAVID& predecessor,
                                         const STAVID& preferredId) {
  const CTumbler place = page && !IsNone(preferredId) ? FindDeleted(infobase_, preferredId) : CTumbler();
  if (place.Empty() || IsSorted(*page)) return place;
  const auto before = IsNone(predecessor) ? std::nullopt : FindRecord(infobase_, predecessor);
  if (IsNone(predecessor) == before.has_value()) return {};
  if (before &&
      GetServiceRegistry().pages->GetVisibleRecords(*page).FindTumbler(before->position).order != 0) {
    storage::CInfoItemIterator<CBRecord> next(infobase_.GetWorkingTransaction(), 1,
                                              storage::Listing::kAllLayers);
    if (next.SkipTo(CBRecord::KeyForPosition(before->position))) next.Next();
    return before->position < place && (!next || place < next->position) ? place : CTumbler();
  }
  const uint32_t next = before ? GetIndexInPage(*page, before->position) + 1 : 0;
  uint32_t index = GetIndexInPage(*page, place);
  // Reports whether the record at this index of the page was deleted after the page was last updated.
  const auto isDeleted = [&](uint32_t at) {
    CTumbler shown;
    GetServiceRegistry().pages->GetVisibleRecords(*page).ReadAt(at, shown);
    return !storage::Exists(infobase_.GetWorkingTransaction(), CBRecord::KeyForPosition(shown));
  };
  while (index > next && isDeleted(index - 1)) --index;
  return index == next ? place : CTumbler();
}

// ---- Writing.

namespace {

// A record that was inserted in a shadow is placed after a certain record of the master. Returns the position
// of that master record, or an empty position for the beginning of the infobase. Returns nothing if the
// position can't be determined.
std::optional<CTumbler> FindPositionInMaster(CInfobase& infobase, STAVID id) {
  std::set<STAVID> visited;  // prevents an endless loop if damaged records refer to each other
  while (!IsNone(id) && visited.insert(id).second) {
    if (const auto masters = FindRecord(*infobase.GetFileTransaction().GetMaster(), id))
      return masters->position;
    const auto made = storage::Retrieve(infobase.GetWorkingTransaction(),
                                        storage::CBShadowRecordPosition::KeyForRecord(id));
    if (!made) return {};
    id = made->predecessor;
  }
  return IsNone(id) ? std::optional(CTumbler()) : std::nullopt;
}

// Returns the ID of the record that a new record in a shadow must follow when a new edition replaces the
// master. Usually, this is `after`, the record after which the new one was inserted. However, a deleted
// record that was restored at its old position keeps its old predecessor. This also applies if the
// predecessor is deleted now, because it can be restored, too.
STAVID FindPredecessor(CInfobase& infobase, const CBRecord& record, const STAVID& after) {
  CTransaction& work = infobase.GetWorkingTransaction();
  const auto former = storage::Retrieve(work, storage::CBShadowRecordPosition::KeyForRecord(record.id));
  if (!former || former->predecessor == after) return after;
  const auto root = FindPositionInMaster(infobase, former->predecessor),
             above = FindPositionInMaster(infobase, after);
  if (!root || *root < above.value_or(CTumbler())) return after;
  storage::CInfoItemIterator<CBRecord> next(work, 1);
  next.SkipTo(CBRecord::KeyForPosition(record.position));
  const auto below = next ? FindPositionInMaster(infobase, next->id) : std::nullopt;
  return *root <= below.value_or(CTumbler::AfterAllRecords()) ? former->predecessor : after;
}

}  // namespace

// If the master's text uses the master's compression table, it is compressed again without this table,
// because the master can be replaced.
void StoreMasterText(CInfobase& infobase, const STAVID& id, const CBRecord* masterRecord) {
  CTransaction& work = infobase.GetWorkingTransaction();
  const CVRTLSession texts(work, VSTREAM_PARTITION::kOldText);
  storage::CBOldRecord old{.id = id};
  if (!masterRecord || masterRecord->text.IsNull()) {
    old.text = texts.Alloc({});
  } else if (masterRecord->compression == 2) {
    old.compression = 1;
    old.text = texts.Alloc(
        storage::CompressText(LoadText(infobase, *masterRecord), storage::LiteralCoding::Compressed));
  } else {
    old.compression = masterRecord->compression;
    old.text =
        storage::CopyBlob({*masterRecord->source, VSTREAM_PARTITION::kRecordText}, masterRecord->text, texts);
  }
  storage::Store(work, old);
}

namespace {

// Reports whether the record is stored in this infobase, and not only in its master.
bool IsOwnRecord(CInfobase& infobase, const CBRecord& record) {
  return !infobase.IsShadow() || record.source == &infobase.GetWorkingTransaction() ||
         record.source == &infobase.GetFileTransaction();
}

// Called when a record in a shadow is locked. Stores the master's text, which is the text that the user has
// seen. This is necessary because a lock in the shadow doesn't prevent others from changing the master.
void StoreTextBeforeChange(CInfobase& infobase, const CBRecord& record) {
  CTransaction& work = infobase.GetWorkingTransaction();
  if (!IsOwnRecord(infobase, record) && !ContainsItem(work, storage::CBOldRecord::KeyForRecord(record.id)))
    StoreMasterText(infobase, record.id, &record);
}

void ClearCachedSets(CInfobase& infobase) {
  infobase.GetSetCache().Flush();
  infobase.Get<HeadingTextLists>().ClearCache();
}

}  // namespace

tagSRVRECORD& OpenRecords::Open(tagSRVPAGE* page, const STAVID& id) {
  if (Find(id))
    CException::Throw(TAV_FAILED, msg::kRecordAlreadyOpen,
                      {id.serial, id.second, id.replicaLow, id.replicaHigh});
  CBRecord record = LockRecord(infobase_, id);
  StoreTextBeforeChange(infobase_, record);
  open_.push_back(std::unique_ptr<tagSRVRECORD>(new tagSRVRECORD{infobase_, page, std::move(record)}));
  return *open_.back();
}

CBRecord OpenRecords::Store(tagSRVRECORD& openRecord, const STAVID& level, const STAVID& preferredId) {
  CBRecord record = openRecord.isNew ? openRecord.record : GetRecord(infobase_, openRecord.record.id);
  if (!openRecord.isIdFixed && !IsNone(preferredId) && !IsIdTaken(preferredId) &&
      LockId(infobase_, preferredId) && !IsIdTaken(preferredId)) {
    record.id = ChooseRecordId(preferredId);
    infobase_.Get<RecordPositionReservation>().ReplaceLastId(openRecord.record.id, record.id);
  }
  if (openRecord.isNew && infobase_.IsShadow()) {
    if (openRecord.isRestored)
      StoreFormerText(record.id);
    else
      storage::Store(
          infobase_.GetWorkingTransaction(),
          storage::CBShadowRecordPosition{
              .id = record.id, .predecessor = FindPredecessor(infobase_, record, openRecord.predecessor)});
  }
  StoreRecord(infobase_, record, level, openRecord.text.Read());
  return record;
}

// Called if a deleted record of the master is restored in the shadow. The shadow now has its own text for
// this record, so it also needs a copy of the master's text for reconciling. The copy already exists if the
// record had been changed in the shadow before it was deleted.
void OpenRecords::StoreFormerText(const STAVID& id) {
  CTransaction& work = infobase_.GetWorkingTransaction();
  if (ContainsItem(work, storage::CBOldRecord::KeyForRecord(id))) return;
  const auto before = FindRecord(*work.GetMaster(), id);
  if (before && before->source != &infobase_.GetFileTransaction()) StoreMasterText(infobase_, id, &*before);
}

void OpenRecords::Free(const tagSRVRECORD& openRecord) {
  open_.remove_if([&openRecord](const auto& each) { return each.get() == &openRecord; });
}

void StoreRecord(CInfobase& infobase, CBRecord& record, const STAVID& level, common::Bytes text) {
  CTransaction& work = infobase.GetWorkingTransaction();
  const bool isNew = !record.source;
  if (!isNew) QueueForUnindexing(infobase, record);
  storage::GetChangedRecordSets(work).Add(LocalSet::kToIndex, record.position);
  RemoveFromReconciledSet(infobase, record.position);
  const bool isHeading = !IsNone(level) && infobase.Get<LevelList>().LevelIdInUse(level);
  infobase.Get<Headings>().UpdateLevelHierarchy(record, isHeading ? level : STAVID{});

  if (isNew) record.compression = infobase.GetCompression();
  if (infobase.IsShadow()) record.compression = std::min<uint16_t>(record.compression, 1);
  const auto mode = static_cast<storage::TextMode>(record.compression);
  record.text =
      CVRTLSession(work, VSTREAM_PARTITION::kRecordText)
          .Alloc(storage::PackText(mode, text, storage::LiteralCoding::Compressed,
                                   mode == storage::TextMode::WithSeed ? &GetTextSeed(infobase) : nullptr));
  record.version = infobase.GetFileTransaction().GetNextVersion();
  storage::Store(work, record);
  ClearCachedSets(infobase);
}

void DeleteRecord(CInfobase& infobase, CBRecord record) {
  CTransaction& work = infobase.GetWorkingTransaction();
  QueueForUnindexing(infobase, record);
  storage::GetChangedRecordSets(work).Remove(LocalSet::kToIndex, record.position);
  RemoveFromReconciledSet(infobase, record.position);
  infobase.Get<Headings>().UpdateLevelHierarchy(record, {});
  storage::Remove(work, record);
  infobase.Get<RecordPositionReservation>().ResetAfterRemoval();
  ClearCachedSets(infobase);
}

void QueueForUnindexing(CInfobase& infobase, const CBRecord& record, bool isPositionReturned) {
  CTransaction& work = infobase.GetWorkingTransaction();
  storage::GetChangedRecordSets(work).Add(LocalSet::kToUnindex, record.position);

  if (ContainsItem(work, CBUnindexRecord::KeyForPosition(record.position))) return;
  CBUnindexRecord old{.position = record.position,
                      .text = {},
                      .compression = record.compression,
                      .level = record.level,
                      .isPositionReturned = isPositionReturned};
  if (!record.text.IsNull())
    old.text = storage::CopyBlob({*record.source, VSTREAM_PARTITION::kRecordText}, record.text,
                                 {work, VSTREAM_PARTITION::kRecordText});
  storage::Store(work, old);
}

void QueueForReindexing(CInfobase& infobase, const storage::Set& records) {
  CTransaction& work = infobase.GetWorkingTransaction();
  LockWith(infobase, [&](storage::CALockFileScope& scope) {
    for (storage::SetCursor at(records); !at.AtEnd(); at.Next())
      scope.Lock(storage::CBLockRecord{.position = at.Position()});
  });
  for (storage::SetCursor at(records); !at.AtEnd(); at.Next()) {
    const auto record = storage::Retrieve(work, CBRecord::KeyForPosition(at.Position()));
    if (!record || !IsOwnRecord(infobase, *record)) continue;
    QueueForUnindexing(infobase, *record);
    storage::GetChangedRecordSets(work).Add(LocalSet::kToIndex, record->position);
  }
}

void RemoveFromReconciledSet(CInfobase& infobase, const CTumbler& position) {
  if (!infobase.IsShadow()) return;
  storage::ChangedRecordSets& sets = storage::GetChangedRecordSets(infobase.GetWorkingTransaction());
  for (LocalSet mark : {LocalSet::kToReconcile, LocalSet::kReconciled}) sets.Remove(mark, position);
  for (LocalSet gone : {LocalSet::kNotToReconcile, LocalSet::kNotReconciled}) sets.Add(gone, position);
}

void LockRecords(CInfobase& infobase, const storage::CBasicSet& records, uint32_t first, uint32_t count) {
  infobase.CheckStampdate();
  LockWith(infobase, [&](storage::CALockFileScope& scope) {
    CTumbler position;
    for (uint32_t i = 0; i < count && records.ReadAt(first + i, position); ++i)
      scope.Lock(storage::CBLockRecord{.position = position});
  });
  if (!infobase.IsShadow()) return;
  CTumbler position;
  for (uint32_t i = 0; i < count && records.ReadAt(first + i, position); ++i)
    if (const auto record =
            storage::Retrieve(infobase.GetWorkingTransaction(), CBRecord::KeyForPosition(position)))
      StoreTextBeforeChange(infobase, *record);
}

}  // namespace engine
