// The messages that name an item.
#pragma once

#include <cstdint>
#include <source_location>
#include <string_view>

#include "common/tavid.h"

namespace engine {

// TAV_NOT_FOUND: no item has the ID, or the name.
[[noreturn]] void ThrowMissing(uint32_t word, const STAVID& id,
                               std::source_location where = std::source_location::current());
[[noreturn]] void ThrowMissing(uint32_t word, std::string_view name,
                               std::source_location where = std::source_location::current());
// TAV_EXISTS: an item has the name already.
[[noreturn]] void ThrowExists(uint32_t word, std::string_view name,
                              std::source_location where = std::source_location::current());

}  // namespace engine
