// Helpers for testing the window layer itself. Windows of the class "Probe" record selected messages as lines
// of text. Each line starts with the ID of the window.
#pragma once

#include <map>
#include <set>

#include "platform/desk/loop.h"
#include "platform/desk/testing/ui_driver.h"

namespace desk::test {

// Lets a test see and steer the raw messages of its windows. A message reaches the static
// `Procedure`, which finds the running test through `current_`, writes a line if the message is
// watched, and then lets a handler of the test answer before any default handling. Choose messages
// and handlers before the action that causes them, for example before `CreateChild` if WM_CREATE
// matters.
class ProbeTest : public DeskTest {
 protected:
  using Handler = std::function<intptr_t(ZWND, uintptr_t, intptr_t)>;

  ProbeTest() {
    current_ = this;
    Wnd_RegisterClass({.name = "Probe", .procedure = Procedure});
  }
  // This runs before the destructor of `DeskTest` and before the members go. From then on
  // `Procedure` returns 0 and leaves them alone.
  ~ProbeTest() override { current_ = nullptr; }

  static ZWND CreateChild(ZWND parent, int32_t id, ZRECT rect, uint32_t style = 0) {
    return Wnd_Create(
        {.className = "Probe", .style = style | WS_VISIBLE, .rect = rect, .parent = parent, .id = id});
  }

  // Replaces the earlier set and doesn't add to it.
  void RecordMessages(std::set<uint32_t> messages) { watched_ = std::move(messages); }
  void SetHandler(uint32_t message, Handler handler) { handlers_[message] = std::move(handler); }
  std::vector<std::string> TakeRecordedMessages() { return std::exchange(recorded_, {}); }

  // Handles keys, the mouse wheel and context menus itself, and passes all other messages to
  // `Wnd_CallDefault`.
  static intptr_t Procedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
    if (!current_) return 0;
    // The line is written before the handler runs, so messages that a handler sends in turn are
    // listed after the one that caused them.
    if (current_->watched_.contains(message))
      current_->recorded_.push_back(std::to_string(Wnd_GetId(window)) + " " +
                                    DescribeMessage(message, wparam, lparam));
    // A message without a handler gets an empty entry here, which tests false. The copy allows a
    // handler to replace itself through `SetHandler` while it runs.
    if (const Handler handler = current_->handlers_[message]) return handler(window, wparam, lparam);
    const bool isOwn =
        message == WM_KEYDOWN || message == WM_CHAR || message == WM_MOUSEWHEEL || message == WM_CONTEXTMENU;
    return isOwn ? 0 : Wnd_CallDefault(window, message, wparam, lparam);
  }

 private:
  static std::string DescribeMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
    using std::to_string;
    const auto pair = [](int32_t a, int32_t b) { return to_string(a) + "," + to_string(b); };
    const std::string point = pair(GetPointParam(lparam).x, GetPointParam(lparam).y);
    // The table below is built whole for each message, so painting is dealt with first and
    // `GetPaintRect` is applied to no other message's parameter.
    if (message == WM_PAINT)
      return "paint " + pair(GetPaintRect(lparam).left, GetPaintRect(lparam).top) + "," +
             pair(GetPaintRect(lparam).right, GetPaintRect(lparam).bottom);
    const std::map<uint32_t, std::string> texts = {
        {WM_CREATE, "create"},
        {WM_DESTROY, "destroy"},
        {WM_NCDESTROY, "gone"},
        {WM_CLOSE, "close"},
        {WM_SETFOCUS, "focus"},
        {WM_KILLFOCUS, "blur"},
        {WM_CANCELMODE, "cancel"},
        {WM_SIZE, "size " + point},
        {WM_KEYDOWN, "key " + to_string(wparam)},
        {WM_CHAR, "char " + to_string(wparam)},
        {WM_LBUTTONDOWN, "down " + point + " " + to_string(wparam)},
        {WM_LBUTTONUP, "up " + point + " " + to_string(wparam)},
        {WM_LBUTTONDBLCLK, "double " + point + " " + to_string(wparam)},
        {WM_MOUSEWHEEL, "wheel " + point + " " + to_string(GetWheelDelta(wparam))},
        {WM_CONTEXTMENU, "menu " + point},
        {WM_VSCROLL, "scroll " + to_string(LowWord(wparam)) + " " + to_string(GetScrollPosition(wparam))},
        {WM_COMMAND, "command " + to_string(LowWord(wparam)) + " " + to_string(HighWord(wparam))},
        {WM_USER, "user " + to_string(wparam)}};
    // Throws `std::out_of_range` for a message that the table lacks, so add it there before
    // watching it. A WM_SIZE of 300 by 200 for window 7 is recorded as "7 size 300,200".
    return texts.at(message);
  }

  static inline ProbeTest* current_ = nullptr;
  std::set<uint32_t> watched_;
  std::map<uint32_t, Handler> handlers_;
  std::vector<std::string> recorded_;
};

}  // namespace desk::test
