// Brings a shadow in line with a new edition of its master.
//
// What becomes of the records that the shadow holds itself:
//
//                  the master has it            the master never had it    the master has deleted it
//   changed here   own text, where the master   -                          own text, where it was
//                  has the record now
//   deleted here   stays deleted                gone                       gone
//   made here      -                            behind the record after    -
//                                               which it was made
//
// A record counts as changed when it differs from the master's record as that was when the shadow first
// stored its own. So a change that the reader has undone does not count, and the master's present record
// shows.
//
// A record has the level that the master gives it, unless the shadow has given it another one that still
// exists.
//
// When the master has a record at the same position, a record of the shadow moves to the next free position
// behind it. A record that was made behind one that is gone stays where it was.
//
// A text has to be merged when the master's text is another one than the reader has seen, or when the master
// has deleted the record. Versions do not tell that alone: a publisher can hand out a copy that he had
// changed before the last edition. When only marks have changed that readers do not see (master_marks.h), the
// shadow's text takes over the new ones.
//
// When a reader joins a record to another one, or moves its text by the clipboard, the record is deleted
// here, but its text still shows elsewhere. Once the master changes that text, the record comes back, and the
// record that holds the old text has to be merged.
//
// Of definitions:
//
//   changed here   own definition, the master's  -                         own one, "(Deleted in Master)"
//                  name
//   deleted here   stays deleted                gone                       gone
//   made here      -                            own; "(Shadow)" when the   -
//                                               master has one of its name
//
// A field, highlighter or group that the master has deleted counts as changed here as long as texts of the
// shadow are marked with it.
//
// All other definitions are the master's.
#pragma once

#include <functional>
#include <set>
#include <vector>

#include "engine/storage/items/item_kinds.h"
#include "engine/storage/items/item_names.h"

namespace engine {

// The transactions that take part. Only `work` is changed, and it has no changes when reconciling begins.
struct ShadowLayers {
  explicit ShadowLayers(storage::CTransaction& transaction)
      : work(transaction), file(*work.GetMaster()), master(*file.GetMaster()) {}

  storage::CTransaction& work;
  storage::CTransaction& file;    // the shadow's own
  storage::CTransaction& master;  // with the masters behind it
};

// Expands a stored text.
using LoadStoredText =
    std::function<std::vector<uint8_t>(storage::CTransaction& source, storage::VSTREAM_PARTITION partition,
                                       storage::VHANDLE text, uint16_t compression)>;

// The fields, highlighters and groups in the shadow's own texts.
std::set<STAVID> FindUsedMarks(const ShadowLayers& layers, const LoadStoredText& loadText);

// Reconciles fields, resources and levels. Comes before the records, which need the levels. `lost`: fields
// that the master has deleted, and with which texts of the shadow are still marked.
void ReconcileDefinitions(const ShadowLayers& layers, const storage::LanguageInfo& language,
                          std::vector<storage::CBField> deletedFields);

// A place among the headings where the shadow differs from its master. Zero levels: no heading.
struct HeadingDifference {
  storage::CTumbler position;
  STAVID level;
  STAVID masterLevel;
};

// A record in which the master has changed nothing but marks (master_marks.h). The caller stores the text.
struct TextWithNewMarks {
  STAVID record;
  std::vector<uint8_t> text;  // the shadow's, with the new marks
};

struct ReconciledRecords {
  uint32_t depth = 1;  // parts of the deepest position
  std::vector<HeadingDifference> headings;
  std::vector<TextWithNewMarks> textsWithNewMarks;
};

// Reconciles records with their headings. All records of the shadow are queued for the index, which is out of
// date until its next update. `masterVersion`: that of the edition with which the shadow was last in line.
ReconciledRecords ReconcileRecords(const ShadowLayers& layers, uint32_t masterVersion,
                                   const LoadStoredText& loadText);

}  // namespace engine
