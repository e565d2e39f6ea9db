/*
 * Checks that starting a progress dialog repaints other windows, and that mouse input during an
 * operation without a Cancel button is either kept for later or dropped. A probe window receives
 * the messages, which are counted while the progress object exists and again after it is
 * destroyed.
 */
#include "uikit/progress/progress_dialog.h"

#include <QApplication>
#include <QWindow>
#include <thread>

#include "platform/desk/desktop.h"
#include "platform/desk/testing/probe_window.h"
#include "uikit/base/locale_resources.h"

namespace uikit {
namespace {

class ProgressTest : public desk::test::ProbeTest {
 protected:
  ProgressTest() { g_hinstResource = LoadLocaleDLL(nullptr, 1033, "Bqr%s%s"); }
};

TEST_F(ProgressTest, PaintsAllWindowsBeforeTheFirstReport) {
  const ZWND window = desk::test::Open("Probe");
  RecordMessages({desk::WM_PAINT});
  desk::Wnd_Invalidate(window);
  desk::test::AllowDialog(kProgressDialog);
  // No percentage is reported in this test, so the paint message must be handled while the dialog
  // starts.
  const Progress progress = StartProgressDialog(window, nullptr, "Reading");
  EXPECT_EQ(TakeRecordedMessages().size(), 1u);
}

TEST_F(ProgressTest, PostponesOrDiscardsInputWithoutACancelButton) {
  const ZWND window = desk::test::Open("Probe");
  int moves = 0, x = 0;
  SetHandler(desk::WM_MOUSEMOVE, [&](ZWND, uintptr_t, intptr_t) { return ++moves, 0; });
  desk::test::AllowDialog(kProgressDialogNoCancel);
  const struct {
    decltype(&StartProgressDialog) start;
    ZWND statusBar;
    bool waits;
  } cases[] = {{StartProgressDialog_NoCancel, window, true},
               {StartProgressDialog_NoCancel, nullptr, true},
               {StartProgressDialog_AfterCancel, nullptr, false}};
  for (const auto& [start, statusBar, waits] : cases) {
    moves = 0;
    {
      const Progress progress = start(window, statusBar, "Saving", {});
      // Check only whether the flag is set. Real window managers respect it, but the screen that tests use
      // gives the focus to every dialog.
      EXPECT_EQ(QApplication::focusWindow()->flags().testFlag(Qt::WindowDoesNotAcceptFocus),
                waits && !statusBar);
      const ZRECT rect = desk::Wnd_GetScreenRect(window);
      // x becomes 5, 10 and 15 in the three cases, so the pointer changes its position each time
      // and causes a new mouse move.
      desk::Desk_SetPointerPosition({rect.left + (x += 5), rect.top + 5});
      // The dialog processes events at most every 30 ms.
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      ProgressStatusPercent(progress.get(), 50);
      EXPECT_EQ(moves, 0);
    }
    // The progress object was destroyed at the end of the block. Input that was held back reaches
    // the handler now, while discarded input leaves `moves` at 0.
    desk::test::ProcessPendingEvents();
    EXPECT_EQ(moves > 0, waits);
  }
}

}  // namespace
}  // namespace uikit
