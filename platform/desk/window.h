// Functions for all windows. A custom window belongs to a registered class, whose procedure handles the
// window's messages. Qt widgets, such as the standard controls, have handles too, and the same functions work
// for them.
//
// Sending a message or calling a callback may destroy any window. Before you use a window again afterward,
// check whether it still exists with `Wnd_Exists`.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/messages.h"
#include "platform/desk/style.h"
#include "platform/desk/types.h"

namespace desk {

class Font;
class Picture;

enum class Cursor {
  kArrow,
  kText,
  kHand,  // over a link
  kWait,
  kCross,
  kForbidden,
  kHelp,
  kMove,
  kOpenHand,
  kClosedHand,
  kSizeWestEast,
  kSizeNorthSouth,
  kSizeNorthWest,  // also southeast
  kSizeNorthEast,  // also southwest
  kSplitColumns,   // for dragging a vertical splitter
  kSplitRows,
};

// --- Classes, and creating and destroying windows ---

struct WindowClass {
  std::string name;  // case-insensitive
  ZWNDPROC procedure = nullptr;
  // The background, which is drawn before the window paints itself. With `kNone`, the parent remains visible
  // behind the window, and scrolling repaints the whole window.
  SystemColor background = SystemColor::kWindow;
  Cursor cursor = Cursor::kArrow;
  // If true, WM_CHAR contains Unicode characters. Otherwise, it contains Windows-1252 characters, and if the
  // user types any other character, the program only beeps.
  bool wantsUnicode = false;
};

// Registers a class. If there is already a class with this name, it is replaced, but its existing windows
// keep their procedure. This function doesn't need a display, and doesn't start Qt.
DESK_EXPORT void Wnd_RegisterClass(const WindowClass& windowClass);
DESK_EXPORT void Wnd_UnregisterClass(std::string_view name);
DESK_EXPORT bool Wnd_IsClassRegistered(std::string_view name);

// Style bits. Dialogs that are stored in files use the same values. The meaning of the low word depends on
// the class.
constexpr uint32_t WS_TABSTOP = 0x00010000;
constexpr uint32_t WS_GROUP = 0x00020000;
constexpr uint32_t WS_HSCROLL = 0x00100000;
constexpr uint32_t WS_VSCROLL = 0x00200000;
constexpr uint32_t WS_BORDER = 0x00800000;  // a frame in the desktop's style, around the client area
constexpr uint32_t WS_DISABLED = 0x08000000;
constexpr uint32_t WS_VISIBLE = 0x10000000;
constexpr uint32_t WS_CHILD = 0x40000000;  // has no effect; use `WindowSpec::kind` instead

enum class WindowKind {
  kChild,          // inside its parent; without a parent, this is a top-level window
  kTopLevel,       // with the desktop's title bar; if there is a parent, it is the owner
  kTool,           // with a small title bar; always in front of its owner
  kFramelessTool,  // like `kTool`, but without a frame, and not activated when it is displayed
  kPopup,          // without a frame; gets all input while open, and WM_CLOSE if the user clicks outside
  kSplash,
};

struct WindowSpec {
  std::string_view className;
  std::string_view text;
  uint32_t style = WS_VISIBLE;
  // The position of a child window is relative to the client area of its parent, and that of any other window
  // is relative to the screen. The rectangle doesn't include the frame that the desktop adds.
  ZRECT rect;
  ZWND parent = nullptr;
  int32_t id = 0;
  void* param = nullptr;  // passed to the procedure with WM_CREATE
  WindowKind kind = WindowKind::kChild;
};

// Creates a window. Returns null if the class is not registered, if the parent no longer exists, or if the
// procedure returns -1 for WM_CREATE.
DESK_EXPORT ZWND Wnd_Create(const WindowSpec& spec);
// Destroys a window, its children and the windows that it owns. The handle becomes invalid immediately, even
// if this function is called from the procedure of the window.
DESK_EXPORT void Wnd_Destroy(ZWND window);
DESK_EXPORT bool Wnd_Exists(ZWND window);

// --- Messages ---

// Sends a message and returns the result of the window's procedure. If the procedure throws an exception, an
// error message is written to standard error, and the result is 0 (-1 for WM_CREATE).
DESK_EXPORT intptr_t Wnd_Send(ZWND window, uint32_t message, uintptr_t wparam = 0, intptr_t lparam = 0);
// Sends a message later, from the event loop. Can be called from any thread. Messages arrive in the order in
// which they were posted. If the window no longer exists by then, its messages are discarded.
DESK_EXPORT void Wnd_Post(ZWND window, uint32_t message, uintptr_t wparam = 0, intptr_t lparam = 0);
DESK_EXPORT intptr_t Wnd_CallDefault(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);
// Sends WM_COMMAND to the control's parent (see `Wnd_GetParent`), with the ID of the control and `code`.
DESK_EXPORT intptr_t Wnd_NotifyParent(ZWND control, uint32_t code);

// Sends WM_TIMER at regular intervals until the timer is stopped. If the timer is already running, it is
// restarted.
DESK_EXPORT void Wnd_SetTimer(ZWND window, uintptr_t id, int32_t milliseconds);
DESK_EXPORT void Wnd_KillTimer(ZWND window, uintptr_t id);

// --- Properties ---

// Stores a pointer to the data that the procedure of the window needs.
DESK_EXPORT void Wnd_SetData(ZWND window, void* data);
DESK_EXPORT void* Wnd_GetData(ZWND window);
template <class Instance>
Instance* Wnd_GetDataAs(ZWND window) {
  return static_cast<Instance*>(Wnd_GetData(window));
}
// These functions store a value in a window under any name, and read it back. The value is 0 if it has never
// been set.
DESK_EXPORT void Wnd_SetProperty(ZWND window, std::string_view name, uintptr_t value);
DESK_EXPORT uintptr_t Wnd_GetProperty(ZWND window, std::string_view name);

// Returns the name of a window's class. This is "Edit" for all Qt text fields, and "ComboBox" for all Qt
// combo boxes.
DESK_EXPORT std::string Wnd_GetClass(ZWND window);
DESK_EXPORT bool Wnd_IsClass(ZWND window, std::string_view name);
DESK_EXPORT uint32_t Wnd_GetStyle(ZWND window);  // as it was when the window was created
// The ID of a control or dialog. It is also the object name of the Qt widget.
DESK_EXPORT int32_t Wnd_GetId(ZWND window);
DESK_EXPORT void Wnd_SetId(ZWND window, int32_t id);
// These functions send WM_SETTEXT and WM_GETTEXT. They apply to the text of a text field, label or button,
// and to the title of any other window.
DESK_EXPORT void Wnd_SetText(ZWND window, std::string_view text);
DESK_EXPORT std::string Wnd_GetText(ZWND window);
DESK_EXPORT void Wnd_SetFont(ZWND window, const Font& font);  // sends WM_SETFONT
DESK_EXPORT Font Wnd_GetFont(ZWND window);                    // the desktop's font if none has been set
DESK_EXPORT void Wnd_SetIcon(ZWND window, const Picture& icon);

// --- Parents and children ---

// Returns the nearest ancestor that has a procedure or is a top-level window. Widgets that only serve to
// arrange others are skipped. For a top-level window, returns its owner.
DESK_EXPORT ZWND Wnd_GetParent(ZWND window);
DESK_EXPORT ZWND Wnd_GetTopLevel(ZWND window);
// Moves a window to another parent. The window remains visible if it was visible before. Its coordinates
// don't change, but those of a child window are now relative to the new parent.
DESK_EXPORT void Wnd_SetParent(ZWND window, ZWND parent);
// Reports whether `window` is inside `ancestor`, or is the same window.
DESK_EXPORT bool Wnd_IsWithin(ZWND window, ZWND ancestor);
// Returns the direct children, starting with the one at the back. If `parent` is null, returns all top-level
// windows.
DESK_EXPORT std::vector<ZWND> Wnd_Children(ZWND parent);
// Searches for a window with this ID at all levels below `parent`, but not in windows that `parent` only
// owns.
DESK_EXPORT ZWND Wnd_FindById(ZWND parent, int32_t id);
// Searches for all windows of a class at all levels below `parent`, but not in windows that `parent` only
// owns. If `parent` is null, searches all windows.
DESK_EXPORT std::vector<ZWND> Wnd_FindByClass(ZWND parent, std::string_view className);
DESK_EXPORT ZWND Wnd_FindAt(ZPOINT screenPoint);

// --- Position and size ---

// Sets the position and size of a window. If the size changes, WM_SIZE is sent before this function returns,
// even if the window is hidden.
DESK_EXPORT void Wnd_Move(ZWND window, const ZRECT& rect);
DESK_EXPORT ZRECT Wnd_GetRect(ZWND window);  // in the same coordinates as for `Wnd_Move`
DESK_EXPORT ZRECT Wnd_GetScreenRect(ZWND window);
DESK_EXPORT ZRECT Wnd_GetClientRect(ZWND window);  // starts at (0, 0); excludes the frame and the scroll bars
DESK_EXPORT ZPOINT Wnd_ToScreen(ZWND window, ZPOINT clientPoint);
DESK_EXPORT ZPOINT Wnd_FromScreen(ZWND window, ZPOINT screenPoint);
DESK_EXPORT ZRECT Wnd_ToScreen(ZWND window, const ZRECT& clientRect);
// Sets the preferred and the minimum size of a custom window's client area, for use when the window is a
// control in a dialog.
DESK_EXPORT void Wnd_SetPreferredSize(ZWND window, ZSIZE preferred, ZSIZE minimum = {});
DESK_EXPORT ZSIZE Wnd_GetPreferredSize(ZWND window);  // includes the frame and the scroll bars

// --- State ---

DESK_EXPORT void Wnd_Show(ZWND window, bool show = true);
DESK_EXPORT bool Wnd_IsVisible(ZWND window);  // false if the window or one of its parents is hidden
DESK_EXPORT void Wnd_Raise(ZWND window);
// Brings the window's top-level window to the front, even if it is minimized.
DESK_EXPORT void Wnd_Activate(ZWND window);
// Activates a window in which the user has opened something from another program. If the user continues to
// type in the other program, the window isn't activated. This function returns after about a third of a
// second. In the meantime, windows are painted, but input is delayed.
DESK_EXPORT void Wnd_ActivateForOtherProgram(ZWND window);
DESK_EXPORT ZWND Wnd_GetActive();
// Enables or disables a window, everything inside it, and the windows that it owns. Disabled controls are
// gray.
DESK_EXPORT void Wnd_Enable(ZWND window, bool enable);
DESK_EXPORT bool Wnd_IsEnabled(ZWND window);
// If input is ignored, the window and its children receive no keys, no mouse events and no requests to close,
// but look the same as before. The windows that it owns still receive input.
DESK_EXPORT void Wnd_IgnoreInput(ZWND window, bool ignore);
DESK_EXPORT bool Wnd_IgnoresInput(ZWND window);
DESK_EXPORT void Wnd_AcceptDroppedFiles(ZWND window, bool accept);  // files are sent with WM_DROPFILES

// Sets the keyboard focus. This doesn't happen automatically when the user clicks a custom window. Menus
// never have the focus.
DESK_EXPORT void Wnd_SetFocus(ZWND window);
DESK_EXPORT ZWND Wnd_GetFocus();
// Redirects all mouse messages in this program to this window, except for those of the mouse wheel. This ends
// with `Wnd_ReleaseCapture`, or when the window receives WM_CANCELMODE.
DESK_EXPORT void Wnd_SetCapture(ZWND window);
DESK_EXPORT void Wnd_ReleaseCapture();
DESK_EXPORT ZWND Wnd_GetCapture();
// Sets the shape of the mouse pointer over the client area.
DESK_EXPORT void Wnd_SetCursor(ZWND window, Cursor cursor);
DESK_EXPORT Cursor Wnd_GetCursor(ZWND window);

// --- Painting ---

DESK_EXPORT void Wnd_Invalidate(ZWND window);
DESK_EXPORT void Wnd_Invalidate(ZWND window, const ZRECT& rect);
// Immediately paints all invalidated areas in the top-level window. Has no effect during WM_PAINT.
DESK_EXPORT void Wnd_PaintNow(ZWND window);
// Scrolls the client area, or a part of it, by moving its pixels. The newly exposed area is invalidated.
// Child windows don't move.
DESK_EXPORT void Wnd_Scroll(ZWND window, int32_t dx, int32_t dy);
DESK_EXPORT void Wnd_Scroll(ZWND window, int32_t dx, int32_t dy, const ZRECT& area);
// Suspends or resumes painting. While painting is suspended, the window and its children continue to display
// their last content. Resuming repaints them.
DESK_EXPORT void Wnd_SuspendPainting(ZWND window, bool suspend);
// Paints the whole client area on another surface, by sending WM_PAINT.
DESK_EXPORT void Wnd_PaintInto(ZWND window, ZDC surface);

// Sets the position of the caret, which blinks while the window has the focus. Input methods also use this
// position. An empty rectangle removes the caret. `Wnd_Scroll` doesn't move the caret.
DESK_EXPORT void Wnd_SetCaret(ZWND window, const ZRECT& rect);
DESK_EXPORT ZRECT Wnd_GetCaret(ZWND window);

// --- Scroll bars that a window has because of WS_HSCROLL and WS_VSCROLL ---

enum class Bar { kHorizontal, kVertical };

// The range of a scroll bar. `last` is the last position that the user can reach. `page` only determines the
// size of the thumb, and 0 stands for the default size.
struct ScrollRange {
  int32_t first = 0;
  int32_t last = 0;
  int32_t page = 0;

  bool operator==(const ScrollRange&) const = default;
};

// These functions control the scroll bars of a window. A scroll bar doesn't move by itself: it sends
// WM_HSCROLL or WM_VSCROLL, and the window then sets the new position. But while the user drags the thumb, it
// follows the mouse pointer.
DESK_EXPORT void Wnd_SetScrollRange(ZWND window, Bar bar, const ScrollRange& range);
DESK_EXPORT ScrollRange Wnd_GetScrollRange(ZWND window, Bar bar);
DESK_EXPORT void Wnd_SetScrollPosition(ZWND window, Bar bar, int32_t position);
DESK_EXPORT int32_t Wnd_GetScrollPosition(ZWND window, Bar bar);
DESK_EXPORT void Wnd_ShowScrollBar(ZWND window, Bar bar, bool show);

// The class of scroll bars that are separate windows. With the style `SBS_VERT`, such a scroll bar is
// vertical. The functions above also work for these scroll bars, and then ignore `bar`. A scroll bar of this
// class sends its messages to its parent, with its own handle in lparam.
constexpr char kScrollBarClass[] = "ScrollBar";
constexpr uint32_t SBS_VERT = 1;

// --- Tool tips ---

struct Tip {
  std::string text;  // plain text
  ZRECT area;        // the tip disappears when the mouse pointer leaves this part of the client area
  // Set only for a tip that shows the full text of a line that is cut off. This is the position of the line's
  // text, which the tip then covers exactly. Other tips are displayed next to the mouse pointer.
  std::optional<ZPOINT> textPosition;
};

// Sets a function that returns the tool tip for a point in the client area. It is called when the mouse
// pointer rests there.
DESK_EXPORT void Wnd_SetTipProvider(ZWND window, std::function<std::optional<Tip>(ZPOINT)> getTip);
DESK_EXPORT void Wnd_HideTip();

// --- Dragging ---

struct TrackStep {
  ZPOINT point;  // in the client area
  ZPOINT screenPoint;
  uint32_t modifiers = 0;  // flags from keys.h
};

struct TrackOptions {
  bool escapeCancels = true;
  // If this isn't 0, `onStep` is also called at this interval while the mouse doesn't move.
  int32_t repeatMilliseconds = 0;
};

enum class TrackEnd {
  kReleased,
  kCancelled,  // Escape was pressed, `onStep` returned false, or the window no longer exists
  kLost,       // a dialog, another window or another program has taken over the mouse
};

// Tracks a drag. This function must be called while a mouse button is pressed. Until the button is released,
// all mouse and keyboard input belongs to the drag, and the window receives no message when the button is
// released.
//
// `onStep` is called for each mouse movement, for each change of the modifier keys, and when the button is
// released. If it returns false, the drag is canceled. If the button has already been released when this
// function is called, `onStep` is called once, and the result is `kReleased`.
DESK_EXPORT TrackEnd Wnd_TrackDrag(ZWND window, const std::function<bool(const TrackStep&)>& onStep,
                                   const TrackOptions& options = {});

// Displays an outline in front of all windows while the user drags something. The outline disappears when
// this object is destroyed. Rectangles are in screen coordinates.
class DESK_EXPORT Overlay {
 public:
  explicit Overlay(ZWND owner);
  ~Overlay();

  // Each of these functions replaces the previous outline.
  void ShowFrame(const ZRECT& rect, int32_t thickness);
  void ShowBars(std::span<const ZRECT> bars);
  void Hide();

 private:
  struct Widgets;
  std::unique_ptr<Widgets> widgets_;
};

}  // namespace desk
