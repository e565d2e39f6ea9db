/*
 * Asks what to print and how, and starts the print job. AskAndPrint creates a page for the tree of
 * branches, runs CPrintDlg, and passes the filled request to RunPrintJob. The range controls of a
 * tab have IDs that are calculated from its pane, so the same methods serve several tabs. The
 * Setup methods fill the controls, OnCommand keeps them consistent, and UpdateData writes the
 * result to the request. The dialog changes the caller's request and columns directly, but the
 * choices are saved only after OK.
 */
#include <algorithm>
#include <climits>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/picture_and_object_pane.h"
#include "platform/desk/keys.h"
#include "platform/desk/window.h"
#include "reader/editing/printing/print_and_page_setup_dialogs.enu.h"
#include "reader/editing/printing/print_and_page_setup_dialogs.h"
#include "reader/editing/printing/print_job.h"
#include "reader/editing/printing/printer_choice.h"
#include "reader/shell/main_window_api.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

constexpr char kTreeDescription[] = "[include:[toc,1][branchinfo][toctag][heading]]";

// Returns the current record of the pane that has the focus, or nullopt if the pane has no records.
std::optional<tagTAVID> GetCurrentRecordId(const tagTAVVIEW& view) {
  const ZWND pane = TavView_GetActiveCtl(view.window, view.activeTab);
  tagTAVID id;
  const int32_t result =
      pane == view.contents ? Tav_GetRecordID(view.contentsPage, Contents_GetCurrentRecord(pane), &id)
      : pane == view.hitList
          ? Tav_GetRecordID(view.hitListPage, HitList_GetCurrentRecord(pane), &id)
          : Tav_GetRecordID(view.documentPage, Document_GetCaretRecord(view.document), &id);
  return result == TAV_OK ? std::optional(id) : std::nullopt;
}

class CPrintDlg : public uikit::CZRDialog {
 public:
  // `treePage` contains the headings of the table of contents, in which the user can check the branches to
  // print. It is null if the view has no table of contents.
  CPrintDlg(const tagTAVVIEW& view, tagTAVPAGE* treePage, PrintRequest* request, uint32_t* columns)
      : CZRDialog(128, Frame_GetWindow()),
        view_(view),
        treePage_(treePage),
        request_(*request),
        columns_(*columns) {}

 private:
  enum {
    kPrinter = 1139,
    kProperties = 1025,
    kTabs = 254,
    kFirstPage = 1157,
    kColumns = 1158,
    kCopies = 1154,
    kCollate = 1041,
    kTree = 237,
    kPreview = 263,
    // The IDs that these controls have on the first tab. On each following tab, the IDs are higher by
    // kPerTab.
    kFirstRange = 1059,
    kLastRange = 1063,
    kFrom = 1155,
    kTo = 1156,
    kPerTab = 1000,
  };

  // For a pane with the value 2, kFrom becomes 1155 + 2000 = 3155.
  static int GetControlId(PrintedPane pane, int control) {
    return control + kPerTab * static_cast<int>(pane);
  }
  // The values of PrintRange must follow the order of the radio buttons from kFirstRange, because
  // UpdateData turns the checked ID back into a range by subtraction.
  static int GetControlId(PrintedPane pane, PrintRange range) {
    return GetControlId(pane, kFirstRange + static_cast<int>(range));
  }
  PrintedPane GetPane() const { return static_cast<PrintedPane>(List_SelectedIndex(Window(), kTabs)); }

  void Choose(PrintedPane pane, PrintRange range) {
    Dlg_SetCheckedRadio(Window(), GetControlId(pane, kFirstRange), GetControlId(pane, kLastRange),
                        GetControlId(pane, range));
  }

  void OnInitDialog() override {
    CZRDialog::OnInitDialog();
    ListPrinters(Window(), kPrinter, request_.setup);
    Dlg_SetNumberRange(Window(), kFirstPage, 1, INT_MAX);
    Dlg_SetInt(Window(), kFirstPage, 1);
    Dlg_SetInt(Window(), kColumns, static_cast<int>(columns_));
    Dlg_SetChecked(Window(), kCollate, request_.setup.collate);
    SetupRecords(PrintedPane::kContents, view_.contentsPage, 0, 0);
    SetupRecords(PrintedPane::kHitList, view_.hitListPage, 0, 0);
    SetupContents();
    SetupObject();
    SetupDocument();
    EnableControls();
  }

  void SetupRecords(PrintedPane pane, tagTAVPAGE* page, uint32_t one, uint32_t other) {
    // Records count from 0, but the fields show them from 1: a caret at 7 and an anchor at 3
    // become 4 to 8. An empty page still gets the limits 1 to 1, so that they stay valid.
    const auto count = static_cast<int>(std::min<uint32_t>(GetCount(page).view, INT_MAX));
    for (const int field : {kFrom, kTo})
      Dlg_SetNumberRange(Window(), GetControlId(pane, field), 1, std::max(count, 1));
    Dlg_SetInt(Window(), GetControlId(pane, kFrom), static_cast<int>(std::min(one, other)) + 1);
    Dlg_SetInt(Window(), GetControlId(pane, kTo), static_cast<int>(std::max(one, other)) + 1);
    Choose(pane, PrintRange::kRecords);
    if (pane != PrintedPane::kDocument) List_Enable(Window(), kTabs, static_cast<int>(pane), count > 0);
  }

  void SetupDocument() {
    constexpr PrintedPane kPane = PrintedPane::kDocument;
    const ZWND document = view_.document;
    SetupRecords(kPane, view_.documentPage, Document_GetCaretRecord(document),
                 Document_GetAnchorRecord(document));
    const bool hasSelection = Document_IsSelection(document),
               hasTags = GetCount(view_.documentPage).tagged != 0;
    Dlg_Enable(Window(), GetControlId(kPane, PrintRange::kSelection), hasSelection);
    Dlg_Enable(Window(), GetControlId(kPane, PrintRange::kTagged), hasTags);
    // Tagged records take precedence over a selection, and a selection over a range of records.
    // This replaces the choice that SetupRecords made.
    const PrintRange range = hasTags        ? PrintRange::kTagged
                             : hasSelection ? PrintRange::kSelection
                                            : PrintRange::kRecords;
    Choose(kPane, range);
    Dlg_FocusControl(Window(), range == PrintRange::kRecords ? kFrom : GetControlId(kPane, range));
  }

  void SetupContents() {
    const ZWND tree = GetControl(kTree);
    // The first step that fails ends the chain, and the tree is disabled together with its radio
    // button.
    const bool hasBranches = GetCount(view_.contentsPage).view != 0 &&
                             Contents_SetBinderPage(tree, treePage_) == 0 &&
                             Contents_SetShowCheckedBranches(tree, true) == 0;
    // The plus turns the enumerator into an int, so that both items in the list have the same
    // type.
    for (const int id : {+kTree, GetControlId(PrintedPane::kDocument, PrintRange::kCheckedBranches)})
      Dlg_Enable(Window(), id, hasBranches);
    if (!hasBranches) return;
    Contents_SetZoom(tree, 100);
    Contents_SetSingleClickExpand(tree, Contents_GetSingleClickExpand(view_.contents));
    Contents_SetShowSelection(tree, true);
    if (const std::optional<tagTAVID> record = GetCurrentRecordId(view_)) {
      Contents_ExpandToRecord(tree, &*record);
      // The index must come from treePage_, the page that the tree shows; the same record can have
      // another index in the view's pages.
      if (const std::optional<uint32_t> index = FindRecordOrNearest(treePage_, *record))
        Contents_SetCurrentRecord(tree, *index);
      Contents_RemoveChildren(tree);
    }
    // Set last, so that the steps above can't trigger the handler and change the chosen range.
    Contents_SetEventHandler(tree, PrintContentsEventProc, this);
  }

  // Clicking or changing the tree or the fields for a range selects the range to which they belong. Moving
  // the focus there with the keyboard doesn't, because Tab also passes these controls on the way to the
  // buttons.
  static int32_t PrintContentsEventProc(void* dialog, uint32_t code, uintptr_t first, uintptr_t) {
    // For a key event, `first` points to the key code. The event code is tested before it, so that
    // the pointer isn't read for other events.
    const bool isSpace = code == CONTENTS_EVENT_KEYDOWN && *reinterpret_cast<uint32_t*>(first) == VK_SPACE;
    if (isSpace || code == CONTENTS_EVENT_CLICK)
      static_cast<CPrintDlg*>(dialog)->Choose(PrintedPane::kDocument, PrintRange::kCheckedBranches);
    return 0;
  }

  void SetupObject() {
    tagTAVID object{};
    Object_GetObjectID(view_.object, &object);
    Object_SetFitWindow(GetControl(kPreview), true);
    // The tab needs an object that the preview can load, so a failed load disables it just as a
    // missing object does.
    const bool isShown =
        !IsNone(object) && Object_SetInfobase(GetControl(kPreview), view_.infobase.get(), &object) == 0;
    List_Enable(Window(), kTabs, static_cast<int>(PrintedPane::kObject), isShown);
  }

  void EnableControls() {
    // A file name in the setup means printing to a file, for which copies and collating are
    // disabled. An empty copies field compares as less than 1, so it disables collating too.
    const bool isPrinter = request_.setup.file.empty();
    Dlg_Enable(Window(), kColumns, GetPane() == PrintedPane::kDocument);
    Dlg_Enable(Window(), kCopies, isPrinter);
    Dlg_Enable(Window(), kCollate, isPrinter && Dlg_GetInt(Window(), kCopies) > 1);
  }

  void OnCommand(int id, int code) override {
    if (id == kPrinter && code == kSelectionChanged) ReadChosenPrinter(Window(), kPrinter, &request_.setup);
    if (id == kProperties && code == kClicked) PrinterPropertiesDialog(Window(), &request_.setup);
    // A focus event counts only with the left mouse button down, which excludes the Tab key.
    // Fields on the other tabs don't affect the choice.
    if ((id == GetControlId(GetPane(), kFrom) || id == GetControlId(GetPane(), kTo)) &&
        (code == kChanged || (code == kGotFocus && Key_IsDown(VK_LBUTTON))))
      Choose(GetPane(), PrintRange::kRecords);
    EnableControls();
  }

  bool UpdateData(bool save) override {
    if (!save) return true;
    // An empty field or a number below 1 becomes 1, so subtracting 1 below can't wrap around.
    const auto number = [&](int id) {
      return static_cast<uint32_t>(std::max(Dlg_GetInt(Window(), id).value_or(1), 1));
    };
    const PrintedPane pane = request_.pane = GetPane();
    if (pane != PrintedPane::kObject) {
      request_.range = static_cast<PrintRange>(
          Dlg_CheckedRadio(Window(), GetControlId(pane, kFirstRange), GetControlId(pane, kLastRange)) -
          GetControlId(pane, kFirstRange));
      // The user may enter the two numbers in either order: 8 and 4 give first = 3 and last = 7,
      // counted from 0.
      request_.first = std::min(number(GetControlId(pane, kFrom)), number(GetControlId(pane, kTo))) - 1;
      request_.last = std::max(number(GetControlId(pane, kFrom)), number(GetControlId(pane, kTo))) - 1;
    }
    // The pane is tested too, because on the object's tab request_.range keeps its earlier value.
    // Checked branches are counted here as selected records of the document's page.
    if (request_.range == PrintRange::kCheckedBranches && pane == PrintedPane::kDocument &&
        GetCount(view_.documentPage).selected == 0) {
      ErrorMessageBox(msg::kNoCheckedBranches, kIconInformation);
      Dlg_FocusControl(Window(), kTree);
      return false;
    }
    request_.firstPage = number(kFirstPage);
    request_.setup.copies = static_cast<int32_t>(number(kCopies));
    request_.setup.collate = Dlg_IsChecked(Window(), kCollate);
    columns_ = number(kColumns);
    // Comes last, so that the user isn't asked for a file if the check above refuses the input.
    // Canceling the file dialog returns false, as that check does.
    return request_.setup.file.empty() || AskForFile();
  }

  bool AskForFile() {
    const std::string locator = GetLocator(view_.infobase.get());
    FileDialog dialog{.title = GetString(msg::kPrintToPdf),
                      .filters = uikit::ParseFileFilters(GetString(msg::kPdfFiles)),
                      .folder = Frame_GetCurrentDirectory(),
                      .path = std::string(uikit::Tav_SplitUIL(locator).name) + ".pdf",
                      .defaultExtension = "pdf"};
    if (!Dlg_ChooseFileToSave(Window(), &dialog)) return false;
    Frame_SetCurrentDirectory(platform::GetDir(dialog.path));
    request_.setup.file = dialog.path;
    return true;
  }

  const tagTAVVIEW& view_;
  tagTAVPAGE* const treePage_;
  PrintRequest& request_;
  uint32_t& columns_;
};

// `options` is a copy that receives the columns from the dialog and is saved after OK. Canceling
// the dialog returns true, because PrintDocumentDialog displays an error for false.
bool AskAndPrint(const tagTAVVIEW& view, tagDOCUMENTPRINTOPTIONS options) {
  tagTAVPAGE* page = nullptr;
  if (view.contentsPage && !uikit::CheckManagerResult(Tav_AddPageA(view.binder, kTreeDescription, &page)))
    return false;
  // Removes the page on each way out from here, so it remains until the print job is done. Without
  // a table of contents the pointer is null, and the deleter isn't called.
  const std::unique_ptr<tagTAVPAGE, decltype(&Tav_RemovePage)> treePage(page, Tav_RemovePage);
  PrintRequest request{GetPrinterChoice()};
  if (CPrintDlg(view, page, &request, &options.columns).DoModal() != kIdOk) return true;
  SetPrinterChoice(request.setup);
  TavView_SetPrintOptions(view.window, options);
  return RunPrintJob(view, request);
}

}  // namespace

void PrintDocumentDialog(const tagTAVVIEW& view, const tagDOCUMENTPRINTOPTIONS& options) {
  if (!AskAndPrint(view, options)) uikit::Brevio_ErrorMessageBox(Frame_GetWindow());
}

}  // namespace reader
