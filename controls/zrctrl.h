// The controls library, zrctrl4: the windows that show an infobase, and the query services.
//
// A host starts it, makes its windows by class name (desk::Wnd_Create), drives them with the functions of the
// headers beside this one, destroys them and stops it, all on one thread. Functions that return int32_t give
// 0 or one of the codes below, unless they say otherwise. With a window that is gone or of another class they
// do nothing, and answer ZRCTRL_FAILED or 0.
//
// A window hears when its page or binder is destroyed, but not when the infobase is closed under it: unbind
// it first.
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
  ZRCTRL_NO_DATA = 4,  // no page is loaded, or it has no such record
  ZRCTRL_EXISTS = 5,
  ZRCTRL_BEING_SAVED = 6,  // on another computer; only in programs that don't wait for that
};

// Starts are counted. With locale 0 the user's is taken. A start that fails leaves nothing behind.
ZRCTRL_EXPORT int32_t ZrCtrl_Initialize(uint32_t locale);
ZRCTRL_EXPORT void ZrCtrl_Terminate();
// As it was given to the first start.
ZRCTRL_EXPORT uint32_t ZrCtrl_GetLocale();
// The text of the last failure, valid until the next.
ZRCTRL_EXPORT const char* ZrCtrl_GetErrorA();

// How a window reports to its host. It may call the window's functions, and may destroy the window.
using CONTROLEVENTPROC = int32_t (*)(void* user, uint32_t code, uintptr_t first, uintptr_t second);
// How printing does; 0 stops it.
using PRINTPROGRESSPROC = int32_t (*)(void* user, uint32_t percent, uintptr_t unused);

// Twips, never below 0.
struct tagPAGEMARGINS {
  int32_t left;
  int32_t top;
  int32_t right;
  int32_t bottom;
};
inline constexpr tagPAGEMARGINS DEFAULT_PAGE_MARGINS{1440, 1440, 1440, 1440};  // an inch

// Of the wallpaper's options: it stays where it is while the text scrolls.
inline constexpr uint32_t WALLPAPER_FIXED = 1;
