/*
 * Answers the questions that come up when a query is evaluated against one infobase: about fields,
 * headings, records and the index. Most answers are read from the working transaction, and
 * MergeSet combines what its layers know about a term. Sets and record lengths that are expensive
 * to get are kept until the revision of the infobase changes. For this reason, each method that
 * uses them first calls DropOutdatedCachedSets, directly or through another method. The type of a
 * key selects the class of stored terms to search.
 */
#include "engine/retrieval/infobase_query_backend.h"

#include "common/exception.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/heading_levels.h"
#include "engine/model/headings.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/records.h"
#include "engine/model/records_visible_to_user.h"
#include "engine/model/table_of_contents.h"
#include "engine/retrieval/term_node.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"

namespace retrieval {

using engine::CInfobase;
using storage::CBDoubleTerm;
using storage::CBField;
using storage::CBLongTerm;
using storage::CBTextTerm;
using storage::CBUserTerm;
using storage::CTransaction;
using storage::HitData;

namespace {

// Returns the result of `find`, or nothing if it throws TAV_NOT_FOUND.
template <class Find>
auto IfFound(Find&& find) -> std::optional<std::invoke_result_t<Find>> {
  try {
    return find();
  } catch (const common::CException& failure) {
    // Other failures, such as errors when reading, must not look as if the name didn't exist.
    if (failure.GetCode() != TAV_NOT_FOUND) throw;
    return {};
  }
}

// Maps the type of a key to the class of the stored terms that have such keys.
template <class Value>
struct Stored;
template <>
struct Stored<std::string_view> {
  using Term = CBTextTerm;
  // Returns a view instead of a copy, which is valid no longer than the text behind `term.word`.
  static std::string_view GetValue(const Term& term) { return term.word; }
};
template <>
struct Stored<int32_t> {
  using Term = CBLongTerm;
  static int32_t GetValue(const Term& term) { return term.value; }
};
template <>
struct Stored<double> {
  using Term = CBDoubleTerm;
  static double GetValue(const Term& term) { return term.value; }
};
template <>
struct Stored<common::Bytes> {
  using Term = CBUserTerm;
  static common::Bytes GetValue(const Term& term) { return term.value; }
};

// Preferred to the template below for text terms, the only ones for which `hitsToLoad` is passed
// on.
storage::CSmartSet Load(CTransaction& work, const storage::ItemKey<CBTextTerm>& key, HitData hitsToLoad) {
  return MergeSet(work, key, hitsToLoad);
}
// For numbers and user-defined values only the set of records is loaded, whatever hit data the
// caller asks for.
template <class Term>
storage::CSmartSet Load(CTransaction& work, const storage::ItemKey<Term>& key, HitData) {
  return storage::CSmartSet(MergeSet(work, key));
}

// The hit data is part of the key, so a set that was loaded without offsets is never returned to a
// caller who needs them. The result consists of bytes and isn't readable text.
std::string MakeCacheKey(const STAVID& field, const TermKey& key, HitData hitsToLoad) {
  common::ByteWriter name;
  Append(name, field, hitsToLoad);
  Append(name, key);
  return {name.Get().begin(), name.Get().end()};
}

// Refers to the term at which an iterator stands without copying it, so it must not be used after
// the iterator has moved on.
template <class Value>
class StoredTerm final : public QueryBackend::FoundTerm {
 public:
  using Item = typename Stored<Value>::Term;
  StoredTerm(CTransaction& work, const Item& term) : work_(work), term_(term) {}

  TermKey GetKey() const override { return Stored<Value>::GetValue(term_); }
  HitSetPtr GetSet(HitData hitsToLoad) const override {
    // If the transaction has no master (a layer below it), it contains all records of the term itself, so
    // nothing has to be merged.
    return MakeHitSet(
        work_.GetMaster()
            ? Load(work_, Item::KeyForTerm(term_.field, Stored<Value>::GetValue(term_)), hitsToLoad)
            : LoadHits(*term_.source, term_.Hits(), hitsToLoad));
  }
  HitSetPtr GetHitsInRecords(HitData hitsToLoad, const storage::Set& records) const override {
    // Only text terms can be merged for selected records alone. For other types, the base class
    // provides the result.
    if constexpr (std::is_same_v<Item, CBTextTerm>)
      return MakeHitSet(MergeSet(work_, Item::KeyForTerm(term_.field, term_.word), hitsToLoad, records));
    else
      return FoundTerm::GetHitsInRecords(hitsToLoad, records);
  }

 private:
  CTransaction& work_;
  const Item& term_;
};

}  // namespace

InfobaseQueryBackend::InfobaseQueryBackend(CInfobase& infobase) : infobase_(infobase) {}

// Must be called before any cached member is read. The two flags belong to the cached values and
// have to be reset with them: otherwise a null `visible_` would be taken to mean that all records
// are visible.
void InfobaseQueryBackend::DropOutdatedCachedSets() {
  if (revision_ == GetRevision()) return;
  revision_ = GetRevision();
  terms_.Clear();
  universe_ = deletedRecords_ = visible_ = nullptr;
  lengths_ = nullptr;
  wereSelectedLengthsRead_ = false;
  isVisibleKnown_ = false;
}

// ---- Definitions

engine::ParsedInfobase InfobaseQueryBackend::GetParserContext() {
  return engine::GetParsedInfobase(infobase_);
}

std::shared_ptr<engine::FieldSource> InfobaseQueryBackend::GetAllFields() {
  return std::make_shared<engine::FieldsForThreads>(infobase_);
}

std::optional<Item> InfobaseQueryBackend::GetItem(const STAVID& id) {
  const CBField* field = infobase_.Get<engine::FieldDefinitions>().Find(id);
  if (!field) return {};
  return Item{id,
              storage::GetName(*field, infobase_.GetNameLanguage()),
              field->fieldClass,
              {field->type, field->indexOptions}};
}

std::optional<Item> InfobaseQueryBackend::FindItem(std::string_view name, uint16_t itemClass) {
  const std::optional<STAVID> id = engine::FindFieldId(infobase_, name, itemClass);
  return id ? GetItem(*id) : std::nullopt;
}

std::vector<STAVID> InfobaseQueryBackend::FindItems(const engine::MatchPattern& name, uint16_t itemClass) {
  std::vector<STAVID> found;
  const auto first = CBField::KeyForName(itemClass, name.minKey);
  storage::CInfoItemIterator<CBField> field(GetWorkingTransaction(), first.tree);
  int comparison = 0;
  // Names are visited in the order of their keys, starting with the pattern's `minKey`. The loop
  // ends at the first field of another class, or when StrMatch sets `comparison` to a positive
  // value. A negative value only means that this name doesn't match, and the search goes on.
  for (field.SkipTo(first); field && field->fieldClass == itemClass && comparison <= 0; field.Next()) {
    const std::string& key = field->nameKey;
    if (GetLanguageInfo().StrMatch({reinterpret_cast<const uint8_t*>(key.data()), key.size()}, name,
                                   &comparison))
      found.push_back(field->id);
  }
  return found;
}

// ---- Levels and headings

std::optional<STAVID> InfobaseQueryBackend::FindLevel(std::string_view name) {
  return IfFound([&] { return engine::GetLevelId(infobase_, name); });
}
std::string InfobaseQueryBackend::GetLevelName(const STAVID& level) {
  return engine::GetLevelName(infobase_, level);
}
uint32_t InfobaseQueryBackend::GetDepthOfLevel(const STAVID& level) {
  auto& levels = infobase_.Get<engine::LevelList>();
  // A level that isn't in use has depth 0.
  return levels.LevelIdInUse(level) ? levels.GetDepthOfLevel(level) : 0;
}
uint32_t InfobaseQueryBackend::GetMaxLevelDepth() {
  return infobase_.Get<engine::LevelList>().GetMaxLevelDepth();
}
STAVID InfobaseQueryBackend::GetLevelIdAtDepth(uint32_t depth) {
  return infobase_.Get<engine::LevelList>().GetLevelIdAtDepth(depth);
}
std::optional<STAVID> InfobaseQueryBackend::FindHeading(std::string_view path) {
  return IfFound([&] { return engine::FindHeadingId(infobase_, path); });
}
bool InfobaseQueryBackend::IsHeading(const STAVID& record) {
  const auto found = RetrieveAll(GetWorkingTransaction(), storage::CBRecord::KeyForId(record));
  // The ID is compared as well, so that only the requested record counts. For a record that
  // doesn't exist, the result is false and not an exception.
  return found && found->id == record && !IsNone(found->level);
}
QueryBackend::Branch InfobaseQueryBackend::GetBranch(const STAVID& heading) {
  const storage::CTumbler from = engine::GetRecord(infobase_, heading).position;
  return {from, GetBranchEnd(from)};
}
storage::CTumbler InfobaseQueryBackend::GetBranchEnd(const storage::CTumbler& heading) {
  return infobase_.Get<engine::Headings>().GetBranchEndAt(heading);
}
// The first child, if there is one, is the next heading in the text, provided that it comes before
// the end of the branch. With headings at 10, 15 and 50 and a branch from 10 to 40, the first
// child of 10 is 15. For 15 the next heading is 50, which is outside, so the result is an empty
// tumbler. The same is returned for records that aren't headings.
storage::CTumbler InfobaseQueryBackend::FindFirstChild(const storage::CTumbler& record) {
  storage::CInfoItemIterator<storage::CBHeading> heading(GetWorkingTransaction());
  if (!heading.SkipTo(storage::CBHeading::KeyForPosition(record))) {
    engine::GetRecord(infobase_, record);  // throws if it doesn't exist
    return {};
  }
  // The end has to be determined before `Next`, which moves the iterator away from this heading.
  const storage::CTumbler end = infobase_.Get<engine::Headings>().GetBranchEnd(*heading);
  return heading.Next() && heading->position < end ? heading->position : storage::CTumbler();
}
storage::Set InfobaseQueryBackend::GetChildren(const storage::CTumbler& heading, bool includeDescendants,
                                               const storage::Set* filter) {
  return engine::GetHeadingsBelow(
      infobase_, heading, includeDescendants ? engine::ChildDepth::kAll : engine::ChildDepth::kChildren,
      filter);
}
storage::Set InfobaseQueryBackend::GetHeadingsOfLevel(const STAVID& level) {
  return engine::GetHeadingsOfLevel(infobase_, level);
}
storage::Set InfobaseQueryBackend::GetHeadingsDownToLevel(const STAVID& level) {
  return engine::GetHeadingsDownToLevel(infobase_, level);
}
storage::Set InfobaseQueryBackend::FindHeadings(const STAVID& level, std::string_view path,
                                                STAVID* lastLevel) {
  return engine::FindHeadingsByPath(infobase_, level, path, lastLevel);
}

// ---- Records

SetPtr InfobaseQueryBackend::GetUniverseSet() {
  DropOutdatedCachedSets();
  if (!universe_)
    universe_ = std::make_shared<const storage::Set>(
        storage::GetAllRecords(GetWorkingTransaction(), storage::NextId(infobase_.GetTextField())));
  return universe_;
}

SetPtr InfobaseQueryBackend::GetDeletedRecords() {
  DropOutdatedCachedSets();
  if (!deletedRecords_) {
    storage::ChangedRecordSets& sets = storage::GetChangedRecordSets(GetWorkingTransaction());
    // A record that is in both sets has only changed: its old terms are to be removed and its new
    // ones added. If 3, 5, 8 are to be unindexed and 5, 9 to be indexed, the deleted records are 3
    // and 8.
    deletedRecords_ = std::make_shared<const storage::Set>(
        Difference(*sets.Get(storage::LocalSet::kToUnindex), *sets.Get(storage::LocalSet::kToIndex)));
  }
  return deletedRecords_;
}

SetPtr InfobaseQueryBackend::GetUnindexedRecords() {
  return storage::GetChangedRecordSets(GetWorkingTransaction()).Get(storage::LocalSet::kToIndex);
}

// Returns null if all records are visible, so callers must not take null for an empty set.
SetPtr InfobaseQueryBackend::GetSecuritySet() {
  // Return immediately if nothing is hidden, without building the set of all records. Each change to a record
  // clears this set, and this function is called again when the next record is read.
  if (!engine::HasSecuritySet(infobase_)) return nullptr;
  // Also drops outdated sets, so it must come before `isVisibleKnown_` is tested.
  const SetPtr all = GetUniverseSet();
  if (!isVisibleKnown_) {
    const AnySetPtr visible = engine::ApplySecuritySet(infobase_, all);
    // Compares pointers, not members: getting back the same set means that nothing is hidden.
    // `visible_` then stays null, which is why a separate flag records that the answer is known.
    if (visible != all) visible_ = std::make_shared<const storage::Set>(visible->GetOrderedSet());
    isVisibleKnown_ = true;
  }
  return visible_;
}

engine::PackedText InfobaseQueryBackend::ReadPackedText(const storage::CTumbler& position) {
  const storage::CBRecord record = engine::GetRecord(infobase_, position);
  return LoadPackedText(infobase_, *record.source, storage::VSTREAM_PARTITION::kRecordText, record.text,
                        record.compression);
}

std::shared_ptr<const storage::RecordLengths> InfobaseQueryBackend::GetRecordLengths() {
  DropOutdatedCachedSets();
  if (!lengths_)
    lengths_ = std::make_shared<const storage::RecordLengths>(
        storage::LoadRecordLengths(GetWorkingTransaction(), storage::NextId(infobase_.GetTextField())));
  return lengths_;
}

// The first time, reads only the lengths of these records. After that, more ranked queries are likely, so it
// is worth keeping the lengths of all records in memory.
storage::SelectedLengths InfobaseQueryBackend::GetSelectedLengths(const storage::Set& records) {
  DropOutdatedCachedSets();
  // The flag is set even if the selected lengths can't be provided. In that case, and from the
  // second request for a revision on, the lengths of all records are loaded and kept.
  if (!lengths_ && !std::exchange(wereSelectedLengthsRead_, true))
    if (auto some =
            LoadSelectedLengths(GetWorkingTransaction(), storage::NextId(infobase_.GetTextField()), records))
      return std::move(*some);
  return GetRecordLengths()->GetSelectedLengths(records);
}

// ---- The index

SetPtr InfobaseQueryBackend::FieldSetGet(const STAVID& item) {
  DropOutdatedCachedSets();
  if (IsNone(item)) return std::make_shared<const storage::Set>();
  common::ByteWriter key;
  Append(key, item, {});
  return terms_.Get({key.Get().begin(), key.Get().end()}, [&] {
    return MakeHitSet(storage::CSmartSet(
        MergeSet(GetWorkingTransaction(), storage::CBContainer::KeyForId(storage::NextId(item)))));
  });
}

HitSetPtr InfobaseQueryBackend::GetTerm(const STAVID& field, const TermKey& key, HitData hitsToLoad) {
  DropOutdatedCachedSets();
  return terms_.Get(MakeCacheKey(field, key, hitsToLoad), [&] {
    // Selects the class of stored terms by the type that the key holds at run time. This function
    // is passed to the cache, which calls it to load the set.
    return std::visit(
        [&](const auto& value) {
          using Item = typename Stored<std::remove_cvref_t<decltype(value)>>::Term;
          return MakeHitSet(Load(GetWorkingTransaction(), Item::KeyForTerm(field, value), hitsToLoad));
        },
        key);
  });
}

// Records are only counted for words. For other types of keys the number is unknown, which is not
// the same as 0.
std::optional<uint32_t> InfobaseQueryBackend::CountTerm(const STAVID& field, const TermKey& key) {
  const auto* word = std::get_if<std::string_view>(&key);
  return word ? CountRecords(GetWorkingTransaction(), CBTextTerm::KeyForTerm(field, *word)) : std::nullopt;
}

// The result covers only `records`, so it must not be cached as the set of the whole term. Only
// the request is remembered, under the key that GetTerm would use. The key must be a word,
// otherwise std::get throws.
HitSetPtr InfobaseQueryBackend::GetTermHitsInRecords(const STAVID& field, const TermKey& key,
                                                     HitData hitsToLoad, const storage::Set& records) {
  DropOutdatedCachedSets();
  terms_.RememberRequest(MakeCacheKey(field, key, hitsToLoad));
  return MakeHitSet(MergeSet(GetWorkingTransaction(),
                             CBTextTerm::KeyForTerm(field, std::get<std::string_view>(key)), hitsToLoad,
                             records));
}

// The same term with different hit data counts as another request, because the hit data is part of
// the cache key.
bool InfobaseQueryBackend::WasTermRequestedBefore(const STAVID& field, const TermKey& key,
                                                  HitData hitsToLoad) {
  DropOutdatedCachedSets();
  return terms_.ContainsTerm(MakeCacheKey(field, key, hitsToLoad));
}

// Visits the terms of one field in the order of the index, starting at `firstKey`, until `visit`
// returns false or another field begins. Only terms of the same type as `firstKey` are visited.
// The object that `visit` gets exists only during the call, so anything needed later must be
// copied from it.
void InfobaseQueryBackend::ScanTerms(const STAVID& field, const TermKey& firstKey,
                                     const std::function<bool(const FoundTerm&)>& visit) {
  std::visit(
      [&](const auto& value) {
        using Value = std::remove_cvref_t<decltype(value)>;
        using Item = typename Stored<Value>::Term;
        storage::CInfoItemIterator<Item> term(GetWorkingTransaction());
        for (term.SkipTo(Item::KeyForTerm(field, value)); term && term->field == field; term.Next())
          if (!visit(StoredTerm<Value>(GetWorkingTransaction(), *term))) return;
      },
      firstKey);
}

// Sets the object for the scratch transaction and for the working transaction with all layers
// below it. The returned object is the one that the scratch transaction had. Passing it to a
// second call sets it for all of these layers, so this only restores the earlier state if they had
// the same object.
storage::ShareTime* InfobaseQueryBackend::SetTimeObj(storage::ShareTime* object) {
  storage::ShareTime* const before = infobase_.GetScratchTransaction().SetTimeObj(object);
  for (CTransaction* layer = &GetWorkingTransaction(); layer; layer = layer->GetMaster())
    layer->SetTimeObj(object);
  return before;
}

}  // namespace retrieval
