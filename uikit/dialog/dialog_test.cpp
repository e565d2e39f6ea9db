/*
 * Operates the library's dialogs with simulated keys and clicks and checks what they show and
 * return. A test first registers with ExpectDialog what the user will do, and then opens the
 * dialog, since a modal one doesn't return until it is closed. Most of the tests go through
 * Converse(), which uses one CMarginsDlg for the whole test, so its values, size and change
 * counter carry over from one conversation to the next.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "platform/desk/desktop.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/test_listener.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/dialog/common_dialogs.h"
#include "uikit/dialog/testing/margins_dialog.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace uikit {
namespace {

using namespace desk;
using namespace desk::test;
using testing::ElementsAre;

class Dialogs : public DeskTest {
 protected:
  // Opens the dialog, calls `act` to simulate the user, and clicks OK.
  void Converse(const std::function<void(ZWND)>& act) {
    ExpectDialog(CMarginsDlg::kDialogId, [&](ZWND dialog) {
      act(dialog);
      ClickControl(dialog, kIdOk);
    });
    EXPECT_EQ(margins_.DoModal(), kIdOk);
  }

  const ResourceModule* module_ = LoadTestModule();
  CMarginsDlg margins_;
};

TEST_F(Dialogs, UneditedLengthsStayExactOrEmpty) {
  margins_.lines = 300;  // shown as 1.17, which would be 299 if it were converted back
  Converse([](ZWND dialog) {
    EXPECT_EQ(Dlg_Text(dialog, CMarginsDlg::kLeft), "1.766 cm");
    for (int i = 0; i < 3; ++i) PressAndReleaseKey(VK_TAB);
    EXPECT_EQ(Dlg_Text(dialog, CMarginsDlg::kWidth), "");
    EXPECT_FALSE(Dlg_IsTextModified(dialog, CMarginsDlg::kLines));
  });
  // 300 / 256 is 1.17 when rounded, but 1.17 * 256 is only 299.5. The stored number therefore
  // survives only if fields that weren't edited aren't read back.
  EXPECT_EQ(std::tie(margins_.left, margins_.width, margins_.lines), std::tuple(1001, std::nullopt, 300));
  EXPECT_EQ(margins_.changes, 0);
}

TEST_F(Dialogs, LengthsCanBeTypedAndStepped) {
  // Lengths are in twentieths of a point: 1.5 cm is 1.5 / 2.54 * 1440, or about 850, and a step of
  // 360 leads from 5 cm (2835) to 3195. Line counts are in units of 1/256, and percentages are
  // negative hundredths, so 5% is -500. Stepping 10 pt (200) down stops at 0, and 99 inches are
  // limited to the page width although the text stays.
  const struct {
    int id;
    const char* typed;
    std::vector<uint32_t> keys;
    const char* shown;
    std::optional<int32_t> value;
  } kCases[] = {
      {CMarginsDlg::kLeft, "1,5", {VK_TAB}, "1,5", 850},
      {CMarginsDlg::kLeft, "5 cm", {VK_UP}, "5.636 cm", 3195},
      {CMarginsDlg::kLeft, "10 pt", {VK_DOWN, VK_DOWN}, "0 cm", 0},
      {CMarginsDlg::kLeft, "99\"", {}, "99\"", CMarginsDlg::kPageWidth},
      {CMarginsDlg::kLeft, "1", {VK_BACK, VK_TAB}, "", std::nullopt},
      {CMarginsDlg::kLines, "1", {VK_BACK, VK_DOWN}, "1", 256},
      {CMarginsDlg::kLines, "1,5", {VK_UP}, "2", 512},
      {CMarginsDlg::kWidth, "0.25", {VK_DOWN}, "Auto", 0},
      {CMarginsDlg::kWidth, "auto", {VK_DOWN}, "5%", -500},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.typed);
    Converse([&](ZWND dialog) {
      TypeInto(dialog, test.id, test.typed);
      for (const uint32_t key : test.keys) PressAndReleaseKey(key);
      EXPECT_EQ(Dlg_Text(dialog, test.id), test.shown);
      EXPECT_EQ(Length_GetValueInRange(dialog, test.id), test.value);
      EXPECT_TRUE(Dlg_IsTextModified(dialog, test.id));
    });
    // Resets the counter, because all cases share `margins_` and each one has to cause a change of
    // its own.
    EXPECT_GT(std::exchange(margins_.changes, 0), 0);
  }
}

TEST_F(Dialogs, StayOpenIfTheInputIsInvalid) {
  Converse([](ZWND dialog) {
    // The text looks like format specifiers, and the message must still show it literally. The
    // first OK is refused, so the dialog is still there for the second text and for the OK of
    // Converse().
    TypeInto(dialog, CMarginsDlg::kRemarks, "%s%n");
    ExpectMessageBox();
    ClickControl(dialog, kIdOk);
    TypeInto(dialog, CMarginsDlg::kRemarks, "fine");
  });
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre("'%s%n' is no remark."));
  EXPECT_EQ(margins_.remarks, "fine");
  EXPECT_EQ(margins_.Window(), nullptr);
}

TEST_F(Dialogs, RestoreTheirSizeWithinTheScreen) {
  Converse([](ZWND dialog) { Dlg_Resize(dialog, {700, 600}); });
  Converse([](ZWND dialog) { EXPECT_EQ(Wnd_GetRect(dialog).Size(), (ZSIZE{700, 600})); });
  // Neither dimension is usable: the width has to be cut to the work area, and the height has to
  // be raised.
  margins_.SetSize({9000, 1});
  Converse([](ZWND dialog) {
    EXPECT_EQ(Wnd_GetRect(dialog).Width(), Desk_WorkAreas()[0].Width());
    EXPECT_GT(Wnd_GetRect(dialog).Height(), 100);
  });
}

TEST_F(Dialogs, F1ShowsAPopupOrOpensTheHelpReader) {
  struct Viewer : TopicViewer {
    bool ShowTopic(ZWND anchor, uint32_t topic) override {
      asked.emplace_back(Wnd_GetId(anchor), topic);
      return true;
    }
    std::vector<std::pair<int, int>> asked;
  } viewer;
  platform::TestListener reader(kHelpService, kHelpTopic);
  margins_.viewer = &viewer;
  Converse([](ZWND dialog) {
    for (const uint32_t key : {VK_F1, VK_TAB, VK_F1}) PressAndReleaseKey(key);
    ClickControl(dialog, kIdHelp);
  });
  EXPECT_THAT(viewer.asked, ElementsAre(std::pair(100, 600), std::pair(101, 601)));
  EXPECT_THAT(reader.StopAndTakeCommands(), testing::Contains(testing::HasSubstr("[Group Margins]")));
}

TEST_F(Dialogs, ModelessDialogUsesLayoutRulesAndIdleEvents) {
  struct CRulesDlg : CZRDialog {
    CRulesDlg() : CZRDialog(501, nullptr) {}
    std::span<const RULE> GetLayoutRules() override {
      // The method returns a span, which doesn't own the rules, so the table must outlive the
      // call. The rule puts the right edge at 800 * 50 / 100 = 400.
      static constexpr RULE kRules[] = {
          {RULE::kStretch, RULE::kRight, 186, 0, RULE::kWidth, RULE::kDialog, 50, 0}};
      return kRules;
    }
    void OnInitDialog() override {
      CZRDialog::OnInitDialog();
      SetIdle(true);
    }
    void OnIdle() override { EndDialog(kIdCancel); }
  } dialog;
  dialog.SetSize({800, 500});
  ASSERT_TRUE(dialog.Create());
  EXPECT_EQ(Wnd_GetRect(Dlg_GetControl(dialog.Window(), 186)).right, 400);
  EXPECT_TRUE(WaitUntil([&] { return !dialog.Window(); }));
}

TEST_F(Dialogs, PagesSaveTheirValuesOnOk) {
  struct CNamePage : CZRPage {
    CNamePage() : CZRPage(503) {}
    bool UpdateData(bool save) override {
      // Saves before checking, so `name` holds the rejected blank after the first Return. The
      // sheet then stays open until a name has been typed.
      ShowOrSaveValue(save, 100, &name);
      return !save || IsNonSpaceString(name);
    }
    std::string name = " ";
  } page;
  PropertySheet sheet{"Names", {page.Page()}};
  ExpectDialog(kSheetDialog, [](ZWND) {
    PressAndReleaseKey(VK_RETURN);
    TypeCharacters("Ada");
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(Sheet_Run(&sheet, nullptr), kIdOk);
  EXPECT_EQ(page.name, "Ada");
}

TEST_F(Dialogs, PasswordContainsOnlyAcceptedCharacters) {
  char phrase[5] = "old";
  // Escape comes first, because that round must leave "old" in the buffer for the next one. With
  // Return, the Cyrillic letter is refused, é and € become the single bytes E9 and 80, and the c
  // no longer fits, as the buffer holds four characters and the terminator.
  for (const uint32_t key : {VK_ESCAPE, VK_RETURN}) {
    ExpectDialog(kPasswordDialog, [&](ZWND) {
      TypeCharacters("aЖé€bc");
      PressAndReleaseKey(key);
    });
    EXPECT_EQ(PasswordDialog(nullptr, kPasswordDialog, nullptr, phrase, sizeof phrase), key == VK_RETURN);
    EXPECT_STREQ(phrase, key == VK_RETURN ? "a\xE9\x80"
                                            "b"
                                          : "old");
  }
}

TEST_F(Dialogs, FolderBrowserStartsInTheGivenFolder) {
  std::filesystem::create_directories("shelf/Bücher");
  std::string path = folder_ + "/shelf/Bücher/";
  // Starts as true so that the test notices if the function doesn't set it.
  bool isDrive = true;
  ExpectDialog(kBrowseDialog, [](ZWND) { PressAndReleaseKey(VK_RETURN); });
  EXPECT_TRUE(BrowseDialog(nullptr, kBrowseDialog, &path, &isDrive));
  EXPECT_EQ(path, folder_ + "/shelf/Bücher");
  EXPECT_FALSE(isDrive);

  ExpectDialog(kBrowseDialog, [](ZWND) {
    PressAndReleaseKey(VK_HOME);
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_TRUE(BrowseDialog(nullptr, kBrowseDialog, &path, &isDrive) && isDrive);
}

TEST_F(Dialogs, DragRectReturnsTheFinalPosition) {
  // These are static because the window procedure is a lambda without captures.
  static ZPOINT point;
  static bool dropped;
  Wnd_RegisterClass({"Source", [](ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
                       if (message != WM_LBUTTONDOWN) return Wnd_CallDefault(window, message, wparam, lparam);
                       point = Wnd_ToScreen(window, GetPointParam(lparam));
                       dropped = DragRect(window, &point, Wnd_ToScreen(window, ZRECT{0, 0, 20, 20}), 3);
                       return intptr_t{0};
                     }});
  const ZWND window = Open("Source");
  Drag(window, {10, 10}, {90, 50});
  EXPECT_TRUE(dropped && point == Wnd_ToScreen(window, ZPOINT{90, 50}));
  // Starts outside the rectangle of 20 by 20 pixels, so nothing is dragged.
  Drag(window, {30, 30}, {90, 50});
  EXPECT_FALSE(dropped);
}

TEST_F(Dialogs, AboutBoxShowsVersionAndSystem) {
  ExpectDialog(502, [](ZWND dialog) {
    EXPECT_THAT(Dlg_Text(dialog, 133), testing::MatchesRegex("Version [0-9.]+"));
    EXPECT_NE(Dlg_Text(dialog, 136), "");
    PressAndReleaseKey(VK_ESCAPE);
  });
  AboutDialog(nullptr, 502, 1);
}

}  // namespace
}  // namespace uikit
