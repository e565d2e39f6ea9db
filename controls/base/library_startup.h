// Starts and stops the library. Each part of it has a function that starts it, and
// controls/controls_library_startup.cpp lists these functions. Tests can start the library with only one
// part.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "platform/desk/window.h"

namespace controls {

// Starts a part of the library. Called when the resources, the manager and the object handlers are available.
// May throw.
using StartPart = void (*)();

// These functions implement ZrCtrl_Initialize, ZrCtrl_Terminate and ZrCtrl_GetLocale.
int32_t StartLibrary(uint32_t locale, std::span<const StartPart> parts);
void StopLibrary();
uint32_t GetRequestedLocale();

// Parts call this when they start. The `undo` functions are called in reverse order when the library stops,
// or if its start fails.
void RunAtLibraryStop(std::function<void()> undo);
// Registers a window class, and unregisters it when the library stops.
void RegisterControl(const desk::WindowClass& windowClass);

// Returns the library's resources, which contain dialogs and pictures. Its texts are available from
// uikit::FastString.
void* GetResourceHandle();
// Returns the locale that the library actually uses.
uint32_t GetLibraryLocale();

}  // namespace controls
