// The printer and paper that printing and page setup share, and the controls in which both show them.
#pragma once

#include "platform/desk/printing.h"

namespace reader {

// In place of a printer that is gone it has the default one, and without any a PDF file. A `file` only says
// that the choice is a PDF file: its name is asked for at each print.
desk::PrintSetup GetPrinterChoice();
void SetPrinterChoice(const desk::PrintSetup& setup);

// The printers and, last, "PDF file".
void ShowPrinters(ZWND dialog, int list, const desk::PrintSetup& setup);
void ReadPrinter(ZWND dialog, int list, desk::PrintSetup* setup);

// The controls of paper and orientation have the same numbers in every dialog.
enum PaperControl { kPaperList = 1137, kPortrait = 1056, kLandscape = 1057 };

class PaperControls {
 public:
  void Show(ZWND dialog, const desk::PrintSetup& setup);
  // Answers the size of the sheet as it lies, in twips.
  ZSIZE ReadSelection(ZWND dialog, desk::PrintSetup* setup) const;

 private:
  std::vector<desk::Paper> papers_;
};

// Paper, orientation and sides. Only OK changes the setup.
void PrinterPropertiesDialog(ZWND owner, desk::PrintSetup* setup);

}  // namespace reader
