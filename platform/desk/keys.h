// Keys and their virtual-key codes, which are also stored in settings. For letters and digits, the code is
// the uppercase character.
#pragma once

#include <functional>
#include <string>

#include "platform/desk/types.h"

namespace desk {

constexpr uint32_t VK_LBUTTON = 0x01, VK_RBUTTON = 0x02, VK_MBUTTON = 0x04;
constexpr uint32_t VK_BACK = 0x08, VK_TAB = 0x09, VK_CLEAR = 0x0C, VK_RETURN = 0x0D;
constexpr uint32_t VK_SHIFT = 0x10, VK_CONTROL = 0x11, VK_MENU = 0x12;  // VK_MENU is the Alt key
constexpr uint32_t VK_PAUSE = 0x13, VK_CAPITAL = 0x14, VK_ESCAPE = 0x1B, VK_SPACE = 0x20;
constexpr uint32_t VK_PRIOR = 0x21, VK_NEXT = 0x22, VK_END = 0x23, VK_HOME = 0x24;
constexpr uint32_t VK_LEFT = 0x25, VK_UP = 0x26, VK_RIGHT = 0x27, VK_DOWN = 0x28;
constexpr uint32_t VK_SNAPSHOT = 0x2C, VK_INSERT = 0x2D, VK_DELETE = 0x2E, VK_HELP = 0x2F, VK_APPS = 0x5D;
constexpr uint32_t VK_NUMPAD0 = 0x60, VK_NUMPAD9 = 0x69;
constexpr uint32_t VK_MULTIPLY = 0x6A, VK_ADD = 0x6B, VK_SUBTRACT = 0x6D, VK_DECIMAL = 0x6E, VK_DIVIDE = 0x6F;
constexpr uint32_t VK_F1 = 0x70, VK_F2 = 0x71, VK_F3 = 0x72, VK_F4 = 0x73, VK_F5 = 0x74, VK_F6 = 0x75;
constexpr uint32_t VK_F7 = 0x76, VK_F8 = 0x77, VK_F9 = 0x78, VK_F10 = 0x79, VK_F11 = 0x7A, VK_F12 = 0x7B;
constexpr uint32_t VK_F24 = 0x87, VK_NUMLOCK = 0x90, VK_SCROLL = 0x91;
constexpr uint32_t VK_BROWSER_BACK = 0xA6, VK_BROWSER_FORWARD = 0xA7;
// On an American keyboard, these are the keys ; = , - . / ` [ \ ] '
constexpr uint32_t VK_OEM_1 = 0xBA, VK_OEM_PLUS = 0xBB, VK_OEM_COMMA = 0xBC, VK_OEM_MINUS = 0xBD;
constexpr uint32_t VK_OEM_PERIOD = 0xBE, VK_OEM_2 = 0xBF, VK_OEM_3 = 0xC0, VK_OEM_4 = 0xDB, VK_OEM_5 = 0xDC;
constexpr uint32_t VK_OEM_6 = 0xDD, VK_OEM_7 = 0xDE;

// The modifier keys that are pressed together with another key. Key tables store the same bits. There is no
// bit for AltGr.
constexpr uint32_t kShiftModifier = 0x04;
constexpr uint32_t kCtrlModifier = 0x08;
constexpr uint32_t kAltModifier = 0x10;

struct Keystroke {
  uint32_t key = 0;
  uint32_t modifiers = 0;

  bool operator==(const Keystroke&) const = default;
};

// Returns the modifier keys that were pressed when the current input event occurred.
DESK_EXPORT uint32_t Key_Modifiers();
// Reports whether a key is pressed. Only works for Shift, Ctrl, Alt and the mouse buttons.
DESK_EXPORT bool Key_IsDown(uint32_t key);

// Returns the character on a key if it differs from the one on an American keyboard. For example, VK_OEM_3 is
// "Ö" on a German keyboard. Returns an empty string if the character is the same, or if it isn't known yet
// which keyboard the user has.
DESK_EXPORT std::string Key_Label(uint32_t key);

// The class of a field in which the user chooses a key, for example for a shortcut. The user presses the key,
// and the field displays its name. Tab, Enter and Escape without Ctrl or Alt work as in any other dialog
// field. Backspace and Delete without modifiers clear the field. Whenever the user chooses a key or clears
// the field, the parent receives WM_COMMAND with `kKeyFieldChanged`.
constexpr char kKeyFieldClass[] = "KeyField";
constexpr uint32_t kKeyFieldChanged = 0x0300;
DESK_EXPORT Keystroke KeyField_GetKey(ZWND field);
DESK_EXPORT void KeyField_SetKey(ZWND field, Keystroke stroke);
// Sets the function that returns the name to display for a key. Without this function, Qt's name is
// displayed.
DESK_EXPORT void KeyField_SetNameProvider(ZWND field, std::function<std::string(Keystroke)> getKeyName);

}  // namespace desk
