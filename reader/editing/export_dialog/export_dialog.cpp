/*
 * Extends the dialog for saving a file with a list of record ranges and a button for the options
 * of the export filter. `ExportDialog` fills in the request, and its procedure then handles the
 * messages of the extra controls while the dialog is open. The file type in `request.filter` links
 * the parts: it decides whether the options button is enabled and which filter's options are
 * shown. After the dialog has closed, the file name has the last word on the type.
 */
#include "reader/editing/export_dialog/export_dialog.h"

#include "common/message.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "reader/editing/export_dialog/export_dialog.enu.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

using namespace desk;
using uikit::FastString;

constexpr uint32_t kExportPage = 181;
constexpr int kRange = 175, kOptions = 159;

// Each item carries its `EXPORT_RANGE` as data, because positions vary: without tagged records,
// the selection is item 2, but its value is 3. `selected` should be one of the ranges that are
// added here.
void FillRanges(ZWND page, const ExportOptions& options, EXPORT_RANGE selected) {
  List_Add(page, kRange, FastString(msg::kAllRecords), kExportAll);
  List_Add(page, kRange, FastString(msg::kShownRecords), kExportShown);
  if (options.hasTagged) List_Add(page, kRange, FastString(msg::kTaggedRecords), kExportTagged);
  if (options.hasSelection) List_Add(page, kRange, FastString(msg::kSelectedRecords), kExportSelection);
  if (options.hasChecked) List_Add(page, kRange, FastString(msg::kCheckedBranches), kExportChecked);
  List_SelectData(page, kRange, selected);
}

// The index is checked first, since there can be fewer filter names than types. A filter that
// reports an error is treated like one without option pages.
bool HasOptions(const ExportOptions& options, size_t type) {
  int32_t pages = 0;
  return type < options.toolNames.size() &&
         TavFlt_OptionDialogPageCountA(options.tools, FLTTYPE_TO, options.toolNames[type].c_str(), &pages) ==
             0 &&
         pages > 0;
}

// `type` must be a valid index into `toolNames`. The button that leads here is only enabled after
// `HasOptions` has checked this.
void ShowOptions(ZWND page, const ExportOptions& options, size_t type) {
  const tagFLTSHEET sheet{.parent = Wnd_GetTopLevel(page)};
  const int32_t result = TavFlt_OptionDialogA(options.tools, &sheet, FLTTYPE_TO,
                                              options.toolNames[type].c_str(), 0, nullptr, nullptr);
  if (result != 0 && result != TFERR_CANCELLED)
    Dlg_MessageBox(Wnd_GetTopLevel(page),
                   result == TFERR_NO_LIBRARY ? FastString(msg::kNoFilterOptions) : TavFlt_GetErrorA(),
                   FastString(msg::kExport), kIconStop);
}

// Reports whether the file name has the extension of a format that can't be exported, such as PDF. Other
// programs couldn't open such a file, because it wouldn't contain this format.
bool HasUnsupportedFormat(const std::string& path, const std::vector<FileDialogFilter>& types) {
  const std::vector<FileDialogFilter> others{
      {"", "*.docx;*.odt;*.xlsx;*.xls;*.ods;*.csv;*.html;*.htm;*.pdf;*.epub;*.md"}};
  // The size of each list serves as the result for "no match". With three types, "report.pdf"
  // gives 3 for the offered types and 0 for the others, so it is refused. An unknown extension
  // gives 1 for the others and is accepted.
  return uikit::FindFilterForFile(path, types, types.size()) == types.size() &&
         uikit::FindFilterForFile(path, others, others.size()) == 0;
}

}  // namespace

bool ExportDialog(ZWND owner, const ExportOptions& options, ExportChoice* choice) {
  // Replaces the range that the caller passed in. The most specific available range wins, and
  // `FillRanges` lists it under the same condition. The shown records are always listed, so they
  // are the fallback.
  choice->range = options.hasSelection ? kExportSelection
                  : options.hasTagged  ? kExportTagged
                  : options.hasChecked ? kExportChecked
                                       : kExportShown;
  FileDialog request{.title = FastString(msg::kExport),
                     .filters = options.types,
                     .filter = choice->typeIndex < std::ssize(options.types) ? choice->typeIndex : 0,
                     .folder = options.folder,
                     .path = choice->path,
                     .defaultExtension = "txt",
                     .okText = FastString(msg::kExport),
                     .onHelp = [](ZWND) { uikit::Help(uikit::kHelpForDialog, kExportPage); },
                     .module = uikit::g_hinstResource->GetHandle(),
                     .extraDialog = kExportPage};
  // Set after the request has been built, because the procedure reads the current `filter` and
  // `path` from it. It captures local variables by reference, so it must not be called after this
  // function has returned.
  request.procedure = [&](ZWND page, uint32_t message, uintptr_t wparam, intptr_t) {
    if (message == WM_INITDIALOG) FillRanges(page, options, choice->range);
    if (message == WM_INITDIALOG || (message == WM_COMMAND && CommandId(wparam) == kIdFileType))
      Dlg_Enable(page, kOptions, HasOptions(options, request.filter));
    if (message == WM_COMMAND && wparam == MakeCommandParam(kRange, kSelectionChanged))
      choice->range = static_cast<EXPORT_RANGE>(List_SelectedData(page, kRange).value_or(kExportShown));
    if (message == WM_COMMAND && wparam == MakeCommandParam(kOptions, kClicked))
      ShowOptions(page, options, request.filter);
    const bool isRefused = message == WM_COMMAND && wparam == MakeCommandParam(kIdOk, kClicked) &&
                           HasUnsupportedFormat(request.path, options.types);
    if (isRefused)
      Dlg_MessageBox(
          Wnd_GetTopLevel(page),
          common::FormatPrintf(FastString(msg::kFormatIsNotWritten), {platform::GetFileName(request.path)}),
          FastString(msg::kExport), kIconInformation);
    // The result is 1 only for a refused file name, and 0 for all other messages, including those
    // handled above.
    return intptr_t{isRefused};
  };
  const bool confirmed = Dlg_ChooseFileToSave(owner, &request);
  // Stored before the check for cancelling, whereas the path is only stored after it.
  choice->typeIndex = request.filter;
  if (!confirmed) return false;
  choice->path = request.path;
  // Use the file type that matches the file name extension, even if the user has selected another type.
  // Otherwise, the file would contain a different format than its name suggests.
  choice->typeIndex = static_cast<int>(uikit::FindFilterForFile(choice->path, options.types, request.filter));
  return true;
}

}  // namespace reader
