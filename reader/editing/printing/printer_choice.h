// The printer and paper that the user has chosen. The dialogs Print and Page Setup share this choice, and the
// controls that display it.
#pragma once

#include "platform/desk/printing.h"

namespace reader {

// Returns the printer that the user has chosen. If it no longer exists, returns the default printer. If there
// are no printers at all, the result stands for a PDF file. In this case, `desk::PrintSetup::file` isn't
// empty, but it doesn't contain the final name, because the Print dialog always asks for it.
desk::PrintSetup GetPrinterChoice();
void SetPrinterChoice(const desk::PrintSetup& setup);

// Adds all printers to a list, and "PDF file" at the end.
void ListPrinters(ZWND dialog, int listId, const desk::PrintSetup& setup);
void ReadChosenPrinter(ZWND dialog, int listId, desk::PrintSetup* setup);

// The controls for paper and orientation have the same IDs in all dialogs.
enum PaperControl { kPaperList = 1137, kPortrait = 1056, kLandscape = 1057 };

class PaperControls {
 public:
  void ShowPaperSettings(ZWND dialog, const desk::PrintSetup& setup);
  // Stores the user's choice in `setup`. Returns the width and height of the page in the chosen orientation,
  // in twips.
  ZSIZE ReadPaperSettings(ZWND dialog, desk::PrintSetup* setup) const;

 private:
  std::vector<desk::Paper> papers_;
};

// Displays the dialog for paper, orientation and double-sided printing. `setup` only changes if the user
// clicks OK.
void PrinterPropertiesDialog(ZWND owner, desk::PrintSetup* setup);

}  // namespace reader
