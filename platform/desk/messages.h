// The messages of windows, with their usual numbers, and what their two parameters hold. A procedure answers
// 0 unless something else is said, and hands what it does not deal with to `Wnd_Default`.
#pragma once

#include "platform/desk/types.h"

namespace desk {

// --- Life ---
constexpr uint32_t WM_CREATE = 0x0001;     // lparam: the `const WindowSpec*`. -1 fails the creation
constexpr uint32_t WM_DESTROY = 0x0002;    // the children still exist; also sent when the creation failed
constexpr uint32_t WM_NCDESTROY = 0x0082;  // the last message; the children are gone
constexpr uint32_t WM_CLOSE = 0x0010;      // the user wants it closed; the default does so
constexpr uint32_t WM_QUERYENDSESSION = 0x0011;  // nonzero (the default) lets the desktop's session end

// --- State ---
constexpr uint32_t WM_MOVE = 0x0003;       // lparam: `PointOf`
constexpr uint32_t WM_SIZE = 0x0005;       // lparam: `SizeOf`, the client area. Follows WM_CREATE too
constexpr uint32_t WM_ACTIVATE = 0x0006;   // top-level windows. wparam: 1 or 0; lparam: the active window
constexpr uint32_t WM_SETFOCUS = 0x0007;   // wparam: the window that had it
constexpr uint32_t WM_KILLFOCUS = 0x0008;  // wparam: the window that gets it
constexpr uint32_t WM_ENABLE = 0x000A;     // wparam: 1 or 0
constexpr uint32_t WM_SYSCOLORCHANGE = 0x0015;  // palette or style have changed; a repaint follows by itself
constexpr uint32_t WM_SHOWWINDOW = 0x0018;      // wparam: 1 or 0
constexpr uint32_t WM_ACTIVATEAPP = 0x001C;     // top-level windows. wparam: 1 or 0

// wparam: the `ZDC`; lparam: the `const ZRECT*` to paint, to which the surface is clipped and which has the
// class's background already. It comes once for each rectangle of what is invalid. See `SurfaceOf` and
// `RectOf`.
constexpr uint32_t WM_PAINT = 0x000F;

// --- Sent by hosts. The default does them for the toolkit's fields too ---
constexpr uint32_t WM_SETTEXT = 0x000C;  // lparam: `const char*`
constexpr uint32_t WM_GETTEXT =
    0x000D;  // wparam: the buffer's size; lparam: the buffer. Answers the length copied
constexpr uint32_t WM_GETTEXTLENGTH = 0x000E;
constexpr uint32_t WM_SETFONT = 0x0030;  // wparam: `const Font*`; lparam: nonzero to repaint
constexpr uint32_t WM_CUT = 0x0300;
constexpr uint32_t WM_COPY = 0x0301;
constexpr uint32_t WM_PASTE = 0x0302;
constexpr uint32_t WM_CLEAR = 0x0303;
constexpr uint32_t WM_UNDO = 0x0304;
constexpr uint32_t EM_CANUNDO = 0x00C6;  // nonzero when the user has changed the text

// --- Keys ---
// wparam: the key (keys.h); lparam: the repeat count 1 in the low word, and `kKeyRepeated`. A key that is
// handed to `Wnd_Default` goes on to the dialog or the parent, unless its WM_CHAR is dealt with. For Tab,
// Enter and Escape WM_KEYDOWN alone decides: when it is handed on, no WM_CHAR follows.
constexpr uint32_t WM_KEYDOWN = 0x0100;
constexpr uint32_t WM_KEYUP = 0x0101;
// wparam: the character, or its Unicode when the class asks for that; lparam as above. Of the control
// characters come 8, 9, 13 and 27, and none with Ctrl.
constexpr uint32_t WM_CHAR = 0x0102;
constexpr uint32_t WM_SYSKEYDOWN = 0x0104;  // with Alt; the menu bar and a dialog's mnemonics come first
constexpr uint32_t WM_SYSKEYUP = 0x0105;
constexpr intptr_t kKeyRepeated = 1 << 30;

// Which of the keys that a dialog works with the window wants. Arrows and characters always come to it.
constexpr uint32_t WM_GETDLGCODE = 0x0087;
constexpr intptr_t DLGC_WANTARROWS = 0x01;
constexpr intptr_t DLGC_WANTTAB = 0x02;
constexpr intptr_t DLGC_WANTALLKEYS = 0x04;  // Tab, Enter and Escape
constexpr intptr_t DLGC_WANTCHARS = 0x80;

// --- Mouse. wparam: MK_ flags; lparam: `PointOf`, in the client area ---
// Moves come with and without a button. From a press to its release all goes to the window that was pressed.
constexpr uint32_t WM_MOUSEMOVE = 0x0200;
constexpr uint32_t WM_LBUTTONDOWN = 0x0201;
constexpr uint32_t WM_LBUTTONUP = 0x0202;
constexpr uint32_t WM_LBUTTONDBLCLK = 0x0203;  // in the place of the second press
constexpr uint32_t WM_RBUTTONDOWN = 0x0204;
constexpr uint32_t WM_RBUTTONUP = 0x0205;
constexpr uint32_t WM_RBUTTONDBLCLK = 0x0206;
constexpr uint32_t WM_MBUTTONDOWN = 0x0207;
constexpr uint32_t WM_MBUTTONUP = 0x0208;
constexpr uint32_t WM_MBUTTONDBLCLK = 0x0209;
// To the window under the pointer; the default hands it to the parent. The high word of wparam is `WheelOf`:
// 120 a notch, far less from a touchpad, positive away from the user or, for the second, to the right.
constexpr uint32_t WM_MOUSEWHEEL = 0x020A;
constexpr uint32_t WM_MOUSEHWHEEL = 0x020E;
constexpr int32_t kWheelNotch = 120;
constexpr uint32_t WM_MOUSELEAVE = 0x02A3;
constexpr uint32_t WM_CANCELMODE =
    0x001F;  // a dialog, a menu or another program takes the captured mouse away
constexpr uint32_t WM_CAPTURECHANGED = 0x0215;  // lparam: the window that has it now
// wparam: the window clicked; lparam: `PointOf` on the screen, (-1, -1) from the keyboard. The default hands
// it to the parent.
constexpr uint32_t WM_CONTEXTMENU = 0x007B;

constexpr uintptr_t MK_LBUTTON = 0x01;
constexpr uintptr_t MK_RBUTTON = 0x02;
constexpr uintptr_t MK_SHIFT = 0x04;
constexpr uintptr_t MK_CONTROL = 0x08;
constexpr uintptr_t MK_MBUTTON = 0x10;

// --- Scrolling. wparam: an SB_ code in the low word, `ScrollPositionOf` above it; see `ScrollParam` ---
constexpr uint32_t WM_HSCROLL = 0x0114;
constexpr uint32_t WM_VSCROLL = 0x0115;
// The colour for the place of a bar that has nothing to scroll; 0 is the ground of lists.
constexpr uint32_t WM_CTLCOLORSCROLLBAR = 0x0137;
constexpr uint32_t SB_LINEUP = 0;  // or left
constexpr uint32_t SB_LINEDOWN = 1;
constexpr uint32_t SB_PAGEUP = 2;
constexpr uint32_t SB_PAGEDOWN = 3;
constexpr uint32_t SB_THUMBPOSITION = 4;  // the thumb was let go, or set at a stroke
constexpr uint32_t SB_THUMBTRACK = 5;     // the thumb is being dragged
constexpr uint32_t SB_TOP = 6;
constexpr uint32_t SB_BOTTOM = 7;
constexpr uint32_t SB_ENDSCROLL = 8;

// --- Others ---
constexpr uint32_t WM_NOTIFY = 0x004E;
constexpr uint32_t WM_HELP = 0x0053;
constexpr uint32_t WM_INITDIALOG = 0x0110;
constexpr uint32_t WM_COMMAND = 0x0111;    // wparam: `MakeWords`(number, code); lparam: the control or null
constexpr uint32_t WM_TIMER = 0x0113;      // wparam: the timer's number
constexpr uint32_t WM_DROPFILES = 0x0233;  // wparam: `const std::vector<std::string>*`, the paths
constexpr uint32_t WM_USER = 0x0400;

constexpr uint16_t LowWord(uintptr_t value) {
  return static_cast<uint16_t>(value);
}
constexpr uint16_t HighWord(uintptr_t value) {
  return static_cast<uint16_t>(value >> 16);
}
constexpr uintptr_t MakeWords(uint32_t low, uint32_t high) {
  return (low & 0xFFFF) | (high & 0xFFFF) << 16;
}

constexpr intptr_t MakePointParam(ZPOINT point) {
  return static_cast<intptr_t>(MakeWords(point.x, point.y));
}
constexpr ZPOINT GetPointParam(intptr_t lparam) {
  return {static_cast<int16_t>(LowWord(lparam)), static_cast<int16_t>(HighWord(lparam))};
}
constexpr ZSIZE GetSizeParam(intptr_t lparam) {
  return {LowWord(lparam), HighWord(lparam)};
}
constexpr int32_t GetWheelDelta(uintptr_t wparam) {
  return static_cast<int16_t>(HighWord(wparam));
}
// The position keeps all its 32 bits.
constexpr uintptr_t MakeScrollParam(uint32_t code, int32_t position = 0) {
  return code | uintptr_t{static_cast<uint32_t>(position)} << 16;
}
constexpr int32_t GetScrollPosition(uintptr_t wparam) {
  return static_cast<int32_t>(wparam >> 16);
}
inline ZDC GetPaintSurface(uintptr_t wparam) {
  return reinterpret_cast<ZDC>(wparam);
}
inline const ZRECT& GetPaintRect(intptr_t lparam) {
  return *reinterpret_cast<const ZRECT*>(lparam);
}

}  // namespace desk
