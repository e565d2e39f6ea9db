#include "engine/reconcile/reader_note_reconciliation.h"

#include "common/exception.h"
#include "engine/model/field_backup_for_new_edition.h"
#include "engine/model/headings.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/records.h"
#include "engine/reconcile/bookmark_and_highlight_copying.h"
#include "engine/reconcile/merged_text.h"
#include "engine/reconcile/reconciliation_with_new_edition.h"
#include "engine/reconcile/text_merger.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBRecord;
using storage::CPageFileView;
using storage::CTransaction;
using storage::CTumbler;
using storage::LocalSet;
using storage::VSTREAM_PARTITION;

namespace {

CTransaction& GetMaster(CInfobase& infobase) {
  CTransaction* master = infobase.GetFileTransaction().GetMaster();
  if (!master) CException::Throw(TAV_FAILED, msg::kUnexpectedReconcileError);
  return *master;
}

void MoveMark(CInfobase& infobase, const CTumbler& record, LocalSet from, LocalSet to) {
  storage::ChangedRecordSets& sets = storage::GetChangedRecordSets(infobase.GetWorkingTransaction());
  sets.Remove(from, record);
  sets.Add(to, record);
}

// Returns the text for a record if the reader's and the master's text don't have to be merged. This is the
// case if the reader has deleted everything from a merged text except the master's version. `readerText` is
// then not set. It is also the case if both texts are equal, except for the reader's marks. For example, the
// master may contain a chapter again that was missing from the previous edition.
std::optional<std::vector<uint8_t>> FindTextWithoutMerging(
    CInfobase& infobase, const MergedText& current, const std::optional<std::vector<uint8_t>>& readerText,
    const CBRecord& masterRecord) {
  std::vector<uint8_t> masterText = LoadText(infobase, masterRecord);
  if (!readerText) return masterText;
  // If the reader hasn't changed the words, other item numbers come from new items in the master. Otherwise,
  // the reader may have changed only a number.
  return AddReaderMarks(*readerText, masterText, current.HasOriginalWords());
}

void MergeText(CInfobase& infobase, TextMerger& run, CBRecord record) {
  CTransaction& master = GetMaster(infobase);
  if (record.source != &infobase.GetWorkingTransaction() && record.source != &infobase.GetFileTransaction())
    return;
  std::optional<CBRecord> masterRecord = storage::Retrieve(master, CBRecord::KeyForId(record.id));
  if (masterRecord)
    masterRecord = storage::Retrieve(master, CBRecord::KeyForPosition(masterRecord->position));
  if (masterRecord && masterRecord->id != record.id)
    masterRecord.reset();  // the master is itself a shadow, and has its own record at this position

  // The reader's text, without the versions that the last merge has added.
  const MergedText current(infobase, LoadText(infobase, record));
  auto readerText = current.GetReaderText(GetStoredVersionHashes(infobase, record.id));
  if (masterRecord) {
    if (const auto text = FindTextWithoutMerging(infobase, current, readerText, *masterRecord)) {
      StoreMasterText(infobase, record.id, &*masterRecord);
      StoreRecord(infobase, record, record.level, *text);
      return;
    }
  }

  RecordVersions versions;
  versions[SRVREC_SHADOW] = {record.source, VSTREAM_PARTITION::kRecordText, record.text, record.compression};
  versions[SRVREC_SHADOW].loadedText = std::move(readerText);
  if (masterRecord)
    versions[SRVREC_NEW_MASTER] = {masterRecord->source, VSTREAM_PARTITION::kRecordText, masterRecord->text,
                                   masterRecord->compression};
  else
    versions[SRVREC_NEW_MASTER].isRemoved = true;
  if (const auto old =
          storage::Retrieve(infobase.GetWorkingTransaction(), storage::CBOldRecord::KeyForRecord(record.id)))
    versions[SRVREC_ORIGINAL_MASTER] = {old->source, VSTREAM_PARTITION::kOldText, old->text,
                                        old->compression};

  const std::optional<std::vector<uint8_t>> merged = run.Merge(versions);
  if (!merged) return;
  StoreMasterText(infobase, record.id, masterRecord ? &*masterRecord : nullptr);
  StoreRecord(infobase, record, record.level, *merged);
  MoveMark(infobase, record.position, LocalSet::kNotReconciled, LocalSet::kReconciled);
  StoreVersionHashes(infobase, record.id, MergedText(infobase, *merged).GetVersionHashes());
}

// Stores a text to which marks, such as bookmarks, were copied (bookmark_and_highlight_copying.h). Such a
// text isn't merged again, but the stored hashes of its versions must be updated. Otherwise, the next merge
// would treat these versions as text that the reader has changed.
void StoreTextWithNewMarks(CInfobase& infobase, const TextWithNewMarks& textWithNewMarks) {
  CBRecord record = GetRecord(infobase, textWithNewMarks.record);
  const auto masterRecord = storage::Retrieve(GetMaster(infobase), CBRecord::KeyForPosition(record.position));
  const VersionHashes oldHashes = MergedText(infobase, LoadText(infobase, record)).GetVersionHashes();
  const VersionHashes newHashes = MergedText(infobase, textWithNewMarks.text).GetVersionHashes();
  VersionHashes storedHashes = GetStoredVersionHashes(infobase, record.id);
  for (size_t i = 0; i < storedHashes.size(); ++i)
    if (storedHashes[i] == oldHashes[i]) storedHashes[i] = newHashes[i];
  const bool isMerged = storage::GetChangedRecordSets(infobase.GetWorkingTransaction())
                            .Get(LocalSet::kReconciled)
                            ->Contains(record.position);

  StoreMasterText(infobase, record.id, masterRecord ? &*masterRecord : nullptr);
  StoreRecord(infobase, record, record.level, textWithNewMarks.text);
  if (isMerged) MoveMark(infobase, record.position, LocalSet::kNotReconciled, LocalSet::kReconciled);
  if (storedHashes != VersionHashes{}) StoreVersionHashes(infobase, record.id, storedHashes);
}

void MergeTexts(CInfobase& infobase, TextMerger& run) {
  CTransaction& work = infobase.GetWorkingTransaction();
  const std::shared_ptr<const storage::Set> marked =
      storage::GetChangedRecordSets(work).Get(LocalSet::kToReconcile);
  for (storage::SetCursor at(*marked); !at.AtEnd(); at.Next()) {
    const CTumbler position = at.Position();
    if (auto record = storage::Retrieve(work, CBRecord::KeyForPosition(position)))
      MergeText(infobase, run, std::move(*record));
    else
      MoveMark(infobase, position, LocalSet::kToReconcile, LocalSet::kNotToReconcile);
  }
}

// Reports whether `options` specifies any versions to include in merged texts. If not, nothing is merged, and
// the records still need to be reconciled.
bool HasVersions(uint32_t options) {
  return options & SRVREC_WITH_ANY;
}

// Restores fields, highlighters and groups that texts in the shadow still use, although neither the shadow
// nor its master defines them any longer. Returns the restored fields, highlighters and groups.
std::vector<storage::CBField> RestoreMarks(CInfobase& infobase, const ShadowLayers& layers,
                                           const LoadStoredText& load) {
  std::vector<MasterMark> undefined = GetStoredMasterMarks(infobase);
  std::erase_if(undefined, [&](const MasterMark& mark) {
    const auto field = storage::CBField::KeyForId(mark.field.id);
    return Exists(layers.master, field) ||
           PhysicalRetrieve(layers.file, field) != storage::EntryStatus::NotFound;
  });
  std::vector<storage::CBField> restored;
  if (undefined.empty()) return restored;
  const std::set<STAVID> used = FindUsedMarks(layers, load);
  for (const MasterMark& mark : undefined) {
    if (!used.contains(mark.field.id)) continue;
    if (!mark.format.empty()) infobase.CreateContainer(mark.field.id, VSTREAM_PARTITION::kStyle, mark.format);
    infobase.CreateContainer(storage::NextId(mark.field.id), VSTREAM_PARTITION::kTumblerSet);
    restored.push_back(mark.field);
  }
  return restored;
}

void ReconcileItems(CInfobase& infobase) {
  const ShadowLayers layers(infobase.GetWorkingTransaction());
  storage::ShadowInfo info = CPageFileView::GetShadowInfo(layers.file).value_or(storage::ShadowInfo{});
  const LoadStoredText load = [&](CTransaction& source, VSTREAM_PARTITION partition, storage::VHANDLE text,
                                  uint16_t compression) {
    return LoadText(infobase, source, partition, text, compression);
  };
  ReconcileDefinitions(layers, infobase.GetNameLanguage(), RestoreMarks(infobase, layers, load));
  const ReconciledRecords records = ReconcileRecords(layers, info.masterVersion, load);
  StoreMasterMarks(infobase);

  info.masterVersion = layers.master.GetVersion();
  info.masterPath = layers.master.GetFilePath();
  info.masterTitle = layers.master.GetTitle();
  CPageFileView::UpdateShadowInfo(layers.work, info);
  infobase.UpdateReconcileNeeded();
  infobase.ClearCaches(Change::kRefreshed);

  // The parents and ranges that the masters store for their headings are correct, except near headings that
  // the shadow has changed. These headings are reported here.
  Headings& headings = infobase.Get<Headings>();
  headings.RevalidateStoredHeadings();
  for (const auto& [position, level, mastersLevel] : records.headings)
    headings.AddLevelChange(position, mastersLevel, level);
  infobase.RaiseMaxTumbler(records.depth);
  for (const TextWithNewMarks& textWithNewMarks : records.textsWithNewMarks)
    StoreTextWithNewMarks(infobase, textWithNewMarks);
}

// Throws an exception if the user has locked records. Locking a record stores a copy of the master's text,
// and this copy would be from the previous edition.
void CheckHasNoLocks(const CInfobase& infobase) {
  const storage::CTransaction& work = infobase.GetWorkingTransaction();
  const bool isSeparate = &work != &infobase.GetFileTransaction();
  if (isSeparate && work.GetAddress(storage::CBOldRecord::kKind.trees[0].root) != 0)
    CException::Throw(TAV_FAILED, msg::kMustBeSavedFirst);
}

}  // namespace

void ReconcileShadow(CInfobase& infobase, uint32_t mergeKind, uint32_t options) {
  infobase.CheckIsSaved();
  CheckHasNoLocks(infobase);
  GetMaster(infobase);
  const storage::TAV_OPENTYPE previousAccess = infobase.GetFileTransaction().GetAccess();
  infobase.PrepareWriteOperation();
  infobase.PrepareExclusiveOperation(msg::kNeedsExclusiveShadow);
  try {
    SubTransaction change(infobase.GetWorkingTransaction());
    ReconcileItems(infobase);
    {
      TextMerger run(infobase, mergeKind, options);
      if (mergeKind != 0 && HasVersions(options)) MergeTexts(infobase, run);
    }
    // Update the index even if no record has changed, because levels may have changed.
    if (GetServiceRegistry().index) GetServiceRegistry().index->UpdateIndex(infobase, nullptr, nullptr);
    change.Commit();
  } catch (...) {
    infobase.UpdateReconcileNeeded();
    infobase.ClearCaches(Change::kRolledBack);
    infobase.ChangeAccess(previousAccess);
    throw;
  }
  infobase.RefreshBinders();
}

void ReconcileRecord(CInfobase& infobase, uint32_t mergeKind, uint32_t options, const CTumbler& position) {
  GetMaster(infobase);
  const STAVID id = GetRecord(infobase, position).id;
  if (infobase.Get<OpenRecords>().Find(id))
    CException::Throw(TAV_FAILED, msg::kRecordAlreadyOpen,
                      {id.serial, id.second, id.replicaLow, id.replicaHigh});
  CBRecord record = LockRecord(infobase, id);
  if (!HasVersions(options)) return;
  TextMerger run(infobase, mergeKind, options);
  MergeText(infobase, run, std::move(record));
}

}  // namespace engine
