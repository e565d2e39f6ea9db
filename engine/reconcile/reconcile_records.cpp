#include <algorithm>
#include <map>
#include <set>

#include "common/compressed_id.h"
#include "common/exception.h"
#include "common/sif_iterator.h"
#include "engine/reconcile/master_marks.h"
#include "engine/reconcile/shadow_items.h"
#include "engine/reconcile/table_order.h"
#include "engine/storage/items/local_sets.h"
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
using storage::CInfoItemIterator;
using storage::CTumbler;
using storage::CVRTLSession;
using storage::EntryStatus;
using storage::LocalSet;
using storage::LocalSets;
using storage::Set;
using storage::VSTREAM_PARTITION;

namespace {

// Brings a stored text into one form, so that equal texts have equal bytes. Windows and imports store the
// same text differently: with groups at its start or its end, with formats that begin at one place in another
// order, and with the differences in tables that `OrderTables` removes.
std::vector<uint8_t> Normalized(common::Bytes text) {
  std::vector<common::SifItem> formats;  // at one place
  std::vector<uint8_t> ordered, groups;
  const auto add = [](std::vector<uint8_t>& to, common::Bytes bytes) {
    to.insert(to.end(), bytes.begin(), bytes.end());
  };
  const auto finishPlace = [&] {
    std::ranges::stable_sort(formats, {}, &common::SifItem::code);
    for (const common::SifItem& format : formats) add(ordered, format.stored);
    formats.clear();
  };
  const std::vector<uint8_t> tables = NormalizeTables(text);
  common::SifIterator walk(tables);
  for (common::SifItem item; walk.Next(item);) {
    if (item.code == common::kSifGroups) {
      add(groups, item.stored);
    } else if (item.code == common::kSifHeading || item.code == common::kSifAttribute ||
               (item.code >= common::kSifField && item.code <= common::kSifLink)) {
      formats.push_back(item);
    } else {
      finishPlace();
      add(ordered, item.stored);
    }
  }
  finishPlace();
  add(ordered, groups);
  add(ordered, walk.Remaining());
  return ordered;
}

std::string Characters(common::Bytes text) {
  std::string characters;
  common::SifIterator walk(text);
  for (common::SifItem item; walk.Next(item);)
    if (item.code == common::kSifText) characters.append(item.content.begin(), item.content.end());
  return characters;
}

// Whether `text` contains the first or the last half of `other`.
bool HoldsHalf(const std::string& text, const std::string& other) {
  constexpr size_t kShortest = 12;  // fewer characters may be the same by chance
  const size_t length = std::max(other.size() / 2, kShortest);
  return length <= other.size() && (text.find(other.substr(0, length)) != text.npos ||
                                    text.find(other.substr(other.size() - length)) != text.npos);
}

// A record that the shadow goes on to hold itself, or to hide.
struct OwnRecord {
  STAVID id;
  bool isDeleted;
  CTumbler before;  // its position
  CTumbler now;     // empty: not known yet
};

// Finds positions for records that the master does not have.
class Placement {
 public:
  explicit Placement(const ShadowLayers& layers) : layers_(layers), masters_(layers.master, 1) {}

  void Keep(const OwnRecord& record) { last_[record.id] = record.now; }
  // To be called in the order of the records' old positions.
  void Place(OwnRecord& record);

 private:
  STAVID FindRoot(const STAVID& id);
  std::optional<CTumbler> FindLast(const STAVID& root);
  CTumbler FindNextOfMaster(const CTumbler& position);

  const ShadowLayers& layers_;
  CInfoItemIterator<CBRecord> masters_;
  std::map<STAVID, STAVID> roots_;
  std::map<STAVID, CTumbler> last_;  // behind a root: of what was placed so far, or the root itself
  std::set<CTumbler> taken_;
};

// Each record that was made in the shadow names the one behind which it was made. Follows these names back to
// a record that the master has, or that was not made in the shadow. Zero: the start of the infobase.
STAVID Placement::FindRoot(const STAVID& id) {
  std::vector<STAVID> path;
  STAVID root = id;
  for (;;) {
    const auto known = roots_.find(root);
    if (known != roots_.end()) {
      root = known->second;
      break;
    }
    if (IsNone(root) || Exists(layers_.master, CBRecord::KeyForId(root))) break;
    const auto made = Retrieve(layers_.file, CBShadowRecordPosition::KeyForRecord(root));
    if (!made) break;
    path.push_back(root);
    roots_.emplace(root, root);  // ends a ring
    root = made->predecessor;
  }
  for (const STAVID& made : path) roots_[made] = root;
  return root;
}

// Returns the position behind which the next record of this root goes. Empty when the root does not exist any
// more.
std::optional<CTumbler> Placement::FindLast(const STAVID& root) {
  if (const auto last = last_.find(root); last != last_.end()) return last->second;
  if (IsNone(root)) return CTumbler();
  const auto masters = Retrieve(layers_.master, CBRecord::KeyForId(root));
  if (!masters) return {};
  return masters->position;
}

// Returns the position of the master's next record behind this one. Empty behind the last record.
CTumbler Placement::FindNextOfMaster(const CTumbler& position) {
  if (position.Empty())
    masters_.ToFirst();
  else if (masters_.SkipTo(CBRecord::KeyForPosition(position)))
    masters_.Next();
  return masters_ ? masters_->position : CTumbler();
}

void Placement::Place(OwnRecord& record) {
  const STAVID root = FindRoot(record.id);
  const std::optional<CTumbler> last = FindLast(root);
  const CTumbler& low = last ? *last : record.before;
  CTumbler next = FindNextOfMaster(low);
  const bool fits = !last || (low < record.before && (next.Empty() || record.before < next));
  const bool isFree =
      !taken_.contains(record.before) && !Exists(layers_.master, CBRecord::KeyForPosition(record.before));
  if (fits && isFree) {
    record.now = record.before;
  } else {
    const auto own = taken_.upper_bound(low);
    if (own != taken_.end() && (next.Empty() || *own < next)) next = *own;
    record.now = CTumbler::NextLess(low, next);
  }
  taken_.insert(record.now);
  last_[root] = last_[record.id] = record.now;
}

class RecordReconcile {
 public:
  RecordReconcile(const ShadowLayers& layers, uint32_t masterVersion, const LoadStoredText& load)
      : layers_(layers),
        sets_(GetLocalSets(layers.work)),
        masterVersion_(masterVersion),
        load_(load),
        fileTexts_(layers.file, VSTREAM_PARTITION::kRecordText),
        workTexts_(layers.work, VSTREAM_PARTITION::kRecordText) {}

  ReconciledRecords Run();

 private:
  void FindPlaces();
  void FindMoved(const std::map<STAVID, std::string>& deleted);
  std::vector<uint8_t> LoadKept(const STAVID& id) const;
  std::vector<uint8_t> LoadMasters(const CBRecord* masters) const;
  bool HasNews(const CBRecord& masters) const;
  bool HasOwnLevel(const CBRecord& record, const CBRecord* masters) const;
  bool GivesBack(const OwnRecord& own, const CBRecord* masters);
  void GiveUpOldPlaces();
  CBRecord GetOwn(const OwnRecord& own) const;
  void Store(const OwnRecord& own);
  void StoreHeading(const CBRecord& record, bool isDeleted, const STAVID& mastersLevel);
  bool NeedsMerging(const CBRecord& record, const CBRecord* masters) const;
  bool TakesOverMarks(const CBRecord& record, const CBRecord& masters);
  void MoveMarks(LocalSet marks, LocalSet gone, const Set& added);
  void Unindex(CBUnindexRecord old);

  const ShadowLayers& layers_;
  LocalSets& sets_;
  const uint32_t masterVersion_;
  const LoadStoredText& load_;
  const CVRTLSession fileTexts_, workTexts_;
  std::vector<OwnRecord> own_;  // in the order of their positions now
  std::set<STAVID> levels_;
  std::set<STAVID> holdMoved_;  // records of the master that hold the old text of others
  Set toMerge_;
  ReconciledRecords result_;
};

// Whether the master's record is newer than the last edition, or says something else than the reader has
// seen.
bool RecordReconcile::HasNews(const CBRecord& masters) const {
  if (masters.version > masterVersion_) return true;
  return Exists(layers_.file, CBOldRecord::KeyForRecord(masters.id)) &&
         Normalized(LoadKept(masters.id)) != Normalized(LoadMasters(&masters));
}

// Whether the shadow has given the record another level than the master had. `record`: as the shadow's file
// has it.
bool RecordReconcile::HasOwnLevel(const CBRecord& record, const CBRecord* masters) const {
  if (masters && record.level == masters->level) return false;
  if (!IsNone(record.level))
    return PhysicalRetrieve(layers_.file, CBHeading::KeyForLevel(record.level, record.position)) !=
           EntryStatus::NotFound;
  if (masters && !HasNews(*masters)) return true;
  // The file also holds headings of a new edition whose surroundings the reader has changed.
  return IsDeletionMarker(PhysicalRetrieve(layers_.file, CBHeading::KeyForPosition(record.position)));
}

// Drops a record that the reader has changed and changed back: its text is the master's from that time, and
// its level was not changed, or is the master's now. Returns whether it did.
bool RecordReconcile::GivesBack(const OwnRecord& own, const CBRecord* masters) {
  const auto old = Retrieve(layers_.file, CBOldRecord::KeyForRecord(own.id));
  if (own.isDeleted || !old) return false;
  const CBRecord record = GetOwn(own);
  if (HasOwnLevel(record, masters) && (!masters || masters->level != record.level)) return false;
  if (Normalized(load_(layers_.file, VSTREAM_PARTITION::kRecordText, record.text, record.compression)) !=
      Normalized(load_(*old->source, VSTREAM_PARTITION::kOldText, old->text, old->compression)))
    return false;
  Remove(layers_.work, *old, storage::Trees::kAll, storage::OldRecords::kFree,
         storage::Removal::kHiddenInNext);
  return true;
}

void RecordReconcile::FindPlaces() {
  Placement placement(layers_);
  std::vector<OwnRecord> alone;
  // Deleted here, with the old text. The master has another text now, or none.
  std::map<STAVID, std::string> overtaken;
  ForEachShadowItem<CBRecord>(layers_, 0, [&](const ShadowItem<CBRecord>& held) {
    OwnRecord own{held.item.id, held.isDeleted, held.item.position, {}};
    const auto masters = RetrieveAll(layers_.master, CBRecord::KeyForId(own.id));
    if (GivesBack(own, masters ? &*masters : nullptr)) return;
    if (own.isDeleted) {
      std::string text = Characters(LoadKept(own.id));
      if (text != Characters(LoadMasters(masters ? &*masters : nullptr))) overtaken[own.id] = std::move(text);
    }
    if (masters) {
      own.now = masters->position;
      placement.Keep(own);
      own_.push_back(std::move(own));
    } else if (!own.isDeleted) {
      alone.push_back(std::move(own));
    }
  });
  std::sort(alone.begin(), alone.end(), [](auto& a, auto& b) { return a.before < b.before; });
  for (OwnRecord& own : alone) placement.Place(own);
  own_.insert(own_.end(), alone.begin(), alone.end());
  if (!overtaken.empty()) FindMoved(overtaken);
  std::sort(own_.begin(), own_.end(), [](auto& a, auto& b) { return a.now < b.now; });
}

// Looks for records whose text was joined to another record or moved there before they were deleted here, and
// has changed in the master since. These are no longer hidden, and the records that hold their old text have
// to be merged.
void RecordReconcile::FindMoved(const std::map<STAVID, std::string>& deleted) {
  std::set<STAVID> moved;
  for (const OwnRecord& own : own_) {
    if (own.isDeleted) continue;
    const CBRecord record = GetOwn(own);
    const std::string before = Characters(LoadKept(own.id));
    const std::string now =
        Characters(load_(layers_.file, VSTREAM_PARTITION::kRecordText, record.text, record.compression));
    for (const auto& [id, text] : deleted) {
      if (!HoldsHalf(now, text) || HoldsHalf(before, text)) continue;
      moved.insert(id);
      holdMoved_.insert(own.id);
    }
  }
  std::erase_if(own_, [&moved](const OwnRecord& own) { return own.isDeleted && moved.contains(own.id); });
}

void RecordReconcile::Unindex(CBUnindexRecord old) {
  sets_.Add(LocalSet::kToUnindex, old.position);
  storage::Store(layers_.work, old);
}

// Removes all records and headings from the shadow's file. Their texts are kept until the index has dropped
// their words.
void RecordReconcile::GiveUpOldPlaces() {
  RemoveAllShadowItems<CBHeading>(layers_);
  RemoveAllShadowItems<CBRecord>(layers_);
  auto next = own_.begin();
  ForEachShadowItem<CBRecord>(layers_, 1, [&](const ShadowItem<CBRecord>& held) {
    const CBRecord& record = held.item;
    while (next != own_.end() && next->now < record.position) ++next;
    const bool isGivenBack = next == own_.end() || next->now != record.position;
    CBUnindexRecord old{.position = record.position, .isPositionReturned = isGivenBack};
    if (!held.isDeleted) {
      old.text = CopyBlob(fileTexts_, record.text, workTexts_);
      old.compression = record.compression;
      old.level = record.level;
    }
    Unindex(std::move(old));
  });
}

// Loads the master's text from which the reader made his own.
std::vector<uint8_t> RecordReconcile::LoadKept(const STAVID& id) const {
  const auto old = Retrieve(layers_.file, CBOldRecord::KeyForRecord(id));
  return old ? load_(*old->source, VSTREAM_PARTITION::kOldText, old->text, old->compression)
             : std::vector<uint8_t>();
}

std::vector<uint8_t> RecordReconcile::LoadMasters(const CBRecord* masters) const {
  return masters
             ? load_(*masters->source, VSTREAM_PARTITION::kRecordText, masters->text, masters->compression)
             : std::vector<uint8_t>();
}

// Whether the text has to be merged, because the master's text is another one than the reader has seen.
bool RecordReconcile::NeedsMerging(const CBRecord& record, const CBRecord* masters) const {
  if (masters && holdMoved_.contains(record.id)) return true;
  if (masters && !HasNews(*masters)) return false;
  if (masters && !IsNone(masters->level) && masters->level != record.level) return true;
  return Normalized(LoadKept(record.id)) != Normalized(LoadMasters(masters));
}

// If the master has changed nothing but marks, takes these over in the reader's text. Returns whether it did.
bool RecordReconcile::TakesOverMarks(const CBRecord& record, const CBRecord& masters) {
  const bool isOtherLevel = !IsNone(masters.level) && masters.level != record.level;
  if (isOtherLevel || holdMoved_.contains(record.id)) return false;
  auto text =
      ReplaceMasterMarks(load_(layers_.work, VSTREAM_PARTITION::kRecordText, record.text, record.compression),
                         LoadKept(record.id), LoadMasters(&masters));
  if (!text) return false;
  result_.textsWithNewMarks.push_back({record.id, std::move(*text)});
  return true;
}

void RecordReconcile::StoreHeading(const CBRecord& record, bool isDeleted, const STAVID& mastersLevel) {
  const STAVID level = isDeleted ? STAVID{} : record.level;
  if (level == mastersLevel) return;  // the master's shows
  if (!IsNone(mastersLevel))
    Remove(layers_.work, CBHeading{.position = record.position, .record = record.id, .level = mastersLevel});
  if (!IsNone(level))
    storage::Store(layers_.work, CBHeading{.position = record.position, .record = record.id, .level = level});
  result_.headings.push_back({record.position, level, mastersLevel});
}

CBRecord RecordReconcile::GetOwn(const OwnRecord& own) const {
  CBRecord record;
  const EntryStatus status = PhysicalRetrieve(layers_.file, CBRecord::KeyForPosition(own.before), &record);
  if (status == EntryStatus::NotFound || IsDeletionMarker(status) || record.id != own.id)
    common::CException::Throw(TAV_NOT_FOUND, msg::kRecordDeletedByOther);
  return record;
}

void RecordReconcile::Store(const OwnRecord& own) {
  const auto masters = Retrieve(layers_.master, CBRecord::KeyForPosition(own.now));
  const STAVID mastersLevel = masters ? masters->level : STAVID{};
  result_.depth = std::max(result_.depth, own.now.Count());
  if (own.isDeleted) {
    const CBRecord gone{.position = own.now, .id = own.id};
    Remove(layers_.work, gone);
    StoreHeading(gone, true, mastersLevel);
    if (!Exists(layers_.work, CBUnindexRecord::KeyForPosition(own.now))) Unindex({.position = own.now});
    return;
  }
  CBRecord record = GetOwn(own);
  if (!levels_.contains(record.level) || (masters && !HasOwnLevel(record, &*masters)))
    record.level = mastersLevel;
  record.position = own.now;
  record.text = CopyBlob(fileTexts_, record.text, workTexts_);
  storage::Store(layers_.work, record);
  StoreHeading(record, false, mastersLevel);
  sets_.Add(LocalSet::kToIndex, own.now);
  if (!NeedsMerging(record, masters ? &*masters : nullptr)) return;
  if (!masters || !TakesOverMarks(record, *masters)) toMerge_.Add(own.now);
}

// Moves the members of a local set with their records, and adds `added`. All old positions leave the set
// first: one record may have moved to the old position of another.
void RecordReconcile::MoveMarks(LocalSet marks, LocalSet gone, const Set& added) {
  const std::shared_ptr<const Set> before = GetLocalSets(layers_.file).Get(marks);
  Set now;
  for (const OwnRecord& own : own_)
    if (!own.isDeleted && before->Contains(own.before)) now.Add(own.now);
  now = Union(now, added);
  sets_.Replace(gone, Difference(*before, now));
  sets_.Replace(marks, std::move(now));
}

ReconciledRecords RecordReconcile::Run() {
  for (const CBLevel& level : AllItems<CBLevel>(layers_.work)) levels_.insert(level.id);
  FindPlaces();
  GiveUpOldPlaces();
  for (const OwnRecord& own : own_) Store(own);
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
    common::SifIterator walk(text);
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
