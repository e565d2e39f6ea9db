// Throws errors whose messages contain the type and the name or ID of an item.
#pragma once

#include <cstdint>
#include <source_location>
#include <string_view>

#include "common/tavid.h"

namespace engine {

// These functions throw TAV_NOT_FOUND, because there is no item with this ID or name. `itemTypeMessage` is
// the number of the message that contains the word for the item's type, such as msg::kFieldWord.
[[noreturn]] void ThrowNotFound(uint32_t itemTypeMessage, const STAVID& id,
                                std::source_location where = std::source_location::current());
[[noreturn]] void ThrowNotFound(uint32_t itemTypeMessage, std::string_view name,
                                std::source_location where = std::source_location::current());
// Throws TAV_EXISTS, because another item already has this name.
[[noreturn]] void ThrowNameExists(uint32_t itemTypeMessage, std::string_view name,
                                  std::source_location where = std::source_location::current());

}  // namespace engine
