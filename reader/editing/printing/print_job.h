// One print, from what the user has chosen to the finished file or the printer's queue.
#pragma once

#include "platform/desk/printing.h"
#include "reader/view/view.h"

namespace reader {

// In the order of the dialog's tabs.
enum class PrintedPane { kDocument, kContents, kHitList, kObject };
// In the order of its buttons. The selection of the contents is the current branch.
enum class PrintRange { kAll, kSelection, kRecords, kCheckedBranches, kTagged };

struct PrintRequest {
  desk::PrintSetup setup;
  PrintedPane pane = PrintedPane::kDocument;
  PrintRange range = PrintRange::kAll;
  uint32_t first = 0, last = 0;  // for kRecords
  uint32_t firstPage = 1;
};

// False, with the current error set, when it fails; cancelling is no failure. The text's records and its
// place come back in every case.
bool RunPrintJob(const tagTAVVIEW& view, const PrintRequest& request);

}  // namespace reader
