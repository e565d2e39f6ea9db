// The messages that windows receive, and what their two parameters contain. A window procedure returns 0
// unless a comment says otherwise. It passes all messages that it doesn't handle to `Wnd_CallDefault`, whose
// behavior is called "the default" here.
#pragma once

#include "platform/desk/types.h"

namespace desk {

// --- Creating and destroying ---
constexpr uint32_t WM_CREATE = 0x0001;     // lparam: `const WindowSpec*`. Returning -1 cancels the creation
constexpr uint32_t WM_DESTROY = 0x0002;    // the children still exist; also sent if the creation failed
constexpr uint32_t WM_NCDESTROY = 0x0082;  // the last message; the children no longer exist
constexpr uint32_t WM_CLOSE = 0x0010;      // the user wants to close the window. The default closes it
constexpr uint32_t WM_QUERYENDSESSION = 0x0011;  // nonzero (the default) allows the desktop session to end

// --- State ---
constexpr uint32_t WM_MOVE = 0x0003;  // lparam: the new position, see `GetPointParam`
constexpr uint32_t WM_SIZE = 0x0005;  // lparam: client area size, see `GetSizeParam`. Also follows WM_CREATE
// Sent to a top-level window. wparam: 1 if it becomes active, 0 if it becomes inactive; lparam: the window
// that is active now.
constexpr uint32_t WM_ACTIVATE = 0x0006;
constexpr uint32_t WM_SETFOCUS = 0x0007;        // wparam: the window that had the focus before
constexpr uint32_t WM_KILLFOCUS = 0x0008;       // wparam: the window that receives the focus
constexpr uint32_t WM_ENABLE = 0x000A;          // wparam: 1 if the window is now enabled, otherwise 0
constexpr uint32_t WM_SYSCOLORCHANGE = 0x0015;  // the palette or style has changed; a repaint follows
constexpr uint32_t WM_SHOWWINDOW = 0x0018;      // wparam: 1 if the window is now visible, otherwise 0
// Sent to all top-level windows. wparam: 1 if the program becomes active, otherwise 0.
constexpr uint32_t WM_ACTIVATEAPP = 0x001C;

// Sent once for each rectangle that must be painted. `GetPaintSurface` returns the surface from wparam, and
// `GetPaintRect` returns the rectangle from lparam. The surface is clipped to the rectangle, and the
// background of the window class has already been drawn.
constexpr uint32_t WM_PAINT = 0x000F;

// --- Text and editing. Qt's text fields support these messages too ---
constexpr uint32_t WM_SETTEXT = 0x000C;  // lparam: `const char*`
// wparam: the size of the buffer; lparam: the buffer. Returns the number of characters copied.
constexpr uint32_t WM_GETTEXT = 0x000D;
constexpr uint32_t WM_GETTEXTLENGTH = 0x000E;
constexpr uint32_t WM_SETFONT = 0x0030;  // wparam: `const Font*`; lparam: nonzero to repaint
constexpr uint32_t WM_CUT = 0x0300;
constexpr uint32_t WM_COPY = 0x0301;
constexpr uint32_t WM_PASTE = 0x0302;
constexpr uint32_t WM_CLEAR = 0x0303;
constexpr uint32_t WM_UNDO = 0x0304;
constexpr uint32_t EM_CANUNDO = 0x00C6;  // returns nonzero if the user has changed the text

// --- Keys ---
// wparam: the virtual-key code (see keys.h). lparam: 1 in the low word, and `kKeyRepeated` if the user holds
// the key down. If the key produces a character, WM_CHAR follows WM_KEYDOWN. For Tab, Enter and Escape, it
// only follows if the window handles WM_KEYDOWN. If the window passes both messages to `Wnd_CallDefault`, the
// key goes to the dialog or the parent.
constexpr uint32_t WM_KEYDOWN = 0x0100;
constexpr uint32_t WM_KEYUP = 0x0101;
// wparam: the character in Windows-1252, or in Unicode if the window class has requested this. lparam: as for
// WM_KEYDOWN. The only control characters are 8, 9, 13 and 27. Keys that are pressed with Ctrl or Alt don't
// produce a character.
constexpr uint32_t WM_CHAR = 0x0102;
// Sent if the user presses a key together with Alt, and neither the menu bar nor a mnemonic in the dialog
// uses it.
constexpr uint32_t WM_SYSKEYDOWN = 0x0104;
constexpr uint32_t WM_SYSKEYUP = 0x0105;
constexpr intptr_t kKeyRepeated = 1 << 30;

// Asks a control whether it wants to receive keys that its dialog usually handles, such as Tab. The control
// returns a combination of the values below. It always receives arrow keys and characters.
constexpr uint32_t WM_GETDLGCODE = 0x0087;
constexpr intptr_t DLGC_WANTARROWS = 0x01;
constexpr intptr_t DLGC_WANTTAB = 0x02;
constexpr intptr_t DLGC_WANTALLKEYS = 0x04;  // Tab, Enter and Escape
constexpr intptr_t DLGC_WANTCHARS = 0x80;

// --- Mouse. wparam: MK_ flags; lparam: position in the client area, see `GetPointParam` ---
// WM_MOUSEMOVE is sent with and without a pressed button. While a button is pressed, all mouse messages go to
// the window in which it was pressed.
constexpr uint32_t WM_MOUSEMOVE = 0x0200;
constexpr uint32_t WM_LBUTTONDOWN = 0x0201;
constexpr uint32_t WM_LBUTTONUP = 0x0202;
constexpr uint32_t WM_LBUTTONDBLCLK = 0x0203;  // replaces the second WM_LBUTTONDOWN
constexpr uint32_t WM_RBUTTONDOWN = 0x0204;
constexpr uint32_t WM_RBUTTONUP = 0x0205;
constexpr uint32_t WM_RBUTTONDBLCLK = 0x0206;
constexpr uint32_t WM_MBUTTONDOWN = 0x0207;
constexpr uint32_t WM_MBUTTONUP = 0x0208;
constexpr uint32_t WM_MBUTTONDBLCLK = 0x0209;
// Sent to the window under the mouse pointer. The default passes these messages on to the parent.
// `GetWheelDelta` returns the movement from wparam: 120 for each notch, but much less for a touchpad.
// Positive values mean away from the user, or to the right for WM_MOUSEHWHEEL.
constexpr uint32_t WM_MOUSEWHEEL = 0x020A;
constexpr uint32_t WM_MOUSEHWHEEL = 0x020E;
constexpr int32_t kWheelNotch = 120;
constexpr uint32_t WM_MOUSELEAVE = 0x02A3;
// Sent to the window that has captured the mouse, if a dialog, a menu or another program takes the mouse away
// from it.
constexpr uint32_t WM_CANCELMODE = 0x001F;
constexpr uint32_t WM_CAPTURECHANGED = 0x0215;  // lparam: the window that has now captured the mouse
// wparam: the window that was clicked. lparam: the position on the screen (see `GetPointParam`), or (-1, -1)
// if the user pressed a key to open the menu. The default passes the message on to the parent.
constexpr uint32_t WM_CONTEXTMENU = 0x007B;

constexpr uintptr_t MK_LBUTTON = 0x01;
constexpr uintptr_t MK_RBUTTON = 0x02;
constexpr uintptr_t MK_SHIFT = 0x04;
constexpr uintptr_t MK_CONTROL = 0x08;
constexpr uintptr_t MK_MBUTTON = 0x10;

// --- Scrolling ---
// wparam: an SB_ code in the low word, and the position in the higher bits (see `GetScrollPosition`).
constexpr uint32_t WM_HSCROLL = 0x0114;
constexpr uint32_t WM_VSCROLL = 0x0115;
// Sent if there is nothing to scroll. The window returns the color that is displayed instead of the scroll
// bar, or 0 for the background color of lists.
constexpr uint32_t WM_CTLCOLORSCROLLBAR = 0x0137;
constexpr uint32_t SB_LINEUP = 0;  // also one step to the left
constexpr uint32_t SB_LINEDOWN = 1;
constexpr uint32_t SB_PAGEUP = 2;
constexpr uint32_t SB_PAGEDOWN = 3;
constexpr uint32_t SB_THUMBPOSITION = 4;  // the user released the thumb, or moved it in a single step
constexpr uint32_t SB_THUMBTRACK = 5;     // the user is dragging the thumb
constexpr uint32_t SB_TOP = 6;
constexpr uint32_t SB_BOTTOM = 7;
constexpr uint32_t SB_ENDSCROLL = 8;

// --- Others ---
constexpr uint32_t WM_NOTIFY = 0x004E;
constexpr uint32_t WM_HELP = 0x0053;
constexpr uint32_t WM_INITDIALOG = 0x0110;
constexpr uint32_t WM_COMMAND = 0x0111;    // wparam: `CombineWords`(ID, code); lparam: the control or null
constexpr uint32_t WM_TIMER = 0x0113;      // wparam: the ID of the timer
constexpr uint32_t WM_DROPFILES = 0x0233;  // wparam: `const std::vector<std::string>*`, the paths
constexpr uint32_t WM_USER = 0x0400;

constexpr uint16_t LowWord(uintptr_t value) {
  return static_cast<uint16_t>(value);
}
constexpr uint16_t HighWord(uintptr_t value) {
  return static_cast<uint16_t>(value >> 16);
}
constexpr uintptr_t CombineWords(uint32_t lowWord, uint32_t highWord) {
  return (lowWord & 0xFFFF) | (highWord & 0xFFFF) << 16;
}

constexpr intptr_t MakePointParam(ZPOINT point) {
  return static_cast<intptr_t>(CombineWords(point.x, point.y));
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
// The position has 32 bits, so it takes up more than the high word.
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
