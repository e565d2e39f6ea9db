/*
 * Drives the print and page setup commands through their dialogs and judges them by the words in
 * the PDF file that comes out. A test passes Print a function that changes the open print dialog,
 * and Print then confirms the dialog, runs pdftotext and joins the words with single spaces.
 * PrintRange and PrintRecords build such functions for one tab of the dialog. Dialogs and message
 * boxes have to be announced before the action that opens them. All prints go to the same out.pdf,
 * which is deleted beforehand, so "none" means that this print made no file.
 */
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "common/test_message_matching.h"
#include "controls/picture_and_object_pane.h"
#include "reader/editing/printing/print_and_page_setup_dialogs.enu.h"
#include "reader/editing/printing/print_job.h"
#include "reader/editing/printing/printer_choice.h"
#include "reader/editing/tests/command_fixture.h"

namespace reader::test {
namespace {

using common::HasMessage;

class Printing : public CommandTest {
 protected:
  // Controls for the range exist once per tab, and their IDs grow by kPerTab from tab to tab. On
  // tab 2, for example, the kAll button has the ID 1059 + 2 * 1000 = 3059.
  static constexpr int kDialog = 128, kTabs = 254, kTree = 237, kColumns = 1158, kPerTab = 1000;
  static constexpr int kAll = 1059, kSelection = 1060, kChecked = 1062, kTagged = 1063, kFrom = 1155,
                       kTo = 1156;

  Printing() {
    UseRealFonts();
    StartOnSample();
  }

  // Returns the words of the PDF file, or "none" if there is no such file.
  std::string Print(const std::function<void(ZWND dialog)>& choose) {
    // A file left by an earlier print would otherwise pass for the result of this one.
    std::filesystem::remove("out.pdf");
    ExpectDialog(kDialog, [&](ZWND dialog) {
      // The last printer in the list is the one that prints to a file, which is why a file dialog
      // is expected after OK.
      List_Select(dialog, 1139, List_Count(dialog, 1139) - 1);
      // Sends the notification that a choice by the user would cause, so that the dialog takes
      // over the new printer before choose changes anything else.
      Wnd_Send(dialog, WM_COMMAND, MakeCommandParam(1139, kSelectionChanged));
      choose(dialog);
      // Must come before the click, because OK opens the file dialog.
      ExpectFileDialog(currentFolder_ + "/out.pdf");
      ClickControl(dialog, kIdOk);
    });
    RunCommand("Print");
    // Activate the frame, as window managers do when the progress dialog closes.
    Wnd_Activate(Frame_GetWindow());
    ProcessPendingEvents();
    if (!std::filesystem::exists("out.pdf")) return "none";
    EXPECT_EQ(system("pdftotext -raw out.pdf out.txt"), 0);
    std::ifstream text("out.txt");
    std::string words;
    // Reading word by word drops line and page breaks, so the expected strings don't depend on the
    // layout. A file without words gives "", which differs from "none".
    for (std::string word; text >> word;) words += (words.empty() ? "" : " ") + word;
    return words;
  }

  // Simulates a full disk by limiting the size of files to 1000 bytes. Going beyond the limit
  // raises SIGXFSZ, which would end the process, so the signal is ignored and the write fails with
  // an error instead. The hard limit stays as it was, since otherwise the soft limit couldn't be
  // raised again at the end. The result "none" also requires that no incomplete file remains.
  void PrintOnFullDisk(const std::function<void(ZWND dialog)>& choose = [](ZWND) {}) {
    ExpectMessageBox();
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit fullDisk{1000, usual.rlim_max};
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &fullDisk);
    EXPECT_EQ(Print(choose), "none");
    setrlimit(RLIMIT_FSIZE, &usual);
  }

  std::string PrintRange(int tab, int range) {
    return Print([=](ZWND dialog) {
      List_Select(dialog, kTabs, tab);
      ClickControl(dialog, range + tab * kPerTab);
    });
  }

  // Doesn't click a range button, so the expected words also depend on the dialog switching to the
  // record range when numbers are typed.
  std::string PrintRecords(int tab, const char* from, const char* to) {
    return Print([=](ZWND dialog) {
      List_Select(dialog, kTabs, tab);
      TypeInto(dialog, kFrom + tab * kPerTab, from);
      TypeInto(dialog, kTo + tab * kPerTab, to);
    });
  }
};

// Also checks which range the dialog proposes: the current record if there is just a caret, the
// selection if there is one, and the tagged records as soon as some are tagged.
TEST_F(Printing, PrintsEveryRangeOfTheText) {
  const auto useDefaults = [](ZWND) {};
  SetCaret(kParagraphs, 0);
  EXPECT_EQ(Print(useDefaults), "first second third");
  // Selects backwards from 10 to 4, which must print the same as a forward selection.
  Select(kPlain, 10, 4);
  EXPECT_EQ(Print(useDefaults), "apples");
  // The limits are in the wrong order and 99 lies beyond the end, but the last two records are
  // still printed.
  EXPECT_EQ(PrintRecords(0, "99", "7"), "Roots red beets");
  EXPECT_THAT(PrintRange(0, kAll),
              testing::MatchesRegex("Fruit red apples.*Miller grows.*a b c d.*red beets"));
  // Tags the last record first. The print must follow the order of the text, not the order of
  // tagging.
  for (const uint32_t record : {kLast, kParagraphs}) {
    SetCaret(record, 0);
    RunCommand("Tag");
  }
  EXPECT_EQ(Print(useDefaults), "first second third red beets");
  EXPECT_EQ(Print([](ZWND dialog) {
              // Moving the focus to a field or to the tree must not change the range yet. The tree
              // comes last because the keys below are meant for it.
              for (const int control : {kFrom, kTree}) {
                Dlg_FocusControl(dialog, control);
                EXPECT_TRUE(Dlg_IsChecked(dialog, kTagged));
              }
              // The first space checks a branch and the second one unchecks it. The range changes
              // to the checked branches and stays there, although none is checked any more.
              PressAndReleaseKey(VK_SPACE);
              PressAndReleaseKey(VK_SPACE);
              EXPECT_TRUE(Dlg_IsChecked(dialog, kChecked));
              // OK without a checked branch shows a message and leaves the dialog open, so the
              // function can go on and check the last branch.
              ExpectMessageBox();
              ClickControl(dialog, kIdOk);  // no branch is checked yet
              Dlg_FocusControl(dialog, kTree);
              PressAndReleaseKey(VK_END, kCtrlModifier);
              PressAndReleaseKey(VK_SPACE);
              TypeInto(dialog, kColumns, "2");
            }),
            "Roots red beets");
  // The number of columns is kept in the options of the view, without marking the infobase as
  // modified.
  EXPECT_EQ(TavView_GetPrintOptions(View()).columns, 2);
  EXPECT_FALSE(Tav_IsModified(Infobase()));
}

TEST_F(Printing, PrintsOnlyDisplayedRecords) {
  const std::string found = "red apples and green pears red beets";
  ASSERT_TRUE(TavView_Query(View(), "red", kAdvancedQuery));
  Contents_SetCurrentRecord(GetViewData().contents, 1);
  TavView_ActivateCtl(View(), GetViewData().contents);
  PressAndReleaseKey(VK_SPACE);
  // Whether the dialog takes over the checks of the contents must not affect what these ranges
  // print.
  for (const bool showsChecks : {true, false}) {
    tagDOCUMENTPRINTOPTIONS options = TavView_GetPrintOptions(View());
    options.reserved = showsChecks;
    TavView_SetPrintOptions(View(), options);
    TavView_ViewRecords(View(), kViewRecordsWithHits);
    Document_SetSelection(Text(), 0, 0, 1, DOCUMENT_END);
    EXPECT_EQ(Print([](ZWND) {}), found);
    EXPECT_EQ(PrintRange(0, kAll), found);
    // Record numbers count the displayed records. The query leaves two of them, so 2 means "red
    // beets", whatever its place in the whole infobase.
    EXPECT_EQ(PrintRecords(0, "2", "2"), "red beets");
    RunCommand("Checked Branches");
    EXPECT_EQ(PrintRange(0, kAll), "Roots red beets");
  }
}

// The dialog changes the same checks that the view uses. They must therefore be put back when it
// closes, even if it started with an empty tree.
TEST_F(Printing, RestoresCheckedBranchesAfterDialog) {
  const auto checked = [] { return GetCount(GetViewData().documentPage).selected; };
  RequireSuccess(Tav_TagChildren(GetViewData().contentsPage, 0, true));
  const uint32_t before = checked();
  for (const bool showsChecks : {true, false}) {
    tagDOCUMENTPRINTOPTIONS options = TavView_GetPrintOptions(View());
    options.reserved = showsChecks;
    TavView_SetPrintOptions(View(), options);
    ExpectDialog(kDialog, [&](ZWND dialog) {
      // This option decides whether the dialog starts with the checks of the view or with none.
      EXPECT_EQ(checked(), showsChecks ? before : 0);
      Dlg_FocusControl(dialog, kTree);
      PressAndReleaseKey(VK_END, kCtrlModifier);
      PressAndReleaseKey(VK_SPACE);
      EXPECT_NE(checked(), before);
      PressAndReleaseKey(VK_ESCAPE);
    });
    RunCommand("Print");
    EXPECT_EQ(checked(), before);
  }
}

TEST_F(Printing, PrintsContentsHitListAndObject) {
  EXPECT_EQ(PrintRange(1, kAll), "Fruit Roots");
  EXPECT_EQ(PrintRecords(1, "1", "1"), "Fruit");
  // Records are counted from 0 here but from 1 in the dialog, so 1 is "Roots", while the range
  // from 1 to 1 above printed "Fruit".
  Contents_SetCurrentRecord(GetViewData().contents, 1);
  EXPECT_EQ(PrintRange(1, kSelection), "Roots");
  ASSERT_TRUE(TavView_Query(View(), "red", kAdvancedQuery));
  EXPECT_THAT(PrintRange(2, kAll), testing::MatchesRegex(".*Fruit.*Roots.*"));
  EXPECT_THAT(PrintRecords(2, "2", "2"),
              testing::AllOf(HasSubstr("Roots"), testing::Not(HasSubstr("Fruit"))));
  ASSERT_TRUE(FollowLink(Link({.type = LinkType::kObject, .id = names_["Apple"]})));
  // A picture has no words to compare, so it is enough that a file was written.
  EXPECT_NE(Print([](ZWND dialog) { List_Select(dialog, kTabs, 3); }), "none");
}

TEST_F(Printing, PrintsOnlyExpandedPartOfBranch) {
  {
    document::SampleInfobase book("deep.tav");
    book.AddLevel("Part", "");
    book.AddLevel("Chapter", "");
    std::vector<std::string> records;
    // The first entry becomes "{level Part}{heading}One{/heading}". The result is three parts, of
    // which "Two" has the chapters B and C.
    for (const char* heading :
         {"Part}{heading}One", "Chapter}{heading}A", "Part}{heading}Two", "Chapter}{heading}B",
          "Chapter}{heading}C", "Part}{heading}Three", "Chapter}{heading}D"})
      records.push_back("{level " + std::string(heading) + "{/heading}");
    book.SetRecords(records);
  }
  ASSERT_TRUE(TavView_Open("deep.tav"));
  Contents_SetCurrentRecord(GetViewData().contents, 1);
  // Expands just the part "Two". A and D stay hidden under their collapsed parts, so they must be
  // missing even when everything is printed.
  Contents_AddChildren(GetViewData().contents, false);
  EXPECT_EQ(PrintRange(1, kSelection), "Two B C");
  EXPECT_EQ(PrintRange(1, kAll), "One Two B C Three");
}

TEST_F(Printing, PdfFileHasTitleOfInfobase) {
  const std::string title = "The Garden Manual";
  RequireSuccess(
      Tav_WritePropertyA(Infobase(), nullptr, 0, "TTL", title.c_str(), static_cast<uint32_t>(title.size())));
  Print([](ZWND) {});
  // The -x option makes grep compare the whole line, so a longer title would fail too. The exit
  // status is that of grep, which is 0 if the line was found.
  EXPECT_EQ(system("pdfinfo out.pdf | grep -qx 'Title: *The Garden Manual'"), 0);
}

TEST_F(Printing, ShowsErrorOnceAndRestoresPanes) {
  Contents_SetCurrentRecord(GetViewData().contents, 1);
  TavView_ActivateCtl(View(), GetViewData().contents);
  PressAndReleaseKey(VK_SPACE);
  RunCommand("Checked Branches");
  TavView_ActivateCtl(View(), Text());
  // With the checked branch "Roots" displayed, record 1 is "red beets", the second one in the
  // view.
  SetCaret(1, 2);
  RunCommand("Tag");
  // Collects what a print could disturb in both panes: the painted contents, the displayed
  // records, the current record and the caret.
  const auto state = [] {
    return std::tuple(GetPaintedLines(GetViewData().contents), Document_GetViewRecords(Text()),
                      Document_GetRecordCount(Text()), GetCurrentRecord(View()),
                      Document_GetCaretPos(Text()));
  };
  const auto before = state();
  EXPECT_EQ(PrintRange(0, kTagged), "red beets");
  EXPECT_EQ(state(), before);

  PrintOnFullDisk();
  // Margins are in twips, 1440 to the inch. Left and right add up to 18000, or 12.5 inches, which
  // leaves no width for text on a portrait page.
  TavView_SetPageMargins(View(), {9000, 0, 9000, 0});
  ExpectMessageBox();
  EXPECT_EQ(PrintRange(0, kTagged), "none");
  // Two failed prints must give exactly two messages, so neither error is shown twice.
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(HasMessage(msg::kCannotCompletePrinting, "bqrenu4"), HasSubstr("margins")));
  EXPECT_EQ(state(), before);
}

TEST_F(Printing, ShowsErrorsInLanguageOfUser) {
  shell::Brevio_CleanupInstance();
  ASSERT_TRUE(shell::Brevio_LoadResources({"-l1031"}) &&
              shell::Brevio_InitializeInstance({"-l1031", "book.tav"}));
  PrintOnFullDisk();
  // If there are many pages, the error already occurs before the last one.
  std::vector<std::string> records(20'000);
  for (size_t i = 0; i < records.size(); ++i) records[i] = std::to_string(i * i);
  document::SampleInfobase("long.tav").SetRecords(records);
  ASSERT_TRUE(TavView_Open("long.tav"));
  PrintOnFullDisk([](ZWND dialog) { ClickControl(dialog, kAll); });
  // The messages are in a single-byte code page, where \xE4 is the letter a with an umlaut. The
  // escape ends before "g", as that isn't a hexadecimal digit.
  EXPECT_THAT(GetMessageBoxTexts(),
              testing::ElementsAre(HasSubstr("abgeschlossen werden: Auf dem Datentr\xE4ger"),
                                   HasSubstr("abgeschlossen werden: Auf dem Datentr\xE4ger")));
  EXPECT_FALSE(RunPrintJob(GetViewData(), {.setup = {.printer = "Cellar"}}));
  EXPECT_THAT(uikit::Brevio_GetError(), HasSubstr("Cellar\x93 ist nicht verf\xFCgbar"));
}

TEST_F(Printing, PageSetupChangesOnlyEditedMargins) {
  constexpr int kPageSetup = 129, kLeft = 1155, kLandscape = 1057, kPortrait = 1056;
  const auto margins = [] {
    const tagPAGEMARGINS all = TavView_GetPageMargins(View());
    return std::vector{all.left, all.top, all.right, all.bottom};
  };
  // Odd values reveal rounding. If 1001 twips were shown as 0.70 inches and read back, they would
  // become 1008. Fields that weren't edited must therefore keep their exact value in any unit.
  TavView_SetPageMargins(View(), {1001, 1003, 1007, 1009});
  for (int32_t unit = 0; unit < 7; ++unit) {
    TavView_SetUnits(View(), unit);
    ClickInNextDialog(kPageSetup, kIdOk);
    RunCommand("Page Setup");
    EXPECT_THAT(margins(), ElementsAre(1001, 1003, 1007, 1009)) << unit;
  }
  ExpectDialog(kPageSetup, [](ZWND dialog) {
    // 9 inches are 12960 twips, and with the right margin of 1007 that is more than the width of a
    // portrait page in Letter or A4. The first OK is refused and the dialog stays open, until
    // landscape makes room.
    TypeInto(dialog, kLeft, "9 in");
    ExpectMessageBox();
    ClickControl(dialog, kIdOk);
    ClickControl(dialog, kLandscape);
    ClickControl(dialog, kIdOk);
  });
  RunCommand("Page Setup");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kNoWidthForText, "bqrenu4")));
  EXPECT_THAT(margins(), ElementsAre(9 * 1440, 1003, 1007, 1009));
  EXPECT_EQ(Print([](ZWND) {}), "Fruit");  // only fits in landscape orientation

  ExpectDialog(kPageSetup, [](ZWND dialog) {
    TypeInto(dialog, kLeft, "1 in");
    ClickControl(dialog, kPortrait);
    ClickControl(dialog, kIdOk);
  });
  RunCommand("Page Setup");
  EXPECT_FALSE(Tav_IsModified(Infobase()));
}

TEST_F(Printing, KeepsPaperIfAnotherPrinterIsSelected) {
  ExpectDialog(kDialog, [](ZWND dialog) {
    // The dialog has another printer selected than the "Cellar" of this setup. Reading the choice
    // must fill in the file but leave the paper alone.
    PrintSetup setup{.printer = "Cellar", .paper = "A5"};
    ReadChosenPrinter(dialog, 1139, &setup);
    EXPECT_FALSE(setup.file.empty());
    EXPECT_EQ(setup.paper, "A5");
    ClickControl(dialog, kIdCancel);
  });
  RunCommand("Print");
}

TEST_F(Printing, UsesMarginsOfOtherViews) {
  // Kept because View() returns the view of other.tav after that is opened.
  const ZWND first = View();
  document::SampleInfobase("other.tav").SetRecords({"other"});
  ASSERT_TRUE(TavView_Open("other.tav"));
  const tagPAGEMARGINS margins{1001, 1003, 1007, 1009};
  TavView_SetPageMargins(first, margins);
  ClickInNextDialog(129, kIdCancel);
  RunCommand("Page Setup");
  EXPECT_EQ(TavView_GetPageMargins(first).left, margins.left);
  // The margins are set through the first view, but the print runs in the second one. It must fail
  // as well, since the views share their margins.
  TavView_SetPageMargins(first, {9000, 0, 9000, 0});
  ExpectMessageBox();
  EXPECT_EQ(Print([](ZWND) {}), "none");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("margins")));
}

}  // namespace
}  // namespace reader::test
