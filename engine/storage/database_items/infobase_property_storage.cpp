#include "engine/storage/database_items/infobase_property_storage.h"

#include "engine/storage/database_items/item_lookup_and_storage.h"

namespace storage {
namespace {

constexpr size_t kMaxInline = 511;

std::optional<CBRegistryEntry> Find(CTransaction& transaction, std::string_view name, FromMaster fromMaster) {
  const ItemKey<CBRegistryEntry> key = CBRegistryEntry::KeyForName(name);
  if (fromMaster == FromMaster::kYes) return Retrieve(transaction, key);
  CBRegistryEntry entry;
  const EntryStatus status = PhysicalRetrieve(transaction, key, &entry);
  if (status == EntryStatus::NotFound || IsDeletionMarker(status)) return {};
  return entry;
}

template <class Value>
void Save(CTransaction& transaction, std::string_view name, Value value) {
  CBRegistryEntry entry = CBRegistryEntry::KeyForName(name).item;
  entry.value = std::move(value);
  Store(transaction, entry);
}

}  // namespace

void RegistryLongSave(CTransaction& transaction, std::string_view name, uint32_t value) {
  Save(transaction, name, value);
}

void RegistryBinarySave(CTransaction& transaction, std::string_view name, common::Bytes value) {
  transaction.GetWriteControl();
  if (value.size() <= kMaxInline)
    Save(transaction, name, std::vector<uint8_t>(value.begin(), value.end()));
  else
    Save(transaction, name, CVRTLSession(transaction, VSTREAM_PARTITION::kRegistry).Alloc(value));
}

std::optional<uint32_t> RegistryLongRetrieve(CTransaction& transaction, std::string_view name,
                                             FromMaster fromMaster) {
  const auto entry = Find(transaction, name, fromMaster);
  const uint32_t* value = entry ? std::get_if<uint32_t>(&entry->value) : nullptr;
  return value ? std::optional(*value) : std::nullopt;
}

std::optional<std::vector<uint8_t>> RegistryBinaryRetrieve(CTransaction& transaction, std::string_view name,
                                                           FromMaster fromMaster) {
  const auto entry = Find(transaction, name, fromMaster);
  if (!entry) return {};
  if (auto* bytes = std::get_if<std::vector<uint8_t>>(&entry->value)) return *bytes;
  if (auto* stream = std::get_if<VHANDLE>(&entry->value))
    return CVRTLSession(*entry->source, VSTREAM_PARTITION::kRegistry).Read(*stream);
  return {};
}

void RegistryItemRemove(CTransaction& transaction, std::string_view name) {
  Remove(transaction, CBRegistryEntry::KeyForName(name).item);
}
void RegistryItemUnshadow(CTransaction& transaction, std::string_view name) {
  PhysicalRemove(transaction, CBRegistryEntry::KeyForName(name).item);
}

}  // namespace storage
