#include <algorithm>

#include "common/locale.h"
#include "common/message.h"
#include "engine/reconcile/shadow_items.h"
#include "engine/storage/pages/page_file_transaction.h"
#include "language/enu/strings.h"

namespace engine {

using storage::CBField;
using storage::CBLevel;
using storage::CBResource;
using storage::CPageFileTransaction;
using storage::CTransaction;
using storage::EntryStatus;
using storage::ItemKey;

namespace {

constexpr size_t kMostCharacters = 127;  // of a name: clients can't give longer ones

using IsTaken = std::function<bool(const std::string& name)>;

// Replaces characters at the end of the name by digits until the name is free: 1 to 9, then 10, 20 to 90, and
// so on.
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

// Whether the name has got "(Deleted in Master)" with an earlier edition, in whatever language the program
// spoke then. Its last characters may have been replaced by digits (`CountUp`).
bool SaysDeleted(const std::string& name) {
  constexpr size_t kMostDigits = 2;
  return std::ranges::any_of(common::GetMessageTranslations(msg::kDeletedInMasterSuffix),
                             [&name](const std::string& suffix) {
                               return name.find(suffix.substr(0, suffix.size() - kMostDigits)) != name.npos;
                             });
}

// Whether one of the masters has had the item. The ID says in which file it was given out, also when an
// optimized master has no entry of a deleted item any more.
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

// Reconciles fields or resources. `alone`: items that the master does not have now.
template <class Item>
void ReconcileNamed(const ShadowLayers& layers, const storage::LanguageInfo& language,
                    std::vector<Item> alone = {}) {
  RemoveAllShadowItems<Item>(layers);
  ForEachShadowItem<Item>(layers, 0, [&](ShadowItem<Item> held) {
    auto& [item, isDeleted] = held;
    const auto masters = Retrieve(layers.master, Item::KeyForId(item.id));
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
  // Items whose names are free are stored first. Then the others get names that are still free.
  std::vector<std::pair<Item, uint32_t>> renamed;
  for (Item& item : alone) {
    const bool wasMasters = WasInMaster(layers, Item::KeyForId(item.id));
    const bool isNews = wasMasters && !SaysDeleted(GetName(item, language));
    if (isNews || Exists(layers.work, ItemKey<Item>{item, 1}))
      renamed.emplace_back(std::move(item), wasMasters ? msg::kDeletedInMasterSuffix : msg::kShadowSuffix);
    else
      Store(layers.work, item);
  }
  for (auto& [item, suffix] : renamed) {
    SetName(item,
            AddSuffix(GetName(item, language), suffix,
                      [&](const std::string& name) {
                        Item named = item;
                        SetName(named, name, language);
                        return Exists(layers.work, ItemKey<Item>{named, 1});
                      }),
            language);
    Store(layers.work, item);
  }
}

// A shadow can't have levels of its own. It holds copies of some, which are replaced by the master's present
// ones.
void ReconcileLevels(const ShadowLayers& layers) {
  RemoveAllShadowItems<CBLevel>(layers);
  ForEachShadowItem<CBLevel>(layers, 0, [&](const ShadowItem<CBLevel>& held) {
    const auto masters = RetrieveLevel(layers.master, held.item.id);
    if (masters && !held.isDeleted) Store(layers.work, *masters);
  });
}

}  // namespace

void ReconcileDefinitions(const ShadowLayers& layers, const storage::LanguageInfo& language,
                          std::vector<CBField> deletedFields) {
  ReconcileNamed<CBResource>(layers, language);
  ReconcileNamed<CBField>(layers, language, std::move(deletedFields));
  ReconcileLevels(layers);
}

}  // namespace engine
