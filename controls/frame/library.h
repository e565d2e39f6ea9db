// Starting and stopping the library. Each part of it has one function that starts it, which
// controls/zrctrl.cpp lists; a test of one part starts the library with that alone.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "platform/desk/window.h"

namespace controls {

// Runs when resource module, manager and object handlers are there. It may throw.
using StartPart = void (*)();

// As ZrCtrl_Initialize, ZrCtrl_Terminate and ZrCtrl_GetLocale.
int32_t StartLibrary(uint32_t locale, std::span<const StartPart> parts);
void StopLibrary();
uint32_t GetRequestedLocale();

// For a part's start: what is to be undone when the library stops or its start fails, the last thing first.
void RunAtLibraryStop(std::function<void()> undo);
// Registers a class until then.
void RegisterControl(const desk::WindowClass& windowClass);

// The library's resource module, for dialogs and pictures; its texts come from uikit::FastString. The locale
// is the one in use.
void* GetResourceHandle();
uint32_t GetLibraryLocale();

}  // namespace controls
