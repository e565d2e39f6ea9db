// Prints what the user has chosen, to a printer or to a file.
#pragma once

#include "platform/desk/printing.h"
#include "reader/view/infobase_view.h"

namespace reader {

// In the order of the tabs in the Print dialog.
enum class PrintedPane { kDocument, kContents, kHitList, kObject };
// In the order of the radio buttons in the Print dialog. When the table of contents is printed, kSelection
// means the current heading and everything below it.
enum class PrintRange { kAll, kSelection, kRecords, kCheckedBranches, kTagged };

struct PrintRequest {
  desk::PrintSetup setup;
  PrintedPane pane = PrintedPane::kDocument;
  PrintRange range = PrintRange::kAll;
  uint32_t first = 0, last = 0;  // the records to print if `range` is kRecords, counted from 0; `last` is
                                 // included
  uint32_t firstPage = 1;
};

// Returns false and sets the current error if printing fails, but returns true if the user cancels it.
// Afterwards, the document always displays the same records and position as before.
bool RunPrintJob(const tagTAVVIEW& view, const PrintRequest& request);

}  // namespace reader
