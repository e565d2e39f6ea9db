// The keys that move the caret.
#include "controls/document/window/document_window.h"
#include "platform/desk/keys.h"

namespace document {

using namespace desk;

namespace {

// False for a key that is no motion.
bool Move(View& view, uint32_t key, uint32_t modifiers, uint32_t count) {
  const bool with_ctrl = modifiers & kWithCtrl, extend = modifiers & kWithShift;
  const bool is_back = key == VK_LEFT || key == VK_UP || key == VK_PRIOR || key == VK_HOME;
  const Way way = is_back ? Way::kBack : Way::kForward;
  switch (key) {
    case VK_LEFT:
    case VK_RIGHT:
      // The cast to void gives both branches the same type. Only the move by characters uses the
      // repeat count; the other motions advance one step per message.
      with_ctrl ? MoveByWord(view, way, extend) : void(MoveByCharacters(view, way, count, extend));
      return true;
    case VK_UP:
    case VK_DOWN:
      MoveByLines(view, way, 1, extend);
      return true;
    case VK_PRIOR:
    case VK_NEXT:
      MoveByPage(view, way, extend);
      return true;
    case VK_HOME:
    case VK_END:
      (with_ctrl ? MoveToEndOfText : MoveToEndOfLine)(view, way, extend);
      return true;
    default:
      return false;
  }
}

}  // namespace

bool DocumentWindow::OnKey(uint32_t message, uint32_t key, intptr_t data) {
  const bool is_down = message == WM_KEYDOWN;
  const uint32_t modifiers = Key_Modifiers();
  // The low word of the message data is the repeat count and the high word holds the key flags.
  // Read as signed, the count can be negative, so it is raised to at least 1 before it is used as
  // a distance.
  const tagDOCUMENTKEY record{key, is_down, static_cast<int16_t>(LowWord(data)), HighWord(data)};
  Notify(is_down ? DOCUMENT_EVENT_KEYDOWN : DOCUMENT_EVENT_KEYUP, reinterpret_cast<uintptr_t>(&record),
         (modifiers & kWithShift) != 0);
  // The host can close the window while it handles the event. Nothing else may be touched then,
  // and the key counts as handled.
  if (!Exists()) return true;
  if (!is_down) return is_key_down_ = false;
  // The host may have sent the focus away, and the key's release with it.
  if (key != VK_SHIFT && key != VK_CONTROL && key != VK_MENU) is_key_down_ = Wnd_GetFocus() == Window();

  if (key == VK_TAB) return !options_.is_read_only;
  // Return is no motion, so `Move` would report it as not taken.
  bool is_taken = key == VK_RETURN;
  Operate(
      [&] { is_taken |= Move(view_, key, modifiers, static_cast<uint32_t>(std::max(record.repeat, 1))); });
  return is_taken;
}

bool DocumentWindow::OnCharacter(uint32_t character) {
  CatchUp();
  if (character != kTab || !view_.GetSelection().is_in_table) return false;
  Operate([this] { MoveByCell(view_, Key_Modifiers() & kWithShift ? Way::kBack : Way::kForward, false); });
  return true;
}

}  // namespace document
