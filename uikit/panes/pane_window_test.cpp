/*
 * Drives a pane manager through a window's mouse messages to test its cursors and drags. Host
 * forwards moves to PaneMgr_SetCursor and button presses to PaneMgr_Track. A drag lasts until the
 * button is released, so the input that follows the press comes from separate steps.
 */
#include "platform/desk/testing/ui_driver.h"
#include "uikit/panes/panes.h"

namespace uikit {
namespace {

using namespace desk;
using namespace desk::test;

class PaneWindowTest : public DeskTest {
 protected:
  PaneWindowTest() {
    Wnd_RegisterClass({"Host", Host});
    window_ = Open("Host", {200, 100});
    Wnd_SetData(window_, manager_);
    PaneMgr_SetPos(manager_, {0, 0, 200, 100});
    // The inner call returns pane 1 on the right. The outer call divides it, which puts pane 2 at
    // the bottom right.
    PaneMgr_Split(manager_, PaneMgr_Split(manager_, 0, kSplitVertical, 50), kSplitHorizontal, 50);
  }
  ~PaneWindowTest() override {
    // The window goes first because its data points to the manager.
    Wnd_Destroy(window_);
    PaneMgr_Destroy(manager_);
  }

  static intptr_t Host(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
    if (message == WM_MOUSEMOVE)
      return PaneMgr_SetCursor(Wnd_GetDataAs<CPaneMgr>(window), window, GetPointParam(lparam));
    if (message == WM_LBUTTONDOWN)
      return PaneMgr_Track(Wnd_GetDataAs<CPaneMgr>(window), window, GetPointParam(lparam));
    return Wnd_CallDefault(window, message, wparam, lparam);
  }

  CPaneMgr* manager_ = PaneMgr_Create();
  ZWND window_;
};

TEST_F(PaneWindowTest, CursorIndicatesTheBarsAndEscapeDoesNotEndADrag) {
  for (const auto& [point, cursor] : {std::pair(ZPOINT{100, 20}, Cursor::kSplitColumns),
                                      {{150, 50}, Cursor::kSplitRows},
                                      {{100, 50}, Cursor::kMove},
                                      {{50, 50}, Cursor::kArrow}}) {
    MoveMouse(window_, point);
    EXPECT_EQ(Wnd_GetCursor(window_), cursor);
  }
  RunSteps({[&] {
              PressMouse(window_, {100, 50});
            },
            [&] {
              MoveMouse(window_, {80, 40});
            },
            [&] { PressAndReleaseKey(VK_ESCAPE); },
            [&] {
              ReleaseMouse(window_, {60, 30});
            }});
  // Only the release point counts: it centers the bars at 60 and 30, and half a bar adds 3 pixels.
  EXPECT_EQ(PaneMgr_GetRect(manager_, 2), (ZRECT{63, 33, 198, 98}));

  PaneMgr_Show(manager_, 0, kShowOnePane);
  EXPECT_FALSE(PaneMgr_Track(manager_, window_, {60, 30}));
}

TEST_F(PaneWindowTest, WindowCanBeDestroyedDuringADrag) {
  RunSteps({[&] {
              PressMouse(window_, {100, 20});
            },
            [&] {
              Wnd_Destroy(window_);
              // The null pointer left in `manager_` keeps the fixture's destructor from destroying
              // the same manager twice.
              PaneMgr_Destroy(std::exchange(manager_, nullptr));
            }});
}

}  // namespace
}  // namespace uikit
