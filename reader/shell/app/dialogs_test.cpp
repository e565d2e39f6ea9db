// Tests the dialogs Open, New, Options and About.
#include <fstream>

#include "platform/desk/property_sheet.h"
#include "reader/shell/app/reader_test_fixture.h"
#include "reader/shell/resources/commands.enu.h"

namespace reader::shell {
namespace {

// Drives the dialogs through simulated input and then checks the log of the view, the options it
// was given or the state of the frame. A dialog runs inside the command that opens it, so its
// handler has to be registered with ExpectDialog before RunCommand is called. A nested dialog or
// message box is registered in the handler of the outer dialog, before the click that makes it
// appear.
class Dialogs : public ReaderTest {
 protected:
  static void TypeName(ZWND fileDialog, const std::string& name) {
    Wnd_SetText(Wnd_FindByClass(fileDialog, "Edit").at(0), name);
  }

  // Selects the page first, because only the current page can be asked for its window. The window
  // stays usable after another page has been selected.
  static ZWND Page(ZWND sheet, int index) {
    EXPECT_TRUE(Sheet_SelectPage(sheet, index));
    return Sheet_CurrentPage(sheet);
  }
};

TEST_F(Dialogs, OpensInfobaseWithPassword) {
  Start();
  std::ofstream("b.tav").flush();
  ExpectDialog(kFileDialog, [&](ZWND dialog) {
    ExpectDialog(10023, [](ZWND phrase) {
      TypeInto(phrase, 100, "secret");
      ClickControl(phrase, kIdOk);
    });
    ClickControl(dialog, 159);
    // Canceling the second password dialog must not discard the password from the first one, so
    // the log still ends with "with secret".
    ExpectDialog(10023, [](ZWND phrase) { ClickControl(phrase, kIdCancel); });
    ClickControl(dialog, 159);
    // The name is typed without an extension, and the log shows that the dialog adds ".tav".
    TypeName(dialog, folder_ + "/b");
    ClickControl(dialog, kIdOk);
  });
  RunCommand(msg::kCmdOpen);
  EXPECT_THAT(TakeLog(), ElementsAre("open " + folder_ + "/b.tav with secret"));
}

TEST_F(Dialogs, CreatesInfobaseOrShadow) {
  Start({});
  ExpectDialog(kFileDialog, [&](ZWND dialog) {
    // No infobase is open yet that could be the master of a shadow, so there is just one file type
    // to choose.
    EXPECT_EQ(List_Count(dialog, kIdFileType), 1);
    ExpectDialog(156, [](ZWND options) {
      for (const int box : {101, 103}) ClickControl(options, box);
      TypeInto(options, 105, "secret");
      // At the first OK only field 105 is filled and doesn't match 106. The message box appears
      // and the options stay open, so that 106 can be filled for the second OK.
      ExpectMessageBox();
      ClickControl(options, kIdOk);
      TypeInto(options, 106, "secret");
      ClickControl(options, kIdOk);
    });
    ClickControl(dialog, 159);
    TypeName(dialog, folder_ + "/book");
    ClickControl(dialog, kIdOk);
  });
  RunCommand(msg::kCmdNew);
  EXPECT_THAT(TakeLog(), ElementsAre("create " + folder_ + "/book.tav popups"));
  EXPECT_EQ(view_.created.flags, TAVCREATE_PHRASES);
  EXPECT_EQ(view_.created.encryption, 1);
  EXPECT_STREQ(view_.created.passPhrase, "secret");

  // A shadow needs a master, so this makes an actual infobase on disk that both passes of the loop
  // can open.
  tagTAV* infobase = nullptr;
  const tagTAVCREATEOPTIONSA plain{.size = sizeof plain};
  ASSERT_EQ(Tav_CreateInfobaseA(g_pSession, "book.tav", &plain, &infobase), 0);
  ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
  Tav_CloseInfobase(infobase);
  // A shadow can be requested in two ways. The first pass selects the file type, which disables
  // the options button and turns "notes" into "notes.sdw". The second pass just types "notes.SDW",
  // whose extension is kept as typed.
  for (const bool isTyped : {false, true}) {
    tagTAV* master = TavView_GetTav(TavView_Open("book.tav"));
    ExpectDialog(kFileDialog, [=](ZWND dialog) {
      if (!isTyped) {
        Dlg_FocusControl(dialog, kIdFileType);
        PressAndReleaseKey(VK_DOWN);
        EXPECT_FALSE(Wnd_IsEnabled(Wnd_FindById(dialog, 159)));
      } else {
        ExpectDialog(156, [](ZWND options) {
          for (const int field : {105, 106}) TypeInto(options, field, "secret");
          ClickControl(options, kIdOk);
        });
        ClickControl(dialog, 159);
        ExpectMessageBox("OK");  // the message says that a shadow doesn't use the password
      }
      TypeName(dialog, isTyped ? "notes.SDW" : "notes");
      ClickControl(dialog, kIdOk);
    });
    RunCommand(msg::kCmdNew);
    EXPECT_THAT(TakeLog(),
                Contains("create " + folder_ + (isTyped ? "/notes.SDW" : "/notes.sdw") + " popups notes"));
    EXPECT_TRUE(view_.created.flags == TAVCREATE_SHADOW && view_.created.master == master);
  }
}

TEST_F(Dialogs, AppliesOptionsToFrameAndView) {
  Start();
  // The zoom and the image must come through the dialog unchanged. The 7 must be gone afterwards,
  // because `expected` has no entry for it.
  view_.values = {
      {"TavView_GetZoom", 120}, {"TavView_GetContentsKwic", 7}, {"TavView_GetContentsImageID", 151}};
  ExpectDialog(kSheetDialog, [](ZWND sheet) {
    ZWND page = Page(sheet, 0);
    for (const int box : {200, 203, 211}) ClickControl(page, box);
    TypeInto(page, 101, "large");
    TypeInto(page, 102, "/no/such");
    ClickControl(Page(sheet, 1), 225);
    ClickControl(Page(sheet, 2), 244);
    ClickControl(Page(sheet, 5), 270);
    ClickControl(Page(sheet, 6), 283);
    // Answers the message about the directory "/no/such". The sheet then stays open and returns to
    // page 0, although page 6 was the last one selected.
    ExpectMessageBox("No");
    ClickControl(sheet, kIdOk);
    EXPECT_EQ(Sheet_CurrentPage(sheet), page);
    TypeInto(page, 102, "/tmp");
    ClickControl(sheet, kIdOk);
  });
  RunCommand(msg::kCmdOptions);
  const std::map<std::string, int32_t> expected{{"TavView_GetZoom", 120},
                                                {"TavView_GetContentsImageID", 151},
                                                {"TavView_GetViewAfterQuery", 2},
                                                {"TavView_GetHitListKwic", 5},
                                                {"tabs", 1},
                                                {"tab style", kTabsAtTop}};
  // A setting that is off can be stored as 0 or be absent. Removing the zeros makes both cases
  // equal, so `expected` lists only what is on.
  std::erase_if(view_.values, [](const auto& value) { return value.second == 0; });
  EXPECT_EQ(view_.values, expected);
  EXPECT_TRUE(view_.print.hidden && view_.font.points == 9);
  // The options must also survive a restart. The directory comes back with a slash at its end.
  Restart();
  EXPECT_FALSE(Frame_GetStatusBar() || Frame_GetRecycleView());
  EXPECT_EQ(Frame_GetInfobaseDirectory(), "/tmp/");
}

TEST_F(Dialogs, LimitsOptionsPagesAndKeepsFontOfInfobase) {
  Start();
  // 0x81 has bits 0 and 7 set, so the sheet shows two pages.
  GetFrameState().optionsPages = 0x81;
  view_.infobaseFont = {"Own", 20};
  ExpectDialog(kSheetDialog, [](ZWND sheet) {
    EXPECT_EQ(List_Count(sheet, kIdSheetTabs), 2);
    EXPECT_FALSE(Dlg_IsEnabled(Page(sheet, 0), 100));
    ClickControl(sheet, kIdOk);
  });
  RunCommand(msg::kCmdOptions);
  // The font "Own" belongs to the infobase and must not end up in the settings of the view when
  // the user clicks OK.
  EXPECT_EQ(view_.font.face, "Arial");
}

TEST_F(Dialogs, ListsLibrariesInSystemInformation) {
  Start();
  ExpectDialog(178, [](ZWND about) {
    ExpectDialog(170, [](ZWND files) {
      Dlg_FocusControl(files, 100);
      PressAndReleaseKey(VK_DOWN);
      EXPECT_THAT(List_Text(files, 101, 0), testing::EndsWith("/tavmgr4.so"));
      EXPECT_EQ(List_Text(files, 101, 0, 1), "Infobase manager");
      EXPECT_GT(List_Count(files, 101), 3);
      ClickControl(files, kIdOk);
    });
    ClickControl(about, 159);
    ClickControl(about, kIdOk);
  });
  RunCommand(msg::kCmdAbout);
}

}  // namespace
}  // namespace reader::shell
