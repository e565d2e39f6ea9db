// Functions that read and write named values in an infobase.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/infobase_file/transaction.h"

namespace storage {

// Specifies whether to search the masters (the layers below) if the transaction itself doesn't contain the
// value.
enum class FromMaster { kNo, kYes };

// Only the first 127 characters of a name are used.
void RegistryLongSave(CTransaction& transaction, std::string_view name, uint32_t value);
void RegistryBinarySave(CTransaction& transaction, std::string_view name, common::Bytes value);

// These functions return std::nullopt if there is no value with this name and type.
std::optional<uint32_t> RegistryLongRetrieve(CTransaction& transaction, std::string_view name,
                                             FromMaster fromMaster = FromMaster::kYes);
// Returns the whole value. It can have any length.
std::optional<std::vector<uint8_t>> RegistryBinaryRetrieve(CTransaction& transaction, std::string_view name,
                                                           FromMaster fromMaster = FromMaster::kYes);

// Removes the value, and also hides any value with this name in the masters.
void RegistryItemRemove(CTransaction& transaction, std::string_view name);
// Removes the value or its deletion marker, so that the master's value becomes visible again.
void RegistryItemUnshadow(CTransaction& transaction, std::string_view name);

}  // namespace storage
