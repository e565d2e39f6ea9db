// The dialog in which the user types or selects URLs, and selects the import filter that will read them.
#include <algorithm>
#include <cstring>

#include "filters/framework/option_pages/filter_dialog_library_interface.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/ui/dialog_help_initializer.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/filter.h"
#include "filters/kit/recently_imported_urls.h"
#include "filters/kit/url_parsing.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/messages.h"

namespace framework {
namespace {

using namespace desk;

constexpr uint32_t kDialog = 103;
enum Control {
  kUrl = 1062,
  kHistory,
  kFilter,
  kMultiSelectHistory = 1067,
  kConfigure = 10006,
  kHelp = 10108
};

class UrlDialog {
 public:
  explicit UrlDialog(tagFLTURLREQUEST& request)
      : request_(request),
        messages_(request.tool),
        history_(request.flags & FLTURL_SEVERAL ? kMultiSelectHistory : kHistory) {}

  int32_t Handle(ZWND dialog, uint32_t message, uintptr_t wparam) {
    dialog_ = dialog;
    if (message == WM_INITDIALOG) Fill();
    if (message == WM_COMMAND) OnCommand(CommandId(wparam), CommandCode(wparam));
    if (message == WM_HELP) ShowHelp();
    return 0;
  }

 private:
  void Fill() {
    if (request_.caption) Dlg_SetText(dialog_, kSelf, request_.caption);
    if (request_.flags & (FLTURL_ADD | FLTURL_SELECT))
      Dlg_SetText(dialog_, kIdOk,
                  messages_.GetString(request_.flags & FLTURL_ADD ? msg::kAddButton : msg::kSelectButton));
    Dlg_Show(dialog_, kHelp, request_.flags & FLTURL_HELP);
    Dlg_Show(dialog_, kConfigure, request_.flags & FLTURL_CONFIGURE);
    for (const int list : {kHistory, kMultiSelectHistory}) Dlg_Show(dialog_, list, list == history_);
    Dlg_SetText(dialog_, kUrl, {request_.url, strnlen(request_.url, request_.urlSize)});
    for (uint32_t i = 0; request_.filters && i < request_.filterCount; ++i) {
      List_Add(dialog_, kFilter,
               flt::ToStringView((request_.displayNames ? request_.displayNames : request_.filters)[i]), i);
    }
    List_Select(dialog_, kFilter, 0);
    ShowHistory();
  }

  void OnCommand(int control, int code) {
    if (code == kGotFocus || code == kLostFocus) return;
    if (control == kIdOk) Accept(Quote(Dlg_Text(dialog_, kUrl)));
    if (control == kIdCancel) Dlg_End(dialog_, 0);
    if (control == kHelp) ShowHelp();
    if (control == kConfigure) Configure();
    if (control == kFilter && code == kSelectionChanged) ShowHistory();
    if (control == history_ && (code == kSelectionChanged || code == kDoubleClicked)) UseHistorySelection();
    if (control == history_ && code == kDoubleClicked) Accept(Dlg_Text(dialog_, kUrl));
  }

  // Returns the name of the selected import filter, or null if there are no filters.
  const char* Filter() const {
    const auto index = List_SelectedData(dialog_, kFilter);
    return index ? request_.filters[*index] : nullptr;
  }
  std::optional<uikit::Key> OpenFilterKey() const {
    std::optional<uikit::Key> key;
    if (Filter()) TavFlt_RegOpenKeyA(request_.tool, FLTTYPE_FROM, Filter(), &key);
    return key;
  }

  void ShowHistory() {
    List_Clear(dialog_, history_);
    if (const auto key = OpenFilterKey()) {
      for (const std::string& url : flt::ReadUrlHistory(*key)) List_Add(dialog_, history_, url);
    }
    int32_t pages = 0;
    if (request_.flags & FLTURL_CONFIGURE)
      TavFlt_OptionDialogPageCountA(request_.tool, FLTTYPE_FROM, Filter(), &pages);
    Dlg_Enable(dialog_, kConfigure, pages > 0);
  }

  void UseHistorySelection() {
    std::string text;
    if (history_ == kHistory) {
      text = List_Text(dialog_, history_, List_SelectedIndex(dialog_, history_));
    } else {
      for (const int row : List_SelectedIndices(dialog_, history_))
        text += (text.empty() ? "" : " ") + Quote(List_Text(dialog_, history_, row));
    }
    Dlg_SetText(dialog_, kUrl, text);
  }

  void Configure() {
    const tagFLTSHEET sheet{.parent = dialog_};
    if (TavFlt_OptionDialogA(request_.tool, &sheet, FLTTYPE_FROM, Filter(), 0, nullptr, nullptr) ==
        TFERR_GENERAL) {
      Dlg_MessageBox(dialog_, TavFlt_GetErrorA(), Dlg_Text(dialog_, kSelf), kIconWarning);
    }
    ShowHistory();
  }

  void ShowHelp() const {
    if (request_.helpTopic) uikit::HelpEx(request_.helpTopic);
  }

  static std::string Quote(const std::string& text) {
    return text.starts_with('"') ? text : '"' + text + '"';
  }

  void Accept(std::string text) {
    std::vector<std::string> urls = flt::SplitUrls(text);
    if (request_.flags & FLTURL_CHECK_SYNTAX) {
      text.clear();
      for (std::string& url : urls) {
        url = flt::AddMissingScheme(url);
        text += (text.empty() ? "" : " ") + Quote(url);
      }
    }
    if (urls.empty() || text.size() >= request_.urlSize) {
      Desk_Beep();
      return Dlg_FocusControl(dialog_, kUrl);
    }
    if (request_.flags & FLTURL_CHECK_SYNTAX && !std::ranges::all_of(urls, flt::IsWellFormedUrl)) {
      Dlg_MessageBox(dialog_, messages_.GetString(msg::kBadUrlSyntax), messages_.GetString(msg::kUrlError),
                     kIconWarning);
      return Dlg_FocusControl(dialog_, kUrl);
    }
    flt::FltStrNCopy(request_.url, text, text.size() + 1);
    request_.urlSize = static_cast<uint32_t>(text.size());
    request_.chosenFilter = static_cast<uint32_t>(List_SelectedData(dialog_, kFilter).value_or(0));
    if (const auto key = OpenFilterKey()) flt::AddToUrlHistory(*key, urls);
    Dlg_End(dialog_, 1);
  }

  tagFLTURLREQUEST& request_;
  const flt::Messages messages_;
  const int history_;
  ZWND dialog_ = nullptr;
};

int32_t RunUrlDialog(tagFLTURLREQUEST& request) {
  if (!Desk_HasDisplay()) return TFERR_NO_LIBRARY;
  const DialogHelpInitializer help(request.tool);
  UrlDialog dialog(request);
  const int result =
      Dlg_Run(request.tool->resources->GetHandle(), kDialog, static_cast<ZWND>(request.owner),
              [&](ZWND window, uint32_t message, uintptr_t wparam, intptr_t) {
                flt::CatchExceptions(request.tool, [&] { return dialog.Handle(window, message, wparam); });
                return 0;
              });
  return result == kDialogFailed ? TFERR_NO_LIBRARY : result;
}

int32_t RunHistoryDialog(tagTOOLSESSION* tool, const char* filter, std::string* url) {
  constexpr uint32_t kHistoryDialog = 104;
  constexpr int kAddress = 10115, kChosen = 0, kCancelled = 1;
  std::optional<uikit::Key> key;
  if (const int32_t result = TavFlt_RegOpenKeyA(tool, FLTTYPE_FROM, filter, &key)) return result;
  const std::vector<std::string> history = flt::ReadUrlHistory(*key);
  const auto procedure = [&](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
    if (message == WM_INITDIALOG) {
      for (const std::string& earlier : history) List_Add(dialog, kAddress, earlier);
    } else if (message == WM_COMMAND && wparam == MakeCommandParam(kIdOk, kClicked)) {
      *url = Dlg_Text(dialog, kAddress);
      if (url->empty())
        Desk_Beep();
      else
        Dlg_End(dialog, kChosen);
    } else if (message == WM_COMMAND && wparam == MakeCommandParam(kIdCancel, kClicked)) {
      Dlg_End(dialog, kCancelled);
    }
    return 0;
  };
  const int result = Dlg_Run(tool->resources->GetHandle(), kHistoryDialog, nullptr, procedure);
  if (result == kChosen) flt::AddToUrlHistory(*key, {*url});
  return result == kDialogFailed ? kNoHistoryDialog : result;
}

}  // namespace
}  // namespace framework

int32_t TavFltUI_RunHistoryDialog(tagTOOLSESSION* tool, const char* filter, std::string* url) {
  return flt::CatchExceptions(tool, [&] { return framework::RunHistoryDialog(tool, filter, url); });
}

int32_t TavFltUI_RunUrlDialog(tagFLTURLREQUEST* request) {
  return flt::CatchExceptions(request->tool, [&] { return framework::RunUrlDialog(*request); });
}
