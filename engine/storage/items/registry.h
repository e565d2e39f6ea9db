// Small named values.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "common/bytes.h"
#include "engine/storage/pages/transaction.h"

namespace storage {

// Whether a value that the transaction does not have itself is looked for in its masters.
enum class FromMaster { kNo, kYes };

// At most 127 characters of a name count.
void RegistryLongSave(CTransaction& transaction, std::string_view name, uint32_t value);
void RegistryBinarySave(CTransaction& transaction, std::string_view name, common::Bytes value);

// None when there is no value of that type.
std::optional<uint32_t> RegistryLongRetrieve(CTransaction& transaction, std::string_view name,
                                             FromMaster fromMaster = FromMaster::kYes);
// The whole value, of any length.
std::optional<std::vector<uint8_t>> RegistryBinaryRetrieve(CTransaction& transaction, std::string_view name,
                                                           FromMaster fromMaster = FromMaster::kYes);

void RegistryItemRemove(CTransaction& transaction, std::string_view name);  // hides the masters' values too
void RegistryItemUnshadow(CTransaction& transaction,
                          std::string_view name);  // the masters' value shows again

}  // namespace storage
