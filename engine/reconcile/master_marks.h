// The marks that a publisher sets in a text, which nobody sees: bookmarks, destinations of links, groups, and
// where links lead. Word processors give them new names each time.
#pragma once

#include <optional>
#include <vector>

#include "common/bytes.h"

namespace engine {

// The shadow's text of a record with the marks of the master's new one, in place of those that the old one
// had; its own stay. None when the master's texts differ in more than that.
std::optional<std::vector<uint8_t>> TakeOverMarks(common::Bytes own, common::Bytes old, common::Bytes now);

}  // namespace engine
