// Windows: own ones, made by the name of a class whose procedure gets their messages, and the toolkit's
// widgets, for which the same functions work. After every message sent and every callback, a window may be
// gone: ask `Wnd_Exists`.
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
  kSizeNorthWest,  // and south-east
  kSizeNorthEast,  // and south-west
  kSplitColumns,   // over an upright bar
  kSplitRows,
};

// --- Classes and life ---

struct WindowClass {
  std::string name;  // compared without case
  ZWNDPROC procedure = nullptr;
  // What lies under the window's own painting. With `kNone` the parent shows through, and scrolling repaints
  // all.
  SystemColor background = SystemColor::kWindow;
  Cursor cursor = Cursor::kArrow;
  bool wantsUnicode = false;  // WM_CHAR brings Unicode; else what the code page lacks is refused with a beep
};

// A class of that name is replaced; its windows keep their procedure. Needs no display and starts nothing.
DESK_EXPORT void Wnd_RegisterClass(const WindowClass& windowClass);
DESK_EXPORT void Wnd_UnregisterClass(std::string_view name);
DESK_EXPORT bool Wnd_IsClassRegistered(std::string_view name);

// Style bits, as stored dialogs have them. The low word is the class's own.
constexpr uint32_t WS_TABSTOP = 0x00010000;
constexpr uint32_t WS_GROUP = 0x00020000;
constexpr uint32_t WS_HSCROLL = 0x00100000;
constexpr uint32_t WS_VSCROLL = 0x00200000;
constexpr uint32_t WS_BORDER = 0x00800000;  // the style's frame, outside the client area
constexpr uint32_t WS_DISABLED = 0x08000000;
constexpr uint32_t WS_VISIBLE = 0x10000000;
constexpr uint32_t WS_CHILD = 0x40000000;  // says nothing: the kind does

enum class WindowKind {
  kChild,          // inside its parent; without a parent it is a top-level window
  kTopLevel,       // with the desktop's title bar; the parent, if any, owns it
  kTool,           // with a small title bar, above its owner
  kFramelessTool,  // the same without any frame; showing it does not activate it
  kPopup,          // frameless, takes all input, and gets WM_CLOSE at a click outside
  kSplash,
};

struct WindowSpec {
  std::string_view className;
  std::string_view text;
  uint32_t style = WS_VISIBLE;
  ZRECT rect;  // in the parent's client area; for the other kinds on the screen, without the desktop's frame
  ZWND parent = nullptr;
  int32_t id = 0;
  void* param = nullptr;  // for WM_CREATE
  WindowKind kind = WindowKind::kChild;
};

// Null when the class is unknown, the parent gone or WM_CREATE refuses.
DESK_EXPORT ZWND Wnd_Create(const WindowSpec& spec);
// Also its children and what it owns. The handle dies at once, even inside the window's own procedure.
DESK_EXPORT void Wnd_Destroy(ZWND window);
DESK_EXPORT bool Wnd_Exists(ZWND window);

// --- Messages ---

// An exception that leaves a procedure is written to the standard error and the answer is 0 (-1 for
// WM_CREATE).
DESK_EXPORT intptr_t Wnd_Send(ZWND window, uint32_t message, uintptr_t wparam = 0, intptr_t lparam = 0);
// From any thread. Messages arrive in the order of posting; those for a window that is gone by then are
// dropped.
DESK_EXPORT void Wnd_Post(ZWND window, uint32_t message, uintptr_t wparam = 0, intptr_t lparam = 0);
DESK_EXPORT intptr_t Wnd_CallDefault(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);
// Sends WM_COMMAND with the control's number and `code` to the nearest window above it that has a procedure.
DESK_EXPORT intptr_t Wnd_NotifyParent(ZWND control, uint32_t code);

// WM_TIMER until it is killed; setting it again starts it anew.
DESK_EXPORT void Wnd_SetTimer(ZWND window, uintptr_t id, int32_t milliseconds);
DESK_EXPORT void Wnd_KillTimer(ZWND window, uintptr_t id);

// --- What a window has ---

// The procedure's instance record.
DESK_EXPORT void Wnd_SetData(ZWND window, void* data);
DESK_EXPORT void* Wnd_GetData(ZWND window);
template <class Instance>
Instance* Wnd_GetDataAs(ZWND window) {
  return static_cast<Instance*>(Wnd_GetData(window));
}
// Values that others hang on a window; 0 when there is none.
DESK_EXPORT void Wnd_SetProperty(ZWND window, std::string_view name, uintptr_t value);
DESK_EXPORT uintptr_t Wnd_GetProperty(ZWND window, std::string_view name);

// Every text field of the toolkit is an "Edit", a combo box a "ComboBox".
DESK_EXPORT std::string Wnd_GetClass(ZWND window);
DESK_EXPORT bool Wnd_IsClass(ZWND window, std::string_view name);
DESK_EXPORT uint32_t Wnd_GetStyle(ZWND window);  // as it was made
// A control's or dialog's number, which is its widget's object name.
DESK_EXPORT int32_t Wnd_GetId(ZWND window);
DESK_EXPORT void Wnd_SetId(ZWND window, int32_t id);
// Through WM_SETTEXT and WM_GETTEXT: the text of a field, label or button, else the title.
DESK_EXPORT void Wnd_SetText(ZWND window, std::string_view text);
DESK_EXPORT std::string Wnd_GetText(ZWND window);
DESK_EXPORT void Wnd_SetFont(ZWND window, const Font& font);  // through WM_SETFONT
DESK_EXPORT Font Wnd_GetFont(ZWND window);                    // the desktop's until one is set
DESK_EXPORT void Wnd_SetIcon(ZWND window, const Picture& icon);

// --- The tree ---

// The nearest window above that has a procedure or is top-level, so that boxes which only lay out don't
// count. For a top-level window, its owner.
DESK_EXPORT ZWND Wnd_GetParent(ZWND window);
DESK_EXPORT ZWND Wnd_GetTopLevel(ZWND window);
// It keeps its place, and is shown when it was.
DESK_EXPORT void Wnd_SetParent(ZWND window, ZWND parent);
// Whether `window` is `ancestor` or lies inside it.
DESK_EXPORT bool Wnd_IsWithin(ZWND window, ZWND ancestor);
// The direct children, bottom first; for null the top-level windows.
DESK_EXPORT std::vector<ZWND> Wnd_Children(ZWND parent);
// At any depth, but not in windows that it only owns.
DESK_EXPORT ZWND Wnd_FindById(ZWND parent, int32_t id);
// The same; for null in all windows.
DESK_EXPORT std::vector<ZWND> Wnd_FindByClass(ZWND parent, std::string_view className);
DESK_EXPORT ZWND Wnd_FindAt(ZPOINT screenPoint);

// --- Place ---

// WM_SIZE comes before this returns, also for a hidden window.
DESK_EXPORT void Wnd_Move(ZWND window, const ZRECT& rect);
DESK_EXPORT ZRECT Wnd_GetRect(ZWND window);  // as `Wnd_Move` takes it
DESK_EXPORT ZRECT Wnd_GetScreenRect(ZWND window);
DESK_EXPORT ZRECT Wnd_GetClientRect(ZWND window);  // from (0, 0), without frame and scroll bars
DESK_EXPORT ZPOINT Wnd_ToScreen(ZWND window, ZPOINT clientPoint);
DESK_EXPORT ZPOINT Wnd_FromScreen(ZWND window, ZPOINT screenPoint);
DESK_EXPORT ZRECT Wnd_ToScreen(ZWND window, const ZRECT& clientRect);
// What the client area of an own window asks of a dialog's rows and columns.
DESK_EXPORT void Wnd_SetPreferredSize(ZWND window, ZSIZE preferred, ZSIZE minimum = {});
DESK_EXPORT ZSIZE Wnd_GetPreferredSize(ZWND window);  // of the whole window

// --- State ---

DESK_EXPORT void Wnd_Show(ZWND window, bool show = true);
DESK_EXPORT bool Wnd_IsVisible(ZWND window);  // it and all above it
DESK_EXPORT void Wnd_Raise(ZWND window);
// Brings its top-level window to the front, also from being minimised.
DESK_EXPORT void Wnd_Activate(ZWND window);
// The same for what the user has opened in another program, unless he goes on typing there. Takes a moment,
// in which windows only paint.
DESK_EXPORT void Wnd_ActivateForOtherProgram(ZWND window);
DESK_EXPORT ZWND Wnd_GetActive();
// Greys it and all within it; the toolkit counts owned windows among those.
DESK_EXPORT void Wnd_Enable(ZWND window, bool enable);
DESK_EXPORT bool Wnd_IsEnabled(ZWND window);
// It and its children take no keys, mouse or request to close, and look as before. Owned windows go on
// working.
DESK_EXPORT void Wnd_IgnoreInput(ZWND window, bool ignore);
DESK_EXPORT bool Wnd_IgnoresInput(ZWND window);
DESK_EXPORT void Wnd_AcceptDroppedFiles(ZWND window, bool accept);  // WM_DROPFILES

// A click gives an own window no focus by itself. Menus never have it.
DESK_EXPORT void Wnd_SetFocus(ZWND window);
DESK_EXPORT ZWND Wnd_GetFocus();
// All mouse messages over the program's windows go to this one.
DESK_EXPORT void Wnd_SetCapture(ZWND window);
DESK_EXPORT void Wnd_ReleaseCapture();
DESK_EXPORT ZWND Wnd_GetCapture();
// The pointer's shape over the client area, until another is set.
DESK_EXPORT void Wnd_SetCursor(ZWND window, Cursor cursor);
DESK_EXPORT Cursor Wnd_GetCursor(ZWND window);

// --- Painting ---

DESK_EXPORT void Wnd_Invalidate(ZWND window);
DESK_EXPORT void Wnd_Invalidate(ZWND window, const ZRECT& rect);
// Paints now what is invalid in its top-level window. Inside WM_PAINT it does nothing.
DESK_EXPORT void Wnd_PaintNow(ZWND window);
// Moves the pixels of the client area, or of a part of it, and invalidates what that uncovers. Children stay.
DESK_EXPORT void Wnd_Scroll(ZWND window, int32_t dx, int32_t dy);
DESK_EXPORT void Wnd_Scroll(ZWND window, int32_t dx, int32_t dy, const ZRECT& area);
// While it is suspended, the last picture of the window and its children stays. Resuming repaints.
DESK_EXPORT void Wnd_SuspendPainting(ZWND window, bool suspend);
// Sends WM_PAINT for the whole client area with another surface.
DESK_EXPORT void Wnd_PaintInto(ZWND window, ZDC surface);

// The caret blinks over the painting, while the window has the focus. Its place also goes to the input
// method. An empty rectangle removes it. `Wnd_Scroll` does not move it.
DESK_EXPORT void Wnd_SetCaret(ZWND window, const ZRECT& rect);
DESK_EXPORT ZRECT Wnd_GetCaret(ZWND window);

// --- The scroll bars of WS_HSCROLL and WS_VSCROLL ---

enum class Bar { kHorizontal, kVertical };

// `last` is the last position that can be reached; `page` only sizes the thumb, and 0 leaves that to the
// style.
struct ScrollRange {
  int32_t first = 0;
  int32_t last = 0;
  int32_t page = 0;

  bool operator==(const ScrollRange&) const = default;
};

// A bar only reports what the user asks for, with WM_HSCROLL and WM_VSCROLL: the window sets the position.
// While the thumb is held, it stays under the pointer.
DESK_EXPORT void Wnd_SetScrollRange(ZWND window, Bar bar, const ScrollRange& range);
DESK_EXPORT ScrollRange Wnd_GetScrollRange(ZWND window, Bar bar);
DESK_EXPORT void Wnd_SetScrollPosition(ZWND window, Bar bar, int32_t position);
DESK_EXPORT int32_t Wnd_GetScrollPosition(ZWND window, Bar bar);
DESK_EXPORT void Wnd_ShowScrollBar(ZWND window, Bar bar, bool show);

// A scroll bar that is a window of its own, upright with the style bit `SBS_VERT`. The functions above work
// on it whichever bar they name; its messages go to its parent, with its handle as lparam.
constexpr char kScrollBarClass[] = "ScrollBar";
constexpr uint32_t SBS_VERT = 1;

// --- Tool tips ---

struct Tip {
  std::string text;  // plain
  ZRECT area;        // it goes away when the pointer leaves this part of the client area
  std::optional<ZPOINT>
      textPosition;  // of its text, to lie over a line that is cut off; else it is beside the pointer
};

// Asked when the pointer rests over the client area.
DESK_EXPORT void Wnd_SetTipProvider(ZWND window, std::function<std::optional<Tip>(ZPOINT)> getTip);
DESK_EXPORT void Wnd_HideTip();

// --- Dragging ---

struct TrackStep {
  ZPOINT point;  // in the client area
  ZPOINT screenPoint;
  uint32_t modifiers = 0;  // keys.h
};

struct TrackOptions {
  bool escapeCancels = true;
  int32_t repeatMilliseconds = 0;  // when not 0, the step also comes this often while the mouse rests
};

enum class TrackEnd {
  kReleased,
  kCancelled,  // by Escape, by the step, or because the window is gone
  kLost,       // a dialog, another window or another program took the mouse
};

// Called while a button is down: takes mouse and keys until it goes up. `step` gets every move, every change
// of the modifiers and the place of the release, and answers whether to go on. The window gets no message of
// the release. When no button is down, the step comes once and the drag counts as released.
DESK_EXPORT TrackEnd Wnd_TrackDrag(ZWND window, const std::function<bool(const TrackStep&)>& onStep,
                                   const TrackOptions& options = {});

// The outline of a drag, above all windows, for as long as this lives. Rectangles are on the screen.
class DESK_EXPORT Overlay {
 public:
  explicit Overlay(ZWND owner);
  ~Overlay();

  // Each replaces what was shown.
  void ShowFrame(const ZRECT& rect, int32_t thickness);
  void ShowBars(std::span<const ZRECT> bars);
  void Hide();

 private:
  struct Widgets;
  std::unique_ptr<Widgets> widgets_;
};

}  // namespace desk
