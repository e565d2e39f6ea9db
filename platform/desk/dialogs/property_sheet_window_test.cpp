/*
 * Checks the order of the messages that a property sheet sends to its pages, and what happens when
 * a page refuses one. The pages of the fixture write each message to a shared string as
 * "page.message", which the tests compare as a whole, so that missing, additional and reordered
 * messages are all noticed.
 */
#include "platform/desk/property_sheet.h"

#include <gmock/gmock.h>

#include "platform/desk/testing/ui_driver.h"
#include "platform/dynamic_library_loading.h"

namespace desk {
namespace {

using namespace test;

class Sheets : public DeskTest {
 protected:
  // Returns a page that records its messages. While its check box is selected, the page rejects the message
  // `rejectedMessage_`.
  SheetPage Page(const char* module, uint32_t number, std::string name) {
    // The procedure runs long after this function has returned, so it keeps its own copy of the
    // name. It refers to the fixture through this, so a test can change rejectedMessage_ later.
    return {platform::LoadModule(module), number,
            [=, this](ZWND page, uint32_t message, uintptr_t wparam, intptr_t) {
              const std::map<uint32_t, const char*> kWords = {
                  {WM_INITDIALOG, "init"}, {kPageEntered, "enter"},    {kPageLeaving, "leave"},
                  {kPageApply, "apply"},   {kPageCancelled, "cancel"}, {WM_HELP, "help"}};
              if (kWords.contains(message)) events_ += name + '.' + kWords.at(message) + ' ';
              // A click on any control of the page counts as a change, and enables Apply.
              if (message == WM_COMMAND && CommandCode(wparam) == kClicked) Sheet_SetChanged(page);
              return message == rejectedMessage_ && Dlg_IsChecked(page, 197) ? kRefuse : 0;
            }};
  }
  std::string TakeEvents() { return std::exchange(events_, {}); }

  // The form of the second page doesn't exist. So page b is at position 1 in the window but at
  // position 2 in this list.
  PropertySheet sheet_{
      "Options",
      {Page("sampleenu4", 20, "a"), Page("sampleenu4", 99, "missing"), Page("sampledeu4", 21, "b")}};
  std::string events_;
  uint32_t rejectedMessage_ = kPageLeaving;
};

TEST_F(Sheets, NotifiesOnlyPagesThatWereDisplayed) {
  // Starts with page b, which has position 2 in the list although it is the second tab.
  sheet_.page = 2;
  ExpectDialog(kSheetDialog, [](ZWND sheet) {
    PressAndReleaseKey(VK_F1);
    ClickControl(sheet, kIdOk);
  });
  EXPECT_EQ(Sheet_Run(&sheet_, nullptr), kIdOk);
  // Page a was never displayed, so not even its apply message may appear here.
  EXPECT_EQ(TakeEvents(), "b.init b.enter b.help b.leave b.apply ");
}

TEST_F(Sheets, IsWideEnoughForItsTitle) {
  const auto getWidth = [&](const std::string& caption) {
    int32_t width = 0;
    sheet_.caption = caption;
    ExpectDialog(kSheetDialog, [&](ZWND sheet) {
      width = Wnd_GetClientRect(sheet).Width();
      ClickControl(sheet, kIdCancel);
    });
    Sheet_Run(&sheet_, nullptr);
    return width;
  };
  EXPECT_GT(getWidth(std::string(50, 'm')), getWidth("Short"));
}

TEST_F(Sheets, StaysOnAPageThatRejectsLeaving) {
  ExpectDialog(kSheetDialog, [&](ZWND sheet) {
    // Selects the check box, so that page a refuses to be left from now on.
    ClickControl(Sheet_CurrentPage(sheet), 197);
    PressAndReleaseKey(VK_TAB, kCtrlModifier);
    ClickControl(sheet, kIdOk);
    EXPECT_EQ(List_SelectedIndex(sheet, kIdSheetTabs), 0);
    // Ctrl+Tab and OK each asked page a once, and both were refused. TakeEvents also empties the
    // record, so the comparison at the end starts from here.
    EXPECT_EQ(TakeEvents(), "a.init a.enter a.leave a.leave ");
    ClickControl(Sheet_CurrentPage(sheet), 197);
    PressAndReleaseKey(VK_TAB, kCtrlModifier);
    PressAndReleaseKey(VK_ESCAPE);
  });
  EXPECT_EQ(Sheet_Run(&sheet_, nullptr), kIdCancel);
  EXPECT_EQ(TakeEvents(), "a.leave b.init b.enter a.cancel b.cancel ");
  // The result counts the missing page, so it is 2 and not 1.
  EXPECT_EQ(sheet_.page, 2);
}

TEST_F(Sheets, EnablesApplyForChangesAndShowsThePageThatRejectsThem) {
  rejectedMessage_ = kPageApply;
  ExpectDialog(kSheetDialog, [&](ZWND sheet) {
    const ZWND first = Sheet_CurrentPage(sheet);
    EXPECT_FALSE(Dlg_IsEnabled(sheet, kIdApply));
    ClickControl(first, 197);
    // This succeeds because page a now refuses only to be applied, not to be left.
    Sheet_SelectPage(sheet, 1);
    ClickControl(sheet, kIdOk);
    // OK was pressed on page b. The sheet must return to page a, where the user can correct the
    // input.
    EXPECT_EQ(Sheet_CurrentPage(sheet), first);
    ClickControl(first, 197);
    ClickControl(sheet, kIdApply);
    EXPECT_FALSE(Dlg_IsEnabled(sheet, kIdApply));
    // Enter presses OK, the default button. Page a no longer refuses, so the sheet closes.
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(Sheet_Run(&sheet_, nullptr), kIdOk);
}

}  // namespace
}  // namespace desk
