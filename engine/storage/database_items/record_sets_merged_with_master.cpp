#include "engine/storage/database_items/record_sets_merged_with_master.h"

#include <algorithm>
#include <iterator>

#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/record_sets/record_set_storage.h"
#include "engine/storage/records/record_stream.h"

namespace storage {
namespace {

CVRTLSession LengthStreams(CTransaction& layer) {
  return {layer, VSTREAM_PARTITION::kContainer};
}

// Returns the records with text that this transaction itself contains.
Set LoadOwnRecords(CTransaction& layer, const STAVID& text) {
  CBContainer container;
  const EntryStatus status = PhysicalRetrieve(layer, CBContainer::KeyForId(text), &container);
  if (status == EntryStatus::NotFound || IsDeletionMarker(status) || !container.IsSet()) return {};
  return LoadSet(layer, container.stream);
}

// Changes the lengths of a few records in place, so that most saves don't have to read and write the lengths
// of all records. Returns false without changing anything if almost every page would have to be written, or
// if the number of stored lengths is wrong.
bool UpdateFewLengths(CTransaction& layer, const STAVID& text, const LengthCodes& added, const Set& hidden) {
  constexpr uint32_t kRecordsOfPage = 4096;
  const Set changed = Union(added.records, hidden), records = LoadOwnRecords(layer, text);
  const CVRTLSession streams = LengthStreams(layer);
  const VHANDLE stored = layer.GetStream(kLengthStream);
  if (changed.GetCount() > records.GetCount() / kRecordsOfPage ||
      CReadBlob(streams, stored).Size() != records.GetCount())
    return false;
  std::vector<ByteRangeReplacement> splices;
  for (SetCursor at(changed); !at.AtEnd(); at.Next()) {
    const CTumbler record = at.Position();
    const SearchResult now = added.records.FindTumbler(record);
    ByteRangeReplacement splice{records.LowerBound(record), records.Contains(record), {}};
    if (now.order == 0) splice.inserted.push_back(added.codes[now.ordinal]);
    splices.push_back(std::move(splice));
  }
  layer.SetStream(kLengthStream, streams.Replace(stored, splices));
  return true;
}

// Returns what each transaction contains for this key, starting with `top`. The list ends before the first
// transaction in which the item was deleted.
template <class Item>
std::vector<std::pair<CTransaction*, std::optional<Item>>> FindAll(CTransaction& top,
                                                                   const ItemKey<Item>& key) {
  std::vector<std::pair<CTransaction*, std::optional<Item>>> found;
  for (CTransaction* layer = &top; layer; layer = layer->GetMaster()) {
    Item item;
    const EntryStatus status = PhysicalRetrieve(*layer, key, &item);
    if (status == EntryStatus::Deleted) break;
    found.emplace_back(layer, std::nullopt);
    if (status != EntryStatus::NotFound && !IsDeletionMarker(status)) found.back().second = std::move(item);
  }
  return found;
}

// Returns the item if all of its records are in one transaction. Returns std::nullopt if several transactions
// contain some of them, or if a transaction above the one with the item might hide some of them. If there is
// no such item, `source` is null in the result.
template <class Item>
std::optional<Item> FindSingle(CTransaction& top, const ItemKey<Item>& key) {
  Item single;
  for (auto& [layer, item] : FindAll(top, key)) {
    if (item && single.source) return {};
    if (item) {
      single = std::move(*item);
    } else if (!single.source) {  // even without the item, a transaction can hide records in its masters
      ChangedRecordSets& sets = GetChangedRecordSets(*layer);
      if (!sets.Get(LocalSet::kChanged)->Empty() || !sets.Get(LocalSet::kReturnedToMaster)->Empty())
        return {};
    }
  }
  return single;
}

// Combines the record sets of a transaction and its masters. If `selection` isn't null, the result contains
// only these records.
template <class Item>
CSmartSet MergeHits(CTransaction& top, const ItemKey<Item>& key, HitData hitsToLoad,
                    const Set* selection = nullptr) {
  const auto layers = FindAll(top, key);
  CSmartSet merged;
  for (size_t i = layers.size(); i-- > 0;) {
    const auto& [layer, item] = layers[i];
    if (!item && merged.Empty()) continue;
    CSmartSet own;
    if (item)
      own = selection ? LoadHits(*layer, item->Hits(), hitsToLoad, *selection)
                      : LoadHits(*layer, item->Hits(), hitsToLoad);
    const std::shared_ptr<const Set> changed = GetChangedRecordSets(*layer).Get(LocalSet::kChanged);
    const std::shared_ptr<const Set> returned =
        i ? GetChangedRecordSets(*layers[i - 1].first).Get(LocalSet::kReturnedToMaster)
          : std::make_shared<const Set>();
    if (!returned->Empty()) own = RemoveRecords(own, *returned);
    if (merged.Empty())
      merged = std::move(own);
    else if (returned->Empty())
      merged = Merge(merged, own, *changed);
    else
      merged = Merge(merged, own, Difference(*changed, *returned));
  }
  return merged;
}

}  // namespace

Set MergeSet(CTransaction& topLayer, const ItemKey<CBContainer>& key) {
  return MergeHits(topLayer, key, {});
}
Set MergeSet(CTransaction& topLayer, const ItemKey<CBDoubleTerm>& key) {
  return MergeHits(topLayer, key, {});
}
Set MergeSet(CTransaction& topLayer, const ItemKey<CBLongTerm>& key) {
  return MergeHits(topLayer, key, {});
}
Set MergeSet(CTransaction& topLayer, const ItemKey<CBUserTerm>& key) {
  return MergeHits(topLayer, key, {});
}
CSmartSet MergeSet(CTransaction& topLayer, const ItemKey<CBTextTerm>& key, HitData hitsToLoad) {
  return MergeHits(topLayer, key, hitsToLoad);
}

CSmartSet MergeSet(CTransaction& topLayer, const ItemKey<CBTextTerm>& key, HitData hitsToLoad,
                   const Set& selection) {
  return MergeHits(topLayer, key, hitsToLoad, &selection);
}

std::optional<uint32_t> CountRecords(CTransaction& topLayer, const ItemKey<CBTextTerm>& key) {
  const std::optional<CBTextTerm> term = FindSingle(topLayer, key);
  return term ? std::optional(term->source ? term->count : 0) : std::nullopt;
}

Set GetAllRecords(CTransaction& topLayer, const STAVID& textContainer) {
  ChangedRecordSets& sets = GetChangedRecordSets(topLayer);
  const Set indexed = MergeSet(topLayer, CBContainer::KeyForId(textContainer));
  return Union(Difference(indexed, *sets.Get(LocalSet::kToUnindex)), *sets.Get(LocalSet::kToIndex));
}

// Stores the length codes of all records. Writes only the part that has changed, because a save usually
// changes only a few of very many records.
void StoreLengthCodes(CTransaction& layer, const std::vector<uint8_t>& lengthCodes) {
  layer.GetWriteControl();
  const CVRTLSession streams = LengthStreams(layer);
  const VHANDLE before = layer.GetStream(kLengthStream);
  if (before.IsNull() || lengthCodes.empty()) {
    layer.SetStream(kLengthStream, lengthCodes.empty() ? VHANDLE() : streams.Alloc(lengthCodes));
    return streams.Free(before);
  }
  const std::vector<uint8_t> stored = streams.Read(before);
  const auto [there, now] =
      std::mismatch(stored.begin(), stored.end(), lengthCodes.begin(), lengthCodes.end());
  const auto [thereEnd, nowEnd] = std::mismatch(stored.rbegin(), std::make_reverse_iterator(there),
                                                lengthCodes.rbegin(), std::make_reverse_iterator(now));
  const ByteRangeReplacement changed{static_cast<size_t>(there - stored.begin()),
                                     static_cast<size_t>(thereEnd.base() - there),
                                     {now, nowEnd.base()}};
  layer.SetStream(kLengthStream, streams.Replace(before, {&changed, 1}));
}

LengthCodes LoadLayerLengthCodes(CTransaction& layer, const STAVID& textContainer) {
  Set records = LoadOwnRecords(layer, textContainer);
  const size_t count = records.GetCount();
  std::vector<uint8_t> codes = LengthStreams(layer).ReadWithoutCaching(layer.GetStream(kLengthStream), count);
  codes.resize(count);
  return {std::move(records), std::move(codes)};
}

void MergeRecordLengths(CTransaction& layer, const STAVID& textContainer, const LengthCodes& addedLengths,
                        const Set& hiddenRecords) {
  if (!UpdateFewLengths(layer, textContainer, addedLengths, hiddenRecords))
    StoreLengthCodes(
        layer,
        Merge(addedLengths, RemoveLengths(LoadLayerLengthCodes(layer, textContainer), hiddenRecords)).codes);
}

RecordLengths LoadRecordLengths(CTransaction& topLayer, const STAVID& textContainer) {
  std::vector<StoredLengths> chain;
  std::shared_ptr<const Set> returned = std::make_shared<const Set>();
  for (CTransaction* layer = &topLayer; layer; layer = layer->GetMaster()) {
    ChangedRecordSets& sets = GetChangedRecordSets(*layer);
    chain.push_back({RemoveLengths(LoadLayerLengthCodes(*layer, textContainer), *returned),
                     Difference(*sets.Get(LocalSet::kChanged), *returned)});
    returned = sets.Get(LocalSet::kReturnedToMaster);
  }
  return RecordLengths(std::move(chain));
}

std::optional<SelectedLengths> LoadSelectedLengths(CTransaction& topLayer, const STAVID& textContainer,
                                                   const Set& selection) {
  const std::optional<CBContainer> container = FindSingle(topLayer, CBContainer::KeyForId(textContainer));
  if (!container || !container->source || !container->IsSet()) return {};
  CTransaction& layer = *container->source;
  CReadBlob codes(LengthStreams(layer), layer.GetStream(kLengthStream), Intent::kReadOnce);
  return SelectLengths(
      LoadSet(layer, container->stream), [&] { return codes.ReadChunk(); }, selection);
}

}  // namespace storage
