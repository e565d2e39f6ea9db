#include <algorithm>

#include "common/locale.h"
#include "common/message.h"
#include "engine/reconcile/reader_notes_file_entries.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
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

constexpr size_t kMaxNameLength = 127;  // clients can't pass longer names

using IsTaken = std::function<bool(const std::string& name)>;

// Replaces the last characters of a name with a number, so that the name becomes unique. Tries the numbers 1
// to 9 first, then 10, 20 and so on to 90, then 100, 200 and so on.
std::string ReplaceEndWithNumber(std::string name, const IsTaken& isTaken) {
  for (size_t i = name.size(); i-- > 0; name[i] = '0')
    for (name[i] = '1';; ++name[i]) {
      if (!isTaken(name)) return name;
      if (name[i] == '9') break;
    }
  return name;
}

std::string AddSuffix(const std::string& name, uint32_t text, const IsTaken& isTaken) {
  const std::string suffix = common::GetMessageText(text);
  const std::string longer = name.substr(0, kMaxNameLength - suffix.size()) + suffix;
  return isTaken(longer) ? ReplaceEndWithNumber(longer, isTaken) : longer;
}

// Reports whether the suffix "(Deleted in Master)" was already added to this name when the shadow was adapted
// to an earlier edition. The suffix can be in any language, and its last characters may have been replaced
// with digits (`ReplaceEndWithNumber`).
bool HasDeletedSuffix(const std::string& name) {
  constexpr size_t kMaxDigits = 2;
  return std::ranges::any_of(common::GetMessageTranslations(msg::kDeletedInMasterSuffix),
                             [&name](const std::string& suffix) {
                               return name.find(suffix.substr(0, suffix.size() - kMaxDigits)) != name.npos;
                             });
}

// Reports whether one of the masters has ever contained this item. An optimized master has no entries for
// deleted items. This function therefore also checks the item's ID, which contains the ID of the file in
// which the item was created.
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

// Reconciles fields or resources, such as styles. `withoutMaster` contains items that the current master
// doesn't have.
template <class Item>
void ReconcileNamed(const ShadowLayers& layers, const storage::LanguageInfo& language,
                    std::vector<Item> withoutMaster = {}) {
  RemoveAllShadowItems<Item>(layers);
  ForEachShadowItem<Item>(layers, 0, [&](ShadowItem<Item> held) {
    auto& [item, isDeleted] = held;
    const auto masterItem = Retrieve(layers.master, Item::KeyForId(item.id));
    if (!masterItem) {
      if (!isDeleted) withoutMaster.push_back(std::move(item));
    } else if (isDeleted) {
      Remove(layers.work, *masterItem);
    } else {
      if (item.nameKey != masterItem->nameKey) item.capitals = masterItem->capitals;
      item.nameKey = masterItem->nameKey;
      Store(layers.work, item);
    }
  });
  // First, store the items whose names aren't taken yet. After that, give the others new names that aren't
  // taken, either.
  std::vector<std::pair<Item, uint32_t>> renamed;
  for (Item& item : withoutMaster) {
    const bool wasInMaster = WasInMaster(layers, Item::KeyForId(item.id));
    const bool needsSuffix = wasInMaster && !HasDeletedSuffix(GetName(item, language));
    if (needsSuffix || Exists(layers.work, ItemKey<Item>{item, 1}))
      renamed.emplace_back(std::move(item), wasInMaster ? msg::kDeletedInMasterSuffix : msg::kShadowSuffix);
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

// A shadow can't define levels. It contains copies of some levels, which are replaced with the master's
// current ones.
void ReconcileLevels(const ShadowLayers& layers) {
  RemoveAllShadowItems<CBLevel>(layers);
  ForEachShadowItem<CBLevel>(layers, 0, [&](const ShadowItem<CBLevel>& held) {
    const auto masterItem = RetrieveLevel(layers.master, held.item.id);
    if (masterItem && !held.isDeleted) Store(layers.work, *masterItem);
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
