/*
 * Opens help topics from a small infobase and checks the text that appears, where the popup lies,
 * what closes it and which error remains if nothing can be shown. The fixture prepares the
 * manager, a session, the infobase and an anchor window for each test. Each CZRHelp lives within
 * one loop pass, so it is gone before TearDown ends the manager.
 */
#include "uikit/popup/help_popup.h"

#include <gmock/gmock.h>

#include "platform/desk/desktop.h"
#include "platform/desk/testing/ui_driver.h"
#include "uikit/popup/testing/help_infobase.h"

namespace uikit {
namespace {

using namespace desk;
using testing::HasSubstr;

class HelpPopup : public test::DeskTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Tav_Initialize(0x409), TAV_OK);
    ASSERT_EQ(Tav_CreateSession(&session_), TAV_OK);
    ASSERT_TRUE(MakeHelpInfobase(session_, "help.tav")) << Tav_GetErrorA();
    Wnd_RegisterClass({"Anchor", Wnd_CallDefault});
    anchor_ = test::Open("Anchor", {50, 20});
  }
  void TearDown() override { Tav_Terminate(); }

  tagTAVSESSION* session_ = nullptr;
  ZWND anchor_ = nullptr;
};

TEST_F(HelpPopup, ShowsTopicsUntilAKeyOrMouseButtonIsPressed) {
  const ZRECT screen = Desk_WorkAreaOf(anchor_);
  // In the bottom right corner, there is no room below or to the right of the anchor, so the popup
  // must find another place within the work area.
  Wnd_Move(anchor_, {screen.right - 50, screen.bottom - 20, screen.right, screen.bottom});
  for (const bool keepOpen : {false, true}) {
    CZRHelp help(session_, "help.tav");
    help.SetKeepOpen(keepOpen);
    // Both records with "tide" also contain "indent", but "not margin" excludes the first one, so
    // the second must appear. Its tags are shown as plain text.
    ASSERT_TRUE(help.ShowTopic(anchor_, "tide indent" + std::string(300, ' ') + "not margin"))
        << help.GetError();
    EXPECT_EQ(Wnd_GetText(help.Window()), "<b>No</b> tide & no indent is 0.");
    const ZRECT place = Wnd_GetScreenRect(help.Window());
    EXPECT_EQ(place.Intersected(screen), place);
    test::PressAndReleaseKey(VK_SPACE);
    EXPECT_FALSE(help.Window());

    ASSERT_TRUE(help.ShowTopic(anchor_, "long")) << help.GetError();
    // The record has 5,000 characters, so its text is cut at 4,096.
    EXPECT_EQ(Wnd_GetText(help.Window()).size(), 4096u);
    EXPECT_LT(Wnd_GetRect(help.Window()).Width(), 420);
    test::Click(help.Window(), {5, 5});
    EXPECT_FALSE(help.Window());
  }
}

TEST_F(HelpPopup, ReportsErrorsWithoutOpeningAWindow) {
  // The causes are a missing infobase, an unclosed parenthesis and a query without hits.
  const struct {
    const char *infobase, *query, *error;
  } kCases[] = {{"none.tav", "tide", "Unable to open"},
                {"help.tav", "(tide", "Unable to show"},
                {"help.tav", "nowhere", "Unable to show"}};
  for (const auto& test : kCases) {
    CZRHelp help(session_, test.infobase);
    EXPECT_FALSE(help.ShowTopic(anchor_, test.query));
    EXPECT_THAT(help.GetError(), HasSubstr(test.error));
    EXPECT_FALSE(help.Window());
  }
}

}  // namespace
}  // namespace uikit
