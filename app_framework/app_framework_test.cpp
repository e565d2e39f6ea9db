/*
 * Tests the main window, documents, property sheets and wizards by driving real windows with
 * simulated keys, clicks and dropped files. A test announces the dialogs it expects before the
 * action that opens them, because a modal dialog blocks that action until it is answered. Note and
 * NotesWindow form a minimal program whose failures and contents the tests control, and NamePage
 * writes its calls to a log whose order is then compared.
 */
#include <gmock/gmock.h>

#include <QMenuBar>
#include <QTabWidget>
#include <fstream>

#include "app_framework/documents/file_reading_and_saving.h"
#include "app_framework/main_window.h"
#include "app_framework/multi_page_dialogs.h"
#include "app_framework/program_startup.h"
#include "app_framework/strings.enu.h"
#include "platform/desk/dialog.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/announcement_recorder.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/desk/window.h"
#include "uikit/base/locale_resources.h"

namespace app_framework {
namespace {

using namespace desk;
using namespace desk::test;
using testing::ElementsAre;

constexpr ProgramDescription kNotes{"notes", "Notes%s%s", "Software\\Notes", ".note", 1, 2, 3, 0, 2};

// A document whose content is plain text. A file that contains "bad" is rejected when it is
// opened, and saving fails as long as `fails` is set, without displaying a message.
struct Note : DocumentBase {
  bool OnOpenDocument(const std::string& path) override { return (text = *ReadWholeFile(path)) != "bad"; }
  bool OnSaveDocument(const std::string& path) override { return !fails && SaveWholeFile(path, text) == 0; }

  std::string text = "new";
  bool fails = false;
};

// A main window with a counting command on Ctrl+W. The first list of menus applies while no
// document is open, and the second one while a document is active, so the menu bar grows from one
// menu to two.
struct NotesWindow : MainWindow {
  NotesWindow() : MainWindow(kNotes) {
    GetCommands().Add({kArrangeIcons, [this] { ++wizards; }, {}, "Ctrl+W"});
    const MenuItem file(msg::kFileMenu, {kFileNew, kFileSave, kRecentFiles, kSeparator, kExit});
    SetMenus({file}, {file, {msg::kWindowMenu, {kTile, kWindowList}}});
    show();
    // Simulated keys go to the active window, so the window must be active before a test
    // continues.
    activateWindow();
    ProcessPendingEvents();
  }
  std::unique_ptr<DocumentBase> MakeDocument() override { return std::make_unique<Note>(); }
  QWidget* MakeView(DocumentBase&) override { return new QLineEdit; }

  int wizards = 0;
};

class Workbench : public DeskTest {
 protected:
  // Texts come from the resources, so these must be loaded before a test creates its first window.
  Workbench() { uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, kNotes.resources); }
};

// The callback returns 1, so a result of 0 shows that the program itself was not started. The
// second call checks that an option is also found after a file name.
TEST_F(Workbench, PrintsHelpAndVersionInTerminal) {
  const auto run = [](const Arguments&) { return 1; };
  testing::internal::CaptureStdout();
  EXPECT_EQ(RunProgram(kNotes, {"--help"}, run), 0);
  EXPECT_EQ(RunProgram(kNotes, {"a.note", "--version"}, run), 0);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::StartsWith("Notes\n\nUsage: notes [FILE.note ...]\nNotes "));
}

TEST_F(Workbench, SavesDocumentWithExtensionAndOpensItOnlyOnce) {
  NotesWindow frame;
  EXPECT_EQ(frame.menuBar()->actions().size(), 1);
  PressAndReleaseKey('N', kCtrlModifier);
  EXPECT_EQ(frame.windowTitle(), "Notes - Note1");
  EXPECT_EQ(frame.menuBar()->actions().size(), 2);
  // The command was registered under a menu number but is in no menu, so this checks that its
  // shortcut works on its own.
  PressAndReleaseKey('W', kCtrlModifier);
  EXPECT_EQ(frame.wizards, 1);

  DocumentBase* note = frame.GetActiveDocument();
  EXPECT_FALSE(frame.GetCommands().IsEnabled(kFileSave));
  note->SetModifiedFlag();
  // The name has a dot, but ".2025" is not the extension of the program, so ".note" must be
  // appended and not replace it.
  ExpectFileDialog(folder_ + "/law.2025");
  frame.GetCommands().Run(kFileSave);
  EXPECT_EQ(ReadWholeFile("law.2025.note"), "new");
  EXPECT_FALSE(note->IsModified());

  // Another document becomes active first. Opening the saved file by a differently written path
  // must then return the existing document and activate it, which leaves two views and not three.
  frame.NewDocument();
  EXPECT_EQ(frame.OpenDocumentFile("./law.2025.note"), note);
  EXPECT_EQ(frame.GetActiveDocument(), note);
  EXPECT_EQ(frame.GetViews().size(), 2u);
}

// When the third document is minimized, the second one becomes active. When that one is closed,
// the first one follows, although the minimized document is still open.
TEST_F(Workbench, MinimizedDocumentIsNoLongerActive) {
  NotesWindow frame;
  DocumentBase* first = frame.NewDocument();
  DocumentBase* second = frame.NewDocument();
  frame.NewDocument();
  frame.GetViews().back()->parentWidget()->showMinimized();
  ProcessPendingEvents();
  EXPECT_EQ(frame.GetActiveDocument(), second);
  frame.GetViews()[1]->parentWidget()->close();
  ProcessPendingEvents();
  EXPECT_EQ(frame.GetActiveDocument(), first);
}

TEST_F(Workbench, ClosesNothingIfOneDocumentCannotBeSaved) {
  std::ofstream("a.note") << "old";
  NotesWindow frame;
  frame.NewDocument()->SetModifiedFlag();
  auto* note = static_cast<Note*>(frame.OpenDocumentFile("a.note"));
  note->text = "changed";
  note->SetModifiedFlag();
  // In the first round, the new document is given up with No, but saving a.note fails, so both
  // views must remain and the file keeps its old content. In the second round, both questions are
  // asked again, saving succeeds and everything closes.
  for (const bool fails : {true, false}) {
    note->fails = fails;
    ExpectMessageBox("No");
    ExpectMessageBox("Yes");
    EXPECT_EQ(frame.close(), !fails);
    EXPECT_EQ(frame.GetViews().size(), fails ? 2u : 0u);
    EXPECT_EQ(ReadWholeFile("a.note"), fails ? "old" : "changed");
  }
  EXPECT_THAT(GetMessageBoxTexts(), testing::Contains("Save changes to a.note?"));
}

// Another program may prevent the session from ending, so all documents must stay open.
TEST_F(Workbench, EndOfSessionAsksToSaveButClosesNothing) {
  NotesWindow frame;
  frame.NewDocument()->SetModifiedFlag();
  for (const char* answer : {"Cancel", "No"}) {
    ExpectMessageBox(answer);
    // The answer Cancel must make the window refuse the end of the session, and No must make it
    // agree.
    EXPECT_EQ(Wnd_Send(Wnd_FromWidget(&frame), WM_QUERYENDSESSION), answer == std::string_view("No"));
    EXPECT_TRUE(frame.isVisible() && frame.GetActiveDocument()->IsModified());
  }
  // The document is still modified after the first round, so each of the two requests asks once.
  EXPECT_EQ(GetMessageBoxTexts().size(), 2u);
}

// The program remembers the bytes it last read or saved and compares them with the file before it
// saves again. The first save needs no question, because the file still contains "old".
TEST_F(Workbench, ReplacesChangesOfOtherProgramsOnlyIfUserConfirms) {
  std::ofstream("a.note") << "old";
  NotesWindow frame;
  auto* note = static_cast<Note*>(frame.OpenDocumentFile("a.note"));
  const auto save = [&](const char* text) {
    note->text = text;
    return frame.Save(*note);
  };
  EXPECT_TRUE(save("mine"));
  std::ofstream("a.note") << "hers";
  ExpectMessageBox("No");
  EXPECT_FALSE(save("more"));
  EXPECT_EQ(ReadWholeFile("a.note"), "hers");

  // The file is saved by another program again while the question is displayed.
  ExpectDialog(kMessageBox, [](ZWND) {
    std::ofstream("a.note") << "hers, again";
    PressAndReleaseKey(VK_TAB);  // from No to Yes
    PressAndReleaseKey(VK_RETURN);
  });
  // The answer Yes applied to "hers", but the file contains "hers, again" by then, so a second
  // question must follow before anything is overwritten.
  ExpectMessageBox("Yes");
  EXPECT_TRUE(save("more"));
  // The file now contains what this program saved, so no question is expected.
  EXPECT_TRUE(save("most"));
  // A deleted file contains no changes that could be lost, so it is created again without a
  // question.
  std::filesystem::remove("a.note");
  EXPECT_TRUE(save("most"));
  EXPECT_EQ(ReadWholeFile("a.note"), "most");
}

TEST_F(Workbench, ListsOpenedFilesAsRecentWhileTheyExist) {
  for (const char* name : {"a", "b", "c"}) std::ofstream(name) << name;
  std::ofstream("bad") << "bad";
  NotesWindow frame;
  ExpectMessageBox();
  // None of the files can be opened, so the result is false. In the next call, one of two
  // succeeds, which is enough for true. The single message box is for the missing file, because
  // Note rejects "bad" silently.
  EXPECT_FALSE(frame.OpenCommandLineFiles({"missing", "bad"}));
  EXPECT_TRUE(frame.OpenCommandLineFiles({"bad", "a"}));
  DropFiles(Wnd_FromWidget(&frame), {folder_ + "/b", folder_ + "/c"});
  // The list is full with two files, so the older "a" has been pushed out.
  EXPECT_THAT(frame.GetRecentFiles().List(), ElementsAre(folder_ + "/c", folder_ + "/b"));
  ExpectMessageBox();
  // Two of the three files don't exist, but only one message box may appear. It explains the first
  // failure and adds the name of the other file.
  DropFiles(Wnd_FromWidget(&frame), {folder_ + "/gone", folder_ + "/b", folder_ + "/lost"});
  EXPECT_THAT(GetMessageBoxTexts().back(), testing::ContainsRegex("gone.*\nLikewise:\nlost"));
  // Reading the list drops files that have disappeared, so no other step is needed here.
  std::filesystem::remove("c");
  EXPECT_THAT(frame.GetRecentFiles().List(), ElementsAre(folder_ + "/b"));
}

// A page that logs its number when it becomes active, and "a" with its number when it is applied.
// It can't be left while its field contains exactly "x".
struct NamePage : Page {
  explicit NamePage(int number, std::string* log, bool skipped = false)
      : Page(number, 6), log(log), skipped(skipped) {
    setLayout(Column({label, name, box}));
  }
  void OnSetActive() override { *log += objectName().toStdString(); }
  bool OnKillActive() override { return name->text() != "x"; }
  void OnApply() override { *log += "a" + objectName().toStdString(); }
  bool IsSkipped() const override { return skipped; }

  std::string* log;
  bool skipped;
  QLabel* label = Label(0, 4);
  QLineEdit* name = Edit(100, 9);
  QCheckBox* box = Check(101, 5);
};

// The log reads as follows: page 1 becomes active, page 3 becomes active, then Apply reaches pages
// 1 and 3. Page 2 is missing because it was never displayed, and Escape adds nothing.
TEST_F(Workbench, PagesCanRejectInputAndOnlyVisitedOnesAreApplied) {
  std::string log;
  auto* first = new NamePage(1, &log);
  PropertySheet sheet(nullptr, 50, "", {first, new NamePage(2, &log), new NamePage(3, &log)});
  ExpectDialog(50, [&](ZWND dialog) {
    EXPECT_EQ(first->label->buddy(), first->name);
    EXPECT_EQ(first->box->text(), "Next &of kin");
    auto* tabs = sheet.findChild<QTabWidget*>();
    TypeCharacters("x");
    // The field contains "x", so the sheet must return to the first tab. After "y" has been typed,
    // the same step succeeds.
    tabs->setCurrentIndex(2);
    EXPECT_EQ(tabs->currentIndex(), 0);
    TypeCharacters("y");
    tabs->setCurrentIndex(2);
    ClickControl(dialog, PropertySheet::kApply);
    EXPECT_EQ(Wnd_GetFocus(), Dlg_GetControl(dialog, kOk));  // so that Enter closes the sheet
    PressAndReleaseKey(VK_ESCAPE);
  });
  EXPECT_EQ(sheet.Run(), kCancel);
  EXPECT_EQ(log, "13a1a3");
}

// Page 4 is skipped in both directions, so the log contains 3, 5, then 3 again after Back, and 5
// again. The last page has no controls that could take the focus, so its text must be announced
// instead.
TEST_F(Workbench, WizardSkipsPagesAndAnnouncesPageWithoutControls) {
  std::string log;
  auto* end = new Page(6, 6);
  end->setLayout(Column({Static(0, 6)}));
  Wizard wizard(nullptr, 51, 0,
                {new NamePage(3, &log), new NamePage(4, &log, true), new NamePage(5, &log), end});
  AnnouncementRecorder notices;
  ExpectDialog(51, [&](ZWND dialog) {
    PressAndReleaseKey(VK_RETURN);
    Wnd_SetFocus(Dlg_GetControl(dialog, Wizard::kBack));
    // The first Enter presses Back and the second one goes forward again from page 3.
    for (int key = 0; key < 2; ++key) PressAndReleaseKey(VK_RETURN);
    EXPECT_THAT(notices.TakeAnnouncements(), testing::IsEmpty());
    // The first Enter opens the last page and the second one finishes the wizard.
    for (int key = 0; key < 2; ++key) PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(wizard.Run(), kOk);
  EXPECT_THAT(notices.TakeAnnouncements(), ElementsAre("Page"));
  EXPECT_EQ(log, "3535");
}

}  // namespace
}  // namespace app_framework
