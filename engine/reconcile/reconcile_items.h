// Brings a shadow in line with a new edition of its master.
//
// What the shadow holds itself of records, and what becomes of it:
//
//                  the master has it            the master never had it    the master has deleted it
//   changed here   own text, where the master   -                          own text, where it was
//                  has the record now
//   deleted here   stays deleted                gone                       gone
//   made here      -                            behind the record after    -
//                                               which it was made
//
// Changed is only what differs from the master's record as it was when the shadow began to have its own: a
// change that was undone gives way to what the master has now, if anything.
//
// A record has the level of the master's, unless the shadow gave it another one which still exists.
//
// A position where the master has a record is taken; then a record goes to the next free one behind it. One
// that was made behind a record which is gone stays where it was. The text has to be merged when the master
// has changed its own since the last time, or has deleted it. Where only marks are other ones that nobody
// sees (master_marks.h), the shadow's text takes them over.
//
// A record that was joined to another one, or moved by way of the clipboard, is deleted here, but its text
// still shows. It comes back once the master's text is another one, and what holds the old text is merged.
//
// Of definitions:
//
//   changed here   own definition, the master's  -                         own one, "(Deleted in Master)"
//                  name
//   deleted here   stays deleted                gone                       gone
//   made here      -                            own; "(Shadow)" when the   -
//                                               master has one of its name
//
// A field, highlighter or group of the master that own texts are marked with is as if it were changed here
// once the master has deleted it.
//
// Everything else is the master's.
#pragma once

#include <functional>
#include <set>
#include <vector>

#include "engine/storage/items/item_kinds.h"
#include "engine/storage/items/item_names.h"

namespace engine {

// The transactions that take part. What changes is `work` alone; nothing has been changed there yet.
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
std::set<STAVID> FindMarks(const ShadowLayers& layers, const LoadStoredText& load);

// Fields, resources and levels. Before the records, whose levels must be known. `lost`: fields of the master
// that have gone there, but not from the shadow's own texts.
void ReconcileDefinitions(const ShadowLayers& layers, const storage::LanguageInfo& language,
                          std::vector<storage::CBField> lost);

// A place among the headings where the shadow differs from its master. Zero levels: no heading.
struct ChangedPlace {
  storage::CTumbler position;
  STAVID level;
  STAVID mastersLevel;
};

// A record of which the master has changed the marks that nobody sees. It is still to be stored.
struct RemarkedText {
  STAVID record;
  std::vector<uint8_t> text;  // the shadow's, with the new marks
};

struct ReconciledRecords {
  uint32_t depth = 1;  // parts of the deepest position
  std::vector<ChangedPlace> headings;
  std::vector<RemarkedText> remarked;
};

// Records with their headings and marks. All that the shadow holds is queued for the index, which is out of
// date until then. `masterVersion`: of the edition that the shadow knew.
ReconciledRecords ReconcileRecords(const ShadowLayers& layers, uint32_t masterVersion,
                                   const LoadStoredText& load);

}  // namespace engine
