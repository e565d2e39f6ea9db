#include "engine/storage/database_items/item_commit.h"

#include <optional>
#include <string>

#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_transaction_callbacks.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/records/damaged_page_exception.h"
#include "engine/storage/records/record_stream.h"

namespace storage {
namespace {

template <class Item>
concept HasVersion = requires(Item item) {
  item.version;
};
template <class Item>
concept HasCount = HasHits<Item> && requires(Item item) {
  item.count;
};
constexpr HitData kAllHits{true, true};

UnchangedWords& GetUnchangedWords(CTransaction& transaction) {
  return static_cast<ItemTransactionCallbacks*>(transaction.GetCallbacks())->GetUnchangedWords();
}

class ItemCommit {
 public:
  ItemCommit(CTransaction& source, CTransaction& target, common::CompletionProc progress, void* user)
      : source_(source),
        target_(target),
        hidden_(Union(*GetChangedRecordSets(source).Get(LocalSet::kChanged),
                      *GetChangedRecordSets(source).Get(LocalSet::kReturnedToMaster))),
        isBase_(!target.IsMemory() && !target.IsShadow()),
        unchangedWords_(GetUnchangedWords(source)),
        progress_(progress),
        user_(user) {}

  void CommitLengths(const STAVID& text);
  void CommitSets();

  void CountItems() {
    if (!progress_) return;
    ForEachKind([this]<class Item>() {
      for (const BITEMDESCRIPTOR& tree : Item::kKind.trees)
        total_ += CBPlusTree(source_, tree.root, tree.elements).Count();
    });
  }

  template <class Item>
  void CommitKind() {
    for (size_t tree = 0; tree < Item::kKind.trees.size(); ++tree) {
      const std::string step = "CAI-01-" + std::to_string(45 - 2 * Item::kKind.kind - static_cast<int>(tree));
      CInfoItemIterator<Item> items(source_, tree, Listing::kThisLayerWithMarkers);
      while (items.Next()) {
        CommitItem(*items, tree, items.GetStatus());
        if (++done_ % 50 == 0) Report(step);
      }
      Report(step);
    }
  }

  void Report(const std::string& step) const {
    if (progress_) progress_(user_, static_cast<uint32_t>(done_ * 100 / total_), step.c_str());
  }

 private:
  template <class Item>
  void CommitItem(Item item, size_t tree, EntryStatus status) {
    const auto trees = static_cast<Trees>(1 << tree);
    if (status == EntryStatus::HidesNext) {
      PhysicalRemove(target_, item, trees);
      return;
    }
    if constexpr (std::is_same_v<Item, CBRecord>)
      if (tree == 1 && IsDeletionMarker(status)) deleted_.Add(item.position);
    if constexpr (std::is_same_v<Item, CBTextTerm>)
      if (isBase_ && unchangedWords_.contains({item.field, item.word})) return;
    if constexpr (HasHits<Item>) {
      if (CommitRecords(item, status)) return;
    }
    // A file without a master has nothing to hide, and would keep each deletion marker forever. Only those of
    // fields and resources are stored: they show a reader's notes file which items its master has ever had.
    if (isBase_ && !std::is_base_of_v<CBNameID, Item> && IsDeletionMarker(status))
      return PhysicalRemove(target_, item, trees);
    if constexpr (HasVersion<Item>)
      if (!target_.IsMemory())
        item.version = static_cast<const CPageFileTransaction&>(target_).GetNextVersion();
    GetItemTree<Item>(target_, tree).CopyDeepFrom(status, std::move(item), source_);
  }

  // Combines the item's record set with the one in the target. Returns false if there is nothing to combine.
  // The caller must then copy the item as it is.
  template <class Item>
  bool CommitRecords(const Item& item, EntryStatus status) {
    Item held;
    const EntryStatus heldStatus = PhysicalRetrieve(target_, ItemKey<Item>{item, 0}, &held);
    const bool exists = heldStatus != EntryStatus::NotFound && !IsDeletionMarker(heldStatus);
    if (IsDeletionMarker(status)) return !exists;
    if (exists && item.IsSet() && held.IsSet()) {
      if (AddCounts(item, held) || UpdateInPlace(item, held)) return true;
      const CSmartSet merged =
          Merge(LoadHits(target_, held.Hits(), kAllHits), LoadHits(source_, item.Hits(), kAllHits), hidden_);
      if (IsUnneeded<Item>(merged)) {
        PhysicalRemove(target_, held);
      } else {
        held.SetHits(StoreHits(target_, merged), merged.GetCount());
        Store(target_, held);
      }
      return true;
    }
    if (exists || !isBase_ || !item.IsSet()) return false;
    if constexpr (HasCount<Item>)
      if (item.Hits().set.IsNull() && item.count) return false;
    return IsUnneeded<Item>(LoadSet(source_, item.Hits().set));
  }

  // For some words, only the number of records is stored, but no record set. If this is true in both the
  // source and the target, adds the source's number to the one in the target and returns true.
  template <class Item>
  bool AddCounts(const Item& item, Item& held) {
    if constexpr (HasCount<Item>) {
      if (!item.Hits().set.IsNull() || !held.Hits().set.IsNull() || !(item.count + held.count)) return false;
      held.count += item.count;
      Store(target_, held);
      return true;
    }
    return false;
  }

  // Changes the stored record set in place. Returns false if the whole set must be written again. This is the
  // case if the stored set has no frequencies or positions but the new records do, or if rewriting is more
  // efficient.
  template <class Item>
  bool UpdateInPlace(const Item& item, Item& held) {
    StoredHits stored = held.Hits();
    if (stored.set.IsNull()) return false;
    const CSmartSet own = LoadHits(source_, item.Hits(), kAllHits);
    const auto lacks = [](bool needed, VHANDLE hits) { return needed && hits.IsNull(); };
    if (lacks(own.GetHitData().frequencies, stored.frequencies) ||
        lacks(own.GetHitData().offsets, stored.offsets))
      return false;
    const std::optional<int64_t> difference = UpdateStoredHits(target_, stored, hidden_, own);
    if (!difference) return false;
    if (*difference == 0 && stored == held.Hits()) return true;
    uint32_t count = 0;
    if constexpr (HasCount<Item>) count = static_cast<uint32_t>(held.count + *difference);
    held.SetHits(stored, count);
    Store(target_, held, Trees::kAll, OldRecords::kKeep);
    return true;
  }

  // Reports whether a word can be removed from the target because no record contains it anymore. If the
  // target has a master, the word is still needed, because it hides the word in the master.
  template <class Item>
  bool IsUnneeded(const Set& records) const {
    return isBase_ && !std::is_same_v<Item, CBContainer> && records.Empty();
  }

  CTransaction& source_;
  CTransaction& target_;
  const Set hidden_;   // records whose old data in the target is no longer valid
  const bool isBase_;  // true if the target is a file without a master
  const UnchangedWords& unchangedWords_;
  Set deleted_;
  common::CompletionProc progress_;
  void* user_;
  uint64_t total_ = 1;
  uint64_t done_ = 0;
};

void ItemCommit::CommitLengths(const STAVID& text) {
  const LengthCodes own = LoadLayerLengthCodes(source_, text);
  if (!own.records.Empty() || !hidden_.Empty()) MergeRecordLengths(target_, text, own, hidden_);
}

void ItemCommit::CommitSets() {
  ChangedRecordSets &from = GetChangedRecordSets(source_), &to = GetChangedRecordSets(target_);
  const std::shared_ptr<const Set> returned = from.Get(LocalSet::kReturnedToMaster);
  // Removes the records in `out` from one of the target's sets, and adds those in `own`. Records that are in
  // both `out` and `own` are kept: the source may have returned a position to the master (kReturnedToMaster),
  // and later stored another record there.
  auto merge = [&](LocalSet which, const Set& out, const Set& own) {
    if (out.Empty() && own.Empty()) return;
    to.Replace(which, Union(Difference(*to.Get(which), out), own));
  };
  Set changed = *from.Get(LocalSet::kChanged);
  if (isBase_) {
    // The target has no master, so deleted records don't have to be hidden.
    merge(LocalSet::kChanged, Union(*returned, deleted_), Difference(changed, deleted_));
  } else {
    merge(LocalSet::kChanged, *returned, changed);
  }
  merge(LocalSet::kToUnindex, *returned, *from.Get(LocalSet::kToUnindex));
  merge(LocalSet::kToIndex, *returned, *from.Get(LocalSet::kToIndex));
  if (!target_.IsShadow()) return;

  const std::pair<LocalSet, LocalSet> pairs[] = {{LocalSet::kToReconcile, LocalSet::kNotToReconcile},
                                                 {LocalSet::kReconciled, LocalSet::kNotReconciled}};
  for (const auto& [in, out] : pairs) {
    const std::shared_ptr<const Set> added = from.Get(in), removed = from.Get(out);
    merge(in, Union(*returned, *removed), *added);
    merge(out, Union(*returned, *added), *removed);
  }
}

// Throws if the set of all records with text has the same address as the set of changed records. This happens
// if a faulty disk has kept an earlier version of a page with containers. When the save replaces the set of
// changed records, it would also delete the other set, and the infobase could no longer be opened.
void CheckTextContainer(CTransaction& target, const STAVID& text) {
  CBContainer container;
  PhysicalRetrieve(target, CBContainer::KeyForId(text), &container);
  if (!container.stream.IsNull() &&
      container.stream == target.GetStream(static_cast<YELLOW_STREAM>(LocalSet::kChanged)))
    ThrowDamagedPage(target, container.stream.page);
}

}  // namespace

void CommitAllItems(CTransaction& source, CTransaction& target, const STAVID& textContainer,
                    common::CompletionProc progress, void* user) {
  ItemCommit commit(source, target, progress, user);
  commit.CountItems();
  commit.Report("CAI-0");
  commit.CommitLengths(textContainer);
  ForEachKind([&commit]<class Item>() { commit.template CommitKind<Item>(); });
  commit.CommitSets();
  if (!target.IsMemory()) CheckTextContainer(target, textContainer);
  if (const int64_t words = source.GetMyWordCount()) target.UpdateWordCount(words);
  commit.Report("CAI-100");
}

void SetUnchangedWords(CTransaction& source, UnchangedWords words) {
  GetUnchangedWords(source) = std::move(words);
}

}  // namespace storage
