// Functions that allow tests to operate windows like a user, but without a display. Qt processes this input
// in the normal way. So windows that are hidden, covered, disabled or blocked by a modal dialog don't receive
// any input. Each function waits until the program has finished reacting to the input.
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

// The base class of all tests that use windows. Qt runs without a display, on a virtual screen of 1280 by
// 1024 pixels, with a fixed style and palette.
//
// Every `Font` is replaced with a test font. At size 16 (12 points, which is also the size of `Font()`), each
// of its characters is 10 wide, the ascent is 12, the descent 4 and the leading 0.
//
// If a dialog opens that the test doesn't expect, the dialog is canceled and the test fails. It also fails if
// an expected dialog doesn't open. All windows are destroyed at the end of the test.
class DeskTest : public platform::TestFolder {
 protected:
  DeskTest();
  ~DeskTest() override;
};

// From now until the end of the test, new `Font` objects use the installed fonts instead of the test font.
void UseRealFonts();
void UseDarkPalette();

// Creates a top-level window of a registered class, displays it, and sets the focus to it.
ZWND Open(std::string_view className, ZSIZE size = {400, 300}, uint32_t style = 0, void* param = nullptr);

// Handles all pending events, such as posted messages and painting.
void ProcessPendingEvents();
// Handles events until `isDone` returns true. Returns false if this takes longer than 30 seconds.
bool WaitUntil(const std::function<bool()>& isDone);
// Runs the steps one after another. If a step is waiting for input because it tracks a drag or displays a
// menu, the next steps run in the meantime. A test can therefore check the state in the middle of a drag.
void RunSteps(std::vector<std::function<void()>> steps);

// --- Mouse. Points are in the window's client area; `modifiers` are flags from keys.h ---

enum class Button { kLeft, kRight, kMiddle };

void MoveMouse(ZWND window, ZPOINT point, uint32_t modifiers = 0);
void PressMouse(ZWND window, ZPOINT point, uint32_t modifiers = 0, Button button = Button::kLeft);
void ReleaseMouse(ZWND window, ZPOINT point, uint32_t modifiers = 0, Button button = Button::kLeft);
void Click(ZWND window, ZPOINT point, uint32_t modifiers = 0, Button button = Button::kLeft);
void DoubleClick(ZWND window, ZPOINT point, uint32_t modifiers = 0);
void Drag(ZWND window, ZPOINT from, ZPOINT to, uint32_t modifiers = 0);
void TurnWheel(ZWND window, ZPOINT point, int32_t delta, uint32_t modifiers = 0);
// Clicks the control with this ID. The test fails if the control is missing, hidden or disabled.
void ClickControl(ZWND dialog, int32_t id);
// Returns the text of the tool tip that appears when the mouse pointer rests at this point, or an empty
// string if there is none.
std::string GetTipAt(ZWND window, ZPOINT point);
void DropFiles(ZWND window, const std::vector<std::string>& paths);

// --- Keys. They go to the window with the focus ---

void PressAndReleaseKey(uint32_t key, uint32_t modifiers = 0);
void TypeCharacters(std::string_view utf8);
// Enters text in the same way as an input method, which users need to type Chinese, for example.
void ComposeText(std::string_view utf8);
// Sets the focus to the control with this ID, and replaces its text.
void TypeInto(ZWND dialog, int32_t id, std::string_view utf8);

// --- Modal dialogs ---

// The IDs that the functions below use for Qt's own dialogs. These dialogs aren't created from resources, so
// they have no other ID.
constexpr int32_t kMessageBox = -1;
constexpr int32_t kFileDialog = -2;
constexpr int32_t kColorDialog = -3;
constexpr int32_t kFontDialog = -4;

// When the next modal dialog with this ID (see `Wnd_GetId`) has opened, calls `handler` once. The handler
// must close the dialog.
void ExpectDialog(int32_t id, std::function<void(ZWND dialog)> handler);
// Allows the test to open a dialog that the program closes itself, for example because it only shows
// progress. The dialog may open any number of times.
void AllowDialog(int32_t id);
// If `allow` is true, an unexpected dialog is still canceled, but the test doesn't fail. This is for tests
// whose input has unpredictable results.
void AllowUnexpectedDialogs(bool allow);
// Closes the next message box by clicking the button with this text. Leave out any "&" in the text. If the
// text is empty, the default button is clicked. `GetMessageBoxTexts` later returns the text of the message
// box.
void ExpectMessageBox(std::string buttonToClick = {});
std::vector<std::string> GetMessageBoxTexts();
// Chooses this path in the next file dialog. If the path is empty, cancels the dialog.
void ExpectFileDialog(std::string path);

// --- What the windows display ---

// Paints the whole window into a `DrawingRecorder`, and returns its lines.
std::vector<std::string> GetPaintedLines(ZWND window);
std::vector<std::string> GetPaintedTexts(ZWND window);
int32_t CountBeeps();  // since the start of the test
// Returns a picture of the window and its children, as a user would see them.
Picture CaptureWindow(ZWND window);
// Saves a picture of the window as NAME.png in the folder that the environment variable DESK_PICTURES
// specifies. If the variable isn't set, does nothing.
void SavePng(ZWND window, std::string_view name);

}  // namespace desk::test
