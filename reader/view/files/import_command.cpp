#include <filesystem>

#include "filters/kit/utf16_detection.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/file.h"
#include "platform/path.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/file_commands.h"
#include "reader/view/files/filter_runs/filter_error_log.h"
#include "reader/view/files/filter_runs/imported_record_inserter.h"
#include "reader/view/files/import_export_filter_list.h"
#include "reader/view/files/strings.enu.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/system_error_text.h"
#include "uikit/dialog/infobase_opening_with_password.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.enu.h"
#include "uikit/progress/progress_dialog.h"

namespace reader {
namespace {

using namespace uikit;

constexpr uint32_t kImportNeeds = kNeedsNoPopup | kNeedsWriteable | kNeedsDocumentFocus;

FLTSTATUSRET ShowStatus(void* progress, uint32_t overall, uint32_t ofFile, const char* file,
                        const char* position) {
  return static_cast<FLTSTATUSRET>(TavFlt_ProgressStatus(progress, overall, ofFile, file, position));
}

bool IsUtf16File(const std::string& path) {
  platform::CFile file;
  std::string start(2, '\0');
  return file.TryOpen(platform::kOpenShared, path) == 0 && file.ReadAt(0, start.data(), start.size()) > 0 &&
         flt::HasUtf16Mark(start);
}

// Returns the import filter for the chosen file. If there is none, sets the current error and returns
// nullopt.
std::optional<std::string> ChooseFilter(const ImportExportFilterList& tools, const desk::FileDialog& chosen) {
  const std::string name = platform::GetFileName(chosen.path);
  std::error_code unknown;
  if (std::filesystem::file_size(chosen.path, unknown) == 0 && !unknown)
    return Brevio_Fail(msg::kImportFailed, {name, FastString(msg::kFileIsEmpty)}), std::nullopt;
  const std::string& selected = tools.keys[chosen.filter];
  // Even if the user has selected a filter, only import a UTF-16 file if there is a filter that recognizes
  // it. The text filters don't support UTF-16, and would import only the first letter.
  const bool isUtf16 = IsUtf16File(chosen.path);
  if (!selected.empty() && !isUtf16) return selected;
  if (const std::optional<std::string> filter = DetectFilter(tools, chosen.path))
    return selected.empty() ? filter : selected;
  const int error = platform::CFile().TryOpen(platform::kOpenShared, chosen.path);
  Brevio_Fail(msg::kImportFailed,
              {name, error ? GetErrorReason(error)
                           : FastString(isUtf16 ? msg::kTextIsUtf16 : msg::kNoFilterCanRead)});
  return std::nullopt;
}

bool ImportFile(const tagTAVVIEW& view, const ImportExportFilterList& tools, const std::string& filter,
                const std::string& path, FilterErrorLog* errors, ImportedRecordInserter* imported) {
  const std::string name = platform::GetFileName(path);
  const Progress progress = StartProgressDialog(
      Frame_GetWindow(), nullptr, FormatResourceString(msg::kImporting, {name}), FastString(msg::kImport));
  if (!progress) return Brevio_Fail(msg::kCannotShowProgress);
  TavFlt_RegisterStatusCallBackA(tools.session.get(), ShowStatus, progress.get());

  *imported = ImportRecords(tools.session.get(), view.document, [&](tagFLTSESSION* session) {
    const int32_t result = TavFlt_ImportFileA(session, filter.c_str(), path.c_str());
    return progress->WasCancelled() ? TFERR_CANCELLED : result;
  });
  TavFlt_RegisterStatusCallBackA(tools.session.get(), nullptr, nullptr);
  if (progress->WasCancelled()) errors->Clear();
  return !imported->failure || Brevio_Fail(msg::kImportFailed, {name, *imported->failure});
}

}  // namespace

EXECUTE_PROC(TavView_DoImport) {
  tagTAVVIEW* view = TavView_GetActive(kImportNeeds, true);
  if (!view) return 1;
  const ZWND window = view->window;

  std::string error;
  const std::optional<ImportExportFilterList> tools = ListTools(FLTTYPE_FROM, &error);
  if (!tools) return Brevio_SetError(error), 0;
  desk::FileDialog request{
      .title = FastString(msg::kImport),
      .filters = tools->types,
      .folder = Frame_GetCurrentDirectory(),
      .onHelp = [id = command->uCommandID](ZWND) { uikit::Help(uikit::kHelpForCommand, id); }};
  if (!desk::Dlg_ChooseFileToOpen(Frame_GetWindow(), &request)) return 1;
  Frame_SetCurrentDirectory(platform::GetDir(request.path));
  const std::optional<std::string> filter = ChooseFilter(*tools, request);
  if (!filter) return 0;
  // Import filters can't ask for a password, but they don't need one if the infobase is already open in this
  // process. So the infobase is opened here first.
  tagTAV* opened = nullptr;
  if (filter->starts_with("Infobase") &&
      OpenWithPassPhrasePrompt(Frame_GetWindow(), g_pSession, request.path, &opened) == TAV_PASS_PHRASE)
    return 1;
  const std::unique_ptr<tagTAV, decltype(&Tav_CloseInfobase)> source(opened, Tav_CloseInfobase);
  if (!(view = TavView_GetViewData(window))) return 1;

  tagDOCUMENTVIEWPOS place;
  // The import uses the index to find out which link destinations the text contains. While the import writes
  // records, the index can't be updated.
  if (TavView_UpdateIndex(view) != TAV_OK || !ControlSucceeded(Document_GetViewPos(view->document, &place)))
    return 0;
  // The import changes the positions of records. The document must not read any records until it has been
  // refreshed.
  Document_SetUpdate(view->document, 0);
  FilterErrorLog errors(tools->session.get(), FLTLOG_WARNING, request.path);
  ImportedRecordInserter imported;
  bool succeeded = ImportFile(*view, *tools, *filter, request.path, &errors, &imported);
  {
    const desk::WaitCursor waiting;
    TavView_LoadInfobaseFont(view);
    succeeded = succeeded && TavView_Refresh(view);
    Document_SetViewPos(view->document, &place);
    ShowImportedRecords(view->document, imported);
    Document_SetUpdate(view->document, 1);
  }
  if (succeeded) errors.ShowErrors(window, FastString(msg::kImport), request.path);
  return succeeded;
}

UPDATE_PROC(TavView_DoImportUI) {
  return TavView_GetActive(kImportNeeds) != nullptr;
}

}  // namespace reader
