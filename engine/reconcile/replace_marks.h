// Marks in a publisher's text that readers can't see: bookmarks, destinations of links, groups, and the
// targets of links. Word processors often rename them in each edition, although nothing else in the text has
// changed. If a reader has changed such a text, it must get the new marks, because otherwise links would lead
// nowhere. But it isn't necessary to merge the text.
//
// In this folder, "master" means the published infobase, and "shadow" the file with a reader's notes and
// changes.
#pragma once

#include <optional>
#include <vector>

#include "common/bytes.h"

namespace engine {

// Replaces the bookmarks, groups and other marks from the master's old text with those from its new text. The
// reader's own marks in the shadow's text remain. Returns nothing if the old and the new text of the master
// differ in more than marks.
std::optional<std::vector<uint8_t>> ReplaceMasterMarks(common::Bytes shadowText, common::Bytes oldMasterText,
                                                       common::Bytes newMasterText);

}  // namespace engine
