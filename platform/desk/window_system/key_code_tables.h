// Tables that map Qt's key codes to virtual-key codes. Only letters, digits and the space bar have the same
// code in both systems. For example, Qt's code for "." is the virtual-key code of the Delete key.
#pragma once

#include <QKeyCombination>

#include "platform/desk/keys.h"

namespace desk {

struct KeyPair {
  int qtKey;
  uint32_t virtualKey;
};

constexpr bool IsPlainKey(int key) {
  return key == ' ' || (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
}

constexpr KeyPair kKeypadKeys[] = {{'*', VK_MULTIPLY}, {'+', VK_ADD},     {'-', VK_SUBTRACT},
                                   {'.', VK_DECIMAL},  {',', VK_DECIMAL}, {'/', VK_DIVIDE}};

// If several entries have the same virtual-key code, the first one is the key without Shift.
// clang-format off
constexpr KeyPair kOtherKeys[] = {
    {Qt::Key_Backspace, VK_BACK}, {Qt::Key_Tab, VK_TAB}, {Qt::Key_Backtab, VK_TAB}, {Qt::Key_Clear, VK_CLEAR},
    {Qt::Key_Return, VK_RETURN}, {Qt::Key_Enter, VK_RETURN}, {Qt::Key_Shift, VK_SHIFT},
    {Qt::Key_Control, VK_CONTROL}, {Qt::Key_Alt, VK_MENU}, {Qt::Key_Pause, VK_PAUSE},
    {Qt::Key_CapsLock, VK_CAPITAL}, {Qt::Key_Escape, VK_ESCAPE}, {Qt::Key_PageUp, VK_PRIOR},
    {Qt::Key_PageDown, VK_NEXT}, {Qt::Key_End, VK_END}, {Qt::Key_Home, VK_HOME}, {Qt::Key_Left, VK_LEFT},
    {Qt::Key_Up, VK_UP}, {Qt::Key_Right, VK_RIGHT}, {Qt::Key_Down, VK_DOWN}, {Qt::Key_Print, VK_SNAPSHOT},
    {Qt::Key_Insert, VK_INSERT}, {Qt::Key_Delete, VK_DELETE}, {Qt::Key_Help, VK_HELP}, {Qt::Key_Menu, VK_APPS},
    {Qt::Key_NumLock, VK_NUMLOCK}, {Qt::Key_ScrollLock, VK_SCROLL}, {Qt::Key_Back, VK_BROWSER_BACK},
    {Qt::Key_Forward, VK_BROWSER_FORWARD},
    {';', VK_OEM_1}, {':', VK_OEM_1}, {'=', VK_OEM_PLUS}, {'+', VK_OEM_PLUS}, {',', VK_OEM_COMMA},
    {'<', VK_OEM_COMMA}, {'-', VK_OEM_MINUS}, {'_', VK_OEM_MINUS}, {'.', VK_OEM_PERIOD}, {'>', VK_OEM_PERIOD},
    {'/', VK_OEM_2}, {'?', VK_OEM_2}, {'`', VK_OEM_3}, {'~', VK_OEM_3}, {'[', VK_OEM_4}, {'{', VK_OEM_4},
    {'\\', VK_OEM_5}, {'|', VK_OEM_5}, {']', VK_OEM_6}, {'}', VK_OEM_6}, {'\'', VK_OEM_7}, {'"', VK_OEM_7},
    {'!', '1'}, {'@', '2'}, {'#', '3'}, {'$', '4'}, {'%', '5'}, {'^', '6'}, {'&', '7'}, {'*', '8'}, {'(', '9'},
    {')', '0'},
    {Qt::Key_Udiaeresis, VK_OEM_1}, {Qt::Key_Odiaeresis, VK_OEM_3}, {Qt::Key_Adiaeresis, VK_OEM_7},
    {Qt::Key_ssharp, VK_OEM_4}, {Qt::Key_Aring, VK_OEM_6}, {Qt::Key_Ooblique, VK_OEM_3}, {Qt::Key_AE, VK_OEM_7},
    {Qt::Key_Ntilde, VK_OEM_3}, {Qt::Key_Ccedilla, VK_OEM_2}, {Qt::Key_Egrave, VK_OEM_1},
    {Qt::Key_Ograve, VK_OEM_3}, {Qt::Key_Agrave, VK_OEM_7}, {Qt::Key_Ugrave, VK_OEM_2},
    {Qt::Key_Igrave, VK_OEM_6}};
// clang-format on

// Characters on a German keyboard that are on a different key on an American keyboard, or require Shift
// there. Their keys are identified by their scan codes, that is, by their position on the keyboard.
struct ScanCodeKey {
  int qtKey;
  uint32_t scanCode;
  uint32_t virtualKey;
};
constexpr uint32_t kKeyNextToShift = 0xE2;
constexpr ScanCodeKey kGermanKeys[] = {
    {'#', 51, VK_OEM_2},     {'\'', 51, VK_OEM_2},       {'*', 35, VK_OEM_PLUS},
    {'?', 20, VK_OEM_4},     {';', 59, VK_OEM_COMMA},    {':', 60, VK_OEM_PERIOD},
    {'_', 61, VK_OEM_MINUS}, {'<', 94, kKeyNextToShift}, {'>', 94, kKeyNextToShift}};

inline Qt::KeyboardModifiers ToQtModifiers(uint32_t modifiers) {
  Qt::KeyboardModifiers result;
  result.setFlag(Qt::ShiftModifier, modifiers & kShiftModifier);
  result.setFlag(Qt::ControlModifier, modifiers & kCtrlModifier);
  result.setFlag(Qt::AltModifier, modifiers & kAltModifier);
  return result;
}

inline QKeyCombination ToQtKey(Keystroke stroke) {
  const Qt::KeyboardModifiers modifiers = ToQtModifiers(stroke.modifiers);
  const auto key = static_cast<int>(stroke.key);
  if (IsPlainKey(key)) return QKeyCombination(modifiers, Qt::Key(key));
  if (stroke.key >= VK_F1 && stroke.key <= VK_F24)
    return QKeyCombination(modifiers, Qt::Key(Qt::Key_F1 + stroke.key - VK_F1));
  if (stroke.key >= VK_NUMPAD0 && stroke.key <= VK_NUMPAD9)
    return QKeyCombination(modifiers | Qt::KeypadModifier, Qt::Key(Qt::Key_0 + stroke.key - VK_NUMPAD0));
  for (const KeyPair& pair : kKeypadKeys)
    if (pair.virtualKey == stroke.key)
      return QKeyCombination(modifiers | Qt::KeypadModifier, Qt::Key(pair.qtKey));
  for (const KeyPair& pair : kOtherKeys)
    if (pair.virtualKey == stroke.key) return QKeyCombination(modifiers, Qt::Key(pair.qtKey));
  return QKeyCombination(modifiers, Qt::Key_unknown);
}

}  // namespace desk
