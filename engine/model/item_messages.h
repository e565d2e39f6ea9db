// The messages that name an item.
#pragma once

#include <cstdint>
#include <source_location>
#include <string_view>

#include "common/tavid.h"

namespace engine {

// TAV_NOT_FOUND: no item has the ID, or the name.
[[noreturn]] void ThrowNotFound(uint32_t itemTypeMessage, const STAVID& id,
                                std::source_location where = std::source_location::current());
[[noreturn]] void ThrowNotFound(uint32_t itemTypeMessage, std::string_view name,
                                std::source_location where = std::source_location::current());
// TAV_EXISTS: an item has the name already.
[[noreturn]] void ThrowNameExists(uint32_t itemTypeMessage, std::string_view name,
                                  std::source_location where = std::source_location::current());

}  // namespace engine
