// The messages that name an item.
#pragma once

#include <cstdint>
#include <source_location>
#include <string_view>

#include "common/tavid.h"

namespace engine {

// What kinds of items are called: numbers of common texts.
enum ItemWord : uint32_t {
  kHighlighterWord = 3008,
  kGroupWord = 3009,
  kDestinationWord = 3010,
  kBookmarkWord = 3011,
  kLevelWord = 8192,
  kResourceWord = 8193,
  kFieldWord = 8194,
  kRecordWord = 8196,
  kContainerWord = 8197,
};

// Code 5: no item has the ID, or the name.
[[noreturn]] void ThrowMissing(ItemWord word, const STAVID& id,
                               std::source_location where = std::source_location::current());
[[noreturn]] void ThrowMissing(ItemWord word, std::string_view name,
                               std::source_location where = std::source_location::current());
// Code 4: an item has the name already.
[[noreturn]] void ThrowExists(ItemWord word, std::string_view name,
                              std::source_location where = std::source_location::current());

}  // namespace engine
