/*
 * Keeps one choice of printer and paper for the whole process and connects it to dialog controls.
 * GetPrinterChoice and SetPrinterChoice copy the choice out and in, so a dialog edits its own copy
 * until it stores it. ListPrinters and ReadChosenPrinter work as a pair that agrees on the order
 * of rows, and so do the two methods of PaperControls. An empty `file` means a printer; anything
 * else means a PDF file.
 */
#include "reader/editing/printing/printer_choice.h"

#include <algorithm>

#include "reader/editing/printing/print_and_page_setup_dialogs.enu.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

constexpr char kUnnamedFile[] = ".pdf";

// Created on first use and never destroyed, so it stays valid even while the program's other
// static objects are being destroyed.
PrintSetup& SharedSetup() {
  static auto& setup = *new PrintSetup;
  return setup;
}

class CPrinterPropertiesDlg : public uikit::CZRDialog {
 public:
  CPrinterPropertiesDlg(ZWND owner, PrintSetup* setup) : CZRDialog(13200, owner), setup_(setup) {}

 private:
  enum { kSides = 175 };

  // The controls must be filled once before they are saved, because `paper_` interprets the
  // selected row by means of the papers it listed then.
  bool UpdateData(bool save) override {
    if (save) {
      paper_.ReadPaperSettings(Window(), setup_);
      setup_->sides = static_cast<Sides>(List_SelectedData(Window(), kSides).value_or(0));
    } else {
      paper_.ShowPaperSettings(Window(), *setup_);
      List_SelectData(Window(), kSides, static_cast<intptr_t>(setup_->sides));
      Dlg_Enable(Window(), kSides, setup_->file.empty());
    }
    return true;
  }

  PrintSetup* const setup_;
  PaperControls paper_;
};

}  // namespace

PrintSetup GetPrinterChoice() {
  const std::vector<PrinterInfo> printers = Print_ListPrinters();
  PrintSetup setup = SharedSetup();
  // A stored choice is returned unchanged if it is a file or its printer is still listed. The
  // fallbacks below don't overwrite the shared choice, so a printer that reappears is used again.
  if (!setup.file.empty() || std::ranges::count(printers, setup.printer, &PrinterInfo::name)) return setup;
  const auto defaultPrinter = std::ranges::find_if(printers, &PrinterInfo::isDefault);
  if (printers.empty()) return {.file = kUnnamedFile};
  const PrinterInfo& printer = defaultPrinter == printers.end() ? printers.front() : *defaultPrinter;
  return {.printer = printer.name, .sides = printer.sides};
}

void SetPrinterChoice(const PrintSetup& setup) {
  SharedSetup() = setup;
  // The number of copies applies to one job only and isn't remembered.
  SharedSetup().copies = 1;
}

void ListPrinters(ZWND dialog, int listId, const PrintSetup& setup) {
  for (const PrinterInfo& printer : Print_ListPrinters()) List_Add(dialog, listId, printer.name);
  const int file = List_Add(dialog, listId, uikit::FastString(msg::kPdfFile));
  // A printer that isn't in the list leads to the PDF row being selected.
  const int printer = setup.file.empty() ? List_Find(dialog, listId, setup.printer) : kNoItem;
  List_Select(dialog, listId, printer == kNoItem ? file : printer);
}

void ReadChosenPrinter(ZWND dialog, int listId, PrintSetup* setup) {
  // If the new printer doesn't support the current paper size, the printer's default paper is used.
  PrintSetup newSetup{.paper = setup->paper, .landscape = setup->landscape};
  // The last row is the PDF file, as ListPrinters adds it after the printers: with two printers,
  // it is row 2 of 3. Nothing may be added below it.
  if (List_SelectedIndex(dialog, listId) == List_Count(dialog, listId) - 1)
    newSetup.file = kUnnamedFile;
  else
    newSetup.printer = Dlg_Text(dialog, listId);
  // If the same printer, or the PDF file, is selected again, the whole setup is kept, including
  // sides and copies. Otherwise, only paper and orientation carry over.
  if (newSetup.printer == setup->printer && newSetup.file.empty() == setup->file.empty()) return;
  for (const PrinterInfo& printer : Print_ListPrinters())
    if (printer.name == newSetup.printer) newSetup.sides = printer.sides;
  *setup = std::move(newSetup);
}

void PaperControls::ShowPaperSettings(ZWND dialog, const PrintSetup& setup) {
  const Paper selected = Print_GetSelectedPaper(setup);
  papers_ = Print_ListPapers(setup);
  // The selected paper may be missing from the printer's list. It is added so that a row can be
  // selected for it.
  if (!std::ranges::count(papers_, selected.id, &Paper::id)) papers_.push_back(selected);
  for (const Paper& paper : papers_) {
    const int row = List_Add(dialog, kPaperList, paper.name);
    if (paper.id == selected.id) List_Select(dialog, kPaperList, row);
  }
  Dlg_SetCheckedRadio(dialog, kPortrait, kLandscape, setup.landscape ? kLandscape : kPortrait);
}

ZSIZE PaperControls::ReadPaperSettings(ZWND dialog, PrintSetup* setup) const {
  // The row number serves as an index into `papers_`, so rows and papers must be in the same
  // order. An index outside the vector throws std::out_of_range.
  const Paper& paper = papers_.at(List_SelectedIndex(dialog, kPaperList));
  setup->paper = paper.id;
  setup->landscape = Dlg_IsChecked(dialog, kLandscape);
  // Landscape swaps the sides: a paper of 12240 by 15840 twips gives a page of 15840 by 12240.
  return setup->landscape ? ZSIZE{paper.twips.height, paper.twips.width} : paper.twips;
}

void PrinterPropertiesDialog(ZWND owner, PrintSetup* setup) {
  CPrinterPropertiesDlg(owner, setup).DoModal();
}

}  // namespace reader
