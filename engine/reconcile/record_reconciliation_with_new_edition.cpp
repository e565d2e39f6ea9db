#include <algorithm>
#include <map>
#include <set>

#include "common/exception.h"
#include "common/record_text_iterator.h"
#include "common/unique_id_compression.h"
#include "engine/reconcile/bookmark_and_highlight_copying.h"
#include "engine/reconcile/document_table_normalization.h"
#include "engine/reconcile/reader_notes_file_entries.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/records/record_stream.h"
#include "language/enu/strings.h"

namespace engine {

using storage::AllItems;
using storage::CBHeading;
using storage::CBLevel;
using storage::CBOldRecord;
using storage::CBRecord;
using storage::CBShadowRecordPosition;
using storage::CBUnindexRecord;
using storage::ChangedRecordSets;
using storage::CInfoItemIterator;
using storage::CTumbler;
using storage::CVRTLSession;
using storage::EntryStatus;
using storage::LocalSet;
using storage::Set;
using storage::VSTREAM_PARTITION;

namespace {

// Converts a stored text to a standard form, in which equal texts have equal bytes. The same text can be
// stored differently, depending on whether it was typed or imported: groups can be at its start or at its
// end, formats that begin at the same position can have any order, and tables can differ as described at
// `NormalizeTables`.
std::vector<uint8_t> Normalize(common::Bytes text) {
  std::vector<common::SifItem> formats;  // formats that begin at the current position
  std::vector<uint8_t> ordered, groups;
  const auto add = [](std::vector<uint8_t>& to, common::Bytes bytes) {
    to.insert(to.end(), bytes.begin(), bytes.end());
  };
  const auto finishPosition = [&] {
    std::ranges::stable_sort(formats, {}, &common::SifItem::code);
    for (const common::SifItem& format : formats) add(ordered, format.stored);
    formats.clear();
  };
  const std::vector<uint8_t> tables = NormalizeTables(text);
  common::RecordTextIterator walk(tables);
  for (common::SifItem item; walk.Next(item);) {
    if (item.code == common::kSifGroups) {
      add(groups, item.stored);
    } else if (item.code == common::kSifHeading || item.code == common::kSifAttribute ||
               (item.code >= common::kSifField && item.code <= common::kSifLink)) {
      formats.push_back(item);
    } else {
      finishPosition();
      add(ordered, item.stored);
    }
  }
  finishPosition();
  add(ordered, groups);
  add(ordered, walk.Remaining());
  return ordered;
}

std::string GetCharacters(common::Bytes text) {
  std::string characters;
  common::RecordTextIterator walk(text);
  for (common::SifItem item; walk.Next(item);)
    if (item.code == common::kSifText) characters.append(item.content.begin(), item.content.end());
  return characters;
}

// Reports whether `text` contains the first or the last half of `other`.
bool ContainsHalf(const std::string& text, const std::string& other) {
  constexpr size_t kMinLength = 12;  // shorter strings may be equal by coincidence
  const size_t length = std::max(other.size() / 2, kMinLength);
  return length <= other.size() && (text.find(other.substr(0, length)) != text.npos ||
                                    text.find(other.substr(other.size() - length)) != text.npos);
}

// A record that the shadow continues to store, either with the reader's text or as deleted.
struct OwnRecord {
  STAVID id;
  bool isDeleted;
  CTumbler oldPosition;  // position before reconciling
  CTumbler newPosition;  // position after reconciling; empty until it is known
};

// Finds positions for records that the master doesn't have.
class PositionFinder {
 public:
  explicit PositionFinder(const ShadowLayers& layers) : layers_(layers), masters_(layers.master, 1) {}

  void SetPosition(const OwnRecord& record) { last_[record.id] = record.newPosition; }
  // Finds a new position for a record. Must be called in the order of the old positions.
  void FindPosition(OwnRecord& record);

 private:
  STAVID FindRoot(const STAVID& id);
  std::optional<CTumbler> FindLast(const STAVID& root);
  CTumbler FindNextOfMaster(const CTumbler& position);

  const ShadowLayers& layers_;
  CInfoItemIterator<CBRecord> masters_;
  std::map<STAVID, STAVID> roots_;
  // For each root (see `FindRoot`): position of the last record that was placed after it, or of the root
  // itself.
  std::map<STAVID, CTumbler> last_;
  std::set<CTumbler> taken_;
};

// Returns the root of a record that was created in the shadow. Such a record refers to the record after which
// it was created. The root is the first one in this chain that is in the master, or that wasn't created in
// the shadow. Returns a zero ID for the start of the infobase.
STAVID PositionFinder::FindRoot(const STAVID& id) {
  std::vector<STAVID> path;
  STAVID root = id;
  for (;;) {
    const auto known = roots_.find(root);
    if (known != roots_.end()) {
      root = known->second;
      break;
    }
    if (IsNone(root) || Exists(layers_.master, CBRecord::KeyForId(root))) break;
    const auto created = Retrieve(layers_.file, CBShadowRecordPosition::KeyForRecord(root));
    if (!created) break;
    path.push_back(root);
    roots_.emplace(root, root);  // prevents an endless loop if the references form a circle
    root = created->predecessor;
  }
  for (const STAVID& created : path) roots_[created] = root;
  return root;
}

// Returns the position after which the next record with this root must be placed. Returns nothing if the root
// no longer exists.
std::optional<CTumbler> PositionFinder::FindLast(const STAVID& root) {
  if (const auto last = last_.find(root); last != last_.end()) return last->second;
  if (IsNone(root)) return CTumbler();
  const auto masterRecord = Retrieve(layers_.master, CBRecord::KeyForId(root));
  if (!masterRecord) return {};
  return masterRecord->position;
}

// Returns the position of the master's next record after this position. The result is empty if there is none.
CTumbler PositionFinder::FindNextOfMaster(const CTumbler& position) {
  if (position.Empty())
    masters_.ToFirst();
  else if (masters_.SkipTo(CBRecord::KeyForPosition(position)))
    masters_.Next();
  return masters_ ? masters_->position : CTumbler();
}

void PositionFinder::FindPosition(OwnRecord& record) {
  const STAVID root = FindRoot(record.id);
  const std::optional<CTumbler> last = FindLast(root);
  const CTumbler& low = last ? *last : record.oldPosition;
  CTumbler next = FindNextOfMaster(low);
  const bool fits = !last || (low < record.oldPosition && (next.Empty() || record.oldPosition < next));
  const bool isFree = !taken_.contains(record.oldPosition) &&
                      !Exists(layers_.master, CBRecord::KeyForPosition(record.oldPosition));
  if (fits && isFree) {
    record.newPosition = record.oldPosition;
  } else {
    const auto own = taken_.upper_bound(low);
    if (own != taken_.end() && (next.Empty() || *own < next)) next = *own;
    record.newPosition = CTumbler::NextLess(low, next);
  }
  taken_.insert(record.newPosition);
  last_[root] = last_[record.id] = record.newPosition;
}

class RecordReconcile {
 public:
  RecordReconcile(const ShadowLayers& layers, uint32_t masterVersion, const LoadStoredText& load)
      : layers_(layers),
        sets_(GetChangedRecordSets(layers.work)),
        masterVersion_(masterVersion),
        load_(load),
        fileTexts_(layers.file, VSTREAM_PARTITION::kRecordText),
        workTexts_(layers.work, VSTREAM_PARTITION::kRecordText) {}

  ReconciledRecords Run();

 private:
  void FindPositions();
  void FindMovedTexts(const std::map<STAVID, std::string>& deleted);
  std::vector<uint8_t> LoadOriginalText(const STAVID& id) const;
  std::vector<uint8_t> LoadMasterText(const CBRecord* masterRecord) const;
  bool HasChangedInMaster(const CBRecord& masterRecord) const;
  bool HasOwnLevel(const CBRecord& record, const CBRecord* masterRecord) const;
  bool DropIfUnchanged(const OwnRecord& own, const CBRecord* masterRecord);
  void RemoveOldItems();
  CBRecord GetShadowRecord(const OwnRecord& own) const;
  void Store(const OwnRecord& own);
  void StoreHeading(const CBRecord& record, bool isDeleted, const STAVID& masterLevel);
  bool NeedsMerging(const CBRecord& record, const CBRecord* masterRecord) const;
  bool CopyMarks(const CBRecord& record, const CBRecord& masterRecord);
  void MoveMarks(LocalSet marks, LocalSet removed, const Set& added);
  void Unindex(CBUnindexRecord old);

  const ShadowLayers& layers_;
  ChangedRecordSets& sets_;
  const uint32_t masterVersion_;
  const LoadStoredText& load_;
  const CVRTLSession fileTexts_, workTexts_;
  std::vector<OwnRecord> ownRecords_;  // in the order of their new positions
  std::set<STAVID> levels_;
  std::set<STAVID> withMovedText_;  // records into which the reader has moved text of deleted records
  Set toMerge_;
  ReconciledRecords result_;
};

// Reports whether the master's record was changed after the edition to which the shadow was last adapted, or
// has a different text from the one that the reader has seen.
bool RecordReconcile::HasChangedInMaster(const CBRecord& masterRecord) const {
  if (masterRecord.version > masterVersion_) return true;
  return Exists(layers_.file, CBOldRecord::KeyForRecord(masterRecord.id)) &&
         Normalize(LoadOriginalText(masterRecord.id)) != Normalize(LoadMasterText(&masterRecord));
}

// Reports whether the reader has changed the level of this record. `record` must be the one from the shadow's
// file.
bool RecordReconcile::HasOwnLevel(const CBRecord& record, const CBRecord* masterRecord) const {
  if (masterRecord && record.level == masterRecord->level) return false;
  if (!IsNone(record.level))
    return PhysicalRetrieve(layers_.file, CBHeading::KeyForLevel(record.level, record.position)) !=
           EntryStatus::NotFound;
  if (masterRecord && !HasChangedInMaster(*masterRecord)) return true;
  // The master's record was changed or is missing, so the levels may differ because of the new edition. Only
  // a deletion marker proves that the reader has removed the heading. An ordinary entry may be the heading
  // from the new edition. The shadow also stores such an entry if the reader has changed other headings near
  // it.
  return IsDeletionMarker(PhysicalRetrieve(layers_.file, CBHeading::KeyForPosition(record.position)));
}

// Drops a record from the shadow if the reader has undone all changes, so that the master's record is
// displayed again. This is the case if the text is the one that the master had before the first change, and
// if the level is unchanged or the same as in the current master. Returns whether the record was dropped.
bool RecordReconcile::DropIfUnchanged(const OwnRecord& own, const CBRecord* masterRecord) {
  const auto old = Retrieve(layers_.file, CBOldRecord::KeyForRecord(own.id));
  if (own.isDeleted || !old) return false;
  const CBRecord record = GetShadowRecord(own);
  if (HasOwnLevel(record, masterRecord) && (!masterRecord || masterRecord->level != record.level))
    return false;
  if (Normalize(load_(layers_.file, VSTREAM_PARTITION::kRecordText, record.text, record.compression)) !=
      Normalize(load_(*old->source, VSTREAM_PARTITION::kOldText, old->text, old->compression)))
    return false;
  Remove(layers_.work, *old, storage::Trees::kAll, storage::OldRecords::kFree,
         storage::Removal::kHiddenInNext);
  return true;
}

void RecordReconcile::FindPositions() {
  PositionFinder finder(layers_);
  std::vector<OwnRecord> withoutMaster;
  // The old texts of records that the reader has deleted, if the master has changed or deleted these records
  // since.
  std::map<STAVID, std::string> changedInMaster;
  ForEachShadowItem<CBRecord>(layers_, 0, [&](const ShadowItem<CBRecord>& held) {
    OwnRecord own{held.item.id, held.isDeleted, held.item.position, {}};
    const auto masterRecord = RetrieveAll(layers_.master, CBRecord::KeyForId(own.id));
    if (DropIfUnchanged(own, masterRecord ? &*masterRecord : nullptr)) return;
    if (own.isDeleted) {
      std::string text = GetCharacters(LoadOriginalText(own.id));
      if (text != GetCharacters(LoadMasterText(masterRecord ? &*masterRecord : nullptr)))
        changedInMaster[own.id] = std::move(text);
    }
    if (masterRecord) {
      own.newPosition = masterRecord->position;
      finder.SetPosition(own);
      ownRecords_.push_back(std::move(own));
    } else if (!own.isDeleted) {
      withoutMaster.push_back(std::move(own));
    }
  });
  std::sort(withoutMaster.begin(), withoutMaster.end(),
            [](auto& a, auto& b) { return a.oldPosition < b.oldPosition; });
  for (OwnRecord& own : withoutMaster) finder.FindPosition(own);
  ownRecords_.insert(ownRecords_.end(), withoutMaster.begin(), withoutMaster.end());
  if (!changedInMaster.empty()) FindMovedTexts(changedInMaster);
  std::sort(ownRecords_.begin(), ownRecords_.end(),
            [](auto& a, auto& b) { return a.newPosition < b.newPosition; });
}

// Finds records whose text was moved to another record before they were deleted, and whose text in the master
// has changed since. These records are displayed again, and the records that contain their old text must be
// merged.
void RecordReconcile::FindMovedTexts(const std::map<STAVID, std::string>& deleted) {
  std::set<STAVID> moved;
  for (const OwnRecord& own : ownRecords_) {
    if (own.isDeleted) continue;
    const CBRecord record = GetShadowRecord(own);
    const std::string before = GetCharacters(LoadOriginalText(own.id));
    const std::string now =
        GetCharacters(load_(layers_.file, VSTREAM_PARTITION::kRecordText, record.text, record.compression));
    for (const auto& [id, text] : deleted) {
      if (!ContainsHalf(now, text) || ContainsHalf(before, text)) continue;
      moved.insert(id);
      withMovedText_.insert(own.id);
    }
  }
  std::erase_if(ownRecords_,
                [&moved](const OwnRecord& own) { return own.isDeleted && moved.contains(own.id); });
}

void RecordReconcile::Unindex(CBUnindexRecord old) {
  sets_.Add(LocalSet::kToUnindex, old.position);
  storage::Store(layers_.work, old);
}

// Removes all records and headings from the shadow's file. Their texts are kept until the index no longer
// contains their words.
void RecordReconcile::RemoveOldItems() {
  RemoveAllShadowItems<CBHeading>(layers_);
  RemoveAllShadowItems<CBRecord>(layers_);
  auto next = ownRecords_.begin();
  ForEachShadowItem<CBRecord>(layers_, 1, [&](const ShadowItem<CBRecord>& held) {
    const CBRecord& record = held.item;
    while (next != ownRecords_.end() && next->newPosition < record.position) ++next;
    const bool isReturned = next == ownRecords_.end() || next->newPosition != record.position;
    CBUnindexRecord old{.position = record.position, .isPositionReturned = isReturned};
    if (!held.isDeleted) {
      old.text = CopyBlob(fileTexts_, record.text, workTexts_);
      old.compression = record.compression;
      old.level = record.level;
    }
    Unindex(std::move(old));
  });
}

// Loads the master's text as it was before the reader's first change.
std::vector<uint8_t> RecordReconcile::LoadOriginalText(const STAVID& id) const {
  const auto old = Retrieve(layers_.file, CBOldRecord::KeyForRecord(id));
  return old ? load_(*old->source, VSTREAM_PARTITION::kOldText, old->text, old->compression)
             : std::vector<uint8_t>();
}

std::vector<uint8_t> RecordReconcile::LoadMasterText(const CBRecord* masterRecord) const {
  return masterRecord ? load_(*masterRecord->source, VSTREAM_PARTITION::kRecordText, masterRecord->text,
                              masterRecord->compression)
                      : std::vector<uint8_t>();
}

// Reports whether the text must be merged because the master's text is no longer the one that the reader has
// seen.
bool RecordReconcile::NeedsMerging(const CBRecord& record, const CBRecord* masterRecord) const {
  if (masterRecord && withMovedText_.contains(record.id)) return true;
  if (masterRecord && !HasChangedInMaster(*masterRecord)) return false;
  if (masterRecord && !IsNone(masterRecord->level) && masterRecord->level != record.level) return true;
  return Normalize(LoadOriginalText(record.id)) != Normalize(LoadMasterText(masterRecord));
}

// Copies the marks from one text to the other if this is sufficient to combine the changes of the reader and
// the master. Otherwise, returns false, and the texts must be merged.
bool RecordReconcile::CopyMarks(const CBRecord& record, const CBRecord& masterRecord) {
  const bool isOtherLevel = !IsNone(masterRecord.level) && masterRecord.level != record.level;
  if (isOtherLevel || withMovedText_.contains(record.id)) return false;
  const auto own = load_(layers_.work, VSTREAM_PARTITION::kRecordText, record.text, record.compression);
  const auto original = LoadOriginalText(record.id), masterText = LoadMasterText(&masterRecord);
  auto text = ReplaceMasterMarks(own, original, masterText);
  if (!text) text = CopyReaderMarks(own, original, masterText);
  if (!text) return false;
  result_.textsWithNewMarks.push_back({record.id, std::move(*text)});
  return true;
}

void RecordReconcile::StoreHeading(const CBRecord& record, bool isDeleted, const STAVID& masterLevel) {
  const STAVID level = isDeleted ? STAVID{} : record.level;
  if (level == masterLevel) return;  // the master's heading is displayed
  if (!IsNone(masterLevel))
    Remove(layers_.work, CBHeading{.position = record.position, .record = record.id, .level = masterLevel});
  if (!IsNone(level))
    storage::Store(layers_.work, CBHeading{.position = record.position, .record = record.id, .level = level});
  result_.headings.push_back({record.position, level, masterLevel});
}

CBRecord RecordReconcile::GetShadowRecord(const OwnRecord& own) const {
  CBRecord record;
  const EntryStatus status =
      PhysicalRetrieve(layers_.file, CBRecord::KeyForPosition(own.oldPosition), &record);
  if (status == EntryStatus::NotFound || IsDeletionMarker(status) || record.id != own.id)
    common::CException::Throw(TAV_NOT_FOUND, msg::kRecordDeletedByOther);
  return record;
}

void RecordReconcile::Store(const OwnRecord& own) {
  const auto masterRecord = Retrieve(layers_.master, CBRecord::KeyForPosition(own.newPosition));
  const STAVID masterLevel = masterRecord ? masterRecord->level : STAVID{};
  result_.depth = std::max(result_.depth, own.newPosition.Count());
  if (own.isDeleted) {
    const CBRecord removed{.position = own.newPosition, .id = own.id};
    Remove(layers_.work, removed);
    StoreHeading(removed, true, masterLevel);
    if (!Exists(layers_.work, CBUnindexRecord::KeyForPosition(own.newPosition)))
      Unindex({.position = own.newPosition});
    return;
  }
  CBRecord record = GetShadowRecord(own);
  if (!levels_.contains(record.level) || (masterRecord && !HasOwnLevel(record, &*masterRecord)))
    record.level = masterLevel;
  record.position = own.newPosition;
  record.text = CopyBlob(fileTexts_, record.text, workTexts_);
  storage::Store(layers_.work, record);
  StoreHeading(record, false, masterLevel);
  sets_.Add(LocalSet::kToIndex, own.newPosition);
  if (!NeedsMerging(record, masterRecord ? &*masterRecord : nullptr)) return;
  if (!masterRecord || !CopyMarks(record, *masterRecord)) toMerge_.Add(own.newPosition);
}

// Updates one of the stored sets of records, such as the records to merge, after its records have moved.
// `marks` specifies this set. Also adds the positions in `added`. The set `removed` receives the positions
// that are no longer in `marks`. The new set is created from scratch, because a record may have moved to the
// old position of another one.
void RecordReconcile::MoveMarks(LocalSet marks, LocalSet removed, const Set& added) {
  const std::shared_ptr<const Set> before = GetChangedRecordSets(layers_.file).Get(marks);
  Set now;
  for (const OwnRecord& own : ownRecords_)
    if (!own.isDeleted && before->Contains(own.oldPosition)) now.Add(own.newPosition);
  now = Union(now, added);
  sets_.Replace(removed, Difference(*before, now));
  sets_.Replace(marks, std::move(now));
}

ReconciledRecords RecordReconcile::Run() {
  for (const CBLevel& level : AllItems<CBLevel>(layers_.work)) levels_.insert(level.id);
  FindPositions();
  RemoveOldItems();
  for (const OwnRecord& own : ownRecords_) Store(own);
  MoveMarks(LocalSet::kToReconcile, LocalSet::kNotToReconcile, toMerge_);
  MoveMarks(LocalSet::kReconciled, LocalSet::kNotReconciled, {});
  return std::move(result_);
}

}  // namespace

std::set<STAVID> FindUsedMarks(const ShadowLayers& layers, const LoadStoredText& loadText) {
  constexpr uint8_t kField = 0, kHighlighter = 2;
  std::set<STAVID> marks;
  ForEachShadowItem<CBRecord>(layers, 1, [&](const ShadowItem<CBRecord>& held) {
    if (held.isDeleted) return;
    const CBRecord& record = held.item;
    const std::vector<uint8_t> text =
        loadText(layers.file, VSTREAM_PARTITION::kRecordText, record.text, record.compression);
    common::RecordTextIterator walk(text);
    for (common::SifItem item; walk.Next(item);) {
      const bool isField =
          item.code == common::kSifField && (item.kind == kField || item.kind == kHighlighter);
      if (!isField && item.code != common::kSifGroups) continue;
      for (STAVID id; !item.content.empty() && common::Srv_DecompressID(item.content, id);) marks.insert(id);
    }
  });
  return marks;
}

ReconciledRecords ReconcileRecords(const ShadowLayers& layers, uint32_t masterVersion,
                                   const LoadStoredText& loadText) {
  return RecordReconcile(layers, masterVersion, loadText).Run();
}

}  // namespace engine
