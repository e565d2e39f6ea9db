/*
 * Runs one print job from start to end. RunPrintJob opens a progress dialog and then a print
 * document, lets a short-lived Job send the chosen pane to it, and finally finishes or aborts that
 * document. Job picks the print function by pane and turns the requested range into first and last
 * positions. The print functions report back through ShowProgress, which is how a cancellation
 * reaches them. Failures travel up as false, with the reason left in the current error.
 */
#include "reader/editing/printing/print_job.h"

#include <algorithm>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/picture_and_object_pane.h"
#include "reader/editing/printing/print_and_page_setup_dialogs.enu.h"
#include "reader/shell/main_window_api.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/system_error_text.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.enu.h"
#include "uikit/progress/progress_dialog.h"

namespace reader {
namespace {

using uikit::CheckControlResult;
using uikit::CheckManagerResult;

// The print functions hand back `progress` as an untyped pointer, so it must be exactly the
// tagPROGRESSBAR that Job passed them. The result tells them whether to go on.
int32_t ShowProgress(void* progress, uint32_t percent, uintptr_t) {
  return uikit::ProgressStatusPercent(static_cast<uikit::tagPROGRESSBAR*>(progress), percent);
}

// Holds references to the caller's view and request, so it must not outlive the call that creates
// it. It neither begins nor ends the print document; RunPrintJob does both.
struct Job {
  const tagTAVVIEW& view;
  const PrintRequest& request;
  ZDC printer;
  uikit::tagPROGRESSBAR* progress;

  bool PrintText(uint32_t firstRecord = 0, uint32_t firstOffset = 0, uint32_t lastRecord = DOCUMENT_END,
                 uint32_t lastOffset = DOCUMENT_END) const {
    return CheckControlResult(Document_Print(view.document, printer, request.firstPage, firstRecord,
                                             firstOffset, lastRecord, lastOffset, ShowProgress, progress));
  }

  // Prints the records of another view mode by switching the visible document to it for a while.
  // `records` selects the counter that tells beforehand whether that mode has anything to show, so
  // an empty set fails before the view is touched.
  bool PrintTextInMode(uint32_t mode, uint32_t tagTAVCOUNT::*records) const {
    if (GetCount(view.documentPage).*records == 0) return uikit::Brevio_Fail(msg::kNothingToPrint);
    const ZWND document = view.document;
    const uint32_t formerMode = Document_GetViewRecords(document);
    tagDOCUMENTVIEWPOS position{};
    Document_GetViewPos(document, &position);
    // Updating is off while the records are switched, so the user doesn't see the temporary set.
    const int32_t wasUpdating = Document_SetUpdate(document, false);
    // If the mode can't be set, && skips the printing, but the lines below still restore the view.
    const bool printed = CheckControlResult(Document_SetViewRecords(document, mode)) && PrintText();
    Document_SetViewRecords(document, formerMode);
    // The position is restored after the records, because it was taken while the former set was
    // displayed.
    Document_SetViewPos(document, &position);
    Document_SetUpdate(document, wasUpdating);
    return printed;
  }

  bool PrintDocument() const {
    const ZWND document = view.document;
    switch (request.range) {
      case PrintRange::kAll:
        break;
      case PrintRange::kSelection:
        return PrintText(Document_GetCaretRecord(document), Document_GetCaretPos(document),
                         Document_GetAnchorRecord(document), Document_GetAnchorPos(document));
      case PrintRange::kRecords:
        // Starts at offset 0 of the first record and runs to the end of the last one, which is
        // included.
        return PrintText(request.first, 0, request.last);
      case PrintRange::kCheckedBranches:
        return PrintTextInMode(DOCUMENT_VIEW_CHECKED, &tagTAVCOUNT::selected);
      case PrintRange::kTagged:
        return PrintTextInMode(DOCUMENT_VIEW_TAGGED, &tagTAVCOUNT::tagged);
    }
    return PrintText();
  }

  // Prints the table of contents or the hit list.
  bool PrintLines(decltype(&Contents_Print) print, ZWND pane, tagTAVPAGE* page) const {
    // Without a narrower range, all lines are printed: 12 lines give `first` 0 and a last line of
    // 0 + 12 - 1 = 11.
    uint32_t first = 0, count = GetCount(page).view;
    // This check must come before the subtraction below. With no lines, 0 + 0 - 1 would wrap
    // around to the largest uint32_t.
    if (count == 0) return uikit::Brevio_Fail(msg::kNothingToPrint);
    if (request.range == PrintRange::kRecords) {
      first = request.first;
      // Converts an inclusive range to a count: records 5 to 9 give 5, and the call below turns
      // this back into 5 + 5 - 1 = 9.
      count = request.last - first + 1;
    } else if (tagTAVID heading; request.range == PrintRange::kSelection) {
      // The range is looked up by record ID, so the current row is first translated into one. The
      // second call then replaces both `first` and `count`.
      if (!CheckManagerResult(Tav_GetRecordID(page, Contents_GetCurrentRecord(pane), &heading)) ||
          !CheckManagerResult(Tav_GetPagePartitionRange(page, &heading, &first, &count)))
        return false;
    }
    return CheckControlResult(
        print(pane, printer, request.firstPage, first, first + count - 1, ShowProgress, progress));
  }

  bool Print() const {
    switch (request.pane) {
      case PrintedPane::kDocument:
        break;
      case PrintedPane::kContents:
        return PrintLines(Contents_Print, view.contents, view.contentsPage);
      case PrintedPane::kHitList:
        return PrintLines(HitList_Print, view.hitList, view.hitListPage);
      case PrintedPane::kObject:
        return CheckControlResult(
            Object_Print(view.object, printer, request.firstPage, ShowProgress, progress));
    }
    return PrintDocument();
  }
};

// Looks for the most specific reason first: a file error, then a printer that is no longer listed,
// then the general error text. The printer is only looked up if `file` is empty, because output to
// a file needs none.
std::string GetPrintError(const desk::PrintSetup& setup) {
  if (const int error = desk::Print_GetFileError()) return uikit::GetErrorReason(error);
  const bool isGone = setup.file.empty() && !std::ranges::count(desk::Print_ListPrinters(), setup.printer,
                                                                &desk::PrinterInfo::name);
  return isGone ? uikit::FormatResourceString(msg::kPrinterNotAvailable, {setup.printer})
                : desk::Print_GetErrorText();
}

}  // namespace

bool RunPrintJob(const tagTAVVIEW& view, const PrintRequest& request) {
  const std::string printout = uikit::FastString(msg::kPrintout);
  const std::string title = uikit::Tav_GetTitleLineA(view.infobase.get()), jobName = printout + " - " + title;
  const uikit::Progress progress = uikit::StartProgressDialog(Frame_GetWindow(), nullptr, jobName, printout);
  if (!progress) return uikit::Brevio_Fail(msg::kCannotShowProgress);
  const bool isPrinter = request.setup.file.empty();
  const ZDC printer = desk::Print_BeginDocument(request.setup, isPrinter ? jobName : title);
  if (!printer) return uikit::Brevio_Fail(msg::kCannotBeginPrinting, {GetPrintError(request.setup)});

  const bool printed = Job{view, request, printer, progress.get()}.Print();
  if (printed && !progress->WasCancelled()) {
    // Finishing may take a while too, so the dialog is kept at 100 percent and still asked whether
    // to go on.
    const auto canContinue = [&] { return uikit::ProgressStatusPercent(progress.get(), 100) != 0; };
    // The order matters: if finishing fails because the user cancelled, the second operand makes
    // the result true before an error is set.
    return desk::Print_FinishDocument(printer, canContinue) || progress->WasCancelled() ||
           uikit::Brevio_Fail(msg::kCannotCompletePrinting, {GetPrintError(request.setup)});
  }
  desk::Print_AbortDocument(printer);
  // If `printed` is true here, the user has cancelled, and no error is set. After a failure, a
  // file error replaces the error that the print function reported; other failures keep theirs.
  if (!printed && desk::Print_GetFileError() != 0)
    return uikit::Brevio_Fail(msg::kCannotCompletePrinting, {GetPrintError(request.setup)});
  return printed;
}

}  // namespace reader
