/*
 * Asks for a URL and imports it into the document of the active view. ImportUrl opens a tool
 * session, collects the filters that read URLs and offers them in the URL dialog. The chosen
 * filter and address go to Import, which stores typed text, runs the filter under the status
 * dialog, and then refreshes the document and shows the new records. The session is created before
 * the filter list and destroyed after it, because both the list and the import use it.
 */
#include "reader/url_fetch/web_page_import_command.h"

#include <utility>

#include "controls/document.h"
#include "controls/document_editing_api.h"
#include "filters/kit/messages.h"
#include "filters/kit/url_parsing.h"
#include "platform/code_page.h"
#include "platform/desk/common_dialogs.h"
#include "reader/url_fetch/import_status_dialog.h"
#include "reader/url_fetch/strings.enu.h"
#include "reader/view/files/filter_runs/filter_error_log.h"
#include "reader/view/files/filter_runs/filter_smart_pointers.h"
#include "reader/view/files/filter_runs/imported_record_inserter.h"
#include "uikit/base/locale_resources.h"

namespace url_fetch {
namespace {

using uikit::FastString;

// The installed import filters that can read URLs.
class UrlFilters {
 public:
  // If no filter is found, registers the installed tools and lists again. The second list can be
  // empty too, so callers must check count.
  explicit UrlFilters(tagTOOLSESSION* tools) {
    if (List(tools)) return;
    TavFlt_AutoRegisterToolsA(nullptr, nullptr, nullptr);
    List(tools);
  }
  ~UrlFilters() { Forget(); }
  UrlFilters(const UrlFilters&) = delete;
  UrlFilters& operator=(const UrlFilters&) = delete;

  char **keys = nullptr, **names = nullptr;
  uint32_t count = 0;

 private:
  bool List(tagTOOLSESSION* tools) {
    Forget();
    return TavFlt_CreateToolListA(tools, FLTTYPE_FROM, "URL", 1, &keys, &names, nullptr, &count) == 0 &&
           count > 0;
  }
  void Forget() {
    // Resetting the pointers while they are handed over keeps the destructor from releasing the
    // same lists twice.
    TavFlt_DestroyToolListA(std::exchange(keys, nullptr), std::exchange(names, nullptr), nullptr);
    count = 0;
  }
};

struct Source {
  std::string filter, url;
};

std::optional<Source> AskForUrl(ZWND view, tagTOOLSESSION* tools, const UrlFilters& filters) {
  char text[1024] = "";
  tagFLTURLREQUEST request{.owner = view,
                           .caption = FastString(msg::kImportUrl),
                           .url = text,
                           .urlSize = sizeof text,
                           .tool = tools,
                           .filters = filters.keys,
                           .displayNames = filters.names,
                           .filterCount = filters.count,
                           .flags = FLTURL_HELP | FLTURL_CONFIGURE | FLTURL_CHECK_SYNTAX,
                           .helpTopic = FastString(msg::kImportUrlTopic)};
  // A negative answer is an error and is shown; 0 means that nothing was chosen; above 0,
  // chosenFilter is an index into the keys.
  const int32_t answer = TavFlt_OpenUrlDlgA(&request);
  if (answer < 0)
    desk::Dlg_MessageBox(view, flt::Messages(tools).ResultText(answer), FastString(msg::kUrlImportFailed),
                         desk::kIconWarning);
  if (answer <= 0) return std::nullopt;
  // The dialog returns text in Windows-1252, but URLs are encoded in UTF-8.
  return Source{filters.keys[request.chosenFilter], platform::ToUtf8(flt::SplitUrls(text).at(0))};
}

// Saves text that the user has typed in any view of this infobase. This must happen before the import, which
// changes the positions of the records.
bool FlushDocuments(KxMsgProc reader, tagTAV* infobase) {
  // The callback gets only an integer, so it carries the address of this local pair. That works
  // because the enumeration ends before this function returns.
  const std::pair context{reader, infobase};
  const auto flush = [](ZWND view, uintptr_t user) -> int32_t {
    const auto [reader, infobase] = *reinterpret_cast<decltype(context)*>(user);
    const ZWND document = Kx_GetControl(reader, view, KX_CONTROL_DOCUMENT);
    // Views of other infobases and views without a document count as done. Only a failed flush
    // gives 0.
    return Kx_GetInfobase(reader, view) != infobase || !document || Document_Flush(document) == ZRCTRL_OK;
  };
  return Kx_EnumViews(reader, flush, reinterpret_cast<uintptr_t>(&context));
}

bool Import(KxMsgProc reader, ZWND view, tagTOOLSESSION* tools, const Source& source) {
  const ZWND document = Kx_GetControl(reader, view, KX_CONTROL_DOCUMENT);
  tagDOCUMENTVIEWPOS place;
  // The position is read after flushing, since storing typed text can still change the document.
  if (!FlushDocuments(reader, Kx_GetInfobase(reader, view)) ||
      Document_GetViewPos(document, &place) != ZRCTRL_OK)
    return Kx_SetError(reader, ZrCtrl_GetErrorA()), false;

  // For display only; the filter gets the full URL, including any password.
  const std::string shown = flt::WithoutPassword(source.url);
  // Include warnings, because missing pictures are reported as warnings.
  reader::FilterErrorLog errors(tools, FLTLOG_WARNING);
  ImportStatusDialog status(tools, shown);
  reader::ImportedRecordInserter imported;
  const auto import = [&] {
    imported = reader::ImportRecords(tools, document, [&](tagFLTSESSION* session) {
      return TavFlt_ImportFileA(session, source.filter.c_str(), source.url.c_str());
    });
  };
  // The import changes the positions of records. The document must not read any records until it has been
  // refreshed.
  Document_SetUpdate(document, 0);
  // False means that the dialog didn't open and the import never ran, so there is no failure from
  // the import to report yet.
  if (!status.Run(view, import)) imported.failure = flt::Messages(tools).ResultText(TFERR_NO_LIBRARY);
  // An error from refreshing is kept only if the import had none, so the user sees the first
  // cause.
  if (Document_Refresh(document) != ZRCTRL_OK && !imported.failure) imported.failure = ZrCtrl_GetErrorA();
  // The old position is restored before the new records are shown, and both happen while updating
  // is off.
  Document_SetViewPos(document, &place);
  reader::ShowImportedRecords(document, imported);
  Document_SetUpdate(document, 1);

  if (imported.failure) {
    desk::Dlg_MessageBox(view, *imported.failure, FastString(msg::kUrlImportFailed), desk::kIconWarning);
  } else if (!status.WasCancelled()) {
    errors.ShowErrors(view, FastString(msg::kImportUrl), shown);
  }
  // A failed import also returns true, because the user has already seen the message.
  return true;
}

}  // namespace

bool CanImportUrl(KxMsgProc reader) {
  const ZWND view = Kx_GetActiveView(reader);
  tagTAV* infobase = view && Kx_IsWriteable(reader, view) ? Kx_GetInfobase(reader, view) : nullptr;
  // The bitwise test binds more tightly than the logical one, so the rights are read only if there
  // is an infobase.
  return infobase && Tav_GetSecurity(infobase) & TAV_RIGHT_WRITE;
}

bool ImportUrl(KxMsgProc reader) {
  if (!CanImportUrl(reader)) return false;
  const ZWND view = Kx_GetActiveView(reader);
  tagTOOLSESSION* tools = nullptr;
  if (TavFlt_BeginToolSession(Kx_GetSession(reader), nullptr, Kx_GetLocale(reader), &tools) != 0)
    return Kx_SetError(reader, TavFlt_GetErrorA()), false;
  const reader::ToolSession session(tools);
  const UrlFilters filters(tools);
  if (filters.count == 0) {
    desk::Dlg_MessageBox(view, FastString(msg::kNoUrlFilter), FastString(msg::kNoUrlFilterTitle),
                         desk::kIconWarning);
    return Kx_SetError(reader, ""), false;
  }
  const std::optional<Source> source = AskForUrl(view, tools, filters);
  // Closing the URL dialog without a choice is no failure. The infobase is looked up again because
  // the view may have changed while the dialog was open; without one, there is nothing to do.
  return !source || !Kx_GetInfobase(reader, view) || Import(reader, view, tools, *source);
}

}  // namespace url_fetch
