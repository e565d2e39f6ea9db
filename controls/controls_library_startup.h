// The controls library, zrctrl4: windows that show an infobase, and functions for queries.
//
// A host starts the library and creates windows by class name (desk::Wnd_Create). It uses them with the
// functions in the headers of this folder, destroys them, and stops the library. All this must happen in the
// same thread. Functions that return int32_t return 0 or one of the codes below, unless their comment says
// otherwise. If a window no longer exists or has another class, functions do nothing and return ZRCTRL_FAILED
// or 0.
//
// A window is notified when its page or binder is destroyed, but not when the infobase is closed. So before
// you close an infobase, destroy its windows, or remove the infobase from them by passing null to functions
// such as HitList_SetBinderPage.
#pragma once

#include <cstdint>

#include "manager/tav.h"
#include "platform/desk/types.h"

#define ZRCTRL_EXPORT extern "C" __attribute__((visibility("default")))

namespace desk {
class Picture;
}

enum : int32_t {
  ZRCTRL_OK = 0,
  ZRCTRL_FAILED = 1,
  ZRCTRL_REFUSED = 2,
  ZRCTRL_CANCELLED = 3,
  ZRCTRL_NO_DATA = 4,  // there is no page, or the page has no such record
  ZRCTRL_EXISTS = 5,
  // Another computer is saving the infobase. Only returned in programs that don't wait until it has finished.
  ZRCTRL_BEING_SAVED = 6,
};

// Each successful call must be followed by a call to `ZrCtrl_Terminate`. If `locale` is 0, the user's locale
// is used. If a part of the library can't be started, the others are stopped again, and the function returns
// an error code.
ZRCTRL_EXPORT int32_t ZrCtrl_Initialize(uint32_t locale);
ZRCTRL_EXPORT void ZrCtrl_Terminate();
// Returns the locale that was passed to `ZrCtrl_Initialize` when the library was started.
ZRCTRL_EXPORT uint32_t ZrCtrl_GetLocale();
// Returns the text of the last error, which is valid until the next error.
ZRCTRL_EXPORT const char* ZrCtrl_GetErrorA();

// The event handler of a window. It can call the window's functions, and can even destroy the window.
using CONTROLEVENTPROC = int32_t (*)(void* user, uint32_t code, uintptr_t first, uintptr_t second);
// Called during printing. Returns 0 to stop the printing.
using PRINTPROGRESSPROC = int32_t (*)(void* user, uint32_t percent, uintptr_t unused);

// Margins of a printed page in twips. They are never negative.
struct tagPAGEMARGINS {
  int32_t left;
  int32_t top;
  int32_t right;
  int32_t bottom;
};
inline constexpr tagPAGEMARGINS DEFAULT_PAGE_MARGINS{1440, 1440, 1440, 1440};  // 1 inch

// Wallpaper option: the wallpaper doesn't move when the text is scrolled.
inline constexpr uint32_t WALLPAPER_FIXED = 1;
