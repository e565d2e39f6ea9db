#include <algorithm>

#include "common/infobase_locator.h"
#include "filters/kit/file_overwrite_protection.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/window.h"
#include "reader/editing/export_dialog/export_dialog.enu.h"
#include "reader/editing/export_dialog/export_dialog.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/file_commands.h"
#include "reader/view/files/filter_runs/filter_error_log.h"
#include "reader/view/files/import_export_filter_list.h"
#include "reader/view/files/strings.enu.h"
#include "reader/view/window/infobase_error_messages.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.enu.h"
#include "uikit/progress/progress_dialog.h"

namespace reader {
namespace {

using namespace uikit;

int lastType = 0;

// Makes the document load the records that will be exported, without changing what its window displays. The
// destructor restores the previous records and scroll position.
class ExportedRecords {
 public:
  ExportedRecords(const tagTAVVIEW& view, EXPORT_RANGE range)
      : document_(view.document), mode_(Document_GetViewRecords(document_)) {
    Document_SetUpdate(document_, 0);
    const uint32_t wanted = range == kExportAll       ? DOCUMENT_VIEW_ALL
                            : range == kExportTagged  ? DOCUMENT_VIEW_TAGGED
                            : range == kExportChecked ? DOCUMENT_VIEW_CHECKED
                                                      : mode_;
    if (wanted != mode_) error = Document_GetViewPos(document_, &place_);
    if (wanted != mode_ && !error) error = Document_SetViewRecords(document_, wanted);
    count = GetCount(view.documentPage).view;
    if (range == kExportSelection) {
      const uint32_t caret = Document_GetCaretRecord(document_), anchor = Document_GetAnchorRecord(document_);
      const uint32_t end =
          caret > anchor ? Document_GetCaretPos(document_) : Document_GetAnchorPos(document_);
      // If the selection ends at the start of a record, as it does after Shift+Down, don't export this
      // record.
      const bool includesLast = caret == anchor || end > 0;
      first = std::min(caret, anchor);
      count = std::max(caret, anchor) - first + includesLast;
    }
  }
  ~ExportedRecords() {
    if (Document_GetViewRecords(document_) != mode_) {
      Document_SetViewRecords(document_, mode_);
      Document_SetViewPos(document_, &place_);
    }
    Document_SetUpdate(document_, 1);
    desk::Wnd_Invalidate(document_);
  }
  ExportedRecords(const ExportedRecords&) = delete;
  ExportedRecords& operator=(const ExportedRecords&) = delete;

  int32_t error = 0;  // an error code from the controls library
  uint32_t first = 0, count = 0;

 private:
  ZWND document_;
  uint32_t mode_;
  tagDOCUMENTVIEWPOS place_{};
};

// Passes the text and its formatting, which are divided into tokens, to the export filter. Remembers whether
// the filter has stopped the export, because the manager library doesn't report that.
struct Sink {
  TXRPROC procedure = nullptr;
  void* context = nullptr;
  bool stopped = false;

  static int Take(void* self, uint32_t token, uintptr_t a, uintptr_t b) {
    auto* sink = static_cast<Sink*>(self);
    sink->stopped = sink->stopped || !sink->procedure(sink->context, token, a, b);
    return !sink->stopped;
  }
};

// Reads the records and passes them to the export filter. Returns nullopt if all records were read, the
// filter stopped the export or the user canceled, and an error message otherwise. Damaged records are
// skipped. In this case, the message is the one for the first damaged record. `outcome` tells the filter what
// to do with the output file.
std::optional<std::string> SendRecords(const tagTAVVIEW& view, EXPORT_RANGE range, Sink* sink,
                                       tagPROGRESSBAR* progress, FLTOUTCOME* outcome) {
  *outcome = FLTOUTCOME_DISCARDED;
  const ExportedRecords records(view, range);
  if (records.error) return ZrCtrl_GetErrorA();
  std::optional<std::string> damage;
  bool hasRead = false, isBreakDue = false;
  for (uint32_t done = 0; done < records.count;) {
    if (std::exchange(isBreakDue, false)) Sink::Take(sink, TXR_RECORD_BREAK, 0, 0);
    const int32_t result = Tav_ReadPageRecordsA(view.documentPage, records.first + done, 1, Sink::Take, sink);
    if (sink->stopped) return std::nullopt;
    if (result == 0) {
      hasRead = isBreakDue = true;
    } else if (!damage) {
      damage = Tav_GetErrorA();
    }
    if (!ProgressStatusPercent(progress, static_cast<uint32_t>(uint64_t{++done} * 100 / records.count)))
      return std::nullopt;
  }
  if (!damage) *outcome = FLTOUTCOME_REPLACES_OLD;
  if (damage && hasRead) *outcome = FLTOUTCOME_KEPT_SEPARATELY;
  return damage;
}

bool IsOpenInfobase(const std::string& path) {
  for (const ZWND view : ViewSite_GetViews()) {
    tagTAV* infobase = TavView_GetTav(view);
    if (!infobase) continue;
    for (const auto get : {Tav_GetUILA, Tav_GetMasterUILA}) {
      char locator[TAV_PATH_SIZE];
      if (get(infobase, locator) == 0 &&
          platform::ArePathsEquivalent(path, std::string(common::SplitUIL(locator).path)))
        return true;
    }
  }
  return false;
}

// Returns whether the infobase or its master is encrypted or rights-managed. A shadow also displays text from
// its master, so the master's protection matters too. The master can be opened here without a password
// because it is already open together with the shadow.
bool IsProtected(tagTAV* infobase) {
  tagTAVCREATEOPTIONSA made;
  TAV_INIT(made);
  uint32_t hasRights = 0;
  Tav_GetOptionsA(infobase, &made, nullptr);
  Tav_IsRightsManaged(infobase, &hasRights);
  if (made.encryption != 0 || hasRights) return true;
  tagTAV* opened = nullptr;
  const std::string master = GetMasterLocator(infobase);
  if (master.empty() || Tav_OpenInfobaseA(g_pSession, master.c_str(), nullptr, &opened) != TAV_OK)
    return false;
  const bool isProtected = IsProtected(opened);
  Tav_CloseInfobase(opened);
  return isProtected;
}

// Warns that the exported copy won't be protected. Returns whether the user wants to continue.
bool ConfirmUnprotectedCopy(ZWND window) {
  return desk::Dlg_MessageBox(window, FastString(msg::kCopyIsNotProtected), FastString(msg::kExport),
                              desk::kBoxOkCancel | desk::kIconWarning) == desk::kIdOk;
}

bool ExportFile(const tagTAVVIEW& view, const ImportExportFilterList& tools, const ExportChoice& choice) {
  const auto fail = [&](std::string_view reason) {
    return Brevio_Fail(msg::kExportFailed, {platform::GetFileName(choice.path), reason});
  };
  if (IsOpenInfobase(choice.path)) return fail(FastString(msg::kFileIsOpenInfobase));
  const Progress progress = StartProgressDialog(
      view.document, nullptr, FormatResourceString(msg::kExporting, {platform::GetFileName(choice.path)}),
      FastString(msg::kExport));
  if (!progress) return Brevio_Fail(msg::kCannotShowProgress);

  const flt::InteractiveRun run(tools.session.get(), [](const std::string& question) {
    return desk::Dlg_MessageBox(nullptr, question, FastString(msg::kExport),
                                desk::kBoxYesNo | desk::kIconWarning | desk::kDefaultSecond) == desk::kIdYes;
  });
  Sink sink;
  tagFLTSESSION* begun = nullptr;
  const int32_t result =
      TavFlt_FromTavApiToFilterA(tools.session.get(), tools.keys[choice.typeIndex].c_str(), nullptr,
                                 view.infobase.get(), &sink.procedure, &sink.context, &begun);
  const FilterSession session(begun);
  if (result != 0 || TavFlt_OpenOutputFileA(begun, choice.path.c_str()) != 0) return fail(TavFlt_GetErrorA());
  // When the session began, the filter read the definitions, such as styles. If any definitions were damaged,
  // the filter left them out and set the outcome to FLTOUTCOME_KEPT_SEPARATELY.
  const bool lacksDefinitions = begun->outcome == FLTOUTCOME_KEPT_SEPARATELY;
  FLTOUTCOME outcome;
  std::optional<std::string> failure = SendRecords(view, choice.range, &sink, progress.get(), &outcome);
  if (lacksDefinitions && outcome == FLTOUTCOME_REPLACES_OLD) {
    outcome = FLTOUTCOME_KEPT_SEPARATELY;
    failure = FastString(msg::kDefinitionsAreDamaged);
  }
  begun->outcome = outcome;
  const int32_t closed = TavFlt_CloseOutputFile(begun);
  // If the filter stopped the export, the reason may not be available until the output is closed.
  if (sink.stopped || (closed != 0 && closed != TFERR_CANCELLED && !failure)) failure = TavFlt_GetErrorA();
  const std::string damaged = failure ? FindDamagedFile(view.infobase.get(), *failure) : "";
  if (!damaged.empty())
    failure = FormatResourceString(
        outcome == FLTOUTCOME_KEPT_SEPARATELY ? msg::kSomeTextIsDamaged : msg::kAllTextIsDamaged, {damaged});
  if (failure && !begun->keptOutputFolder.empty())
    *failure += ' ' + FormatResourceString(msg::kPlaceOfRemains, {begun->keptOutputFolder});
  return !failure || fail(*failure);
}

}  // namespace

EXECUTE_PROC(TavView_DoExport) {
  tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup, true);
  if (!view || !(view->security & TAV_RIGHT_EXPORT)) return 1;
  const ZWND window = view->window;
  if (!TavView_StoreTypedTextOfAllViews(view)) return 0;
  tagTAVCOUNT count{.size = sizeof count};
  if (Tav_GetCount(view->documentPage, &count) != 0)
    return Brevio_Fail(msg::kCannotPrepareExport, {Tav_GetErrorA()});
  if (count.view == 0) return 1;

  std::string error;
  const std::optional<ImportExportFilterList> tools = ListTools(FLTTYPE_TO, &error);
  if (!tools) return Brevio_Fail(msg::kCannotPrepareExport, {error});
  const ExportOptions offer{.folder = Frame_GetCurrentDirectory(),
                            .hasSelection = Document_IsSelection(view->document) != 0,
                            .hasTagged = count.tagged != 0,
                            .hasChecked = count.selected != 0,
                            .tools = tools->session.get(),
                            .types = tools->types,
                            .toolNames = tools->keys};
  ExportChoice choice{std::string(Tav_SplitUIL(GetLocator(view->infobase.get())).name), lastType};
  const bool confirmed = ExportDialog(window, offer, &choice);
  lastType = choice.typeIndex;
  if (!confirmed || !(view = TavView_GetViewData(window))) return 1;
  const bool losesProtection =
      tools->keys[choice.typeIndex] == "Infobase" && IsProtected(view->infobase.get());
  if (losesProtection && (!ConfirmUnprotectedCopy(window) || !(view = TavView_GetViewData(window)))) return 1;
  Frame_SetCurrentDirectory(platform::GetDir(choice.path));
  const FilterErrorLog errors(tools->session.get());
  if (!ExportFile(*view, *tools, choice)) return 0;
  errors.ShowErrors(window, FastString(msg::kExport), choice.path);
  return 1;
}

UPDATE_PROC(TavView_DoExportUI) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return view && (view->security & TAV_RIGHT_EXPORT) && GetCount(view->documentPage).view > 0;
}

}  // namespace reader
