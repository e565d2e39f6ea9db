// Marks in a publisher's text that readers do not see: bookmarks, destinations of links, groups, and the
// targets of links. Word processors give them new names with each edition, so that a text may differ in
// nothing else. A reader's own text then needs the new marks, or links would lead nowhere, but is not worth a
// merge.
#pragma once

#include <optional>
#include <vector>

#include "common/bytes.h"

namespace engine {

// Replaces the marks of `old`, the master's text before, by those of `now` in the shadow's text `own`, and
// leaves the shadow's own marks. Empty when `old` and `now` differ in more than marks.
std::optional<std::vector<uint8_t>> ReplaceMasterMarks(common::Bytes shadowText, common::Bytes oldMasterText,
                                                       common::Bytes newMasterText);

}  // namespace engine
