// The kinds of items in an infobase, such as records, levels, fields and words. The items of each kind are
// stored in one or two trees.
//
//   if (auto record = Retrieve(work, CBRecord::KeyForPosition(position))) Use(record->text, *record->source);
//   Store(work, CBLevel{.position = position, .id = id, .name = "Chapter"});
//   for (const CBLevel& level : AllItems<CBLevel>(work)) ...
//
// These functions are declared in item_lookup_and_storage.h and item_iterator.h. The file item_types.cpp
// lists the trees of each kind and the fields in each tree. All code that writes, reads, compares or copies
// items uses these lists.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "common/tavid.h"
#include "engine/storage/encoding/item_encoding.h"
#include "engine/storage/infobase_file/vhandle.h"
#include "engine/storage/record_sets/record_set_storage.h"
#include "engine/storage/records/typed_btree.h"

namespace storage {

struct INFOITEMDESCRIPTOR {
  uint16_t kind;  // number of the kind, from 0 to 22
  std::span<const BITEMDESCRIPTOR> trees;
  // If true, removing an item hides it in this transaction and in all its masters, which are the layers
  // below. If false, it is hidden only in the direct master.
  bool hidesAll = true;
};

// `source` is the transaction that contains the item, together with the stored records that the item refers
// to. It is set when the item is retrieved.
struct CInfobaseItem {
  CTransaction* source = nullptr;
};

// A search key: an item in which only the key fields of one tree have to be set. `tree` is the index of this
// tree in the item's `kKind`.
template <class Item>
struct ItemKey {
  Item item;
  size_t tree = 0;
};

// ---- Records.

struct CBRecord : CInfobaseItem {
  CTumbler position;
  STAVID id{};
  STAVID level{};
  VHANDLE text;
  uint16_t compression = 0;  // 0: not compressed, 1: compressed, 2: compressed with the infobase's TextSeed
  uint32_t version = 0;      // number of the save that last stored this record

  // The tree sorted by ID contains only the ID and the position. The tree sorted by position contains all
  // fields.
  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBRecord> KeyForId(const STAVID& id);
  static ItemKey<CBRecord> KeyForPosition(const CTumbler& position);
};

// The text that a record had in the published infobase (the master) before it was first changed in a shadow,
// the file that contains a reader's changes.
struct CBOldRecord : CInfobaseItem {
  STAVID id{};
  VHANDLE text;
  uint16_t compression = 0;

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBOldRecord> KeyForRecord(const STAVID& record);
};

// For a record that a reader has created in a shadow (a separate file with the reader's changes): the record
// that preceded it.
struct CBShadowRecordPosition : CInfobaseItem {
  STAVID id{};
  STAVID predecessor{};

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBShadowRecordPosition> KeyForRecord(const STAVID& record);
};

// The old text of a changed or deleted record, whose words still have to be removed from the index.
struct CBUnindexRecord : CInfobaseItem {
  CTumbler position;
  VHANDLE text;
  uint16_t compression = 0;
  STAVID level{};
  // 1 if the shadow's record has left this position, so that the master's record appears there again.
  uint32_t isPositionReturned = 0;

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBUnindexRecord> KeyForPosition(const CTumbler& position);
};

// ---- Items with names. The functions in field_and_style_names.h convert names to sort keys and back.

struct CBNameID : CInfobaseItem {
  STAVID id{};
  std::string nameKey;  // the sort key of the name
  CaseMask capitals;
};

struct CBResource : CBNameID {
  uint16_t kind = 0;
  std::string typeKey;
  uint32_t size = 0;
  uint32_t version = 0;  // number of the save that last stored this resource
  uint16_t compressed = 0;

  // The tree sorted by ID contains all fields. The tree sorted by name lacks `size`, `version` and
  // `compressed`.
  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBResource> KeyForId(const STAVID& id);
  static ItemKey<CBResource> KeyForName(uint16_t kind, std::string_view typeKey, std::string_view nameKey);
};

struct CBField : CBNameID {
  uint16_t fieldClass = 0;
  uint16_t type = 0;
  uint16_t indexOptions = 0;
  uint16_t flags = 0;

  // The tree sorted by ID contains all fields. The tree sorted by name lacks `indexOptions` and `flags`.
  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBField> KeyForId(const STAVID& id);
  static ItemKey<CBField> KeyForName(uint16_t fieldClass, std::string_view nameKey);
};

// A level, such as Chapter. Its position is its rank among the levels. There is no tree sorted by ID or name,
// so `RetrieveLevel` searches the list of all levels.
struct CBLevel : CInfobaseItem {
  CTumbler position;
  STAVID id{};
  std::string name;  // the name itself, not its sort key; at most 255 characters

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBLevel> KeyForPosition(const CTumbler& position);
};

// ---- Headings.

struct CBHeading : CInfobaseItem {
  CTumbler position;
  STAVID record{};
  STAVID level{};
  CTumbler parent;
  CTumbler end;

  // The tree sorted by position contains all fields. The tree sorted by level contains only `level` and
  // `position`.
  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBHeading> KeyForPosition(const CTumbler& position);
  static ItemKey<CBHeading> KeyForLevel(const STAVID& level, const CTumbler& position);
};

struct CBCachedHeading : CInfobaseItem {
  STAVID id{};
  std::string text;  // at most 767 characters
  std::string key;   // at most 127 bytes

  static const INFOITEMDESCRIPTOR kKind;
};

// ---- The index: the words and other values in a field, each with the set of records that contain it.

// Items that have a set of records. If both a transaction and one of its masters contain such an item, their
// sets are combined. All other items simply replace those in the masters.
template <class Item>
concept HasHits = requires(Item item) {
  item.Hits();
};

template <class T>
struct TypedTerm : CInfobaseItem {
  STAVID field{};
  T value{};
  VHANDLE set;
  uint32_t count = 0;  // number of records in the set; may be inaccurate

  static bool IsSet() { return true; }
  StoredHits Hits() const { return {set, {}, {}}; }
  void SetHits(const StoredHits& hits, uint32_t recordCount) {
    set = hits.set;
    count = recordCount;
  }
};

struct CBDoubleTerm : TypedTerm<double> {
  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBDoubleTerm> KeyForTerm(const STAVID& field, double value);
};
struct CBLongTerm : TypedTerm<int32_t> {
  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBLongTerm> KeyForTerm(const STAVID& field, int32_t value);
};
struct CBUserTerm : TypedTerm<std::vector<uint8_t>> {
  static const INFOITEMDESCRIPTOR kKind;
  // Uses only the first 512 bytes of the value.
  static ItemKey<CBUserTerm> KeyForTerm(const STAVID& field, common::Bytes value);
};

struct CBTextTerm : CInfobaseItem {
  STAVID field{};
  std::string word;  // sort key of the word
  VHANDLE set;
  VHANDLE frequencies;
  VHANDLE offsets;
  uint32_t count = 0;

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBTextTerm> KeyForTerm(const STAVID& field, std::string_view word);

  static bool IsSet() { return true; }
  StoredHits Hits() const { return {set, frequencies, offsets}; }
  void SetHits(const StoredHits& hits, uint32_t recordCount) {
    set = hits.set;
    frequencies = hits.frequencies;
    offsets = hits.offsets;
    count = recordCount;
  }
};

// ---- Stored records and values with a number, an ID or a name.

// A transaction can find some stored records, called streams, by number. This array contains the partition
// (the type of stored record) for each stream. Stream 1 is the text from which compressed records can copy, 2
// contains the lengths of the records, and 3 to 10 are the sets described in changed_record_sets.h.
constexpr VSTREAM_PARTITION kStreamPartitions[] = {
    VSTREAM_PARTITION::kContainer,  VSTREAM_PARTITION::kCompression, VSTREAM_PARTITION::kContainer,
    VSTREAM_PARTITION::kTumblerSet, VSTREAM_PARTITION::kTumblerSet,  VSTREAM_PARTITION::kTumblerSet,
    VSTREAM_PARTITION::kTumblerSet, VSTREAM_PARTITION::kTumblerSet,  VSTREAM_PARTITION::kTumblerSet,
    VSTREAM_PARTITION::kTumblerSet, VSTREAM_PARTITION::kTumblerSet,  VSTREAM_PARTITION::kFastResource};
constexpr YELLOW_STREAM kLengthStream = 2;

// A stored record that belongs to another item, such as the set of all records that have a certain level. Its
// ID is either the item's ID or one of the IDs that follow it (`NextId`).
struct CBContainer : CInfobaseItem {
  STAVID id{};
  uint32_t partition = static_cast<uint32_t>(VSTREAM_PARTITION::kContainer);
  VHANDLE stream;

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBContainer> KeyForId(const STAVID& id);

  // Returns false if the stored record is something other than a set of records.
  bool IsSet() const { return partition == static_cast<uint32_t>(VSTREAM_PARTITION::kTumblerSet); }
  StoredHits Hits() const { return {stream, {}, {}}; }
  void SetHits(const StoredHits& hits, uint32_t) { stream = hits.set; }
};
STAVID NextId(const STAVID& id);

// A small value with a name. Use the functions in infobase_property_storage.h to read and write it.
struct CBRegistryEntry : CInfobaseItem {
  std::string name;  // at most 127 characters
  std::variant<uint32_t, std::vector<uint8_t>, VHANDLE> value;

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBRegistryEntry> KeyForName(std::string_view name);
};

// Calls `visit.operator()<Item>()` for each kind of item that an infobase can contain, in the order of their
// numbers.
template <class Visitor>
void ForEachKind(Visitor&& visit) {
  visit.template operator()<CBRecord>();
  visit.template operator()<CBResource>();
  visit.template operator()<CBField>();
  visit.template operator()<CBLevel>();
  visit.template operator()<CBHeading>();
  visit.template operator()<CBDoubleTerm>();
  visit.template operator()<CBLongTerm>();
  visit.template operator()<CBUserTerm>();
  visit.template operator()<CBTextTerm>();
  visit.template operator()<CBCachedHeading>();
  visit.template operator()<CBContainer>();
  visit.template operator()<CBOldRecord>();
  visit.template operator()<CBShadowRecordPosition>();
  visit.template operator()<CBUnindexRecord>();
  visit.template operator()<CBRegistryEntry>();
}

}  // namespace storage
