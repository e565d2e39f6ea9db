/*
 * Drives the main window with simulated keys, clicks and dropped files, then checks the project,
 * the stored settings, the files in the test folder and the recorded program calls. A modal window
 * keeps the call that opens it from returning, so a test first queues what is to happen in a
 * dialog, message box or file dialog and then sends the command. The status window of a build is
 * watched by a timer instead, because the text of its button tells how far the build is.
 * Expectations can be nested: a handler queues the windows that its own clicks will open.
 */
#include <QApplication>
#include <QHeaderView>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QProcess>
#include <QTabWidget>
#include <QTimer>
#include <set>

#include "app_framework/dialog.h"
#include "fixture.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/dialogs/external_viewers.h"
#include "infobase_builder/dialogs/message_dialog_presenter.h"
#include "infobase_builder/windows/command_ids.h"
#include "infobase_builder/windows/main_frame.h"
#include "platform/desk/loop.h"
#include "platform/desk/property_sheet.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/test_program_recorder.h"

namespace infobase_builder {
namespace {

using namespace desk;
using namespace desk::test;
using app_framework::kCancel;
using app_framework::kOk;

// The status window may appear without being announced, see SetUp. The completion report has to be
// announced with ExpectDialog, for example through ExpectCompletion.
constexpr int kStatusDialog = 173, kCompletion = 154;

// Finds a control at any depth below the window, as object names are the control numbers in
// decimal. The result is null if there is no such control or if it has another class. Callers use
// it without a check, so a wrong number ends the test with a crash.
template <class Widget>
Widget* Item(ZWND window, int number) {
  return dynamic_cast<Widget*>(Wnd_Widget(window)->findChild<QWidget*>(QString::number(number)));
}

// The frame is kept in an optional so that a test can close it and create another one from the
// same builds, which shows what was stored in between.
class Atelier : public SessionTest<DeskTest, MessageDialogPresenter> {
 protected:
  void SetUp() override {
    SessionTest::SetUp();
    // Builds open the status window in many tests, and WhenStatusOffers handles it without
    // ExpectDialog.
    AllowDialog(kStatusDialog);
    frame_.emplace(builds_).RestoreWindowState();
    // Many tests send keys without naming a window, so the frame must be active and its pending
    // events handled before they start.
    frame_->activateWindow();
    ProcessPendingEvents();
    // The sizes differ on purpose: c has 18 bytes, b has 27 and a has 38. Sorting by size
    // therefore gives c, b, a, while sorting by name gives a, b, c.
    WriteFile("b.tmf", "<VI:Brixa,TMF,4.4><RD>roses");
    WriteFile("a.tmf", "<VI:Brixa,TMF,4.4><RD>violets are blue");
    WriteFile("c.tmf", "<VI:Brixa,TMF,4.4>");
  }

  // Leaves an unsaved project whose sources are in the order b, a, c, which is neither the order
  // of names nor that of sizes, so that each sort is visible. The first source is selected. Output
  // files of such a project are named Atelier1 and go to the test folder.
  void NewProject() {
    Command(app_framework::kFileNew);
    DropFiles(Form(), {folder_ + "/b.tmf", folder_ + "/a.tmf", folder_ + "/c.tmf"});
  }
  // If the command opens a modal window, this returns after that window has closed, so
  // expectations must be queued before the call.
  void Command(uint32_t number) {
    frame_->GetCommands().Run(number);
    ProcessPendingEvents();
  }
  ZWND Form() { return Wnd_FromWidget(frame_->GetActiveForm()); }
  CSourceList& List() { return frame_->GetActiveForm()->GetSourceList(); }
  // Like Form and List, this looks up the active form at each call and needs an open one. After
  // another project is opened, the same call refers to that project, so don't keep the reference
  // across such a step.
  tagATPROJECT& Project() { return frame_->GetActiveForm()->GetDocument().GetProject(); }

  // Returns the names in the list of sources, in order. An asterisk follows each selected name.
  std::string Shown() {
    // Nothing separates the names. If b is selected, the sources b, a and c give "b*ac".
    std::string text;
    for (int row = 0; row < List().model()->rowCount(); ++row)
      text += List().model()->index(row, 0).data().toString().toStdString() +
              (List().selectionModel()->isRowSelected(row) ? "*" : "");
    return text;
  }

  // Calls `act` once, as soon as the status window is in front and its Close button has this text.
  void WhenStatusOffers(const QString& text, std::function<void(ZWND)> act) {
    // The frame owns the timer, so a timer whose condition never comes true disappears with the
    // frame and cannot call `act` later.
    auto* timer = new QTimer(&*frame_);
    QObject::connect(timer, &QTimer::timeout, [=] {
      const ZWND window = Wnd_FromWidget(QApplication::activeModalWidget());
      // The window number is compared first. With another modal window, or none, in front, the
      // button might not exist and its text could not be read.
      if (Wnd_GetId(window) != kStatusDialog || Item<QPushButton>(window, kCancel)->text() != text) return;
      // The Stop button may be there before the scripted step has reached its loop. The text
      // "waiting" proves that the step is running and will go on until the file "go" exists.
      if (text == "&Stop" && Item<QLabel>(window, 1011)->text() != "waiting") return;
      // Stops before the call because `act` may open further windows. Their event loops would let
      // the timer fire again and run `act` a second time.
      timer->stop();
      act(window);
    });
    timer->start(1);
  }
  // Checks the outcome both in the visible label and in the description for screen readers, which
  // must begin like "Successful. Failures: 0". Enter then closes the report.
  void ExpectCompletion(const QString& outcome) {
    ExpectDialog(kCompletion, [=](ZWND report) {
      EXPECT_EQ(Item<QLabel>(report, 1033)->text(), outcome);
      EXPECT_TRUE(Wnd_Widget(report)->accessibleDescription().startsWith(outcome + ". Failures: 0"));
      PressAndReleaseKey(VK_RETURN);
    });
  }
  // Covers one build. Both expectations are used up by it, so a test calls this again before the
  // next build.
  void ExpectSuccess() {
    ExpectCompletion("Successful");
    WhenStatusOffers("&Done", [](ZWND status) { ClickControl(status, kCancel); });
  }

  // Declared before the frame, so it exists before the frame is created and is destroyed after it.
  platform::ProgramRecorder programs_;
  std::optional<CMainFrame> frame_;
};

TEST_F(Atelier, WizardCreatesProjectAndInfobase) {
  // The first Enter is pressed while the title is still empty and must bring up a message box. The
  // title is then typed and five more Enters go through the pages.
  ExpectDialog(113, [](ZWND) {
    ExpectMessageBox();
    PressAndReleaseKey(VK_RETURN);
    // A slash cannot be part of a file name. The title keeps it, as the window title shows below,
    // while the infobase and its log are called Köln_2026.
    TypeCharacters("Köln/2026");
    for (int page = 0; page < 5; ++page) PressAndReleaseKey(VK_RETURN);
  });
  ExpectFileDialog(folder_ + "/a.tmf");
  PressAndReleaseKey('W', kCtrlModifier);
  ASSERT_EQ(Shown(), "a*");
  ExpectCompletion("Successful");
  WhenStatusOffers("&Done", [](ZWND status) {
    // OK starts the viewer with the infobase, 1336 opens the log and Cancel closes the window,
    // which explains the two program calls expected below. The plus signs turn the constants into
    // plain integers so that the list has a single type.
    for (const int button : {+kOk, 1336, +kCancel}) ClickControl(status, button);
  });
  PressAndReleaseKey(VK_F7);
  EXPECT_THAT(programs_.TakeCalls(),
              ElementsAre(testing::EndsWith("/brevio|-I|" + folder_ + "/Köln_2026.tav"),
                          testing::EndsWith("|" + folder_ + "/Köln_2026.log")));
  // Compares addresses, not contents. The session points into the open project, so closing the
  // project must reset the pointer to null, or it would refer to a destroyed object.
  EXPECT_EQ(GetToolSession()->buildInfo, &Project().buildInfo);

  ExpectMessageBox("Yes");
  ExpectFileDialog(folder_ + "/book");
  Command(kCloseAll);
  EXPECT_EQ(GetToolSession()->buildInfo, nullptr);
  // Enter opens the project that was just saved. Its title is thus read from the file, and as
  // nothing has changed since, there is nothing to save.
  ExpectDialog(177, [](ZWND) { PressAndReleaseKey(VK_RETURN); });
  Command(kWelcomeScreen);
  EXPECT_EQ(frame_->windowTitle(), "Brixa Atelier - Köln/2026");
  EXPECT_FALSE(frame_->GetCommands().IsEnabled(app_framework::kFileSave));
}

TEST_F(Atelier, SortsMovesAndRemovesSourcesAndChangesTheirTypes) {
  NewProject();
  ExpectMessageBox();
  // The folder cannot be added and a.tmf is already in the list. Both problems must be reported in
  // a single message box, the folder first and the duplicate last.
  DropFiles(Form(), {folder_, folder_ + "/a.tmf"});
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(testing::AllOf(
                                        testing::StartsWith(GetMessageText(msg::kCannotAddFolder, {folder_})),
                                        testing::EndsWith(folder_ + "/a.tmf"))));
  // The file details arrive some time after the drop. Sorting by size before the last source has
  // its details would give an unpredictable order.
  ASSERT_TRUE(WaitUntil([&] { return Project().sources[2].info.status == FileInfo::kPresent; }));
  EXPECT_EQ(Shown(), "b*ac");
  // The first click on the size column sorts upwards (18, 27, 38 bytes), the second one downwards.
  // The click on the name column then starts upwards again. The selection stays with b throughout.
  for (const auto& [column, shown] :
       {std::pair(CSourceList::kSize, "cb*a"), {CSourceList::kSize, "ab*c"}, {CSourceList::kName, "ab*c"}}) {
    Click(Wnd_FromWidget(List().header()->viewport()), {List().columnViewportPosition(column) + 20, 5});
    EXPECT_EQ(Shown(), shown);
  }
  // Starts from "ab*c". Ctrl+End moves the selected b to the end, giving "acb*". Shift+Up extends
  // the selection to c, giving "ac*b*". Ctrl+Up moves both above a, giving "c*b*a".
  PressAndReleaseKey(VK_END, kCtrlModifier);
  PressAndReleaseKey(VK_UP, kShiftModifier);
  PressAndReleaseKey(VK_UP, kCtrlModifier);
  EXPECT_EQ(Shown(), "c*b*a");

  // A click on the type cell opens the choice of filters for that source.
  const auto clickType = [&](int row) {
    Click(Wnd_FromWidget(List().viewport()),
          FromQt(List().visualRect(List().model()->index(row, CSourceList::kType)).center()));
  };
  // Escape must discard the choice made with the arrow key, so the filter stays the same.
  clickType(0);
  PressAndReleaseKey(VK_DOWN);
  PressAndReleaseKey(VK_ESCAPE);
  EXPECT_EQ(Project().sources[0].filter, kFlatFileFilter);
  // Here the choice is ended by a click on another row, which must keep it. One press of the down
  // key leads from the first filter to the second.
  clickType(1);
  PressAndReleaseKey(VK_DOWN);
  clickType(2);
  EXPECT_EQ(Project().sources[1].filter, ListFileFilters()[1].key);
  // The click above made a, in row 2, the current source, so Delete removes it and b becomes
  // selected.
  PressAndReleaseKey(VK_DELETE);
  EXPECT_EQ(Shown(), "cb*");
  // A single program call is expected for both keys: the editor for b, which is the selected
  // source.
  PressAndReleaseKey(VK_F5);
  PressAndReleaseKey('E', kCtrlModifier);
  EXPECT_THAT(programs_.TakeCalls(), ElementsAre(testing::EndsWith(folder_ + "/b.tmf")));
  // Typing a letter selects the source whose name starts with it. This works only if Escape has
  // returned the focus from the filter choice to the list.
  clickType(1);
  PressAndReleaseKey(VK_ESCAPE);
  TypeCharacters("c");
  EXPECT_EQ(Shown(), "c*b");
}

TEST_F(Atelier, ThirdClickOnColumnHeadingRestoresOriginalOrder) {
  NewProject();
  const auto click = [&](int column) {
    Click(Wnd_FromWidget(List().header()->viewport()), {List().columnViewportPosition(column) + 20, 5});
    return Shown();
  };
  // Sorting by another column first shows that the clicks on the name column are counted from the
  // start: upwards, downwards, then the original order.
  click(CSourceList::kType);
  EXPECT_EQ(click(CSourceList::kName), "ab*c");
  EXPECT_EQ(click(CSourceList::kName), "cb*a");
  EXPECT_EQ(click(CSourceList::kName), "b*ac");

  click(CSourceList::kName);
  // The list is sorted upwards when A0 is added. The addition ends the sorted state, so the next
  // click sorts upwards again and not downwards. Case is ignored, hence A0 comes between a and b.
  WriteFile("A0.tmf", "<VI:Brixa,TMF,4.4>");
  DropFiles(Form(), {folder_ + "/A0.tmf"});
  EXPECT_EQ(click(CSourceList::kName), "aA0*bc");
  // Second and third click. The original order b, a, c is still known and A0 follows it.
  click(CSourceList::kName);
  EXPECT_EQ(click(CSourceList::kName), "bacA0*") << "new sources are moved to the end";

  click(CSourceList::kName);
  // Ctrl+Home moves A0 to the top of the sorted list, giving "A0*abc". That order replaces the
  // original one, so the third click from here must lead back to it and not to b, a, c, A0.
  PressAndReleaseKey(VK_HOME, kCtrlModifier);
  EXPECT_EQ(click(CSourceList::kName), "aA0*bc");
  click(CSourceList::kName);
  EXPECT_EQ(click(CSourceList::kName), "A0*abc") << "the user has moved a source in the sorted list";
}

TEST_F(Atelier, TabKeyReachesAllControls) {
  NewProject();
  std::set<std::string> reached;
  // Collects names in a set, so it doesn't matter if the focus goes round and meets a control
  // twice. Additional controls are accepted as well.
  for (int key = 0; key < 12; ++key) {
    PressAndReleaseKey(VK_TAB);
    reached.insert(QApplication::focusWidget()->objectName().toStdString());
  }
  EXPECT_THAT(reached,
              testing::IsSupersetOf({"1100", "1401", "1317", "1200", "1309", "1300", "1301", "1332"}));
}

// With no sources there is no selected row to copy. The key must neither crash nor open a window.
TEST_F(Atelier, CopyingFromEmptySourceListDoesNothing) {
  Command(app_framework::kFileNew);
  PressAndReleaseKey('C', kCtrlModifier);
  EXPECT_EQ(Shown(), "");
}

TEST_F(Atelier, ShowsFirstFailureOfABuild) {
  // The /F line sets the filter for the sources after it. Two of these don't exist, so the test
  // can tell the first failure from the last.
  WriteFile("book.atp", "/F BrixaFlatFile\na.tmf\nnone.tmf\nb.tmf\ngone.tmf\n");
  ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/book.atp"}));
  // The list learns in the background that a file is missing. The text for screen readers then
  // contains its path.
  EXPECT_TRUE(WaitUntil([&] {
    return List().model()->index(1, 0).data(Qt::AccessibleTextRole).toString().contains("/none.tmf");
  }));
  // The report has to name none.tmf and not gone.tmf, which fails later.
  ExpectDialog(kCompletion, [](ZWND report) {
    EXPECT_THAT(Item<QLabel>(report, 1037)->text().toStdString(), testing::EndsWith("none.tmf"));
    PressAndReleaseKey(VK_RETURN);
  });
  WhenStatusOffers("&Done", [](ZWND status) {
    // The line of the first failure must be the current one. If there is no current line, the
    // check fails with an empty text instead of a crash.
    const QListWidgetItem* line = Item<QListWidget>(status, 1104)->currentItem();
    EXPECT_THAT(line ? line->text().toStdString() : "", HasSubstr("none.tmf"));
    ClickControl(status, kCancel);
  });
  PressAndReleaseKey(VK_F7);
}

TEST_F(Atelier, AsksBeforeBuildingWithoutChangesOfOthers) {
  WriteFile("book.atp", "/N book.tav\n/F BrixaFlatFile\na.tmf\n");
  ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/book.atp"}));
  // Acts like another program that saves the project file while it is open here.
  WriteFile("book.atp", Get("book.atp") + "b.tmf\n");
  const std::string question = GetMessageText(msg::kProjectFileHasChanged, {folder_ + "/book.atp"});
  // Without an argument the box is not answered with Yes, so the build must not start and no
  // infobase may exist.
  ExpectMessageBox();
  PressAndReleaseKey(VK_F7);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(question));
  EXPECT_FALSE(PathExists("book.tav"));
  ExpectMessageBox("Yes");
  ExpectSuccess();
  PressAndReleaseKey(VK_F7);
  EXPECT_TRUE(PathExists("book.tav"));
  // The dialog of a single tool must ask the same question. It stays open after the refusal, hence
  // the separate click on Cancel.
  ExpectDialog(175, [&](ZWND dialog) {
    ExpectMessageBox();
    ClickControl(dialog, kOk);
    ClickControl(dialog, kCancel);
  });
  Command(kCreateTool);
  // The texts add up over the whole test: one from the refused build, one from the accepted build
  // and one from the dialog.
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(question, question, question));
}

TEST_F(Atelier, StatusWindowStaysOpenUntilStoppedStepReturns) {
  AddScriptedTools();
  // Changes a copy of the initial build and stores it under the same key, so the new project,
  // which selects this build, runs the scripted steps.
  CBuild build = *builds_.GetBuild(kInitialBuild);
  // With Wait=1 the step ignores requests to stop and runs until the file "go" exists.
  build.AddStep(Step("N", kCreate, "{Options:Wait=1}"));
  build.AddStep(Step("F", kConfirm));
  builds_.Store(build);
  NewProject();
  // Neither Escape, even twice, nor closing the window may remove it while the step still runs.
  // The file "go" then lets the step return.
  WhenStatusOffers("&Stop", [](ZWND status) {
    PressAndReleaseKey(VK_ESCAPE);
    PressAndReleaseKey(VK_ESCAPE);
    EXPECT_FALSE(Wnd_Widget(status)->close());
    WriteFile("go", "");
  });
  // The button changes to Cancel after the step has returned. Only N has run by then, since the
  // stop keeps F from starting. OK starts the build again, and these expectations have to be
  // queued before that click.
  WhenStatusOffers("&Cancel", [&](ZWND status) {
    EXPECT_THAT(Get("Atelier1.log"), HasSubstr("stopped by user"));
    EXPECT_EQ(Get("steps.txt"), "N");
    ExpectMessageBox("Yes");
    ExpectSuccess();
    ClickControl(status, kOk);
  });
  PressAndReleaseKey(VK_F7);
  // The stopped run added N, the second run N and F. The file "go" still exists, so N did not wait
  // the second time.
  EXPECT_EQ(Get("steps.txt"), "NNF");
}

TEST_F(Atelier, ReportsConflictsBeforeTheFirstStep) {
  NewProject();
  // The output would replace one of the project's own sources, so the build must be refused.
  TypeInto(Form(), 1401, "a.tmf");
  ExpectMessageBox();
  PressAndReleaseKey(VK_F7);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("source list of this project contains")));

  const std::string infobase = folder_ + "/open.tav";
  tagTAV* open = nullptr;
  // Holds the infobase open in the same session. A build that writes to this path must be refused,
  // and the reason must be in the message box as well as in the log.
  ASSERT_EQ(Tav_CreateInfobaseA(GetToolSession()->manager, infobase.c_str(), nullptr, &open), 0);
  ASSERT_EQ(Tav_CommitA(open, nullptr, nullptr), 0);
  TypeInto(Form(), 1401, "open.tav");
  ExpectMessageBox();
  PressAndReleaseKey(VK_F7);
  const std::string refusal = GetMessageText(msg::kOutputIsOpen, {infobase});
  EXPECT_THAT(GetMessageBoxTexts(), Contains(refusal));
  EXPECT_THAT(Get("open.log"), HasSubstr(refusal));
  Tav_CloseInfobase(open);
}

TEST_F(Atelier, RunsToolsFromTheirDialogs) {
  NewProject();
  // The order matters, as later tools work on what earlier ones have written. The infobase has to
  // be created before it can be optimized and confirmed.
  for (const uint32_t command : {kConvertTool, kCreateTool, kOptimizeTool, kConfirmTool}) {
    ExpectDialog(command == kCreateTool || command == kConfirmTool ? 175 : 176,
                 [](ZWND dialog) { ClickControl(dialog, kOk); });
    ExpectSuccess();
    Command(command);
  }
  EXPECT_EQ(Project().intermediate, folder_ + "/Atelier1.tmf");
  ExpectDialog(176, [](ZWND dialog) {
    Item<QComboBox>(dialog, 1203)->setCurrentText(ToQt(*GetFilterDescByName("Text", FLTTYPE_TO)));
    ClickControl(dialog, kOk);
  });
  ExpectSuccess();
  Command(kExtractTool);
  EXPECT_THAT(Get("Atelier1.txt"), HasSubstr("violets"));
  // No format is chosen here. The extension of the file picked in the file dialog decides, and for
  // .doc the output is rich text.
  ExpectDialog(176, [](ZWND dialog) {
    ExpectFileDialog("letter.doc");
    ClickControl(dialog, 1317);
    ClickControl(dialog, kOk);
  });
  ExpectSuccess();
  Command(kExtractTool);
  EXPECT_THAT(Get("letter.doc"), testing::StartsWith("{\\rtf"));

  tagTAV* infobase;
  ASSERT_EQ(Tav_OpenInfobaseA(GetToolSession()->manager, "Atelier1.tav", nullptr, &infobase), 0);
  // From here on the infobase is protected. Extracting it to an infobase that is not must raise a
  // question, and after No the dialog stays open until it is canceled.
  EXPECT_EQ(Tav_ChangePassPhraseA(infobase, "", "sesame"), 0);
  Tav_CloseInfobase(infobase);
  ExpectMessageBox("No");
  ExpectDialog(176, [](ZWND dialog) {
    Item<QComboBox>(dialog, 1203)->setCurrentText(ToQt(*GetFilterDescByName("Infobase", FLTTYPE_TO)));
    ClickControl(dialog, kOk);
    ClickControl(dialog, kCancel);
  });
  Command(kExtractTool);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(GetMessageText(msg::kExtractIsNotProtected)));
}

TEST_F(Atelier, CancelingAStepAlsoCancelsItsOptions) {
  NewProject();
  ExpectDialog(175, [&](ZWND dialog) {
    ExpectDialog(kSheetDialog, [](ZWND sheet) {
      Sheet_SelectPage(sheet, 0);
      ClickControl(Sheet_CurrentPage(sheet), 107);
      TypeInto(Sheet_CurrentPage(sheet), 108, "first.tav");
      ClickControl(sheet, kOk);
    });
    ClickControl(dialog, 1334);
    // The sheet has already written its value to the project when its OK returns. Canceling the
    // outer dialog must therefore restore the earlier value, not just drop its own input.
    EXPECT_EQ(Project().buildInfo.master, "first.tav");
    ClickControl(dialog, kCancel);
  });
  Command(kCreateTool);
  EXPECT_EQ(Project().buildInfo.master, "");
}

TEST_F(Atelier, LastEditionCanBecomeMasterOfTheNext) {
  NewProject();
  // The path is typed without an extension below, and this file is what it leads to.
  WriteFile("Atelier1.tav", "");
  ExpectDialog(114, [](ZWND sheet) {
    TypeInto(sheet, 1405, "Atelier1");
    ExpectMessageBox();
    // The first OK fails because master and output are the same file. After the output on page 1
    // has been renamed to "second", the same master is accepted.
    ClickControl(sheet, kOk);
    PressAndReleaseKey(VK_DELETE);
    auto* tabs = Wnd_Widget(sheet)->findChild<QTabWidget*>();
    tabs->setCurrentIndex(1);
    TypeInto(Wnd_FromWidget(tabs->currentWidget()), 1406, "second");
    tabs->setCurrentIndex(4);
    TypeInto(sheet, 1405, "Atelier1");
    ClickControl(sheet, kOk);
  });
  Command(kProjectMaster);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("already the project infobase")));
  // Joins both paths for one comparison. Each typed name must have become a full path with the
  // extension .tav.
  EXPECT_EQ(Project().GetMaster() + Project().infobase, folder_ + "/Atelier1.tav" + folder_ + "/second.tav");
}

TEST_F(Atelier, BuildThatUsedTheMasterBecomesTheDefault) {
  CBuild build = builds_.GetBuild(kInitialBuild)->CopyAsNew();
  build.name = "New edition";
  build.AddStep(Step("Create", kCreate, "{Options:Master=1}"));
  builds_.Store(build);
  // A second copy with its own key, so storing it does not replace "New edition". It also uses the
  // master.
  build = build.CopyAsNew();
  build.name = "With a check";
  builds_.Store(build);
  WriteFile("book.atp", "/N book.tav\n/F BrixaFlatFile\na.tmf\n");
  ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/book.atp"}));
  ExpectSuccess();
  PressAndReleaseKey(VK_F7);
  // Keeps the first result under another name as the master, so the project's output path is free
  // again.
  std::filesystem::rename("book.tav", "first.tav");
  frame_->GetActiveForm()->GetDocument().SetMaster(folder_ + "/first.tav");

  // The initial build has no step that uses the master, so the program asks first. After No,
  // nothing may be written.
  ExpectMessageBox("No");
  WhenStatusOffers("&Cancel", [](ZWND status) { ClickControl(status, kCancel); });
  PressAndReleaseKey(VK_F7);
  EXPECT_FALSE(PathExists("book.tav"));
  // This build uses the master and succeeds, which makes it the project's default. Saving and
  // opening the project again shows that the choice is in the file.
  Item<QComboBox>(Form(), 1200)->setCurrentText("New edition");
  ExpectSuccess();
  PressAndReleaseKey(VK_F7);
  Command(app_framework::kFileSave);
  Command(kCloseAll);
  ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/book.atp"}));
  EXPECT_EQ(Item<QComboBox>(Form(), 1200)->currentText(), "New edition");

  // Removes the old output so that the next build doesn't have to ask about replacing it. That
  // build uses the master too, but the default that is already set must remain.
  std::filesystem::remove("book.tav");
  Item<QComboBox>(Form(), 1200)->setCurrentText("With a check");
  ExpectSuccess();
  PressAndReleaseKey(VK_F7);
  EXPECT_EQ(Project().defaultBuild, "New edition");
}

TEST_F(Atelier, SelectsInitialBuildIfDefaultBuildIsMissing) {
  // One project names no default build, the other one a build that doesn't exist. Both must show
  // the initial build, yet OK in the sheet must not replace the missing name in the project.
  for (const std::string defaultBuild : {"", "/B Ann's build\n"}) {
    WriteFile("a.atp", defaultBuild + "/F BrixaFlatFile\na.tmf\n");
    ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/a.atp"}));
    ExpectDialog(114, [](ZWND sheet) {
      EXPECT_EQ(Item<QComboBox>(sheet, 1204)->currentText(), "Initial Build");
      ClickControl(sheet, kOk);
    });
    Command(kProjectDefaultBuild);
    EXPECT_EQ(Item<QComboBox>(Form(), 1200)->currentText(), "Initial Build");
    EXPECT_EQ(Project().defaultBuild, defaultBuild.empty() ? "" : "Ann's build");
    Command(app_framework::kFileClose);
  }
}

TEST_F(Atelier, AsksBeforeStartingProgramsFromAProjectFile) {
  // The options of the source contain a command that copies it to "taken", so that file shows
  // whether the command was run.
  WriteFile("theirs.atp",
            "/F Text\n/O {Transform\\CmdLine: CmdLine=cp %I %O; Output=" + folder_ + "/taken; }\na.tmf\n");
  ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/theirs.atp"}));
  EXPECT_THAT(List().model()->index(0, CSourceList::kType).data().toString().toStdString(),
              testing::EndsWith(", with transform"));
  // Enter must choose the refusal. The question shows the command exactly as it would be run.
  ExpectDialog(178, [&](ZWND question) {
    EXPECT_EQ(Item<QPlainTextEdit>(question, 1400)->toPlainText().toStdString(),
              "cp %I %O; Output=" + folder_ + "/taken");
    PressAndReleaseKey(VK_RETURN);
  });
  PressAndReleaseKey(VK_F7);
  EXPECT_FALSE(PathExists("taken"));
  // Queued once for two builds: after the approval, the open project must not ask again. The
  // second build asks only about replacing the infobase of the first.
  ExpectDialog(178, [](ZWND question) { ClickControl(question, kOk); });
  for (const bool overwrites : {false, true}) {
    if (overwrites) ExpectMessageBox("Yes");
    ExpectSuccess();
    PressAndReleaseKey(VK_F7);
    // The result is true only if the file existed, so this proves that the command ran and clears
    // the way for the next round.
    EXPECT_TRUE(std::filesystem::remove("taken"));
  }
}

TEST_F(Atelier, AsksBeforeWritingOutsideTheProjectFolder) {
  // Paths in a project file are relative to its own folder. Here the folder is "sent", so
  // ../taken.tav lies one level above it.
  WriteFile("sent/theirs.atp", "/N ../taken.tav\n/F BrixaFlatFile\n../a.tmf\n");
  ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/sent/theirs.atp"}));
  ExpectDialog(179, [&](ZWND question) {
    EXPECT_EQ(Item<QPlainTextEdit>(question, 1400)->toPlainText().toStdString(), folder_ + "/taken.tav");
    PressAndReleaseKey(VK_RETURN);
  });
  PressAndReleaseKey(VK_F7);
  EXPECT_FALSE(PathExists("taken.tav"));
  ExpectDialog(179, [](ZWND question) { ClickControl(question, kOk); });
  ExpectSuccess();
  PressAndReleaseKey(VK_F7);
  EXPECT_TRUE(PathExists("taken.tav"));
}

TEST_F(Atelier, AsksBeforeReadingPrivateFiles) {
  WriteFile(".ssh/key", "secret");
  // A source outside the project folder is not enough for this question, as ../a.tmf in the
  // previous test is read without it. The folder .ssh makes the difference.
  WriteFile("sent/theirs.atp", "/F Text\n../.ssh/key\n");
  ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/sent/theirs.atp"}));
  ExpectDialog(180, [&](ZWND question) {
    EXPECT_EQ(Item<QPlainTextEdit>(question, 1400)->toPlainText().toStdString(), folder_ + "/.ssh/key");
    PressAndReleaseKey(VK_RETURN);
  });
  PressAndReleaseKey(VK_F7);
  EXPECT_FALSE(PathExists("sent/theirs.tav"));
  ExpectDialog(180, [](ZWND question) { ClickControl(question, kOk); });
  ExpectSuccess();
  PressAndReleaseKey(VK_F7);
  EXPECT_TRUE(PathExists("sent/theirs.tav"));
}

TEST_F(Atelier, ExplainsWhyNoFilterRecognizesFile) {
  // The length is given because the data contains zero bytes. Without it, the string would end at
  // the first one and the file would be empty.
  WriteFile("list.bin", std::string("\0\1", 2));
  WriteFile("letter.txt", std::string("\xFF\xFEx\0y\0", 6));
  Command(app_framework::kFileNew);
  for (const auto& [name, hint] : {std::pair{"list.bin", ".docx"}, {"letter.txt", "UTF-8"}}) {
    ExpectDialog(159, [&](ZWND dialog) {
      EXPECT_THAT(Item<QLabel>(dialog, 1041)->text().toStdString(), testing::HasSubstr(hint));
      PressAndReleaseKey(VK_RETURN);
    });
    DropFiles(Form(), {folder_ + "/" + name});
    EXPECT_EQ(Shown(), "");
  }
}

TEST_F(Atelier, EnterKeyNeverReplacesFilesOfOthers) {
  WriteFile("law.atp", "/N law.tav\n/F BrixaFlatFile\na.tmf\n");
  WriteFile("law.log", "mine");
  ASSERT_TRUE(frame_->OpenCommandLineFiles({folder_ + "/law.atp"}));
  // Sends a real Enter key instead of using ExpectMessageBox, because the test is about which
  // button is the default. It must be the one that leaves the existing log alone.
  ExpectDialog(kMessageBox, [](ZWND) { PressAndReleaseKey(VK_RETURN); });
  WhenStatusOffers("&Cancel", [](ZWND status) { ClickControl(status, kCancel); });
  PressAndReleaseKey(VK_F7);
  EXPECT_EQ(Get("law.log"), "mine");
  EXPECT_FALSE(PathExists("law.tav"));
}

TEST_F(Atelier, FirstSaveMovesInfobaseThatWasBuiltBefore) {
  NewProject();
  ExpectSuccess();
  PressAndReleaseKey(VK_F7);
  std::filesystem::create_directory("garden");
  // The unsaved project has built Atelier1.tav and its log in the test folder. Saving must move
  // both next to the project file under its name, so the commands for viewing them stay enabled.
  ExpectFileDialog(folder_ + "/garden/book.atp");
  Command(app_framework::kFileSave);
  EXPECT_EQ(Item<app_framework::PathEdit>(Form(), 1401)->GetPath(), folder_ + "/garden/book.tav");
  EXPECT_TRUE(frame_->GetCommands().IsEnabled(kView) && frame_->GetCommands().IsEnabled(kViewLog));
  EXPECT_FALSE(PathExists("Atelier1.tav") || PathExists("Atelier1.log"));
}

TEST_F(Atelier, RenamedBuildStaysSelectedAndTheDefault) {
  NewProject();
  auto* choice = Item<QComboBox>(Form(), 1200);
  frame_->GetActiveForm()->GetDocument().SetDefaultBuild("Final Build");
  // The first build is selected and also the project's default, the second one is only selected.
  // The name changes while the dialog is open, so the selection has to follow the build's key and
  // not its old name.
  for (const char* name : {"Final Build", "Conversion Build"}) {
    choice->setCurrentText(name);
    ExpectDialog(152, [&](ZWND builds) {
      CBuild build = *builds_.GetBuild(name);
      build.name = std::string("My ") + name;
      builds_.Store(build);
      ClickControl(builds, kOk);
    });
    Command(kConfigureBuilds);
    EXPECT_EQ(choice->currentText().toStdString(), std::string("My ") + name);
  }
  EXPECT_EQ(Project().defaultBuild, "My Final Build");
}

TEST_F(Atelier, AsksBeforeOpeningPossiblePrograms) {
  WriteFile("a.desktop", "x");
  WriteFile("script.txt", "#!/bin/sh\n");
  std::filesystem::create_symlink("a.desktop", "link.txt");
  const std::string here = folder_ + '/';
  // A starter file, a script behind a harmless extension, a link that leads to a starter file, and
  // a file address. After No, none of them may be opened.
  for (const std::string& file :
       {here + "a.desktop", here + "script.txt", here + "link.txt", std::string("file:///a.txt")}) {
    ExpectMessageBox("No");
    EXPECT_FALSE(AT_WinExec({}, file));
  }
  for (const std::string& file : {here + "a.tmf", std::string("http://a.example")})
    EXPECT_TRUE(AT_WinExec({}, file));
  ExpectMessageBox("Yes");
  EXPECT_TRUE(AT_WinExec({}, here + "script.txt"));
  // Lists just the accepted calls, which proves that the refused ones started nothing.
  EXPECT_THAT(programs_.TakeCalls(), ElementsAre("xdg-open|" + here + "a.tmf", "xdg-open|http://a.example",
                                                 "xdg-open|" + here + "script.txt"));
}

TEST_F(Atelier, ReportsFilesThatNoProgramCanOpen) {
  // Stands in for the real xdg-open. It fails at once for b.tmf, but for the other files only
  // after "wait" has been deleted, so their failures come while the first message is visible.
  WriteFile("xdg-open",
            "#!/bin/sh\ncase $1 in *b.tmf) ;; *) while [ -e wait ]; do sleep 0.01; done;; esac\nexit 4\n");
  std::filesystem::permissions("xdg-open", std::filesystem::perms::owner_all);
  WriteFile("wait", "");
  NewProject();
  List().selectAll();

  std::string told;
  const auto isTold = [&] {
    return std::ranges::all_of(std::array{"a.tmf'", "b.tmf'", "c.tmf'"},
                               [&](const char* name) { return told.find(name) != told.npos; });
  };
  // Collects the texts until all three files have been named. It queues itself again if some are
  // missing, because the later failures may come in one more message or in several.
  std::function<void(ZWND)> read = [&](ZWND box) {
    told += qobject_cast<QMessageBox*>(Wnd_Widget(box))->text().toStdString();
    std::filesystem::remove("wait");
    // Give a second message time to appear, which must not happen while the first one is visible.
    Loop_ProcessEvents(200);
    if (!isTold()) ExpectDialog(kMessageBox, read);
    PressAndReleaseKey(VK_RETURN);
  };
  ExpectDialog(kMessageBox, read);
  const std::string path = getenv("PATH");
  // Puts the script's folder first in the search path. The recorder must be switched off as well,
  // or the script would be recorded instead of run.
  setenv("PATH", (folder_ + ':' + path).c_str(), true);
  unsetenv(platform::kProgramRecordVariable);
  Command(kEditFiles);
  setenv("PATH", path.c_str(), true);
  EXPECT_TRUE(WaitUntil(isTold)) << told;
}

TEST_F(Atelier, StoresBuildWhenItsDialogIsAccepted) {
  CBuild first = builds_.GetAll().front();
  // Adds a step whose tool does not exist. The dialogs must cope with it, and the new build stored
  // below does not contain it.
  first.AddStep({.type = kValidate, .key = "Missing"});
  builds_.Store(first);
  NewProject();
  ExpectDialog(152, [&](ZWND builds) {
    EXPECT_EQ(GetToolSession()->buildInfo, nullptr);
    // Escape must discard the new build. The next one is accepted, so exactly one build is added
    // and the list has four entries.
    ExpectDialog(151, [](ZWND) { PressAndReleaseKey(VK_ESCAPE); });
    ClickControl(builds, 1310);
    ExpectDialog(151, [](ZWND build) {
      // A name of blanks only is refused. The dialog stays open and takes the name typed
      // afterwards.
      TypeInto(build, 1408, " ");
      ExpectMessageBox();
      PressAndReleaseKey(VK_RETURN);
      TypeCharacters("Mine");
      ClickControl(build, 1805);
      ExpectDialog(kSheetDialog, [](ZWND sheet) {
        ClickControl(Sheet_CurrentPage(sheet), 103);
        ClickControl(sheet, kOk);
      });
      ClickControl(build, 1319);
      ClickControl(build, kOk);
    });
    ClickControl(builds, 1310);
    ClickControl(builds, kOk);
  });
  Command(kConfigureBuilds);
  EXPECT_EQ(Item<QComboBox>(Form(), 1200)->count(), 4);
  const uikit::Key stored = GetProgramKey().GetSubkey("Build\\Conversion Build::New1");
  EXPECT_EQ(stored.Read("Name"), "Mine");
  EXPECT_THAT(stored.GetSubkeyNames(), ElementsAre("Confirm", "Convert", "Create", "Validate"));
  EXPECT_THAT(stored.GetSubkey("Create").Read("Options").value_or(""), HasSubstr("FastPhrase=1"));
}

TEST_F(Atelier, SourcesChangeFilterWhenTheirVariantIsRemoved) {
  NewProject();
  const size_t before = ListTools(FLTTYPE_FROM).size();
  ExpectDialog(161, [](ZWND filters) {
    // Adds a filter twice, but the first one is canceled, so the number of filters grows by one.
    ExpectDialog(160, [](ZWND) { PressAndReleaseKey(VK_ESCAPE); });
    ClickControl(filters, 1310);
    ExpectDialog(160, [](ZWND filter) {
      TypeCharacters("Mine");
      ExpectDialog(153, [](ZWND chains) {
        ClickControl(chains, 1301);
        PressAndReleaseKey(VK_RETURN);
      });
      ClickControl(filter, 1331);
      ClickControl(filter, 1809);
      // An editor that cannot be found is refused. The text typed next replaces it, as the
      // recorded call below starts with "true".
      TypeInto(filter, 1411, "no-such-editor");
      ExpectMessageBox();
      ClickControl(filter, kOk);
      TypeCharacters("true");
      ClickControl(filter, kOk);
    });
    ClickControl(filters, 1310);
    ClickControl(filters, kOk);
  });
  Command(kConfigureFilters);
  EXPECT_EQ(ListTools(FLTTYPE_FROM).size(), before + 1);
  const std::string key = GetFilterNameByDesc("Mine", FLTTYPE_FROM).value_or("");
  EXPECT_EQ(GetAttachedTools(key, FLTTYPE_FROM, FLTTYPE_CHAIN).size(), 1u);
  frame_->GetActiveForm()->GetDocument().SetSourceFilter(0, {key, "Mine"});
  Command(kEditFiles);
  EXPECT_THAT(programs_.TakeCalls(), ElementsAre("true|" + folder_ + "/b.tmf"));

  ExpectDialog(161, [](ZWND filters) {
    // If the filter is not in the list, value(0) gives null instead of reading past the end.
    // Removing the filter must also change the source that uses it.
    auto* list = Item<QListWidget>(filters, 1107);
    list->setCurrentItem(list->findItems("Mine", Qt::MatchExactly).value(0));
    ExpectMessageBox("Yes");
    ClickControl(filters, 1311);
    ClickControl(filters, kOk);
  });
  Command(kConfigureFilters);
  EXPECT_EQ(Project().sources[0].filter, kFlatFileFilter);
}

TEST_F(Atelier, WizardRejectsMissingInfobase) {
  WriteFile("old.tav", "");
  ExpectDialog(113, [&](ZWND wizard) {
    TypeCharacters("Old\n");
    // Chooses an existing infobase instead of a new one. The page is then confirmed without a
    // path, which must be refused before old.tav is picked.
    Item<QRadioButton>(Wnd_FindById(wizard, 165), 1601)->click();
    PressAndReleaseKey(VK_RETURN);
    ExpectMessageBox();
    PressAndReleaseKey(VK_RETURN);
    ExpectFileDialog(folder_ + "/old.tav");
    ClickControl(wizard, 1317);
    ClickControl(wizard, kOk);
    ClickControl(wizard, kOk);
  });
  Command(kProjectWizard);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("Unable to access infobase")));
  EXPECT_EQ(Project().infobase, folder_ + "/old.tav");
}

TEST_F(Atelier, OptionPagesChangeProjectAndBuild) {
  NewProject();
  ExpectDialog(114, [](ZWND sheet) {
    TypeCharacters("Book");
    ClickControl(sheet, 1200);
    for (int page = 0; page < 2; ++page) PressAndReleaseKey(VK_TAB, kCtrlModifier);
    // The dot in "v1.2" must not be taken for the start of an extension: the result is the folder
    // v1.2 with ~VDB below it.
    TypeInto(Wnd_FindById(sheet, 157), 1402, "v1.2");
    PressAndReleaseKey(VK_TAB, kCtrlModifier);
    Item<QComboBox>(sheet, 1204)->setCurrentText("Conversion Build");
    ClickControl(sheet, kOk);
  });
  Command(kProjectTitle);
  EXPECT_EQ(Project().buildInfo.title + Project().buildInfo.validatorDirectory,
            "Book" + folder_ + "/v1.2/~VDB");

  ExpectDialog(kSheetDialog, [&](ZWND sheet) {
    Sheet_SelectPage(sheet, 0);
    ExpectFileDialog(folder_ + "/between");
    for (const int control : {1326, 1807}) ClickControl(Sheet_CurrentPage(sheet), control);
    Sheet_SelectPage(sheet, 3);
    ClickControl(Sheet_CurrentPage(sheet), 1817);
    ClickControl(sheet, kOk);
  });
  // Opens the options of the build that the form shows. This is "Conversion Build", because the
  // sheet before has made it the default.
  ClickControl(Form(), 1309);
  const CBuild& build = *builds_.GetBuild("Conversion Build");
  EXPECT_TRUE(build.GetFlag(kDeleteIntermediate) && build.GetLogSeverity() == FLTLOG_ERROR);
  EXPECT_EQ(Project().intermediate, folder_ + "/between.tmf");

  frame_->GetActiveForm()->GetDocument().SetSourceFilter(0, {"Infobase", "Infobase"});
  // Selects the first source, to which the properties command then applies.
  List().ResetList({0});
  ExpectDialog(kSheetDialog, [](ZWND sheet) {
    Sheet_SelectPage(sheet, 1);
    TypeInto(Sheet_CurrentPage(sheet), 10152, "secret");
    ClickControl(sheet, kOk);
  });
  Command(kFileProperties);
  EXPECT_THAT(Project().sources[0].options, HasSubstr("PassPhrase=secret"));
}

TEST_F(Atelier, RemovesOnlyVariantsOfSteps) {
  ExpectDialog(174, [](ZWND steps) {
    ExpectMessageBox();
    ClickControl(steps, 1311);
    ExpectDialog(171, [](ZWND) { PressAndReleaseKey(VK_RETURN); });
    // Escape gives up the options but not the new step, which is renamed below. The name "Create"
    // is taken, so only the second attempt, "Mine", is accepted.
    ExpectDialog(kSheetDialog, [](ZWND) { PressAndReleaseKey(VK_ESCAPE); });
    ClickControl(steps, 1310);
    ExpectDialog(171, [](ZWND) {
      ExpectMessageBox();
      TypeCharacters("Create\n");
      TypeCharacters("Mine\n");
    });
    ClickControl(steps, 1400);
    ExpectMessageBox("Yes");
    ClickControl(steps, 1311);
    ClickControl(steps, kOk);
  });
  Command(kConfigureSteps);
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(HasSubstr("base step"), HasSubstr("unique name"), HasSubstr("the step 'Mine'?")));
  EXPECT_FALSE(GetFilterDescByName("Create::New1", FLTTYPE_STEP));
}

TEST_F(Atelier, StoresPreferencesAndLayout) {
  NewProject();
  ExpectDialog(168, [](ZWND dialog) {
    ClickControl(dialog, 1813);
    TypeInto(dialog, 1204, "swap");
    ExpectMessageBox("Yes");
    ClickControl(dialog, kOk);
  });
  PressAndReleaseKey('P', kCtrlModifier);
  EXPECT_EQ(uikit::Key(uikit::KeyRoot::kUser, "Software\\Brixa\\4\\Server\\SwapPath").Read(),
            folder_ + "/swap");
  List().setColumnWidth(CSourceList::kPath, 77);
  frame_->NewDocument();  // when this window is closed, it must not replace the width that the other one has
                          // stored
  frame_->setGeometry(40, 50, 800, 600);
  // One question for each of the two unsaved projects.
  ExpectMessageBox("No");
  ExpectMessageBox("No");
  frame_->close();
  frame_.emplace(builds_).RestoreWindowState();
  frame_->NewDocument();
  // The geometry is that of the frame when it closed, while the column width is the 77 set in the
  // first project's window.
  EXPECT_EQ(frame_->geometry(), QRect(40, 50, 800, 600));
  EXPECT_EQ(List().columnWidth(CSourceList::kPath), 77);
}

TEST_F(Atelier, OpeningTheWelcomeScreenDoesNotTurnItOnAgain) {
  GetProgramKey().GetSubkey("Settings").WriteNumber("ShowWelcomeDialog", 0);
  ExpectDialog(177, [](ZWND dialog) {
    // The box must reflect the stored setting. If it were empty, accepting the dialog would turn
    // the welcome screen on again.
    EXPECT_TRUE(Item<QCheckBox>(dialog, 1801)->isChecked());
    PressAndReleaseKey(VK_RETURN);
  });
  ExpectDialog(113, [](ZWND) { PressAndReleaseKey(VK_ESCAPE); });
  Command(kWelcomeScreen);
  EXPECT_FALSE(Preferences::Read().showWelcome);
}

TEST_F(Atelier, FitsOnASmallerScreen) {
  // The right edge would be at 1900 and the bottom edge at 1300. The restored window must be moved
  // or reduced until it fits the available area.
  frame_->setGeometry(500, 400, 1400, 900);
  frame_->close();
  frame_.emplace(builds_).RestoreWindowState();
  EXPECT_TRUE(frame_->screen()->availableGeometry().contains(frame_->geometry()));
}

TEST_F(Atelier, OpensMaximizedOnAnotherScreen) {
  // Closes the frame first, because closing stores the layout and would overwrite the values
  // written below.
  frame_->close();
  const uikit::Key place = GetProgramKey().GetSubkey("Layout\\AppPosition");
  // Describes a window 800 wide that starts at 9000, far to the right of the screen. It must open
  // maximized, and the place it returns to afterwards must be visible too.
  for (const auto& [name, value] : {std::pair("Left", 9000), {"Right", 9800}, {"State", 3}})
    place.WriteNumber(name, value);
  frame_.emplace(builds_).RestoreWindowState();
  EXPECT_TRUE(frame_->isMaximized());
  EXPECT_TRUE(frame_->screen()->availableGeometry().contains(frame_->normalGeometry()));
}

TEST_F(Atelier, ReportsMissingDisplay) {
  QProcess program;
  // QT_QPA_PLATFORM is removed as well, since it could select a platform that needs no display,
  // and the program would then start normally.
  program.start("env", {"-u", "DISPLAY", "-u", "WAYLAND_DISPLAY", "-u", "QT_QPA_PLATFORM",
                        DisplayedTextToQt(platform::GetBuildPath("bin/atelier"))});
  ASSERT_TRUE(program.waitForFinished(-1));
  EXPECT_EQ(program.exitCode(), 1);
  EXPECT_THAT(program.readAllStandardError().toStdString(), HasSubstr("Brixa Atelier"));
}

}  // namespace
}  // namespace infobase_builder
