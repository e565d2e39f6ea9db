// What an infobase knows apart from its texts and record sets: typed items, each in one or two trees.
//
//   if (auto record = Retrieve(work, CBRecord::At(position))) Use(record->text, *record->source);
//   Store(work, CBLevel{.position = place, .id = id, .name = "Chapter"});
//   for (const CBLevel& level : AllItems<CBLevel>(work)) ...
//
// The functions stand in item_access.h and item_iterator.h. A kind's trees and the fields that each holds are
// listed in item_kinds.cpp; whatever writes, reads, compares or copies items goes by these lists.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "common/tavid.h"
#include "engine/storage/encoding/item_encoding.h"
#include "engine/storage/pages/vhandle.h"
#include "engine/storage/records/item_tree.h"
#include "engine/storage/sets/stored_sets.h"

namespace storage {

struct INFOITEMDESCRIPTOR {
  uint16_t kind;  // 0 to 22
  std::span<const BITEMDESCRIPTOR> trees;
  // Removing an item hides it here and in every master behind; otherwise in the next master only.
  bool hidesAll = true;
};

// The transaction that holds the item is known once it was retrieved or stored. Its records lie there.
struct CInfobaseItem {
  CTransaction* source = nullptr;
};

// An item of which only the key of one tree is set.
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
  uint16_t compression = 0;  // 0: plain, 1: compressed, 2: with the infobase's seed
  uint32_t version = 0;      // of the save that stored it last

  static const INFOITEMDESCRIPTOR kKind;  // by ID: only ID and position; by position: everything
  static ItemKey<CBRecord> KeyForId(const STAVID& id);
  static ItemKey<CBRecord> KeyForPosition(const CTumbler& position);
};

// The text of a record as a shadow's master had it when the shadow first changed the record.
struct CBOldRecord : CInfobaseItem {
  STAVID id{};
  VHANDLE text;
  uint16_t compression = 0;

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBOldRecord> KeyForRecord(const STAVID& record);
};

// The record behind which a record was made in a shadow.
struct CBShadowRecordPosition : CInfobaseItem {
  STAVID id{};
  STAVID predecessor{};

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBShadowRecordPosition> KeyForRecord(const STAVID& record);
};

// A text that is still in the index.
struct CBUnindexRecord : CInfobaseItem {
  CTumbler position;
  VHANDLE text;
  uint16_t compression = 0;
  STAVID level{};
  uint32_t isPositionReturned = 0;  // the record has left this position to the master

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBUnindexRecord> KeyForPosition(const CTumbler& position);
};

// ---- What has a name. item_names.h turns names into keys and back.

struct CBNameID : CInfobaseItem {
  STAVID id{};
  std::string nameKey;  // the sort key of the name
  CaseMask capitals;
};

struct CBResource : CBNameID {
  uint16_t kind = 0;
  std::string typeKey;
  uint32_t size = 0;
  uint32_t version = 0;  // of the save that stored it last
  uint16_t compressed = 0;

  static const INFOITEMDESCRIPTOR kKind;  // by ID: everything; by name: without size, version, compressed
  static ItemKey<CBResource> KeyForId(const STAVID& id);
  static ItemKey<CBResource> KeyForName(uint16_t kind, std::string_view typeKey, std::string_view nameKey);
};

struct CBField : CBNameID {
  uint16_t fieldClass = 0;
  uint16_t type = 0;
  uint16_t indexOptions = 0;
  uint16_t flags = 0;

  static const INFOITEMDESCRIPTOR kKind;  // by ID: everything; by name: without index options and flags
  static ItemKey<CBField> KeyForId(const STAVID& id);
  static ItemKey<CBField> KeyForName(uint16_t fieldClass, std::string_view nameKey);
};

// Found by its place among the levels; by ID or name through the list of all levels.
struct CBLevel : CInfobaseItem {
  CTumbler position;
  STAVID id{};
  std::string name;  // as it was given, at most 255 characters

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

  static const INFOITEMDESCRIPTOR kKind;  // by position: everything; by level: only level and position
  static ItemKey<CBHeading> KeyForPosition(const CTumbler& position);
  static ItemKey<CBHeading> KeyForLevel(const STAVID& level, const CTumbler& position);
};

struct CBCachedHeading : CInfobaseItem {
  STAVID id{};
  std::string text;  // at most 767 characters
  std::string key;   // at most 127 bytes

  static const INFOITEMDESCRIPTOR kKind;
};

// ---- The index: what stands in the texts of a field, and in which records.

// Items with a record set. The sets of several layers are merged, where other items replace each other.
template <class Item>
concept HasHits = requires(Item item) {
  item.Hits();
};

template <class T>
struct TypedTerm : CInfobaseItem {
  STAVID field{};
  T value{};
  VHANDLE set;
  uint32_t count = 0;  // of the records in the set; a hint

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
  static ItemKey<CBUserTerm> KeyForTerm(const STAVID& field, common::Bytes value);  // cut to 512 bytes
};

struct CBTextTerm : CInfobaseItem {
  STAVID field{};
  std::string word;  // its sort key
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

// ---- Named streams and values.

// Where the streams lie that a transaction finds by number: 1 is the text from which compressed records copy,
// 2 the lengths of the records, 3 to 10 are the sets of local_sets.h.
constexpr VSTREAM_PARTITION kStreamPartitions[] = {
    VSTREAM_PARTITION::kContainer,  VSTREAM_PARTITION::kCompression, VSTREAM_PARTITION::kContainer,
    VSTREAM_PARTITION::kTumblerSet, VSTREAM_PARTITION::kTumblerSet,  VSTREAM_PARTITION::kTumblerSet,
    VSTREAM_PARTITION::kTumblerSet, VSTREAM_PARTITION::kTumblerSet,  VSTREAM_PARTITION::kTumblerSet,
    VSTREAM_PARTITION::kTumblerSet, VSTREAM_PARTITION::kTumblerSet,  VSTREAM_PARTITION::kFastResource};
constexpr YELLOW_STREAM kLengthStream = 2;

// A stream that belongs to another item and has its ID, or the one that follows it.
struct CBContainer : CInfobaseItem {
  STAVID id{};
  uint32_t partition = static_cast<uint32_t>(VSTREAM_PARTITION::kContainer);
  VHANDLE stream;

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBContainer> KeyForId(const STAVID& id);

  // In any other partition its stream is something else than a record set.
  bool IsSet() const { return partition == static_cast<uint32_t>(VSTREAM_PARTITION::kTumblerSet); }
  StoredHits Hits() const { return {stream, {}, {}}; }
  void SetHits(const StoredHits& hits, uint32_t) { stream = hits.set; }
};
STAVID NextId(const STAVID& id);

// A small named value; registry.h reads and writes them.
struct CBRegistryEntry : CInfobaseItem {
  std::string name;  // at most 127 characters
  std::variant<uint32_t, std::vector<uint8_t>, VHANDLE> value;

  static const INFOITEMDESCRIPTOR kKind;
  static ItemKey<CBRegistryEntry> KeyForName(std::string_view name);
};

// Calls `visit.operator()<Item>()` for every kind that an infobase stores, in the order of their numbers.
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
