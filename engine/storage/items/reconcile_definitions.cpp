#include "common/message.h"
#include "engine/storage/items/give_back.h"
#include "engine/storage/pages/page_file_transaction.h"

namespace storage {
namespace {

constexpr uint32_t kShadowSuffix = 9000, kDeletedSuffix = 9001;  // numbered texts
constexpr size_t kMostCharacters = 127;                          // by which clients can name an item

using IsTaken = std::function<bool(const std::string& name)>;

// Counts up the characters at the end of the name: 1 to 9, then 10, 20 to 90, and so on.
std::string CountUp(std::string name, const IsTaken& isTaken) {
  for (size_t i = name.size(); i-- > 0; name[i] = '0')
    for (name[i] = '1';; ++name[i]) {
      if (!isTaken(name)) return name;
      if (name[i] == '9') break;
    }
  return name;
}

std::string AddSuffix(const std::string& name, uint32_t text, const IsTaken& isTaken) {
  const std::string suffix = common::GetMessageText(text);
  const std::string longer = name.substr(0, kMostCharacters - suffix.size()) + suffix;
  return isTaken(longer) ? CountUp(longer, isTaken) : longer;
}

// Whether one of the masters once had the item. An optimized master keeps no trace of what it has deleted,
// but the ID tells where it was given out.
template <class Item>
bool WasInMaster(const ShadowLayers& layers, const ItemKey<Item>& byId) {
  const STAVID& id = byId.item.id;
  for (CTransaction* layer = &layers.master; layer; layer = layer->GetMaster()) {
    const uint64_t replica = static_cast<CPageFileTransaction*>(layer)->GetView().GetIdentity().replica;
    if ((uint64_t{id.replicaHigh} << 32 | id.replicaLow) == replica) return true;
    if (PhysicalRetrieve(*layer, byId) != EntryStatus::NotFound) return true;
  }
  return false;
}

// Fields and resources.
template <class Item>
void ReconcileNamed(const ShadowLayers& layers, const LanguageInfo& language) {
  GiveBackAll<Item>(layers);
  std::vector<Item> alone;  // unknown to the master now
  ForEachHeld<Item>(layers, 0, [&](HeldItem<Item> held) {
    auto& [item, isDeleted] = held;
    const auto masters = Retrieve(layers.master, Item::WithId(item.id));
    if (!masters) {
      if (!isDeleted) alone.push_back(std::move(item));
    } else if (isDeleted) {
      Remove(layers.work, *masters);
    } else {
      if (item.nameKey != masters->nameKey) item.capitals = masters->capitals;
      item.nameKey = masters->nameKey;
      Store(layers.work, item);
    }
  });
  for (Item& item : alone) {
    const auto isTaken = [&](const std::string& name) {
      Item named = item;
      SetName(named, name, language);
      return Exists(layers.work, ItemKey<Item>{named, 1});
    };
    if (WasInMaster(layers, Item::WithId(item.id)))
      SetName(item, AddSuffix(GetName(item, language), kDeletedSuffix, isTaken), language);
    else if (Exists(layers.work, ItemKey<Item>{item, 1}))
      SetName(item, AddSuffix(GetName(item, language), kShadowSuffix, isTaken), language);
    Store(layers.work, item);
  }
}

// Levels are made and deleted in masters alone.
bool ReconcileLevels(const ShadowLayers& layers, const LanguageInfo& language) {
  GiveBackAll<CBLevel>(layers);
  std::vector<CBLevel> alone;
  ForEachHeld<CBLevel>(layers, 0, [&](const HeldItem<CBLevel>& held) {
    if (held.isDeleted) return;
    if (const auto masters = RetrieveLevel(layers.master, held.item.id))
      Store(layers.work, *masters);
    else
      alone.push_back(held.item);
  });
  for (CBLevel& level : alone) {
    level.name = AddSuffix(level.name, kDeletedSuffix, [&](const std::string& name) {
      return RetrieveLevel(layers.work, name, language).has_value();
    });
    // Its place may be another's by now.
    CInfoItemIterator<CBLevel> below(layers.work);
    if (below.SkipTo(CBLevel::At(level.position)) && below.Next())
      level.position = CTumbler::Middle(level.position, below->position);
    Store(layers.work, level);
  }
  return !alone.empty();
}

}  // namespace

bool ReconcileDefinitions(const ShadowLayers& layers, const LanguageInfo& language) {
  ReconcileNamed<CBResource>(layers, language);
  ReconcileNamed<CBField>(layers, language);
  return ReconcileLevels(layers, language);
}

}  // namespace storage
