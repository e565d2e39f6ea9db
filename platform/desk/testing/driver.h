// For tests: drives windows as a user does, without a display. Input goes the toolkit's whole way, so that
// what is hidden, covered, disabled or behind a modal dialog gets none. Each function returns when all that
// it caused is done.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/drawing.h"
#include "platform/desk/keys.h"
#include "platform/desk/window.h"
#include "platform/test_folder.h"

namespace desk::test {

// The fixture. The toolkit runs offscreen on a screen of 1280 by 1024, in a fixed style and palette. Every
// `Font` is the test face: at size 16 (12 points, and the size of `Font()`) each character is 10 wide, the
// ascent 12, the descent 4 and the leading 0. A dialog that nobody expects fails the test and is cancelled,
// and so does an answer that is left over. At the end all windows are destroyed.
class DeskTest : public platform::TestFolder {
 protected:
  DeskTest();
  ~DeskTest() override;
};

// For the rest of this test, fonts that are made from now on are the installed ones.
void UseRealFonts();
void UseDarkPalette();

// A shown and active top-level window of an own class, with the focus.
ZWND Open(std::string_view className, ZSIZE size = {400, 300}, uint32_t style = 0, void* param = nullptr);

// Handles all that is waiting: posted messages, painting.
void ProcessPendingEvents();
// Handles events until `done` says so; false after 30 seconds.
bool WaitUntil(const std::function<bool()>& isDone);
// Runs the steps in order. When one does not return, because it tracks a drag or shows a menu, the next ones
// run inside it. Drags that are looked at half way are written so.
void RunSteps(std::vector<std::function<void()>> steps);

// --- Mouse. Points are in the window's client area; `modifiers` are those of keys.h ---

enum class Button { kLeft, kRight, kMiddle };

void MoveMouse(ZWND window, ZPOINT point, uint32_t modifiers = 0);
void PressMouse(ZWND window, ZPOINT point, uint32_t modifiers = 0, Button button = Button::kLeft);
void ReleaseMouse(ZWND window, ZPOINT point, uint32_t modifiers = 0, Button button = Button::kLeft);
void Click(ZWND window, ZPOINT point, uint32_t modifiers = 0, Button button = Button::kLeft);
void DoubleClick(ZWND window, ZPOINT point, uint32_t modifiers = 0);
void Drag(ZWND window, ZPOINT from, ZPOINT to, uint32_t modifiers = 0);
void TurnWheel(ZWND window, ZPOINT point, int32_t delta, uint32_t modifiers = 0);
// The control of that number; the test fails when it is missing, hidden or disabled.
void ClickControl(ZWND dialog, int32_t id);
// The tool tip that comes when the pointer rests there; empty for none.
std::string GetTipAt(ZWND window, ZPOINT point);
void DropFiles(ZWND window, const std::vector<std::string>& paths);

// --- Keys. They go to the window with the focus ---

void Press(uint32_t key, uint32_t modifiers = 0);
void Type(std::string_view utf8);
// As an input method does.
void ComposeText(std::string_view utf8);
// Gives the control of that number the focus and types over its text.
void TypeInto(ZWND dialog, int32_t id, std::string_view utf8);

// --- Modal dialogs ---

// The toolkit's own dialogs, which have no number.
constexpr int32_t kMessageBox = -1;
constexpr int32_t kFileDialog = -2;
constexpr int32_t kColorDialog = -3;
constexpr int32_t kFontDialog = -4;

// `answer` runs once, when the next modal dialog of that number (`Wnd_GetId`) is up, and must close it.
void ExpectDialog(int32_t id, std::function<void(ZWND dialog)> handler);
// For a dialog that the program closes itself, as one of progress: it may come any number of times.
void AllowDialog(int32_t id);
// While this is on, a dialog that nobody expects is only cancelled: for input whose outcome is not known.
void AllowUnexpectedDialogs(bool allow);
// The next message box is answered with the button of that text, without its "&", or else with its default
// one. Its text is kept for `Messages`.
void ExpectMessageBox(std::string button = {});
std::vector<std::string> GetMessageBoxTexts();
// The next file dialog is given this path, or is cancelled when that is empty.
void ExpectFileDialog(std::string path);

// --- Looking ---

// What the window paints, all of it, as a recording has it.
std::vector<std::string> GetPaintedLines(ZWND window);
std::vector<std::string> GetPaintedTexts(ZWND window);
int32_t CountBeeps();  // since the test began
// The window with its children as a user would see it.
Picture CaptureWindow(ZWND window);
// NAME.png in the folder that DESK_PICTURES names; nothing when that is not set.
void SavePng(ZWND window, std::string_view name);

}  // namespace desk::test
