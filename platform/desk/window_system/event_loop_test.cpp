/*
 * Drives the event loops with probe windows and simulated input, then compares what the windows
 * received with an expected list. A typical test opens a window, installs a handler for one
 * message, chooses the messages to record and runs a loop until the result is there. In a recorded
 * string, the first number is the id of the window, which is 0 for one from `Open`, followed by
 * the message and its parameters. `TakeRecordedMessages` also empties the record, so a later check
 * sees new messages only. Many handlers start a loop of their own, because blocking, idle work and
 * signals behave differently inside an inner loop.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <unistd.h>

#include <QApplication>
#include <QDialog>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QTest>
#include <QTimer>
#include <QWindow>
#include <thread>

#include "platform/desk/desktop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/probe_window.h"

namespace desk::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class LoopTest : public ProbeTest {};

TEST_F(LoopTest, DeliversPostedMessagesInOrder) {
  const ZWND window = Open("Probe");
  const ZWND doomed = CreateChild(window, 2, {});
  std::vector<uintptr_t> order;
  SetHandler(WM_USER, [&](ZWND, uintptr_t number, intptr_t) {
    order.push_back(number);
    // The first message waits for the other 999 while it is still being delivered. This only ends
    // because `DeliverPosted` schedules the next delivery before it calls the handler.
    if (number == 0) Loop_RunUntil([&] { return order.size() == 1000; });
    return 0;
  });
  // This message is ahead of all others in the queue when its window is destroyed. If it still
  // reached the handler, 5000 would come first and the order would not be sorted.
  Wnd_Post(doomed, WM_USER, 5000);
  Wnd_Destroy(doomed);
  std::jthread poster([window] {
    for (uintptr_t number = 0; number < 1000; ++number) Wnd_Post(window, WM_USER, number);
  });
  ASSERT_TRUE(WaitUntil([&] { return order.size() == 1000; }));
  EXPECT_TRUE(std::ranges::is_sorted(order) && order.back() == 999);
}

TEST_F(LoopTest, CallsTheIdleHandlerOnlyFromTheMainLoop) {
  const ZWND window = Open("Probe");
  int passes = 0, wanted = 3;
  // Returning true asks for another pass. The results are 1 < 3, 2 < 3 and then 3 < 3, which is
  // false, so the handler runs three times and then rests.
  Loop_SetIdleHandler([&] { return ++passes < wanted; });
  ASSERT_TRUE(WaitUntil([&] { return passes == 3; }));
  ProcessPendingEvents();
  EXPECT_EQ(passes, 3);

  SetHandler(WM_USER, [&](ZWND, uintptr_t, intptr_t) {
    Loop_RequestIdleCall();
    // The request must survive this inner loop without being served, since `Loop_IsBusy` is true
    // here. The handler's fourth pass comes after the message has been handled.
    Loop_ProcessEvents(5);
    EXPECT_EQ(passes, 3);
    return 0;
  });
  Wnd_Post(window, WM_USER);
  ASSERT_TRUE(WaitUntil([&] { return passes > 3; }));
  const int before = passes;
  TypeCharacters("a");
  EXPECT_GT(passes, before);
}

TEST_F(LoopTest, HandlesOnlyTheInputOfThePumpedWindow) {
  const ZWND frame = Open("Probe");
  const ZWND progress = Wnd_Create({.className = "Probe",
                                    .rect = {600, 0, 700, 100},
                                    .parent = frame,
                                    .id = 2,
                                    .kind = WindowKind::kTool});
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  char byte = 0;
  const Subscription watch = Loop_WatchDescriptor(ends[0], [&] { EXPECT_EQ(read(ends[0], &byte, 1), 1); });
  // Handles the events caused by opening the windows, so that their first paint messages are not
  // recorded below.
  ProcessPendingEvents();
  RecordMessages({WM_USER, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_PAINT});
  SetHandler(WM_USER, [&](ZWND window, uintptr_t, intptr_t) {
    if (window != progress) return 0;
    EXPECT_TRUE(Loop_IsBusy());
    // Only the second click may arrive, because the frame is not the pumped window. The frame must
    // still be painted, as painting is not input.
    Click(frame, {1, 1});
    Click(progress, {2, 2});
    Wnd_Invalidate(frame, {0, 0, 9, 9});
    ProcessPendingEvents();
    ExpectMessageBox();
    // The box opens after the pump has started, so `IsInputBlocked` lets it receive input although
    // it does not belong to `progress`. Otherwise, nobody could answer it and the pump would hang.
    QMessageBox::warning(nullptr, "", "Must be answered");
    return 0;
  });

  // Makes the descriptor readable before the pump starts. The notifier then fires during the pump,
  // but is put on the waiting list, so `byte` remains 0 until the pump has ended.
  ASSERT_EQ(write(ends[1], "x", 1), 1);
  // The frame's message is first in the queue, but `TakePosted` skips it and takes the one for
  // `progress`. It stays queued and is delivered after the pump.
  Wnd_Post(frame, WM_USER, 1);
  Wnd_Post(progress, WM_USER, 2);
  Loop_ProcessWindowEvents(progress);
  std::vector<std::string> seen = TakeRecordedMessages();
  // Ignore additional paint messages at the end. They occur if a window is activated.
  seen.resize(4);
  // If fewer than four messages were recorded, the resizing has added empty strings, so this check
  // fails instead of reading past the end.
  EXPECT_THAT(seen, ElementsAre("2 user 2", "2 down 2,2 1", "2 up 2,2 0", "0 paint 0,0,9,9"));
  EXPECT_EQ(byte, 0);
  RecordMessages({WM_USER});
  ProcessPendingEvents();
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 user 1"));
  EXPECT_EQ(byte, 'x');
  for (const int end : ends) close(end);
}

TEST_F(LoopTest, KeepsWindowsEnabledThatIgnoreInput) {
  const ZWND frame = Open("Probe");
  const ZWND child = CreateChild(frame, 2, {0, 0, 50, 50});
  RecordMessages({WM_LBUTTONDOWN, WM_LBUTTONUP, WM_KEYDOWN, WM_CLOSE});
  Wnd_IgnoreInput(frame, true);
  Click(child, {1, 1});
  TypeCharacters("a");
  EXPECT_THAT(TakeRecordedMessages(), IsEmpty());
  // Ignoring input is not the same as being disabled: the child gets no clicks, but still reports
  // that it is enabled.
  EXPECT_TRUE(Wnd_IsEnabled(child));
  Wnd_IgnoreInput(frame, false);
  TypeCharacters("a");
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 key 65"));
}

TEST_F(LoopTest, PassesKeysOnToTheWindowToWhichInputIsRedirected) {
  const ZWND frame = Open("Probe");
  const ZWND popup =
      Wnd_Create({.className = "Probe", .style = 0, .parent = frame, .id = 2, .kind = WindowKind::kTool});
  Wnd_Show(popup);
  Wnd_SetFocus(popup);
  Wnd_RedirectInput(frame, popup);
  // Makes the frame the active window again, so that the keys go to it first and have to be
  // redirected to the popup.
  Wnd_Activate(frame);
  ProcessPendingEvents();
  ASSERT_EQ(Wnd_GetActive(), frame);
  RecordMessages({WM_CHAR});
  TypeCharacters("ab");
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("2 char 97", "2 char 98"));
}

TEST_F(LoopTest, TracksADragUntilReleaseEscapeOrADialog) {
  const ZWND window = Open("Probe");
  TrackOptions options;
  std::vector<std::string> steps;
  std::optional<TrackEnd> end;
  SetHandler(WM_LBUTTONDOWN, [&](ZWND, uintptr_t, intptr_t) {
    steps.clear();
    const auto note = [&](const TrackStep& step) {
      steps.push_back(std::to_string(step.point.x) + (step.modifiers & kAltModifier ? " alt" : ""));
      return true;
    };
    // Returns only when the drag is over. The steps after the press must therefore run while this
    // handler is still active.
    end = Wnd_TrackDrag(window, note, options);
    return 0;
  });
  const auto dragWith = [&](std::function<void()> midway) {
    RunSteps({[&] {
                PressMouse(window, {0, 0});
              },
              [&] {
                MoveMouse(window, {7, 0});
              },
              midway,
              [&] {
                ReleaseMouse(window, {7, 0});
              }});
  };

  RecordMessages({WM_LBUTTONUP, WM_KEYDOWN});
  Drag(window, {10, 10}, {-50, 10});
  // The position is reported even outside the window, as a negative number. -20 is halfway between
  // 10 and -50.
  EXPECT_THAT(steps, ElementsAre("-20", "-50", "-50"));
  EXPECT_EQ(end, TrackEnd::kReleased);
  // The handler refers to `options`, so the change applies to the next drag.
  options.escapeCancels = false;
  dragWith([] { PressAndReleaseKey(VK_ESCAPE), PressAndReleaseKey(VK_MENU); });
  // The move gives "7", pressing Alt gives "7 alt", and releasing Alt and then the button gives
  // "7" twice. Escape adds no step.
  EXPECT_THAT(steps, ElementsAre("7", "7 alt", "7", "7"));
  EXPECT_EQ(end, TrackEnd::kReleased);
  EXPECT_THAT(TakeRecordedMessages(), IsEmpty());

  options.escapeCancels = true;
  dragWith([] { PressAndReleaseKey(VK_ESCAPE); });
  EXPECT_EQ(end, TrackEnd::kCancelled);
  ExpectMessageBox();
  dragWith([] { QMessageBox::warning(nullptr, "", "In between"); });
  EXPECT_EQ(end, TrackEnd::kLost);
  // Destroying the window counts as cancelling, whereas a dialog in between makes the drag end as
  // lost. This case must be last, because the window is gone afterwards.
  dragWith([&] { Wnd_Destroy(window); });
  EXPECT_EQ(end, TrackEnd::kCancelled);
}

TEST_F(LoopTest, SuspendsCaptureFocusAndWaitCursorForAModalDialog) {
  const ZWND window = Open("Probe");
  const WaitCursor wait;
  Wnd_SetCapture(window);
  RecordMessages({WM_CANCELMODE, WM_SETFOCUS, WM_KILLFOCUS, WM_LBUTTONDOWN});
  const ZWND modal = Wnd_Create({.className = "Probe",
                                 .style = 0,
                                 .rect = {600, 0, 700, 100},
                                 .parent = window,
                                 .id = 5,
                                 .kind = WindowKind::kTopLevel});
  ExpectDialog(5, [&](ZWND dialog) {
    EXPECT_EQ(QApplication::overrideCursor(), nullptr);
    // The modal dialog blocks this click, so no button message may appear in the record.
    Click(window, {1, 1});
    Wnd_Send(dialog, WM_CLOSE);
  });
  Loop_RunModal(modal);
  ProcessPendingEvents();
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 cancel", "0 blur", "0 focus"));
  // The wait cursor returns after the dialog, but the capture does not.
  EXPECT_EQ(Wnd_GetCapture(), nullptr);
  EXPECT_NE(QApplication::overrideCursor(), nullptr);
}

TEST_F(LoopTest, ActivatesThePreviousWindowAfterADialog) {
  constexpr int32_t kDialog = 5;
  const ZWND window = Open("Probe");
  const ZWND dialog =
      Wnd_Create({.className = "Probe", .style = 0, .id = kDialog, .kind = WindowKind::kTopLevel});
  QWindow other;
  ExpectDialog(kDialog, [&](ZWND) {
    Wnd_Show(dialog, false);
    ProcessPendingEvents();
    // Simulate a desktop that activates none of the windows.
    other.show();
    // A plain `QWindow` is not a widget, so Qt reports no active window although the program
    // itself is active. This is the state in which `Loop_RunModal` activates the previous window.
    other.requestActivate();
    ProcessPendingEvents();
    EXPECT_EQ(Wnd_GetActive(), nullptr);
  });
  Loop_RunModal(dialog);
  ProcessPendingEvents();
  EXPECT_EQ(Wnd_GetActive(), window);
}

TEST_F(LoopTest, ActivatesAWindowThatReceivesKeys) {
  const ZWND window = Open("Probe");
  QWindow other;
  other.show();
  other.requestActivate();
  ProcessPendingEvents();
  ASSERT_EQ(Wnd_GetActive(), nullptr);
  // Hands the key directly to the window, although another one is active. Control is used because
  // it types nothing.
  qt_handleKeyEvent(Wnd_Widget(window)->windowHandle(), QEvent::KeyPress, Qt::Key_Control,
                    Qt::ControlModifier);
  ProcessPendingEvents();
  EXPECT_EQ(Wnd_GetActive(), window);
  EXPECT_EQ(Wnd_GetFocus(), window);
}

TEST_F(LoopTest, CallsKeyFiltersBeforeMnemonics) {
  QMainWindow frame;
  QMenu* menu = frame.menuBar()->addMenu("&File");
  menu->addAction("&Open");
  frame.show();
  const ZWND view = CreateChild(Wnd_FromWidget(&frame), 2, {0, 50, 50, 100});
  Wnd_SetFocus(view);
  ProcessPendingEvents();
  RecordMessages({WM_KEYDOWN, WM_KILLFOCUS});
  std::vector<uint32_t> asked;
  Subscription filter = Loop_FilterKeys([&](ZWND target, Keystroke stroke) {
    EXPECT_EQ(target, view);
    asked.push_back(stroke.key);
    return stroke.key == 'F';
  });
  PressAndReleaseKey('F', kAltModifier);
  TypeCharacters("fg");
  EXPECT_FALSE(menu->isVisible());
  // Letters are reported as key codes, so "f" also arrives as 'F'. Alt+F and "f" are consumed, and
  // only "g" (71) reaches the view.
  EXPECT_THAT(asked, ElementsAre('F', 'F', 'G'));
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("2 key 71"));

  // The filter removes itself while it is being called, and returns false, so Alt+F goes on to
  // open the menu.
  filter = Loop_FilterKeys([&](ZWND, Keystroke) { return filter = {}, false; });
  PressAndReleaseKey('F', kAltModifier);
  EXPECT_TRUE(menu->isVisible() && Loop_IsBusy());
  EXPECT_EQ(Wnd_GetFocus(), view);
  PressAndReleaseKey(VK_ESCAPE);
  EXPECT_EQ(Wnd_GetFocus(), view);
  PressAndReleaseKey(VK_ESCAPE);
  TypeCharacters("g");
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("2 key 71"));
}

TEST_F(LoopTest, SendsClicksToMouseFiltersAndPopups) {
  const ZWND window = Open("Probe");
  RecordMessages({WM_LBUTTONDOWN, WM_CLOSE});
  {
    // The limit is in screen coordinates and lies between the two clicks: the left edge of the
    // window must be from 95 to 104. The filter ends with this block, so it doesn't affect the
    // popup.
    const Subscription filter =
        Loop_FilterMouse([](ZWND, uint32_t, ZPOINT onScreen) { return onScreen.x < 110; });
    Click(window, {5, 5});
    Click(window, {15, 5});
  }
  const ZWND popup = Wnd_Create({.className = "Probe",
                                 .rect = {300, 300, 350, 350},
                                 .parent = window,
                                 .id = 3,
                                 .kind = WindowKind::kPopup});
  Click(popup, {1, 1});
  // A click outside the popup closes it, and is not passed on as a button message.
  Click(popup, {-500, 1});
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 down 15,5 1", "3 down 1,1 1", "3 close"));
  EXPECT_FALSE(Wnd_Exists(popup));
}

TEST_F(LoopTest, ClosesTheMainWindowOnATerminationSignal) {
  const ZWND window = Open("Probe");
  Loop_SetMainWindow(window);
  Wnd_Activate(Open("Probe"));
  ProcessPendingEvents();
  RecordMessages({WM_CLOSE});
  SetHandler(WM_CLOSE, [&](ZWND, uintptr_t, intptr_t) {
    EXPECT_EQ(Wnd_GetActive(), window) << "if activated later, it would take the focus from its question";
    return Loop_Quit(7), 0;
  });
  raise(SIGTERM);
  // An inner loop must not act on the signal. The request is kept until `Loop_Run` runs the main
  // loop.
  Loop_ProcessEvents(10);
  EXPECT_THAT(TakeRecordedMessages(), IsEmpty());
  EXPECT_EQ(Loop_Run(), 7);
  EXPECT_THAT(TakeRecordedMessages(), ElementsAre("0 close"));
}

TEST_F(LoopTest, CancelsOnlyDialogsWithoutQuestionsOrTypedTextOnASignal) {
  const ZWND window = Open("Probe");
  Loop_SetMainWindow(window);
  SetHandler(WM_CLOSE, [](ZWND, uintptr_t, intptr_t) { return Loop_Quit(7), 0; });
  const auto endsWithin = [](QDialog& dialog, int milliseconds) {
    // The callback is delivered inside `exec`, so the signal arrives while the dialog is open. If
    // the signal doesn't close it, the timer ends it with 99, which makes the result false.
    Loop_PostCallback([&] {
      raise(SIGTERM);
      QTimer::singleShot(milliseconds, &dialog, [&] { dialog.done(99); });
    });
    return dialog.exec() != 99;
  };
  // Dialogs that should stay open use up the whole short time, one second each. The long time only
  // passes if a dialog that should close does not.
  constexpr int kSoon = 1000, kLate = 30000;
  AllowDialog(kMessageBox);
  AllowDialog(0);
  Loop_PostCallback([&] {
    QMessageBox question(QMessageBox::Question, "", "Yours or mine?", QMessageBox::Yes | QMessageBox::No);
    EXPECT_FALSE(endsWithin(question, kSoon));
    QDialog dialog;
    QLineEdit edit(&dialog);
    edit.setModified(true);
    EXPECT_FALSE(endsWithin(dialog, kSoon));
    QDialog page;
    CreateChild(Wnd_FromWidget(&page), 4, {0, 0, 9, 9});
    // A child that can undo something counts as containing typed text.
    SetHandler(EM_CANUNDO, [](ZWND, uintptr_t, intptr_t) { return 1; });
    EXPECT_FALSE(endsWithin(page, kSoon));
    QMessageBox news(QMessageBox::Information, "", "Done.", QMessageBox::Ok);
    EXPECT_TRUE(endsWithin(news, kLate));
    QDialog untouched;
    // The field has text, but the user hasn't changed it, so the dialog may be cancelled.
    QLineEdit name("name", &untouched);
    EXPECT_TRUE(endsWithin(untouched, kLate));
  });
  EXPECT_EQ(Loop_Run(), 7);
}

}  // namespace
}  // namespace desk::test
