// Combines a reader's text with the publisher's new text if one of them differs from the previous edition
// only in marks. Such texts don't have to be merged:
//
// - Word processors often rename marks that readers can't see in each edition, although nothing else in the
//   text has changed: bookmarks, destinations of links, groups, and the targets of links. The reader's text
//   must get the new marks, because otherwise links would lead nowhere.
// - Most readers don't change a text, but only add notes, highlights and bookmarks. If the publisher then
//   changes its format, such as the font of the whole book, these marks are copied to the new text. They are
//   also copied if the marked lines only have new numbers, because an item was inserted into a list.
//
// In this folder, "master" means the published infobase, and "shadow" the file with a reader's notes and
// changes.
#pragma once

#include <optional>
#include <vector>

#include "common/byte_reader_and_writer.h"

namespace engine {

// Replaces the bookmarks, groups and other marks from the master's old text with those from its new text. The
// reader's own marks in the shadow's text remain. Returns nothing if the old and the new text of the master
// differ in more than marks.
std::optional<std::vector<uint8_t>> ReplaceMasterMarks(common::Bytes shadowText, common::Bytes oldMasterText,
                                                       common::Bytes newMasterText);

// Copies the reader's marks to the master's new text. Returns nothing if the reader has changed more than
// marks. Notes and highlights refer to the words in their line. Therefore, also returns nothing if the master
// has changed words in a marked line, or pictures, notes or highlights in any line. The number of a list
// item, which is the text before the first tab, doesn't count as a word.
std::optional<std::vector<uint8_t>> CopyReaderMarks(common::Bytes shadowText, common::Bytes oldMasterText,
                                                    common::Bytes newMasterText);

// Adds the reader's marks to the master's text if the two texts are otherwise equal. Returns nothing if they
// aren't, or if the master's text contains notes or highlights that the reader's text doesn't have. If
// `mayHaveOtherItemNumbers` is true, the numbers of list items may be different. A difference is then
// attributed to new items in the master, although the reader may have changed a number.
std::optional<std::vector<uint8_t>> AddReaderMarks(common::Bytes shadowText, common::Bytes masterText,
                                                   bool mayHaveOtherItemNumbers);

}  // namespace engine
