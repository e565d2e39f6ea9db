// Starts the window layer (everything in platform/desk), and provides information about the user's desktop.
// All functions in this layer start it automatically if necessary. All except `Wnd_Post` and
// `Loop_PostCallback` must be called from the thread that started the layer.
#pragma once

#include <ctime>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"
#include "platform/program_launcher.h"

namespace desk {

class Picture;

// Starts Qt. Text can be measured and drawn into memory even if there is no display. The program's arguments
// are not passed to Qt, and the locale of the C library doesn't change.
DESK_EXPORT void Desk_InitializeToolkit();
// Reports whether there is a display on which the user can see windows. Unlike `Desk_InitializeProgram`,
// never ends the process.
DESK_EXPORT bool Desk_HasDisplay();
// Starts the window layer for a program with windows, which must call this function before any other.
// `programName` is the name of the program file and of its desktop entry, and `displayName` is the name that
// users see. If there is no display, writes an error message and ends the process with status 1.
DESK_EXPORT void Desk_InitializeProgram(std::string_view programName, std::string_view displayName);
// Ends the window layer, but makes sure that copied data remains on the clipboard. A program with windows
// must call this function at the end.
DESK_EXPORT void Desk_EndProgram();
// Sets the icon of all windows that don't have their own.
DESK_EXPORT void Desk_SetIcon(const Picture& icon);

DESK_EXPORT void Desk_Beep();

// Opens a file or an address in its default program, without waiting for that program. The result doesn't
// show whether the file was opened, only whether the attempt could be started. If it turns out later that no
// program can open the file, `onRefused` is called from the event loop, after half a minute at most.
DESK_EXPORT platform::ProgramResult Desk_OpenFileOrAddress(const std::string& fileOrAddress,
                                                           std::function<void()> onRefused);

// Lengths are in logical pixels, which Qt converts to the pixels of the screen.
constexpr int32_t kPixelsPerInch = 96;

// For each screen, returns the area that isn't covered by panels, such as a taskbar. The first area belongs
// to the primary screen.
DESK_EXPORT std::vector<ZRECT> Desk_WorkAreas();
// Returns the work area of the screen that contains the point or the window. If there is no such screen,
// returns the work area of the primary screen.
DESK_EXPORT ZRECT Desk_WorkAreaAt(ZPOINT point);
DESK_EXPORT ZRECT Desk_WorkAreaOf(ZWND window);

DESK_EXPORT ZPOINT Desk_PointerPosition();  // in screen coordinates
DESK_EXPORT void Desk_SetPointerPosition(ZPOINT point);
DESK_EXPORT int32_t Desk_DragDistance();     // pixels that the mouse must move before a drag starts
DESK_EXPORT int32_t Desk_DoubleClickTime();  // milliseconds
DESK_EXPORT int32_t Desk_WheelLines();       // lines to scroll for each notch of the wheel

// These functions format dates, times and numbers according to the user's locale. Times are in local time.
DESK_EXPORT std::string Desk_FormatShortDate(std::time_t time);
DESK_EXPORT std::string Desk_FormatLongDate(std::time_t time);
DESK_EXPORT std::string Desk_FormatTime(std::time_t time);
DESK_EXPORT std::string Desk_FormatGroupedNumber(int64_t number);
DESK_EXPORT bool Desk_UsesMetricUnits();  // false if the locale is unknown

// Displays the wait cursor over all windows for as long as an object of this class exists. If a modal dialog
// opens in the meantime, it has the normal cursor.
class DESK_EXPORT WaitCursor {
 public:
  WaitCursor();
  ~WaitCursor();
  WaitCursor(const WaitCursor&) = delete;
  WaitCursor& operator=(const WaitCursor&) = delete;
};

}  // namespace desk
