// Adapts the records and definitions in a shadow to a new edition of its master.
//
// The following table shows what happens to records that are stored in the shadow itself. The rows are what
// the reader has done with a record, and the columns are what has become of it in the master:
//
//              still in the master        never in the master          deleted in the master
//   changed    keeps the reader's text,   -                            keeps the reader's text
//              at the master's position                                and its position
//   deleted    remains deleted            is removed                   is removed
//   created    -                          is placed after the record   -
//                                         after which it was created
//
// A record counts as changed if it differs from the master's record at the time of the reader's first change.
// If the reader has undone all changes, the master's current record is displayed.
//
// A record has the same level as in the master, unless the reader has given it another level that still
// exists.
//
// If the master now has another record at the position of a shadow's record, the shadow's record moves to the
// next free position after it. If a record was created after one that no longer exists, it keeps its
// position.
//
// A text must be merged if the master's text is no longer the one that the reader has seen, or if the master
// has deleted the record. Version numbers aren't sufficient to detect this, because a publisher may release a
// copy whose changes were made before the last edition was released.
//
// Some changes don't need merging, because marks can be copied instead (bookmark_and_highlight_copying.h):
// the master has changed only marks that readers can't see, the reader has only set bookmarks, or the reader
// has only added notes and highlights, while the master has changed only formats.
//
// If a reader joins a record to another one, or moves its text with the clipboard, the record itself is
// deleted in the shadow, but its text is still displayed in another record. If the master then changes this
// text, the deleted record is displayed again, and the other record must be merged.
//
// The following table shows what happens to definitions, such as fields and styles:
//
//              still in the master        never in the master          deleted in the master
//   changed    keeps the reader's         -                            remains, with the suffix
//              definition, but gets the                                "(Deleted in Master)"
//              master's name
//   deleted    remains deleted            is removed                   is removed
//   created    -                          remains; gets the suffix     -
//                                         "(Shadow)" if the master
//                                         has one with its name
//
// If the master has deleted a field, highlighter or group that texts in the shadow still use, it counts as
// changed by the reader.
//
// All other definitions are those of the master.
#pragma once

#include <functional>
#include <set>
#include <vector>

#include "engine/storage/database_items/field_and_style_names.h"
#include "engine/storage/database_items/item_types.h"

namespace engine {

// The transactions that are needed for reconciling. Only `work` is changed. It must not contain any changes
// when reconciling begins.
struct ShadowLayers {
  explicit ShadowLayers(storage::CTransaction& transaction)
      : work(transaction), file(*work.GetMaster()), master(*file.GetMaster()) {}

  storage::CTransaction& work;
  storage::CTransaction& file;    // the shadow's file
  storage::CTransaction& master;  // the master, including its own masters if it is a shadow
};

// Loads a stored text and decompresses it.
using LoadStoredText =
    std::function<std::vector<uint8_t>(storage::CTransaction& source, storage::VSTREAM_PARTITION partition,
                                       storage::VHANDLE text, uint16_t compression)>;

// Returns the fields, highlighters and groups that are used in the shadow's texts.
std::set<STAVID> FindUsedMarks(const ShadowLayers& layers, const LoadStoredText& loadText);

// Reconciles fields, resources and levels. Call this before `ReconcileRecords`, which needs the levels.
// `deletedFields` contains fields that the master has deleted, but that texts in the shadow still use.
void ReconcileDefinitions(const ShadowLayers& layers, const storage::LanguageInfo& language,
                          std::vector<storage::CBField> deletedFields);

// A position at which the shadow and its master have different headings. If there is no heading, the level is
// zero.
struct HeadingDifference {
  storage::CTumbler position;
  STAVID level;
  STAVID masterLevel;
};

// A text to which marks were copied instead of merging it (bookmark_and_highlight_copying.h). The caller must
// store it.
struct TextWithNewMarks {
  STAVID record;
  std::vector<uint8_t> text;
};

struct ReconciledRecords {
  uint32_t depth = 1;  // the highest number of parts in any position
  std::vector<HeadingDifference> headings;
  std::vector<TextWithNewMarks> textsWithNewMarks;
};

// Reconciles records and their headings. Afterwards, all records in the shadow are waiting to be indexed, so
// the index must be updated. `masterVersion` is the version of the edition to which the shadow was last
// adapted.
ReconciledRecords ReconcileRecords(const ShadowLayers& layers, uint32_t masterVersion,
                                   const LoadStoredText& loadText);

}  // namespace engine
