/*
 * Checks that items stored, removed or hidden in stacked in-memory transactions look the same
 * through a listing, a key lookup and a movable iterator as they do in a simple model made of
 * maps. The layer test applies each random change both to a real transaction and to the model,
 * then compares what the top transaction shows. The other tests cover fields found by ID or name,
 * registry values that fall back to masters, and names that are split into a sort key and a mask
 * of capitals. Each transaction takes its master as an argument, so the stacks are built from the
 * bottom up, and each gets an open subtransaction before the first change.
 */
#include "engine/storage/database_items/item_lookup_and_storage.h"

#include <gtest/gtest.h>

#include <array>
#include <map>
#include <random>

#include "engine/storage/database_items/field_and_style_names.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/infobase_file/in_memory_transaction.h"
#include "engine/storage/record_sets/test_sets.h"

namespace storage {
namespace {

// An entry in one transaction. `Layer` contains all entries in a transaction, and `Shown` contains the levels
// that are visible when three transactions are layered.
struct StoredEntry {
  EntryStatus status = EntryStatus::NotFound;
  // Filled only for live entries; the two kinds of removal leave it empty.
  std::string name;
};
using Layer = std::map<CTumbler, StoredEntry>;
using Shown = std::map<CTumbler, std::string>;

// Works out the visible items by brute force, with `layers[0]` on top. A key that occurs in
// several layers is resolved again for each of them, always from the top, so the repetition
// doesn't change the result.
Shown Overlay(const std::array<Layer, 3>& layers) {
  Shown shown;
  for (const Layer& keys : layers)
    for (const auto& [key, ignored] : keys)
      for (size_t i = 0; i < layers.size(); ++i) {
        auto found = layers[i].find(key);
        if (found == layers[i].end()) continue;
        if (found->second.status == EntryStatus::Live) shown[key] = found->second.name;
        // A live or deleted entry settles the key, so lower layers no longer matter.
        if (found->second.status != EntryStatus::HidesNext) break;
        // Together with the loop's own increment this skips one layer. A `HidesNext` entry in
        // layer 0 hides layer 1, and the search goes on in layer 2.
        ++i;
      }
  return shown;
}

TEST(Items, ListsAndLookupsShowUppermostOfThreeLayers) {
  for (uint32_t seed = 1; seed <= 30; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // Twelve keys make the layers collide often, while 400 keys make larger trees. Either way
    // there are four changes per key on average.
    const uint32_t keys = random() % 2 ? 12 : 400;
    auto anyKey = [&] { return CTumbler{static_cast<uint32_t>(random() % keys + 1)}; };
    CMemTransaction master, shadow(&master), work(&shadow);
    // The order must match `layers`, from the top down, because `Overlay` treats index i + 1 as
    // the direct master of index i.
    std::array<CTransaction*, 3> transactions{&work, &shadow, &master};
    for (CTransaction* transaction : transactions) transaction->StartSubtransaction();
    std::array<Layer, 3> layers;
    for (uint32_t i = 0; i < keys * 4; ++i) {
      const size_t at = random() % 3;
      const CTumbler key = anyKey();
      // The names differ only in length, from 0 to 39 characters, so storing a key again often
      // changes the size of its entry.
      const CBLevel level{.position = key, .id = {i, 0, 0, 0}, .name = std::string(random() % 40, 'n')};
      switch (random() % 6) {
        case 0:
          Remove(*transactions[at], level);
          layers[at][key] = {EntryStatus::Deleted, {}};
          break;
        case 1:
          // Unlike the plain removal above, this hides the key only in the layer directly below,
          // so an entry two layers down can still show.
          Remove(*transactions[at], level, Trees::kAll, OldRecords::kFree, Removal::kHiddenInNext);
          layers[at][key] = {EntryStatus::HidesNext, {}};
          break;
        case 2:
          // Deletes the layer's own entry, including a mark left by an earlier removal, so
          // whatever the lower layers hold shows through again. The model therefore erases the key
          // instead of recording a status.
          PhysicalRemove(*transactions[at], level);
          layers[at].erase(key);
          break;
        // Three of the six values end here, so about half of the changes store a level.
        default:
          Store(*transactions[at], level);
          layers[at][key] = {EntryStatus::Live, level.name};
      }
    }

    const Shown shown = Overlay(layers);
    Shown listed;
    for (const CBLevel& level : AllItems<CBLevel>(work)) listed[level.position] = level.name;
    EXPECT_EQ(listed, shown);
    for (uint32_t i = 1; i <= keys; ++i) {
      auto level = Retrieve(work, CBLevel::KeyForPosition({i}));
      ASSERT_EQ(level.has_value(), shown.contains({i})) << i;
      if (level) {
        EXPECT_EQ(level->name, shown.at({i}));
      }
    }

    // Move forward and backward at random, also past both ends, and jump to random keys.
    CInfoItemIterator<CBLevel> walk(work);
    // `end()` stands for both ends: before the first level and after the last one.
    auto expected = shown.end();
    // Has a meaning only while `expected` is `end()`: true before the first level, false after the
    // last one.
    bool isAtStart = true;
    for (int i = 0; i < 2000; ++i) {
      // Out of 16 values, one jumps forward to a key, one jumps back to a key, seven step forward
      // and seven step backward.
      const uint32_t choice = random() % 16;
      if (choice == 0) {
        const CTumbler key = anyKey();
        // `SkipTo` lands on the first level at or after the key, but returns true only for an
        // exact match.
        expected = shown.lower_bound(key);
        EXPECT_EQ(walk.SkipTo(CBLevel::KeyForPosition(key)), shown.contains(key));
        isAtStart = false;
      } else if (choice == 1) {
        const CTumbler key = anyKey();
        // `SkipBackTo` lands on the last level at or before the key. With levels at 3 and 7, key 5
        // gives 7 as upper bound and so 3 as the result. Key 2 gives 3, which is the first level,
        // so the iterator ends up before the start.
        expected = shown.upper_bound(key);
        isAtStart = expected == shown.begin();
        expected = isAtStart ? shown.end() : std::prev(expected);
        EXPECT_EQ(walk.SkipBackTo(CBLevel::KeyForPosition(key)), shown.contains(key));
      } else if (choice < 9) {
        // A step past the last level stays there, and a step from before the first level reaches
        // the first one.
        if (expected != shown.end())
          ++expected;
        else if (isAtStart)
          expected = shown.begin();
        isAtStart = false;
        walk.Next();
      } else {
        // If nothing is shown, `begin()` equals `end()`, so this branch also handles the empty
        // list and puts the iterator at the start.
        if (expected == shown.begin())
          expected = shown.end(), isAtStart = true;
        else if (!isAtStart)
          --expected;
        walk.Previous();
      }
      ASSERT_EQ(static_cast<bool>(walk), expected != shown.end()) << i;
      if (walk) {
        ASSERT_EQ(walk->position, expected->first) << i;
      }
    }
  }
}

TEST(Items, AreFoundWithAllFieldsByEitherKey) {
  CMemTransaction master, work(&master);
  master.StartSubtransaction();
  work.StartSubtransaction();
  CBField field{.fieldClass = 2, .type = 3, .indexOptions = 5, .flags = 7};
  field.id = {9, 0, 1, 0};
  field.nameKey = "title";
  Store(master, field);
  // The name tree has no `indexOptions`, so the check for 5 below passes only if the rest is
  // fetched through the ID tree.
  auto found = RetrieveAll(work, CBField::KeyForName(2, "title"));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->id, field.id);
  EXPECT_EQ(found->indexOptions, 5);
  EXPECT_EQ(found->source, &master);
  // Removing the field in `work` must hide it under both keys, although the entries themselves are
  // in the master and stay there.
  Remove(work, *found);
  EXPECT_FALSE(Exists(work, CBField::KeyForId(field.id)));
  EXPECT_FALSE(Exists(work, CBField::KeyForName(2, "title")));
  EXPECT_TRUE(Exists(master, CBField::KeyForId(field.id)));
}

TEST(Registry, KeepsValuesOfEverySizeAndFallsBackToMasters) {
  CMemTransaction base, master(&base), work(&master);
  for (CTransaction* layer : {&base, &master, &work}) layer->StartSubtransaction();
  // Each round overwrites the same entry with a larger value, so replacing a value is tested along
  // with reading it.
  for (size_t size : {0, 1, 511, 512, 652, 5000}) {
    const std::vector<uint8_t> value(size, 'v');
    RegistryBinarySave(master, "value", value);
    EXPECT_EQ(RegistryBinaryRetrieve(work, "value"), value);
    // `work` has no entry of its own, so nothing is found when masters are excluded.
    EXPECT_EQ(RegistryBinaryRetrieve(work, "value", FromMaster::kNo), std::nullopt);
    EXPECT_EQ(RegistryLongRetrieve(work, "value"), std::nullopt);
  }
  const std::vector<uint8_t> text = {'t'};
  RegistryBinarySave(base, "text", text);
  EXPECT_EQ(RegistryBinaryRetrieve(work, "text"), text);
  RegistryLongSave(base, "number", 70000);
  EXPECT_EQ(RegistryLongRetrieve(work, "number"), 70000u);
  // The number is stored two layers down in `base`. Removing it in `work` only hides it, and
  // `RegistryItemUnshadow` makes it visible again.
  RegistryItemRemove(work, "number");
  EXPECT_EQ(RegistryLongRetrieve(work, "number"), std::nullopt);
  RegistryItemUnshadow(work, "number");
  EXPECT_EQ(RegistryLongRetrieve(work, "number"), 70000u);
}

// A minimal language whose sort key is the text in lower case. Only A to Z change, and the length
// stays the same, so positions in the key match positions in the name.
class PlainLanguage : public LanguageInfo {
  std::string ConvertStringToSortKey(std::string_view text) const override {
    std::string key(text);
    for (char& c : key) c = static_cast<char>(IsUpper(static_cast<uint8_t>(c)) ? c + 32 : c);
    return key;
  }
  std::string ConvertSortKeyToString(std::string_view key) const override { return std::string(key); }
  bool IsUpper(uint8_t character) const override { return character >= 'A' && character <= 'Z'; }
  uint8_t ToUpper(uint8_t character) const override {
    return static_cast<uint8_t>(character >= 'a' && character <= 'z' ? character - 32 : character);
  }
};

TEST(Names, KeepCapitalLetters) {
  const PlainLanguage language;
  struct Case {
    std::string name;
    std::vector<uint8_t> mask;
  };
  // Each mask byte holds seven characters, lowest bit first, and its top bit says that another
  // byte follows. In "HeLLo World" the capitals at 0, 2, 3 and 6 give 1 + 4 + 8 + 0x40 = 0x4D. The
  // X at position 10 is bit 3 of the second byte, hence 0x80, 0x08. Bytes after the last capital
  // are left out, but one byte always remains.
  const Case cases[] = {{"", {0}},
                        {"plain", {0}},
                        {"HeLLo World", {0x4D}},
                        {"A small name", {0x01}},
                        {"ends with X here and none behind", {0x80, 0x08}},
                        {std::string(128, 'X'), std::vector<uint8_t>(18, 0xFF)}};
  for (const Case& c : cases) {
    CBField field;
    SetName(field, c.name, language);
    std::vector<uint8_t> mask = c.mask;
    // Eighteen full bytes cover 126 capitals, and the last two of the 128 need this byte. The name
    // itself is cut to 127 characters, as the next check shows.
    if (c.name.size() == 128) mask.push_back(0x03);
    EXPECT_EQ(field.capitals.bytes, mask) << c.name;
    EXPECT_EQ(GetName(field, language), c.name.substr(0, 127));
  }
}

TEST(Names, KeepFractionsAndSuperscriptDigits) {
  // The characters are replaced by plain digits, so the original name can't be restored. A space
  // is added only after a digit, which keeps "10 1/2" from turning into "101/2", while "m2" needs
  // none.
  const std::pair<const char*, const char*> cases[] = {
      {"10\xBD", "10 1/2"}, {"\xBE of 10", "3/4 of 10"}, {"Section 5\xB2", "Section 5 2"}, {"m\xB2", "m2"}};
  for (const auto& [name, kept] : cases) {
    CBField field;
    SetName(field, name, PlainLanguage());
    EXPECT_EQ(GetName(field, PlainLanguage()), kept);
  }
}

}  // namespace
}  // namespace storage
