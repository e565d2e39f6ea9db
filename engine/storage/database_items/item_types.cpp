// Lists the trees for each kind of item. Each tree is defined by the number that identifies its root, and by
// a table of the fields in its entries, in the order in which they are stored. item_encoding.h describes how
// the fields are encoded.
#include "engine/storage/database_items/item_types.h"

namespace storage {
namespace {

namespace record {
using E = Elements<CBRecord>;
// An entry here leads only to the position, which is the key of the other tree. Reading a whole
// record by ID therefore takes two lookups.
constexpr Element kById[] = {E::Key<&CBRecord::id>, E::OtherKey<&CBRecord::position>};
constexpr Element kByPosition[] = {E::Key<&CBRecord::position>,      E::OtherKey<&CBRecord::id>,
                                   E::Field<&CBRecord::level>,       E::Stream<&CBRecord::text, 0>,
                                   E::Field<&CBRecord::compression>, E::Field<&CBRecord::version>};
// The order in this array matters: the `KeyFor` functions select a tree by its index here, not by
// its root number. Index 0 is the ID tree with root 2, and index 1 is the position tree with root
// 1.
constexpr BITEMDESCRIPTOR kTrees[] = {{2, kById}, {1, kByPosition}};
}  // namespace record

namespace resource {
using E = Elements<CBResource>;
// The `OtherKey` fields are the complete key of the name tree, so an entry found by ID is enough
// to find its counterpart there.
constexpr Element kById[] = {E::Key<&CBResource::id>,           E::OtherKey<&CBResource::typeKey>,
                             E::OtherKey<&CBResource::nameKey>, E::OtherKey<&CBResource::kind>,
                             E::Field<&CBResource::version>,    E::Field<&CBResource::size>,
                             E::Field<&CBResource::compressed>, E::Field<&CBResource::capitals>};
// The kind comes first, then the type, then the name. The same name can therefore occur once for
// each pair of kind and type.
constexpr Element kByName[] = {E::Key<&CBResource::kind>, E::Key<&CBResource::typeKey>,
                               E::Key<&CBResource::nameKey>, E::OtherKey<&CBResource::id>,
                               E::Field<&CBResource::capitals>};
constexpr BITEMDESCRIPTOR kTrees[] = {{9, kById}, {8, kByName}};
}  // namespace resource

namespace field {
using E = Elements<CBField>;
constexpr Element kById[] = {
    E::Key<&CBField::id>,        E::OtherKey<&CBField::nameKey>,   E::OtherKey<&CBField::fieldClass>,
    E::Field<&CBField::type>,    E::Field<&CBField::indexOptions>, E::Field<&CBField::flags>,
    E::Field<&CBField::capitals>};
// The class is part of the key, so fields of different classes can have the same name.
constexpr Element kByName[] = {E::Key<&CBField::fieldClass>, E::Key<&CBField::nameKey>,
                               E::OtherKey<&CBField::id>, E::Field<&CBField::type>,
                               E::Field<&CBField::capitals>};
constexpr BITEMDESCRIPTOR kTrees[] = {{7, kById}, {6, kByName}};
}  // namespace field

namespace level {
using E = Elements<CBLevel>;
// The position is the whole key, so storing a level at an occupied position replaces the level
// there.
constexpr Element kByPosition[] = {E::Key<&CBLevel::position>, E::Field<&CBLevel::id>,
                                   E::Field<&CBLevel::name>};
constexpr BITEMDESCRIPTOR kTrees[] = {{3, kByPosition}};
}  // namespace level

namespace heading {
using E = Elements<CBHeading>;
constexpr Element kByPosition[] = {E::Key<&CBHeading::position>, E::Field<&CBHeading::record>,
                                   E::Field<&CBHeading::level>, E::Field<&CBHeading::parent>,
                                   E::Field<&CBHeading::end>};
// Holds nothing but its key. The headings of one level lie together, sorted by position, and that
// position is the key for the full entry in the other tree.
constexpr Element kByLevel[] = {E::Key<&CBHeading::level>, E::Key<&CBHeading::position>};
constexpr BITEMDESCRIPTOR kTrees[] = {{5, kByPosition}, {4, kByLevel}};
}  // namespace heading

namespace cachedHeading {
using E = Elements<CBCachedHeading>;
// All three fields belong to the key, so entries with the same ID and text but different `key`
// values exist side by side. There is nothing else to store.
constexpr Element kByKey[] = {E::Key<&CBCachedHeading::id>, E::Key<&CBCachedHeading::text, 767>,
                              E::Key<&CBCachedHeading::key, 127>};
constexpr BITEMDESCRIPTOR kTrees[] = {{19, kByKey}};
}  // namespace cachedHeading

// One table serves the three kinds of typed terms, since they have the same members and differ
// only in the type of `value`. The values of a field are adjacent because `field` comes first. The
// word `template` is needed because `Elements<Term>` depends on the parameter.
template <class Term>
constexpr Element kTerm[] = {
    Elements<Term>::template Key<&Term::field>, Elements<Term>::template Key<&Term::value>,
    Elements<Term>::template Stream<&Term::set, 2>, Elements<Term>::template Field<&Term::count>};
// Each type of value has a tree of its own, so numbers and byte strings are never compared with
// each other.
constexpr BITEMDESCRIPTOR kDoubleTerms[] = {{12, kTerm<CBDoubleTerm>}};
constexpr BITEMDESCRIPTOR kLongTerms[] = {{11, kTerm<CBLongTerm>}};
constexpr BITEMDESCRIPTOR kUserTerms[] = {{18, kTerm<CBUserTerm>}};

namespace word {
using E = Elements<CBTextTerm>;
// Has the same layout as `kTerm`, plus two more stored records for frequencies and offsets. The
// three handles are the ones that `Hits` returns and `SetHits` replaces together.
constexpr Element kByWord[] = {E::Key<&CBTextTerm::field>,         E::Key<&CBTextTerm::word>,
                               E::Stream<&CBTextTerm::set, 2>,     E::Stream<&CBTextTerm::frequencies, 4>,
                               E::Stream<&CBTextTerm::offsets, 5>, E::Field<&CBTextTerm::count>};
constexpr BITEMDESCRIPTOR kTrees[] = {{10, kByWord}};
}  // namespace word

namespace container {
using E = Elements<CBContainer>;
// The partition is stored with each entry because containers can refer to different types of
// stored records. `IsSet` depends on it.
constexpr Element kById[] = {E::Key<&CBContainer::id>, E::Field<&CBContainer::partition>,
                             E::StreamOfField<&CBContainer::stream>};
constexpr BITEMDESCRIPTOR kTrees[] = {{13, kById}};
}  // namespace container

namespace oldRecord {
using E = Elements<CBOldRecord>;
constexpr Element kById[] = {E::Key<&CBOldRecord::id>, E::Stream<&CBOldRecord::text, 3>,
                             E::Field<&CBOldRecord::compression>};
constexpr BITEMDESCRIPTOR kTrees[] = {{14, kById}};
}  // namespace oldRecord

namespace shadowPosition {
using E = Elements<CBShadowRecordPosition>;
constexpr Element kById[] = {E::Key<&CBShadowRecordPosition::id>,
                             E::Field<&CBShadowRecordPosition::predecessor>};
constexpr BITEMDESCRIPTOR kTrees[] = {{17, kById}};
}  // namespace shadowPosition

namespace unindex {
using E = Elements<CBUnindexRecord>;
// The key is the position alone, so a transaction holds at most one old text for each position.
constexpr Element kByPosition[] = {E::Key<&CBUnindexRecord::position>, E::Stream<&CBUnindexRecord::text, 0>,
                                   E::Field<&CBUnindexRecord::compression>, E::Field<&CBUnindexRecord::level>,
                                   E::Field<&CBUnindexRecord::isPositionReturned>};
constexpr BITEMDESCRIPTOR kTrees[] = {{15, kByPosition}};
}  // namespace unindex

namespace registry {
using E = Elements<CBRegistryEntry>;
// The limit must agree with the 127 characters to which `CBRegistryEntry::KeyForName` cuts a name.
constexpr Element kByName[] = {E::Key<&CBRegistryEntry::name, 127>, E::Field<&CBRegistryEntry::value>};
constexpr BITEMDESCRIPTOR kTrees[] = {{16, kByName}};
}  // namespace registry

}  // namespace

// The numbers follow the order of the calls in `ForEachKind`, from 0 to 14. `hidesAll` keeps its
// default of true for each kind here. Because these are constants, code that runs during static
// initialization can already use them.
constexpr INFOITEMDESCRIPTOR CBRecord::kKind{0, record::kTrees};
constexpr INFOITEMDESCRIPTOR CBResource::kKind{1, resource::kTrees};
constexpr INFOITEMDESCRIPTOR CBField::kKind{2, field::kTrees};
constexpr INFOITEMDESCRIPTOR CBLevel::kKind{3, level::kTrees};
constexpr INFOITEMDESCRIPTOR CBHeading::kKind{4, heading::kTrees};
constexpr INFOITEMDESCRIPTOR CBDoubleTerm::kKind{5, kDoubleTerms};
constexpr INFOITEMDESCRIPTOR CBLongTerm::kKind{6, kLongTerms};
constexpr INFOITEMDESCRIPTOR CBUserTerm::kKind{7, kUserTerms};
constexpr INFOITEMDESCRIPTOR CBTextTerm::kKind{8, word::kTrees};
constexpr INFOITEMDESCRIPTOR CBCachedHeading::kKind{9, cachedHeading::kTrees};
constexpr INFOITEMDESCRIPTOR CBContainer::kKind{10, container::kTrees};
constexpr INFOITEMDESCRIPTOR CBOldRecord::kKind{11, oldRecord::kTrees};
constexpr INFOITEMDESCRIPTOR CBShadowRecordPosition::kKind{12, shadowPosition::kTrees};
constexpr INFOITEMDESCRIPTOR CBUnindexRecord::kKind{13, unindex::kTrees};
constexpr INFOITEMDESCRIPTOR CBRegistryEntry::kKind{14, registry::kTrees};

namespace {

// Builds a search key by letting `fill` set fields of an otherwise default item. `tree` must be
// the index in `kTrees` of the tree whose key fields `fill` sets. `fill` runs before this function
// returns, so the callers' lambdas can capture their arguments by reference.
template <class Item, class Fill>
ItemKey<Item> MakeKey(size_t tree, Fill fill) {
  ItemKey<Item> key;
  key.tree = tree;
  fill(key.item);
  return key;
}

}  // namespace

ItemKey<CBRecord> CBRecord::KeyForId(const STAVID& id) {
  return MakeKey<CBRecord>(0, [&](CBRecord& record) { record.id = id; });
}
ItemKey<CBRecord> CBRecord::KeyForPosition(const CTumbler& position) {
  return MakeKey<CBRecord>(1, [&](CBRecord& record) { record.position = position; });
}
// The ID is that of the record itself, so there is one old text per record.
ItemKey<CBOldRecord> CBOldRecord::KeyForRecord(const STAVID& record) {
  return MakeKey<CBOldRecord>(0, [&](CBOldRecord& old) { old.id = record; });
}
ItemKey<CBShadowRecordPosition> CBShadowRecordPosition::KeyForRecord(const STAVID& record) {
  return MakeKey<CBShadowRecordPosition>(0, [&](CBShadowRecordPosition& place) { place.id = record; });
}
ItemKey<CBUnindexRecord> CBUnindexRecord::KeyForPosition(const CTumbler& position) {
  return MakeKey<CBUnindexRecord>(0, [&](CBUnindexRecord& old) { old.position = position; });
}

ItemKey<CBResource> CBResource::KeyForId(const STAVID& id) {
  return MakeKey<CBResource>(0, [&](CBResource& resource) { resource.id = id; });
}
// The three arguments together form the key of the name tree. Both strings must already be sort
// keys, as nothing is converted here. They are copied into the item, so the views need not outlive
// the call.
ItemKey<CBResource> CBResource::KeyForName(uint16_t kind, std::string_view typeKey,
                                           std::string_view nameKey) {
  return MakeKey<CBResource>(1, [&](CBResource& resource) {
    resource.kind = kind;
    resource.typeKey = typeKey;
    resource.nameKey = nameKey;
  });
}
ItemKey<CBField> CBField::KeyForId(const STAVID& id) {
  return MakeKey<CBField>(0, [&](CBField& field) { field.id = id; });
}
// Expects a sort key, not the name as the user sees it. In a language that sorts by lower case,
// "Title" has to be passed as "title".
ItemKey<CBField> CBField::KeyForName(uint16_t fieldClass, std::string_view nameKey) {
  return MakeKey<CBField>(1, [&](CBField& field) {
    field.fieldClass = fieldClass;
    field.nameKey = nameKey;
  });
}
ItemKey<CBLevel> CBLevel::KeyForPosition(const CTumbler& position) {
  return MakeKey<CBLevel>(0, [&](CBLevel& level) { level.position = position; });
}

ItemKey<CBHeading> CBHeading::KeyForPosition(const CTumbler& position) {
  return MakeKey<CBHeading>(0, [&](CBHeading& heading) { heading.position = position; });
}
// Uses the second tree, whose entries lack the record, parent and end. `KeyForPosition` with the
// same position leads to these.
ItemKey<CBHeading> CBHeading::KeyForLevel(const STAVID& level, const CTumbler& position) {
  return MakeKey<CBHeading>(1, [&](CBHeading& heading) {
    heading.level = level;
    heading.position = position;
  });
}

ItemKey<CBDoubleTerm> CBDoubleTerm::KeyForTerm(const STAVID& field, double value) {
  return MakeKey<CBDoubleTerm>(0, [&](CBDoubleTerm& term) {
    term.field = field;
    term.value = value;
  });
}
ItemKey<CBLongTerm> CBLongTerm::KeyForTerm(const STAVID& field, int32_t value) {
  return MakeKey<CBLongTerm>(0, [&](CBLongTerm& term) {
    term.field = field;
    term.value = value;
  });
}
ItemKey<CBUserTerm> CBUserTerm::KeyForTerm(const STAVID& field, common::Bytes value) {
  return MakeKey<CBUserTerm>(0, [&](CBUserTerm& term) {
    // `first` requires a count that is no larger than the span, hence the minimum. A value of 600
    // bytes is cut to 512, so values that agree in their first 512 bytes get the same key.
    value = value.first(std::min<size_t>(value.size(), 512));
    term.field = field;
    term.value.assign(value.begin(), value.end());
  });
}
// The word must already be a sort key, because it is copied without conversion.
ItemKey<CBTextTerm> CBTextTerm::KeyForTerm(const STAVID& field, std::string_view word) {
  return MakeKey<CBTextTerm>(0, [&](CBTextTerm& term) {
    term.field = field;
    term.word = word;
  });
}

ItemKey<CBContainer> CBContainer::KeyForId(const STAVID& id) {
  return MakeKey<CBContainer>(0, [&](CBContainer& container) { container.id = id; });
}
// Returns the ID after `id`, which containers of the same item use. Usually only the serial number
// grows, for example from 7 to 8, and the other parts stay the same.
STAVID NextId(const STAVID& id) {
  STAVID next = id;
  if (++next.serial != 0) return next;
  // The serial number has wrapped to 0, so the carry goes to the replica instead. `second` is
  // reset rather than increased.
  next.second = 0;
  // A wrap of the low part carries into the high part, like an addition over two words.
  if (++next.replicaLow == 0) ++next.replicaHigh;
  return next;
}
ItemKey<CBRegistryEntry> CBRegistryEntry::KeyForName(std::string_view name) {
  // Shorter names are kept whole. Longer names that agree in their first 127 characters refer to
  // the same entry.
  return MakeKey<CBRegistryEntry>(0, [&](CBRegistryEntry& entry) { entry.name = name.substr(0, 127); });
}

}  // namespace storage
