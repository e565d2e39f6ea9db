// The start of the window layer, and what it knows of the user's desktop. Every function of the layer starts
// it when that has not happened yet; all but `Wnd_Post` belong to the thread that did so.
#pragma once

#include <ctime>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"
#include "platform/program.h"

namespace desk {

class Picture;

// Starts the toolkit, on the display or else without one: measuring and drawing into memory work either way.
// The toolkit gets none of the program's arguments, and the C library's locale stays as it was.
DESK_EXPORT void Desk_Start();
// Whether windows would be seen. It never ends the process.
DESK_EXPORT bool Desk_HasDisplay();
// The first call of a program with windows. `name` is that of its file and its desktop entry, `title` what
// users call it. Without a display it says so in one sentence and ends the process with status 1.
DESK_EXPORT void Desk_StartProgram(std::string_view name, std::string_view title);
// Its last call: hands what was copied to the desktop's keeper of the clipboard, and ends the toolkit.
DESK_EXPORT void Desk_EndProgram();
// The picture of all windows that have none of their own.
DESK_EXPORT void Desk_SetIcon(const Picture& icon);

DESK_EXPORT void Desk_Beep();

// Lets the desktop open a file or an address, without waiting for it. The result is that of the start alone:
// when no program takes it, `refused` is called from the loop, half a minute later at most.
DESK_EXPORT platform::ProgramResult Desk_Open(const std::string& fileOrAddress,
                                              std::function<void()> onRefused);

// Logical pixels; the toolkit scales them to the screen's.
constexpr int32_t kPixelsPerInch = 96;

// What panels leave free of each screen, the primary one first.
DESK_EXPORT std::vector<ZRECT> Desk_WorkAreas();
// The same for the screen that holds the point or the window, else the primary one.
DESK_EXPORT ZRECT Desk_WorkAreaAt(ZPOINT point);
DESK_EXPORT ZRECT Desk_WorkAreaOf(ZWND window);

DESK_EXPORT ZPOINT Desk_PointerPosition();  // on the screen
DESK_EXPORT void Desk_SetPointerPosition(ZPOINT point);
DESK_EXPORT int32_t Desk_DragDistance();     // how far a pressed mouse moves before that is a drag
DESK_EXPORT int32_t Desk_DoubleClickTime();  // milliseconds
DESK_EXPORT int32_t Desk_WheelLines();       // for one notch

// In the forms of the user's locale, and in local time.
DESK_EXPORT std::string Desk_FormatShortDate(std::time_t time);
DESK_EXPORT std::string Desk_FormatLongDate(std::time_t time);
DESK_EXPORT std::string Desk_FormatTime(std::time_t time);
DESK_EXPORT std::string Desk_FormatGroupedNumber(int64_t number);
DESK_EXPORT bool Desk_UsesMetricUnits();  // false when the locale is unknown

// The wait cursor over all windows, for as long as one of these lives. A modal dialog meanwhile has the
// normal one.
class DESK_EXPORT WaitCursor {
 public:
  WaitCursor();
  ~WaitCursor();
  WaitCursor(const WaitCursor&) = delete;
  WaitCursor& operator=(const WaitCursor&) = delete;
};

}  // namespace desk
