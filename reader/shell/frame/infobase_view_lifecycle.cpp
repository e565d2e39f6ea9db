// Creates, activates and destroys the windows of the views within the frame.
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"

namespace reader {

using namespace desk;
using shell::GetFrameState;

namespace {

// Returns the position for the next view, which is one step further down and to the right than the last one.
// If the view would be too far from the top left corner of the client area (more than a third of the area's
// width or height), starts at this corner again.
ZRECT GetNextCascadeRect(shell::tagFRAME& frame) {
  constexpr int32_t kBorder = 4;
  if (Mdi_State(frame.window) == WindowState::kMinimized) return {};
  const ZRECT client = Wnd_GetClientRect(Mdi_ClientWindow(frame.window));
  const int32_t step = Mdi_CascadeStep(frame.window);
  if (kBorder + frame.cascadeIndex * step > std::min(client.Width(), client.Height()) / 3)
    frame.cascadeIndex = 0;
  const int32_t offset = kBorder + frame.cascadeIndex++ * step;
  return {offset, offset, client.right - kBorder, client.bottom - kBorder};
}

}  // namespace

ZWND ViewSite_GetActiveView() {
  return Wnd_Exists(GetFrameState().activeView) ? GetFrameState().activeView : GetFrameState().window;
}

void ViewSite_SetActiveView(ZWND window) {
  GetFrameState().activeView = window;
  Wnd_Post(GetFrameState().window, FM_UPDATEUI);
}

ZWND ViewSite_CreateMDIChild(std::string_view className, std::string_view title, void* createParam) {
  shell::tagFRAME& frame = GetFrameState();
  const ZWND active = shell::GetActiveInfobaseView();
  if (!active) frame.cascadeIndex = 0;
  const bool maximized =
      active ? Mdi_State(active) == WindowState::kMaximized : frame.settings.layout.maximizeChild;
  const ZWND view =
      Mdi_CreateChild(frame.window, className, title, GetNextCascadeRect(frame), maximized, createParam);
  if (view && !Wnd_IsWithin(Wnd_GetFocus(), view)) Wnd_SetFocus(view);
  return view;
}

void ViewSite_DestroyMDIChild(ZWND view) {
  shell::tagFRAME& frame = GetFrameState();
  if (!Wnd_Exists(view)) return;
  if (shell::IsOpenView(view))
    frame.settings.layout.maximizeChild = Mdi_State(view) == WindowState::kMaximized;
  if (frame.activeView == view) ViewSite_SetActiveView(frame.window);
  Mdi_DestroyChild(view);
  std::erase(frame.closingViews, view);
  if (Mdi_Children(frame.window).empty()) Status_SetParts(frame.window, {});
}

intptr_t ViewSite_DefMDIChildProc(ZWND view, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  if (message == WM_MDIACTIVATE) Wnd_Send(view, FM_ACTIVATEDOC, reinterpret_cast<ZWND>(lparam) == view);
  return Wnd_CallDefault(view, message, wparam, lparam);
}

std::vector<ZWND> ViewSite_GetViews() {
  std::vector<ZWND> views = Mdi_Children(GetFrameState().window);
  for (const ZWND closing : GetFrameState().closingViews) std::erase(views, closing);
  return views;
}

namespace shell {

ZWND GetActiveInfobaseView() {
  return IsOpenView(GetFrameState().activeView) ? GetFrameState().activeView : nullptr;
}

// Returns true even for a view that is still being created and isn't in the frame's list of views yet.
bool IsOpenView(ZWND window) {
  return Wnd_IsClass(window, kViewClass) && !std::ranges::count(GetFrameState().closingViews, window);
}

void ViewSite_HideUntilDestroyed(ZWND view) {
  GetFrameState().settings.layout.maximizeChild = Mdi_State(view) == WindowState::kMaximized;
  GetFrameState().closingViews.push_back(view);
  Wnd_Show(view, false);
  Wnd_Post(GetFrameState().window, FM_UPDATEUI);
}

}  // namespace shell
}  // namespace reader
