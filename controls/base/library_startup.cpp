/*
 * Starts the library on the first of several nested calls and stops it on the last. Each step of
 * the start pushes a function that undoes it onto a shared stack. The last stop, or a failed
 * start, runs these functions from the newest to the oldest, so a service is stopped before those
 * it was built on.
 */
#include "controls/base/library_startup.h"

#include <vector>

#include "controls/base/embedded_object_handlers.h"
#include "controls/base/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/linguistic_module_loader.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace controls {
namespace {

constexpr char kModulePattern[] = "Zrc%s%s";
constexpr uint32_t kManagerVersion = 1024;

struct Library {
  int32_t starts = 0;
  uint32_t requestedLocale = 0, locale = 0;
  std::vector<std::function<void()>> stopActions;
};

// Never deleted, so the state remains valid while other static objects are destroyed at exit.
Library& State() {
  static auto* library = new Library;
  return *library;
}

void StartServices(uint32_t* locale) {
  std::string error;
  uikit::g_hinstResource =
      uikit::Locale_LoadResourceDLL(nullptr, uikit::kDefaultLocaleKey, kModulePattern, locale, &error);
  if (!uikit::g_hinstResource) throw common::CException(ZRCTRL_FAILED, error);

  if (Tav_Initialize(*locale) != TAV_OK) Fail(ZRCTRL_FAILED, msg::kNoManager);
  // Registered before the version check, so that a manager that is too old is terminated again.
  RunAtLibraryStop(Tav_Terminate);
  if (Tav_GetLibraryVersion() < kManagerVersion) Fail(ZRCTRL_FAILED, msg::kNoManager);

  // Registered before loading, so that handlers are also released if loading is interrupted by an
  // exception.
  RunAtLibraryStop(ObjMgr_Stop);
  ObjMgr_LoadHandlerList();
  uikit::NlsMgr_Start();
  RunAtLibraryStop(uikit::NlsMgr_Stop);

  uikit::BrixaHelpInit({}, *locale);
  RunAtLibraryStop(uikit::BrixaHelpExit);
  uikit::BrixaHelpSetPause(uikit::PaintWhileWaiting);
}

}  // namespace

int32_t StartLibrary(uint32_t locale, std::span<const StartPart> parts) {
  Library& library = State();
  // Later calls only count. Their locale and parts are ignored.
  if (library.starts++ > 0) return ZRCTRL_OK;
  library.requestedLocale = library.locale = locale;
  const int32_t code = Guarded([&] {
    StartServices(&library.locale);
    for (const StartPart start : parts) start();
  });
  // The failed start has already been counted. This call takes the count back to 0, so the caller
  // must not stop the library again for it.
  if (code != ZRCTRL_OK) StopLibrary();
  return code;
}

void StopLibrary() {
  Library& library = State();
  if (library.starts == 0 || --library.starts > 0) return;
  // Each function is guarded separately, so one that throws doesn't prevent the others from
  // running.
  for (; !library.stopActions.empty(); library.stopActions.pop_back()) Guarded(library.stopActions.back());
  library.requestedLocale = library.locale = 0;
}

uint32_t GetRequestedLocale() {
  return State().requestedLocale;
}

void RunAtLibraryStop(std::function<void()> undo) {
  State().stopActions.push_back(std::move(undo));
}

void RegisterControl(const desk::WindowClass& windowClass) {
  desk::Wnd_RegisterClass(windowClass);
  RunAtLibraryStop([name = windowClass.name] { desk::Wnd_UnregisterClass(name); });
}

void* GetResourceHandle() {
  return uikit::g_hinstResource ? uikit::g_hinstResource->GetHandle() : nullptr;
}

uint32_t GetLibraryLocale() {
  return State().locale;
}

}  // namespace controls
