#include "engine/maintenance/infobase_copy.h"

#include <algorithm>

#include "common/ascii_case.h"
#include "engine/maintenance/btree_builder.h"
#include "engine/maintenance/unused_picture_finder.h"
#include "engine/model/stored_compression_table.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "engine/storage/record_sets/record_set_storage.h"

namespace engine {

using storage::CInfoItemIterator;
using storage::CVRTLSession;
using storage::Listing;
using storage::Set;
using storage::StoredHits;
using storage::VHANDLE;
using storage::VSTREAM_PARTITION;

namespace {

constexpr storage::YELLOW_STREAM kStreams = std::size(storage::kStreamPartitions);
constexpr size_t kMaxPendingRecords = 4096;
constexpr size_t kMaxPendingBytes = 4 << 20;

uint64_t MakeKey(VHANDLE text) {
  return uint64_t{text.page} << 16 | text.slot;
}

}  // namespace

// Reports the progress of copying one tree. A step can copy several trees.
class InfobaseCopy::TreeProgress {
 public:
  // `from` and `to` are the fractions of the step that are finished before and after copying this tree.
  // `later` is the number of items that the step will copy after this tree.
  TreeProgress(OptimizationProgress& progress, CopyStep step, double from, double to, uint64_t total,
               uint64_t later = 0)
      : progress_(progress), step_(step), from_(from), to_(to), total_(total), later_(later) {}

  void Advance() {
    if (done_ < total_) ++done_;
    progress_.ReportStep(step_,
                         from_ + (to_ - from_) * static_cast<double>(done_) / static_cast<double>(total_),
                         total_ - done_ + later_);
  }

 private:
  OptimizationProgress& progress_;
  const CopyStep step_;
  const double from_, to_;
  const uint64_t total_, later_;
  uint64_t done_ = 0;
};

InfobaseCopy::InfobaseCopy(CInfobase& source, CInfobase& copy, const CopySettings& settings,
                           OptimizationProgress& progress)
    : source_(source),
      copy_(copy),
      from_(source.GetFileTransaction()),
      to_(copy.GetFileTransaction()),
      settings_(settings),
      progress_(progress) {
  if (settings.isRenumbered) renumbering_.emplace(from_);
}

void InfobaseCopy::Run() {
  unusedPictures_ = FindUnusedPictures(source_, progress_);
  CopyTitle();
  CopyNamedStreams();
  CopyRegistry();
  PrepareTextSeed();
  CopyRecords();
  CopyItems<storage::CBLevel>(CopyStep::kLevels);
  CopyItems<storage::CBHeading>(CopyStep::kHeadings);
  CopyItems<storage::CBField>(CopyStep::kFields);
  CopyItems<storage::CBResource>(CopyStep::kResources);
  CopyItems<storage::CBTextTerm>(CopyStep::kTextTerms);
  CopyItems<storage::CBLongTerm>(CopyStep::kLongTerms);
  CopyItems<storage::CBDoubleTerm>(CopyStep::kDoubleTerms);
  CopyItems<storage::CBUserTerm>(CopyStep::kUserTerms);
  CopyItems<storage::CBContainer>(CopyStep::kContainers);
}

// Releases pages that were reserved for more data of the same kind, so that the next step can use them.
void InfobaseCopy::FinishStep(CopyStep step) {
  for (auto& partition : reservations_) {
    if (partition) partition->FinishReservation();
    partition.reset();
  }
  progress_.ReportStep(step, 1, 0);
}

// If an infobase has no title of its own, its path is stored as the title. In this case, the copy's path
// becomes the title of the copy.
void InfobaseCopy::CopyTitle() {
  const std::string title = from_.GetTitle();
  const bool isPath = title == source_.GetPath().substr(0, storage::kMaxTitle);
  to_.SetTitle(isPath ? copy_.GetPath() : title);
}

// ---- Named streams and values

void InfobaseCopy::CopyNamedStreams() {
  progress_.ReportStep(CopyStep::kStreams, 0, 0);
  for (storage::YELLOW_STREAM name = kSeedStream; name < kStreams; ++name) {
    if (name == kSeedStream && settings_.table != CompressionTable::kUnchanged) continue;
    if (!from_.GetStream(name).IsNull()) to_.SetStream(name, CopyNamedStream(name));
    progress_.ReportStep(CopyStep::kStreams, (name + 1.0) / kStreams, name);
  }
  progress_.ReportStep(CopyStep::kStreams, 1, kStreams);
}

VHANDLE InfobaseCopy::CopyNamedStream(storage::YELLOW_STREAM name) {
  const VHANDLE stream = from_.GetStream(name);
  const VSTREAM_PARTITION partition = storage::kStreamPartitions[name];
  if (renumbering_ && partition == VSTREAM_PARTITION::kTumblerSet)
    return StoreStream(renumbering_->Move(storage::LoadSet(from_, stream)).Encode(), partition);
  if (renumbering_ && name == storage::kLengthStream) {
    const auto lengths = storage::LoadLayerLengthCodes(from_, storage::NextId(source_.GetTextField()));
    const Set gone = Difference(lengths.records, renumbering_->GetOldPositions());
    if (!gone.Empty()) return StoreStream(RemoveLengths(lengths, gone).codes, partition);
  }
  return CopyStream(stream, partition);
}

void InfobaseCopy::CopyRegistry() {
  progress_.ReportStep(CopyStep::kRegistry, 0, 0);
  using storage::CBRegistryEntry;
  for (CBRegistryEntry entry : storage::AllItems<CBRegistryEntry>(from_, 0, Listing::kThisLayer)) {
    if (common::EqualIgnoringAsciiCase(entry.name, kCompressionValue)) continue;
    if (renumbering_ && entry.name == kMaxTumblerValue) entry.value = 1u;
    CopyStreams(CBRegistryEntry::kKind.trees[0].elements, entry);
    storage::Store(to_, entry);
    progress_.ReportStep(CopyStep::kRegistry, 0.5, 1);
  }
  storage::RegistryLongSave(to_, kCompressionValue, settings_.compression);
  progress_.ReportStep(CopyStep::kRegistry, 1, 2);
}

// Creates the text seed, from which compressed records copy common strings, if the compression requires it.
// It must exist before the first record is written.
void InfobaseCopy::PrepareTextSeed() {
  if (settings_.table != CompressionTable::kUnchanged)
    StoreCompressionTable(copy_, MakeCompressionTable(source_, settings_.table));
  else if (settings_.compression == 2 && to_.GetStream(kSeedStream).IsNull())
    StoreTextSeed(copy_);
  if (settings_.isRecompressed) converter_.emplace(source_, copy_, settings_.compression);
}

// ---- Records

void InfobaseCopy::CopyRecords() {
  const CopyStep step = CopyStep::kRecords;
  progress_.ReportStep(step, 0, 0);
  const uint64_t total = CountItems<CBRecord>();
  TreeProgress ids(progress_, step, 0, 0.2, total, total);
  CopyTree<CBRecord>(0, ids);
  TreeProgress texts(progress_, step, 0.2, 1, total);
  CopyHeadingTexts(texts);
  CopyRecordsInOrder(texts);
  CopyUnindexedRecords();
  FinishStep(step);
}

void InfobaseCopy::CopyHeadingTexts(TreeProgress& treeProgress) {
  const RecordHandler take = [&](const CBRecord& record, VHANDLE before) {
    headingTexts_[MakeKey(before)] = record.text;
    treeProgress.Advance();
  };
  CInfoItemIterator<storage::CBHeading> heading(from_, 1, Listing::kThisLayer);
  while (heading.Next()) {
    CBRecord record;
    const auto found = storage::PhysicalRetrieve(from_, CBRecord::KeyForPosition(heading->position), &record);
    if (found == storage::EntryStatus::NotFound || IsDeletionMarker(found) || record.text.IsNull()) continue;
    if (headingTexts_.try_emplace(MakeKey(record.text)).second) AddRecordText(std::move(record), take);
  }
  CopyTexts(take);
}

// Copies the records in order. The texts of headings have already been copied, except for headings that are
// missing from the list of headings.
void InfobaseCopy::CopyRecordsInOrder(TreeProgress& treeProgress) {
  BtreeBuilder entries(to_, CBRecord::kKind.trees[1]);
  const RecordHandler take = [&](const CBRecord& record, VHANDLE) { entries.Append(record); };
  CInfoItemIterator<CBRecord> records(from_, 1, Listing::kThisLayer);
  while (records.Next()) {
    CBRecord record = *records;
    if (renumbering_) renumbering_->Move(record);
    if (auto copied = headingTexts_.extract(MakeKey(record.text))) {
      AddCopiedRecord(std::move(record), copied.mapped(), take);
    } else {
      AddRecordText(std::move(record), take);
      treeProgress.Advance();
    }
  }
  CopyTexts(take);
  entries.FinishTree();
}

void InfobaseCopy::AddRecordText(CBRecord record, const RecordHandler& handleRecord) {
  if (!record.text.IsNull()) {
    pendingTexts_.push_back(
        {CVRTLSession(from_, VSTREAM_PARTITION::kRecordText).Read(record.text), record.compression});
    pendingBytes_ += pendingTexts_.back().bytes.size();
  }
  AddCopiedRecord(std::move(record), {}, handleRecord);
}

void InfobaseCopy::AddCopiedRecord(CBRecord record, VHANDLE copiedText, const RecordHandler& handleRecord) {
  pendingRecords_.push_back({std::move(record), copiedText});
  if (pendingRecords_.size() >= kMaxPendingRecords || pendingBytes_ >= kMaxPendingBytes)
    CopyTexts(handleRecord);
}

void InfobaseCopy::CopyTexts(const RecordHandler& handleRecord) {
  if (converter_) converter_->ConvertTexts(pendingTexts_);
  auto text = pendingTexts_.begin();
  for (auto& [record, copied] : pendingRecords_) {
    const VHANDLE before = std::exchange(record.text, copied);
    if (copied.IsNull() && !before.IsNull())
      record.text = StoreStream(text++->bytes, VSTREAM_PARTITION::kRecordText);
    if (converter_) record.compression = settings_.compression;
    handleRecord(record, before);
  }
  pendingRecords_.clear();
  pendingTexts_.clear();
  pendingBytes_ = 0;
}

// Copies the old texts of changed or deleted records whose old words are still in the index. These texts are
// needed to remove the words from the index later.
void InfobaseCopy::CopyUnindexedRecords() {
  using storage::CBUnindexRecord;
  for (CBUnindexRecord old : storage::AllItems<CBUnindexRecord>(from_, 0, Listing::kThisLayer)) {
    if (renumbering_) {
      // The renumbering removes deleted records from all sets of records in the index, so their old texts
      // aren't needed.
      if (!renumbering_->GetOldPositions().Contains(old.position)) continue;
      renumbering_->Move(old);
    }
    if (!old.text.IsNull()) {
      TextToConvert text{CVRTLSession(from_, VSTREAM_PARTITION::kRecordText).Read(old.text), old.compression};
      if (converter_) converter_->ConvertTexts({&text, 1});
      old.text = StoreStream(text.bytes, VSTREAM_PARTITION::kRecordText);
      old.compression = text.compression;
    }
    storage::Store(to_, old);
  }
}

// ---- Everything else

template <class Item>
uint64_t InfobaseCopy::CountItems() const {
  if (!progress_.HasCallback()) return 1;
  const storage::BITEMDESCRIPTOR& tree = Item::kKind.trees[0];
  return std::max<uint64_t>(storage::CBPlusTree(from_, tree.root, tree.elements).Count(), 1);
}

template <class Item>
void InfobaseCopy::CopyItems(CopyStep step) {
  progress_.ReportStep(step, 0, 0);
  const uint64_t total = CountItems<Item>();
  const size_t trees = Item::kKind.trees.size();
  for (size_t tree = 0; tree < trees; ++tree) {
    const double share = 1.0 / static_cast<double>(trees);
    TreeProgress treeProgress(progress_, step, share * static_cast<double>(tree),
                              share * static_cast<double>(tree + 1), total, total * (trees - tree - 1));
    CopyTree<Item>(tree, treeProgress);
  }
  FinishStep(step);
}

template <class Item>
void InfobaseCopy::CopyTree(size_t treeIndex, TreeProgress& treeProgress) {
  CInfoItemIterator<Item> items(from_, treeIndex, Listing::kThisLayer);
  BtreeBuilder entries(to_, Item::kKind.trees[treeIndex]);
  while (items.Next()) {
    // The content of a resource, such as a picture, is in a container with the same ID.
    if constexpr (std::is_same_v<Item, storage::CBResource> || std::is_same_v<Item, storage::CBContainer>)
      if (unusedPictures_.contains(items->id)) continue;
    Item item = *items;
    if (renumbering_) renumbering_->Move(item);
    CopyStreams(Item::kKind.trees[treeIndex].elements, item);
    entries.Append(item);
    treeProgress.Advance();
  }
  entries.FinishTree();
}

template <class Item>
void InfobaseCopy::CopyStreams(storage::ElementTable elements, Item& item) {
  if constexpr (storage::HasHits<Item>) {
    if (renumbering_ && item.IsSet() && !item.Hits().set.IsNull()) return CopyHits(item);
  }
  storage::VisitReferencedRecords(elements, &item, [this](VHANDLE& stream, VSTREAM_PARTITION partition) {
    stream = CopyStream(stream, partition);
  });
}

// Copies the set of records in which a term occurs, and renumbers the records. The term's frequencies and
// positions are stored in the order of the records, so they can usually be copied unchanged. They must be
// encoded again only if the set still contains a record that no longer exists.
template <class Item>
void InfobaseCopy::CopyHits(Item& item) {
  const StoredHits hits = item.Hits();
  const Set records = storage::LoadSet(from_, hits.set);
  const Set moved = renumbering_->Move(records);
  if (moved.GetCount() == records.GetCount()) {
    return item.SetHits({StoreStream(moved.Encode(), VSTREAM_PARTITION::kTumblerSet),
                         CopyStream(hits.frequencies, VSTREAM_PARTITION::kFrequencySet),
                         CopyStream(hits.offsets, VSTREAM_PARTITION::kOffsetData)},
                        moved.GetCount());
  }
  const storage::CSmartSet live =
      Intersect(LoadHits(from_, hits, {true, true}), renumbering_->GetOldPositions());
  item.SetHits(
      StoreHits(to_, storage::CSmartSet(moved, live.GetHitData(), live.Frequencies(), live.Offsets())),
      moved.GetCount());
}

VHANDLE InfobaseCopy::CopyStream(VHANDLE stream, VSTREAM_PARTITION partition) {
  return stream.IsNull() ? stream : StoreStream(CVRTLSession(from_, partition).Read(stream), partition);
}

VHANDLE InfobaseCopy::StoreStream(common::Bytes bytes, VSTREAM_PARTITION partition) {
  auto& reservation = reservations_[static_cast<size_t>(partition)];
  if (!reservation) reservation.emplace(CVRTLSession(to_, partition));
  return reservation->Store(bytes);
}

}  // namespace engine
