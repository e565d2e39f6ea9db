#include <deque>

#include "filters/framework/option_pages/filter_dialog_library_interface.h"
#include "filters/framework/ui/dialog_help_initializer.h"
#include "filters/framework/ui/option_page_controls.h"
#include "filters/kit/active_option_page.h"
#include "filters/kit/filter.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/messages.h"
#include "platform/desk/picture.h"
#include "platform/desk/property_sheet.h"
#include "platform/desk/resources.h"
#include "platform/desk/window.h"

namespace framework {
namespace {

using namespace desk;

class PageWindow {
 public:
  PageWindow(const SheetRequest& sheet, const SheetRequest::Page& page, int32_t* failure)
      : sheet_(sheet), page_(page), failure_(failure) {}

  void* Module() const {
    return page_.description.module ? page_.description.module : sheet_.tool->resources->GetHandle();
  }

  intptr_t operator()(ZWND window, uint32_t message, uintptr_t wparam) {
    const int32_t result = flt::CatchExceptions(sheet_.tool, [&] { return Handle(window, message, wparam); });
    if (result < 0) *failure_ = result;
    return std::max(result, 0);
  }

 private:
  int32_t Handle(ZWND window, uint32_t message, uintptr_t wparam) {
    if (message == WM_INITDIALOG) {
      ShowIcon(Sheet_GetFromPage(window));
      openPage_.emplace(page_.description, page_.flags, controls_.emplace(window));
    }
    if (!openPage_) return 0;
    switch (message) {
      case WM_COMMAND:
        if (CommandCode(wparam) != kGotFocus && CommandCode(wparam) != kLostFocus)
          openPage_->OnCommand(CommandId(wparam));
        return 0;
      case WM_HELP:
        ShowHelp();
        return 0;
      case kPageLeaving:
        return openPage_->OnLeave() ? 0 : kRefuse;
      case kPageApply:
        return openPage_->Apply();
      default:
        return 0;
    }
  }

  void ShowIcon(ZWND sheet) const {
    const tagFLTSHEET& frame = sheet_.frame;
    if (frame.flags & FLTSHEET_ICON && frame.icon) {
      Wnd_SetIcon(sheet, *reinterpret_cast<const Picture*>(frame.icon));
    } else if (frame.flags & FLTSHEET_ICON_RESOURCE) {
      Wnd_SetIcon(sheet, Res_Picture(sheet_.tool->resources->GetHandle(), static_cast<uint32_t>(frame.icon)));
    }
  }

  void ShowHelp() const {
    const flt::TextOrNumber& topic = page_.description.help;
    const std::string_view query =
        topic.number ? Res_Text(Module(), topic.number).value_or("") : flt::ToStringView(topic.text);
    uikit::HelpEx(query.empty() ? "[Group Help Contents]" : query);
  }

  const SheetRequest& sheet_;
  const SheetRequest::Page& page_;
  int32_t* failure_;
  std::optional<OptionPageControls> controls_;
  std::optional<flt::ActiveOptionPage> openPage_;
};

int32_t RunSheet(const SheetRequest& request) {
  if (!Desk_HasDisplay()) return TFERR_NO_LIBRARY;
  const DialogHelpInitializer help(request.tool);
  int32_t failure = 0;
  std::deque<PageWindow> windows;
  PropertySheet sheet{.caption = request.caption, .page = std::max(request.startPage, 0), .hasApply = false};
  for (const SheetRequest::Page& page : request.pages) {
    PageWindow& window = windows.emplace_back(request, page, &failure);
    sheet.pages.push_back({window.Module(), page.description.dialog,
                           [&window](ZWND self, uint32_t message, uintptr_t wparam, intptr_t) {
                             return window(self, message, wparam);
                           },
                           page.description.title});
  }
  return Sheet_Run(&sheet, static_cast<ZWND>(request.frame.parent)) == kIdOk ? failure : TFERR_CANCELLED;
}

}  // namespace
}  // namespace framework

int32_t TavFltUI_RunSheet(const framework::SheetRequest* request) {
  return flt::CatchExceptions(request->tool, [&] { return framework::RunSheet(*request); });
}

int32_t TavFltUI_Tell(const char* text, const char* caption) {
  return flt::CatchExceptions(nullptr, [&] {
    if (!desk::Desk_HasDisplay()) return TFERR_NO_LIBRARY;
    desk::Dlg_MessageBox(nullptr, text, caption);
    return TFERR_OK;
  });
}
