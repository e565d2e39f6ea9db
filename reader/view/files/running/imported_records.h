// Brings what an import filter delivers into a page, as new records.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "controls/document.h"
#include "filters/tavflt.h"

namespace reader {

struct ImportedRecords {
  std::optional<std::string> failure;  // its text, and whether there are remains
  std::optional<tagTAVID> before;      // the record that they follow; none when they are the first
  std::optional<tagTAVID> last;        // none when nothing has arrived
};

// `read` feeds the import session, and answers 0 or a TFERR. The records come behind that of the document's
// caret, or with the caret at the very start before all others. What has arrived stays, also after a failure
// or Cancel; when nothing has, no record is left.
ImportedRecords ImportRecords(tagTOOLSESSION* tools, ZWND document,
                              const std::function<int32_t(tagFLTSESSION*)>& read);

// Brings the first of them into view, and the caret to the end of the last, so that the next import follows.
// The document has been refreshed.
void ShowImportedRecords(ZWND document, const ImportedRecords& imported);

}  // namespace reader
