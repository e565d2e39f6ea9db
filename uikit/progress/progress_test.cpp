/*
 * Checks on a probe window that a starting progress dialog lets a pending paint message through,
 * and that a mouse move made during an operation without a Cancel button arrives after the
 * progress object is destroyed.
 */
#include "uikit/progress/progress.h"

#include <thread>

#include "platform/desk/desktop.h"
#include "platform/desk/testing/probe.h"
#include "uikit/base/locale_resources.h"

namespace uikit {
namespace {

class ProgressTest : public desk::test::ProbeTest {
 protected:
  ProgressTest() { g_hinstResource = LoadLocaleDLL(nullptr, 1033, "Bqr%s%s"); }
};

TEST_F(ProgressTest, AllWindowsArePaintedBeforeTheWorkFirstReports) {
  const ZWND window = desk::test::Open("Probe");
  Watch({desk::WM_PAINT});
  desk::Wnd_Invalidate(window);
  desk::test::AllowDialog(kProgressDialog);
  const Progress progress = StartProgressDialog(window, nullptr, "Reading");
  EXPECT_EQ(Seen().size(), 1u);
}

TEST_F(ProgressTest, WithoutCancelInputWaitsForTheEnd) {
  const ZWND window = desk::test::Open("Probe");
  int moves = 0;
  On(desk::WM_MOUSEMOVE, [&](ZWND, uintptr_t, intptr_t) { return ++moves, 0; });
  {
    // The window is both owner and status bar, so the progress is shown inside the same window
    // that must not see the mouse move yet.
    const Progress progress = StartProgressDialog_NoCancel(window, window, "Saving");
    desk::Desk_SetPointerPosition(desk::Wnd_GetScreenRect(window).Center());
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // until it lets events through
    ProgressStatusPercent(progress.get(), 50);
    EXPECT_EQ(moves, 0);
  }
  // The progress object is gone, so the waiting move is delivered here.
  desk::test::Settle();
  EXPECT_GT(moves, 0);
}

}  // namespace
}  // namespace uikit
