// Inserts the text from an import filter into a document, as new records.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "controls/document.h"
#include "filters/filter_framework_interface.h"

namespace reader {

struct ImportedRecordInserter {
  std::optional<std::string> failure;  // error message, which also says if part of the document was imported
  // The record after which the imported records were inserted. Empty if they are the first ones in the
  // infobase.
  std::optional<tagTAVID> before;
  std::optional<tagTAVID> last;  // last imported record; empty if nothing was imported
};

// Imports a document. `readRecords` passes the document to the import session, and returns 0 or a TFERR code.
// The new records are inserted after the record that contains the caret, or before all others if the caret is
// at the very start. Directly after the user has deleted records, they are inserted in their place. If the
// import fails or is canceled, the records that were already imported remain. If there were none, the
// infobase doesn't change. If other users prevent the import (TFERR_IN_USE), and the infobase had no unsaved
// changes, removes the imported records again.
ImportedRecordInserter ImportRecords(tagTOOLSESSION* tools, ZWND document,
                                     const std::function<int32_t(tagFLTSESSION*)>& readRecords);

// Scrolls to the first imported record, and moves the caret to the end of the last one, so that the next
// import is inserted after it. Refresh the document before you call this function.
void ShowImportedRecords(ZWND document, const ImportedRecordInserter& imported);

}  // namespace reader
