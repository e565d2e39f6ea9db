// Tests starting and exiting the reader, its commands, menus and keys, and commands from other programs.
#include <future>
#include <random>

#include "common/test_message_matching.h"
#include "platform/clock.h"
#include "platform/interprocess_commands.h"
#include "platform/program_launcher.h"
#include "platform/test_program_recorder.h"
#include "reader/shell/app/file_type_registration.h"
#include "reader/shell/app/reader_test_fixture.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/commands/commands.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/progress/progress_dialog.h"

namespace reader::shell {
namespace {

using common::HasMessage;

class Reader : public ReaderTest {
 protected:
  // Sends a command, and waits until the reader has received it.
  static void SendCommand(platform::ConversationClient& client, const std::string& command) {
    // `Execute` blocks until the reader answers, so it runs on a second thread while `WaitUntil`
    // keeps the reader working on this one. If the assertion below returns early, the destructor
    // of the future still waits, so the captured references stay valid.
    auto sent = std::async(std::launch::async, [&] { return client.Execute(command, 30000); });
    ASSERT_TRUE(
        WaitUntil([&] { return sent.wait_for(std::chrono::milliseconds(1)) == std::future_status::ready; }));
    EXPECT_TRUE(sent.get());
  }

  // Tells whether the event loop ends by itself. Queued commands are carried out first, and then a
  // callback is posted: if the loop reaches it, nothing has asked the reader to quit.
  static bool Quits() {
    RunIdleProcessing();
    bool waited = false;
    Loop_PostCallback([&] { waited = true; });
    const bool quits = !Loop_RunUntil([&] { return waited; });
    // Runs the callback if the loop ended before reaching it. It refers to the local `waited`, so
    // it must not stay in the queue after this function returns.
    ProcessPendingEvents();
    return quits;
  }
};

// `-Q love` stands between the two infobases, but the query runs only after both are open. On
// exit, the views are destroyed before any part ends.
TEST_F(Reader, EndsInReverseOrderOfStart) {
  ASSERT_TRUE(TryStart({"a.tav", "-Q", "love", "-I", "b.tav"}));
  EXPECT_THAT(TakeLog(), ElementsAre("start controls", "start query tool", "start commands", "start view",
                                     "open a.tav", "open b.tav", "query love", "mode 1"));
  EXPECT_EQ(Mdi_State(GetActiveInfobaseView()), WindowState::kMaximized);
  Brevio_CleanupInstance();
  Brevio_CleanupInstance();
  EXPECT_THAT(TakeLog(), ElementsAre("destroy a.tav", "destroy b.tav", "end view", "end commands",
                                     "end query tool", "end controls"));
  EXPECT_EQ(uikit::CmdMgr_GetCommandID("Open"), 0);
  EXPECT_EQ(key_.GetSubkey("Frame\\Layout").Read("MaximizeChild"), "1");
}

// The cleanup in `Restart` saves the window states, so both are set before it. The normal size of
// the new view is then the client area less 4 on each side: 800 by 600 gives {4, 4, 796, 596}.
TEST_F(Reader, RestoredViewFillsMaximizedFrame) {
  Start();
  Mdi_SetState(Frame_GetWindow(), WindowState::kMaximized);
  Mdi_SetState(GetActiveInfobaseView(), WindowState::kNormal);
  Restart();
  const ZRECT room = Wnd_GetClientRect(Mdi_ClientWindow(Frame_GetWindow()));
  EXPECT_EQ(Mdi_NormalRect(GetActiveInfobaseView()), (ZRECT{4, 4, room.right - 4, room.bottom - 4}));
}

TEST_F(Reader, UndoesFailedStartWithoutSaving) {
  // Each number tells how many parts start before the failing one. For "commands" these are the
  // controls and the query tool, so the log must hold 2 "start" and 2 "end" entries.
  const std::pair<const char*, size_t> steps[] = {{"controls", 0}, {"commands", 2}, {"view", 3}};
  for (const auto& [step, before] : steps) {
    view_ = {.failingStep = step};
    EXPECT_FALSE(TryStart({}));
    EXPECT_EQ(uikit::Brevio_GetError(), std::string(step) + " failed");
    ASSERT_EQ(view_.log.size(), 2 * before);
    // Skips the 5 letters of "start" and compares the log from both ends: its first entry, "start
    // controls", must match its last, "end controls".
    for (size_t i = 0; i < before; ++i) EXPECT_EQ("end" + view_.log[i].substr(5), view_.log.rbegin()[i]);
    EXPECT_THAT(uikit::CmdMgr_EnumCategories(), IsEmpty());
    EXPECT_FALSE(g_pSession || Frame_GetWindow() || key_.Exists());
  }

  view_ = {};
  // With this resource module, the frame's own commands can't be registered, because it doesn't contain their
  // texts.
  uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, "Zrc%s%s");
  // Calls only the last step, because `TryStart` would load the resources again. The log has no
  // "start commands", so the failure comes before that part starts.
  EXPECT_FALSE(Brevio_InitializeInstance({}));
  EXPECT_THAT(TakeLog(), ElementsAre("start controls", "start query tool", "end query tool", "end controls"));
  EXPECT_FALSE(g_pSession || Frame_GetWindow() || key_.Exists());
}

TEST_F(Reader, ShowsWelcomeDialogIfInfobaseCannotBeOpened) {
  ExpectMessageBox();
  // Not `Start`, because that cancels the scheduled Welcome dialog.
  ASSERT_TRUE(TryStart({"missing.tav"}));
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre("No missing.tav"));
  Frame_AddToRecentFileList("/books/old.tav");
  ExpectDialog(142, [](ZWND dialog) {
    EXPECT_EQ(Dlg_Text(dialog, 100), "old");
    ClickControl(dialog, kIdOk);
  });
  TakeLog();
  ASSERT_TRUE(WaitUntil([] { return !Wnd_IgnoresInput(Frame_GetWindow()); }));
  RunIdleProcessing();
  EXPECT_THAT(TakeLog(), ElementsAre("open /books/old.tav"));

  for (const bool showAtStartup : {false, true}) {
    ExpectDialog(142, [=](ZWND dialog) {
      // The check box is the opposite of the setting: in the first round it is clear, the click
      // checks it, and `Frame_GetWelcomeDialog` then returns false. The second round reverses
      // this. Cancel doesn't discard the change.
      EXPECT_EQ(Dlg_IsChecked(dialog, 101), showAtStartup);
      ClickControl(dialog, 101);
      ClickControl(dialog, kIdCancel);
    });
    RunCommand(msg::kCmdWelcome);
    EXPECT_EQ(Frame_GetWelcomeDialog(), showAtStartup);
  }
}

// The failures share one message box, in the order of the command line and separated by a blank
// line. As two infobases did open, the frame accepts input at once.
TEST_F(Reader, OpensOtherInfobasesIfSomeAreMissing) {
  ExpectMessageBox();
  ASSERT_TRUE(TryStart({"missing.tav", "b.tav", "missing.sdw", "a.tav"}));
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre("No missing.tav\n\nNo missing.sdw"));
  EXPECT_EQ(ViewSite_GetViews().size(), 2u);
  EXPECT_FALSE(Wnd_IgnoresInput(Frame_GetWindow())) << "waiting for the Welcome dialog";
}

TEST_F(Reader, ContinuesIfPasswordDialogIsCanceled) {
  ASSERT_TRUE(TryStart({"declined.tav", "b.tav"}));
  EXPECT_EQ(ViewSite_GetViews().size(), 1u);
  Frame_AddToRecentFileList("/b/declined.tav");
  RunCommand(msg::kCmdFirstRecentFile);
  // Unlike a missing file, which is taken off this list, one whose password dialog was canceled
  // stays there.
  EXPECT_THAT(GetFrameState().settings.recentFiles.GetFiles(), ElementsAre("/b/declined.tav"));
}

TEST_F(Reader, KeepsInfobaseOpenIfQueryFindsNothing) {
  ASSERT_TRUE(TryStart({"-Q", "nothing", "-I", "a.tav", "b.tav"}));
  // The query itself runs during the start, but its message comes with the idle processing, so it
  // is early enough to expect the box here.
  ExpectMessageBox();
  RunIdleProcessing();
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre("No hits"));
  EXPECT_EQ(ViewSite_GetViews().size(), 2u);
}

TEST_F(Reader, UpdatesMenusWhenTheyOpen) {
  Start({});
  EXPECT_THAT(GetMenuTexts("&File"),
              ElementsAre("&New...\tCtrl+N", "&Open...\tCtrl+O", "-", "Exp&lore Infobases",
                          "(&Find Infobases...)", "-", "(Recent Infobases)", "-", "E&xit\tCtrl+Q"));
  Frame_AddToRecentFileList("/b/missing.tav");
  Frame_AddToRecentFileList("/b/R&D.tav");
  // The file added last comes first. Its "&" is doubled, because a single one would mark the next
  // letter as the menu key.
  EXPECT_THAT(GetMenuTexts("&File"), Contains("&1 /b/R&&D.tav"));
  ExpectMessageBox();
  // The second entry is the missing file. Choosing it shows a message and removes it, which leaves
  // R&D.tav as the first entry.
  RunCommand(msg::kCmdFirstRecentFile + 1);
  EXPECT_THAT(GetFrameState().settings.recentFiles.GetFiles(), ElementsAre("/b/R&D.tav"));
  RunCommand(msg::kCmdFirstRecentFile);

  view_.templates.assign(40, "Ask");
  view_.object = {"Map", {"Edit", "Play"}};
  EXPECT_EQ(std::ranges::count(GetMenuTexts("&Search"), "Ask"), 33);
  EXPECT_THAT(GetMenuTexts("&Edit"),
              ElementsAre("&Undo Typing\tCtrl+Z", "-", "&Paste\tCtrl+V", "-", "Map Object {Edit} {Play}"));
  TakeLog();
  // Both offsets count from 0, so these are the third template and the verb "Play".
  RunCommand(msg::kCmdFirstQueryTemplate + 2);
  RunCommand(kCmdFirstVerb + 1);
  RunCommand(msg::kCmdCloseAll);
  EXPECT_THAT(TakeLog(), ElementsAre("template 2", "verb 1", "ask /b/R&D.tav", "destroy /b/R&D.tav"));
  EXPECT_THAT(GetMenuTexts("&Edit"), IsEmpty());
  EXPECT_THAT(Status_Parts(Frame_GetWindow()), IsEmpty());
}

TEST_F(Reader, KeysAndButtonsStartOnlyEnabledCommands) {
  Start();
  PressAndReleaseKey('S', kCtrlModifier);
  ClickControl(Frame_GetWindow(), msg::kCmdPrint);
  EXPECT_THAT(TakeLog(), ElementsAre("Save", "Print"));
  EXPECT_EQ(GetTipAt(FindToolBar("Standard")->GetCommandHwnd(1), {5, 5}), "Open (Ctrl+O)");

  // While the query box has the focus, Ctrl+Z undoes the typing there and doesn't go to the view.
  Wnd_SetFocus(FindToolBar("Query")->GetCommandHwnd(0));
  TypeCharacters("love");
  PressAndReleaseKey('Z', kCtrlModifier);
  EXPECT_EQ(Wnd_GetText(FindToolBar("Query")->GetCommandHwnd(0)), "");
  PressAndReleaseKey('W', kCtrlModifier);
  RunIdleProcessing();
  // Ctrl+W has just closed the only view, so Save is disabled: the key beeps and leaves no entry
  // in the log.
  PressAndReleaseKey('S', kCtrlModifier);
  EXPECT_THAT(TakeLog(), ElementsAre("ask a.tav", "destroy a.tav"));
  EXPECT_EQ(CountBeeps(), 1);
  EXPECT_FALSE(Wnd_IsEnabled(Wnd_FindById(Frame_GetWindow(), msg::kCmdPrint)));
  ExpectMessageBox();
  RunCommand(4711);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kUnknownCommandId, "bqrenu4")));
}

TEST_F(Reader, ExploreShowsTheInfobaseDirectory) {
  platform::ProgramRecorder programs;
  Start();
  Frame_SetInfobaseDirectory(folder_);
  RunCommand(msg::kCmdExplore);
  EXPECT_THAT(programs.TakeCalls(), ElementsAre(testing::HasSubstr(folder_)));
  Frame_SetInfobaseDirectory(folder_ + "/gone");
  ExpectMessageBox();
  RunCommand(msg::kCmdExplore);
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kNoSuchFolder, "bqrenu4")));
}

TEST_F(Reader, OtherProgramsCannotDiscardChanges) {
  Start();
  platform::ConversationClient client;
  ASSERT_TRUE(client.Connect("Brevio", "System"));
  SendCommand(client, "[Open(\"b.tav\")]");
  view_.mayClose = false;
  // `SendCommand` returns once the command has been received, and `Quits` then carries it out.
  // Closing stops at the first view that refuses, here b.tav, so a.tav isn't even asked.
  SendCommand(client, "[close]");
  EXPECT_FALSE(Quits());
  EXPECT_THAT(TakeLog(), ElementsAre("open b.tav", "ask b.tav"));
  view_.mayClose = true;
  SendCommand(client, "[close]");
  EXPECT_TRUE(Quits());
}

TEST_F(Reader, OpensManyInfobasesQuickly) {
  constexpr int kInfobases = 30;
  Start();
  // Gets its full size here, because the threads refer to its elements. It is declared before
  // `sent`, so on an early return the futures are destroyed first, and wait for their calls while
  // the clients still exist.
  std::vector<platform::ConversationClient> clients(kInfobases);
  std::vector<std::future<bool>> sent;
  for (platform::ConversationClient& client : clients) {
    ASSERT_TRUE(client.Connect("Brevio", "System"));
    sent.push_back(
        std::async(std::launch::async, [&] { return client.Execute("[Open(\"b.tav\")]", 30000); }));
  }
  const uint64_t start = platform::GetMonotonicMilliseconds();
  // `Start` has emptied the log, so 30 entries mean 30 opened infobases, although the commands all
  // name the same file.
  EXPECT_TRUE(WaitUntil([&] { return view_.log.size() == kInfobases; }));
  EXPECT_LT(platform::GetMonotonicMilliseconds() - start, 5000);
  for (std::future<bool>& one : sent) EXPECT_TRUE(one.get());
}

TEST_F(Reader, SecondInstanceForwardsItsArguments) {
  Start({});
  std::filesystem::create_directory("there");
  std::ofstream("there/b.tav").flush();
  std::future<platform::ProgramResult> copy;
  // The second program runs while this dialog is open. The handler clicks nothing and only waits,
  // so the forwarded command itself has to make the dialog disappear.
  ExpectDialog(142, [&](ZWND dialog) {
    copy = std::async(std::launch::async, [&] {
      return platform::RunProgram({{platform::GetBuildPath("tests/reader_with_mock_view"), "-SingleInstance",
                                    "-Qlove", "-I", "b.tav"},
                                   "there"},
                                  {}, 60000);
    });
    EXPECT_TRUE(WaitUntil([&] { return !Wnd_IsVisible(dialog); }));
  });
  RunCommand(msg::kCmdWelcome);
  EXPECT_TRUE(copy.get().HasSucceeded());
  // "b.tav" is relative to the folder in which the second program runs, so the first one must
  // receive the full path.
  EXPECT_THAT(TakeLog(), ElementsAre("open " + folder_ + "/there/b.tav", "query love", "mode 1"));
}

TEST_F(Reader, PrintsHelpAndVersionWithoutDisplay) {
  const std::string reader = "env -u DISPLAY -u WAYLAND_DISPLAY -u QT_QPA_PLATFORM '" +
                             platform::GetBuildPath("tests/reader_with_mock_view") + "' ";
  // The shell returns the status of `grep`, the last command in the pipe, so 0 means that the
  // reader has printed the text.
  EXPECT_EQ(std::system((reader + "--help | grep -q -- '-I INFOBASE'").c_str()), 0);
  EXPECT_EQ(std::system((reader + "--version | grep -q '^Brixa Brevio [0-9]'").c_str()), 0);
}

TEST_F(Reader, HelpViewerReusesViewAndEndsWithLastClient) {
  Start({"-BrixaHelp"});
  EXPECT_EQ(Wnd_GetText(Frame_GetWindow()), "Brixa Help");
  platform::ConversationClient first, second;
  ASSERT_TRUE(first.Connect("Brixa HELP", "System") && second.Connect("Brixa HELP", "System"));
  SendCommand(first, "[Help(\"h.tav|TRUE|[Group A]\")]");
  first.Close();
  ExpectMessageBox();
  // A view is already open, so the viewer asks whether it may close and then reuses it, instead of
  // adding another.
  SendCommand(second, "[Help(\"i.tav|FALSE|nothing\")]");
  RunIdleProcessing();  // carries out the command
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kNoHelpOnTopic, "bqrenu4")));
  EXPECT_FALSE(Quits());
  EXPECT_THAT(TakeLog(), ElementsAre("open h.tav", "query [Group A]", "mode 2", "ask h.tav", "reopen i.tav",
                                     "query nothing"));
  view_.mayClose = false;
  SendCommand(second, "[Help(\"h.tav|FALSE|roses\")]");
  EXPECT_FALSE(Quits());
  EXPECT_THAT(TakeLog(), ElementsAre("ask i.tav"));
  view_.mayClose = true;
  second.Close();
  // Returns only when the loop quits, which the closing of the last client must cause.
  Loop_Run();
}

TEST_F(Reader, HelpViewerHandsInfobasesOverToReader) {
  platform::ProgramRecorder programs;
  Start({"-BrixaHelp", "help.tav"});
  const std::string help = platform::GetBuildPath("tests/help.tav");
  const auto choose = [this](uint32_t command, const std::string& name) {
    ExpectDialog(kFileDialog, [&](ZWND dialog) {
      Wnd_SetText(Wnd_FindByClass(dialog, "Edit").at(0), folder_ + "/" + name);
      ClickControl(dialog, kIdOk);
    });
    RunCommand(command);
  };
  std::ofstream("old.tav").flush();
  choose(msg::kCmdOpen, "old.tav");
  choose(msg::kCmdNew, "new.tav");
  DropFiles(Frame_GetWindow(), {"/b/dropped.tav"});
  RunIdleProcessing();
  Frame_AddToRecentFileList("/b/recent.tav");
  RunCommand(msg::kCmdFirstRecentFile);
  const std::string start = platform::GetProgramPath() + "|-SingleInstance|-I|", here = start + folder_;
  EXPECT_THAT(programs.TakeCalls(), ElementsAre(here + "/old.tav", here + "/new.tav",
                                                start + "/b/dropped.tav", start + "/b/recent.tav"));
  // This infobase isn't handed over: the viewer opens it itself. It also creates new.tav itself,
  // but closes it again and leaves the opening to the reader.
  Frame_AddToRecentFileList(help);
  RunCommand(msg::kCmdFirstRecentFile);
  EXPECT_THAT(TakeLog(), ElementsAre("create " + folder_ + "/new.tav popups notes",
                                     "destroy " + folder_ + "/new.tav", "open " + help));
}

TEST_F(Reader, F1OpensHelpOfPopup) {
  Start();
  Wnd_RegisterClass({.name = "Trial Popup",
                     .procedure = [](ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
                       if (message == WM_HELP) Wnd_SetText(window, "asked");
                       return message == WM_HELP ? 1 : Wnd_CallDefault(window, message, wparam, lparam);
                     }});
  view_.popup =
      Wnd_Create({.className = "Trial Popup", .parent = Frame_GetWindow(), .kind = WindowKind::kTool});
  EXPECT_TRUE(PreTranslate(view_.popup, {VK_F1}));
  EXPECT_EQ(Wnd_GetText(view_.popup), "asked");
  // Clears the pointer in the mock first, so that it doesn't refer to a destroyed window.
  Wnd_Destroy(std::exchange(view_.popup, nullptr));
}

TEST_F(Reader, RequestsWaitUntilLongOperationEnds) {
  Start();
  AllowDialog(uikit::kProgressDialog);
  for (const bool inStatusBar : {true, false}) {
    view_.save = [&] {
      uikit::Progress progress = uikit::StartProgressDialog(
          GetActiveInfobaseView(), inStatusBar ? Frame_GetStatusBar() : nullptr, "Saving");
      const ZWND dialog = FindDialog();
      EXPECT_EQ(Wnd_GetId(dialog), inStatusBar ? uikit::kProgressInStatusBar : uikit::kProgressDialog);
      // Three kinds of request arrive in the middle of the save: dropped files, a posted request
      // and a menu command. The log checked below holds only "Save", so none of them has run by
      // then.
      DropFiles(Frame_GetWindow(), {"b.tav"});
      Frame_PostRequest([] { Frame_OpenOrShowError("c.tav"); });
      Wnd_Post(Frame_GetWindow(), WM_COMMAND, msg::kCmdPrint);
      while (Dlg_GetInt(dialog, 134) == 0 && uikit::ProgressStatus(progress.get(), 50, "")) continue;
      EXPECT_EQ(Dlg_GetInt(dialog, 134), 50);
      EXPECT_EQ(Dlg_Text(dialog, 133), "Saving");
      EXPECT_THAT(TakeLog(), ElementsAre("Save"));
      ClickControl(dialog, kIdCancel);
      EXPECT_FALSE(uikit::Tav_ProgressStatus(progress.get(), 0xFFFFFFFF, ""));
      // Idle processing normally carries out requests, but must leave them waiting as long as the
      // progress dialog exists.
      RunIdleProcessing();
      EXPECT_THAT(TakeLog(), testing::Not(Contains("open c.tav")));
      return uikit::EndProgressDialog(std::move(progress));
    };
    RunCommand(msg::kCmdSave);
    EXPECT_THAT(TakeLog(), Contains("open c.tav"));
    EXPECT_FALSE(Wnd_IgnoresInput(Frame_GetWindow()));
  }
}

TEST_F(Reader, CarriesOutRequestsInOrderAfterSaving) {
  // The same seed gives the same sequence of requests, so a failing run can be repeated.
  std::mt19937 random(testing::UnitTest::GetInstance()->random_seed());
  Start();
  AllowDialog(uikit::kProgressDialog);
  for (int round = 0; round < 20; ++round) {
    // Requests from the round before may have closed the view, and without one Save wouldn't run.
    if (!GetActiveInfobaseView()) Frame_OpenOrShowError("a.tav");
    RunIdleProcessing();
    std::vector<std::string> asked;
    view_.save = [&] {
      const ZWND view = GetActiveInfobaseView();
      uikit::Progress progress =
          uikit::StartProgressDialog(view, random() % 2 ? Frame_GetStatusBar() : nullptr, "Saving");
      TakeLog();
      for (uint32_t percent = 0; percent < 100; percent += 10) {
        const std::string name = std::to_string(percent) + ".tav";
        // The values 4 to 7 do nothing, so about half of the ten steps only report progress.
        const uint32_t what = random() % 8;
        if (what == 0)
          Frame_PostRequest([name] { Frame_OpenOrShowError(name); }), asked.push_back("open " + name);
        if (what == 1) Frame_PostRequest([] { Wnd_Send(Frame_GetWindow(), WM_COMMAND, msg::kCmdCloseAll); });
        if (what == 2) PressAndReleaseKey('W', kCtrlModifier);
        if (what == 3) RunIdleProcessing();
        uikit::ProgressStatus(progress.get(), percent, "");
      }
      EXPECT_THAT(TakeLog(), IsEmpty());
      EXPECT_EQ(GetActiveInfobaseView(), view);
      return uikit::EndProgressDialog(std::move(progress));
    };
    RunCommand(msg::kCmdSave);
    std::vector<std::string> opened = TakeLog();
    // Closing views adds entries that depend on the random choices, so only the opened infobases
    // are compared. If 0 came up at 10 and 40 percent, "open 10.tav" and "open 40.tav" must
    // remain.
    std::erase_if(opened, [](const std::string& entry) { return !entry.starts_with("open "); });
    EXPECT_EQ(opened, asked) << round;
  }
}

TEST_F(Reader, RegistersAndRemovesFileTypes) {
  Start();
  Brevio_CleanupInstance();
  const uikit::Key types(uikit::KeyRoot::kBoth, uikit::kClassesPath);
  EXPECT_EQ(types.GetSubkey(".TVL").Read(), "Brixa.Link");
  // The quotes keep a path with spaces together as one word of the command.
  EXPECT_EQ(types.GetSubkey("Infobase\\shell\\open\\command").Read(), '"' + platform::GetProgramPath() + '"');
  const uikit::Key installed(uikit::KeyRoot::kMachine, kReaderKey);
  installed.GetSubkey("Extensions\\Mine").Write("", "mine.so");
  // This value and "Mode" are settings of the reader itself, which must disappear, while the entry
  // under "Extensions" belongs to another module and must stay.
  installed.GetSubkey("Window").Write("Zoom", "120");
  installed.Write("Mode", "1");
  Brevio_DoUnRegServer();
  // The lists in which other modules have registered themselves are kept.
  EXPECT_THAT(installed.GetSubkeyNames(), ElementsAre("Extensions", "QueryComponents"));
  EXPECT_THAT(installed.GetValues(), IsEmpty());
  EXPECT_EQ(installed.GetSubkey("Extensions\\Mine").Read(), "mine.so");
  EXPECT_FALSE(types.GetSubkey("Infobase").Exists() || types.GetSubkey(".tav").Exists() || key_.Exists());
}

}  // namespace
}  // namespace reader::shell
