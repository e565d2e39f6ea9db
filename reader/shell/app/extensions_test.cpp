/*
 * Runs a test extension inside the reader and checks both directions of the interface. The reader
 * calls the functions in `testExtension.handlers`, whose results can change, veto or handle an
 * event, and `testExtension.codes` records the order of the notifications. In the other direction,
 * tests and handlers send requests through `kx_`. Handlers for the start have to be set before the
 * reader is started.
 */
#include "platform/desk/property_sheet.h"
#include "reader/shell/app/reader_test_fixture.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/resources/commands.enu.h"
#include "reader/shell/testing/test_extension.h"
#include "reader/shell/toolbars/command_icons.h"
#include "uikit/base/locale_resources.h"

namespace reader::shell {
namespace {

// Installs the test extension before the reader starts. It also holds the command that some tests
// register.
class Extensions : public ReaderTest {
 protected:
  Extensions() {
    InstallTestExtension();
    // A second entry with a file name that suggests a missing library. The reader has to start in
    // spite of it.
    key_.GetSubkey("Extensions\\1").Write("", "absent.dll");
  }
  // Shut down the reader before `command_` is destroyed, because the reader keeps a pointer to it.
  ~Extensions() override { Brevio_CleanupInstance(); }

  // A reference, so that tests and handlers use the function that `testExtension` holds at the
  // time of the call, not the one it held when the fixture was created.
  KxMsgProc& kx_ = testExtension.reader;
  // `cbSize` must be the exact size, or the reader refuses the command. `uStringID` holds the
  // address of a text here, and this text appears in the menu.
  tagZRCMDINFOA command_{.cbSize = sizeof command_,
                         .lpszCategory = "ImportURL",
                         .lpszName = "Import URL",
                         .uStringID = reinterpret_cast<uintptr_t>("From the &Web"),
                         .nKind = CMDKIND_BUTTON};
};

TEST_F(Extensions, ReceiveEventsAndCanChangeOrVetoThem) {
  testExtension.handlers[KX_START] = [&](uintptr_t, uintptr_t) {
    return Kx_RegisterCommand(kx_, &command_, nullptr);
  };
  Start();
  EXPECT_THAT(GetMenuTexts("&File"), Contains("From the &Web"));
  EXPECT_THAT(FindToolBar("Standard")->Settings().commands, Contains(5008));
  const ZWND view = Kx_GetActiveView(kx_);
  testExtension.handlers[KX_PRE_QUERY] = [](uintptr_t, uintptr_t second) {
    // Edits the reader's record in place, so "love" becomes "love more". A natural query is
    // vetoed, which makes the first Kx_Query below return false and leaves only the second one in
    // the log.
    auto* query = reinterpret_cast<tagKXQUERY*>(second);
    strcat(query->text, " more");
    query->checkedBranches = 1;
    return query->natural ? KX_VETO : KX_CHANGED;
  };
  EXPECT_FALSE(Kx_Query(kx_, view, "love", 1));
  EXPECT_TRUE(Kx_Query(kx_, view, "love", 0));
  // Tab 2 is vetoed, so the loop below ends with tab 1 still active.
  testExtension.handlers[KX_PRE_TAB] = [](uintptr_t, uintptr_t tab) { return tab == 2 ? KX_VETO : 0; };
  for (const int32_t tab : {1, 2}) Kx_SetValue(kx_, KXM_SET_TAB, view, tab);
  EXPECT_EQ(Kx_GetTab(kx_, view), 1);
  const tagTAVLINKA link{.typeName = "Odd"};
  Kx_FollowLink(kx_, view, &link, nullptr, 0);
  EXPECT_STREQ(Kx_GetError(kx_), "This Odd link cannot be followed.");
  // Without this handler, a link of an unknown type only sets the error that is checked above.
  testExtension.handlers[KX_LINK] = [](uintptr_t, uintptr_t) { return KX_HANDLED; };
  Kx_FollowLink(kx_, view, &link, nullptr, 0);
  EXPECT_THAT(TakeLog(), ElementsAre("query love more as 2", "link"));
  EXPECT_TRUE(ExtMgr_FindModule("TESTEXTENSION.DLL"));
  RunCommand(msg::kCmdCloseAll);
  // Shuts down before the check, so that `codes` also contains the last notifications. The
  // destructor does this again, so a second call must be possible.
  Brevio_CleanupInstance();
  EXPECT_THAT(testExtension.codes, ElementsAre(1, 14, 16, 10, 10, 12, 7, 7, 22, 5, 22, 5, 18, 3, 20, 2));
}

TEST_F(Extensions, ProvidePicturesAndAreNotifiedAfterStart) {
  command_.uBitmapID = 1;
  command_.nImage = 1;
  testExtension.handlers[KX_START] = [&](uintptr_t, uintptr_t) {
    // Passes the module of the extension, because the bitmap of the command has to be loaded from
    // there. The other tests pass null, as their command has no picture.
    return Kx_RegisterCommand(kx_, &command_, platform::LoadModule(kTestExtension));
  };
  std::string commandLine;
  testExtension.handlers[KX_FRAME_LOADED] = [&](uintptr_t, uintptr_t text) {
    // Copies the text, so the check at the end doesn't depend on how long the reader keeps it.
    commandLine = reinterpret_cast<const char*>(text);
    return 0;
  };
  ExpectDialog(142, [](ZWND dialog) { ClickControl(dialog, kIdCancel); });
  ASSERT_TRUE(TryStart({}));
  // The frame ignores input while a modal dialog is open, so this waits until the dialog has been
  // canceled.
  ASSERT_TRUE(WaitUntil([] { return !Wnd_IgnoresInput(Frame_GetWindow()); }));
  RunIdleProcessing();
  EXPECT_EQ(commandLine, "-l1033");
  // The picture has 16 * 15 = 240 pixels. They must all have the same color, so a wrong or shifted
  // part of the bitmap would be noticed.
  EXPECT_THAT(GetCommandPicture(command_.uCommandID).Pixels(),
              testing::AllOf(testing::SizeIs(16 * 15), testing::Each(0xFF0000FF)));
}

TEST_F(Extensions, LoseTheirCommandsIfTheyRefuseToStart) {
  testExtension.handlers[KX_START] = [&](uintptr_t, uintptr_t) {
    // Registers the command first and then returns KX_STOP, so there is something the reader has
    // to remove.
    return Kx_RegisterCommand(kx_, &command_, nullptr), KX_STOP;
  };
  Start();
  EXPECT_EQ(uikit::CmdMgr_GetCommandID("Import URL"), 0);
  EXPECT_THAT(testExtension.codes, ElementsAre(KX_START));
}

TEST_F(Extensions, CloseViewsAfterTheNotification) {
  Start();
  const ZWND first = Kx_GetActiveView(kx_);
  // This handler runs during a notification, so the reader only schedules these requests. They
  // return true although nothing has been opened or closed yet.
  testExtension.handlers[KX_POST_OPEN] = [&](uintptr_t, uintptr_t second) {
    const auto view = reinterpret_cast<ZWND>(second);
    EXPECT_TRUE(Kx_OpenInto(kx_, first, "c.tav", nullptr, nullptr));
    EXPECT_TRUE(Kx_Close(kx_, view, 0));
    // The view is already hidden and no longer counts as open, so closing it again returns false.
    EXPECT_FALSE(Wnd_IsVisible(view) || Kx_Close(kx_, view, 0));
    return 0;
  };
  Kx_Open(kx_, "b.tav", nullptr, nullptr);
  EXPECT_THAT(TakeLog(), ElementsAre("open b.tav"));
  // Runs the scheduled requests in the order in which they were made. Until then the log only
  // contains the opening of b.tav.
  RunIdleProcessing();
  EXPECT_THAT(TakeLog(), ElementsAre("reopen c.tav", "destroy b.tav"));
  EXPECT_EQ(Kx_GetActiveView(kx_), first);
}

TEST_F(Extensions, CanPassClosedViewsAndNullPointers) {
  Start();
  const ZWND open = Kx_GetActiveView(kx_), closed = Kx_Open(kx_, "b.tav", nullptr, nullptr);
  ASSERT_TRUE(Kx_Close(kx_, closed, 0));
  // The requests that answer 0 for a closed view. The other requests about a view answer -1, so 16
  // must give 0 and 30 must give -1.
  const std::set<int32_t> flags{16, 18, 19, 20, 24, 25, 26, 27, 28, 29, 55, 58, 59, 61, 62, 64};
  // Has the type intptr_t because the reader reads each argument as a word, and a plain 0 would be
  // passed as an int.
  const intptr_t null = 0;
  for (int32_t request = 16; request <= 101; ++request) {
    const bool isAboutView = flags.contains(request) || (request >= 30 && request <= 54) ||
                             (request >= 84 && request <= 95) || request == 72 || request == 78 ||
                             request == 101;
    if (isAboutView) {
      EXPECT_EQ(kx_(request, closed, null, null, null), flags.contains(request) ? 0 : -1) << request;
    }
    // Sends each request once more with an open view and null arguments, which it must survive.
    // KXM_CLOSE is left out, because the following requests still need the view.
    if (request != KXM_CLOSE) kx_(request, isAboutView ? open : nullptr, null, null, null);
  }
  // These numbers lie outside the range of the loop. They come without further arguments, so the
  // reader must refuse them before it reads any.
  for (const int32_t unknown : {0, 4, 13, 102}) EXPECT_EQ(kx_(unknown), -1);
  command_.cbSize -= 4;
  EXPECT_EQ(Kx_RegisterCommand(kx_, &command_, nullptr), -1);
}

TEST_F(Extensions, ReadAndChangeSettings) {
  Start({"a.tav", "-x y"});
  const ZWND view = Kx_GetActiveView(kx_);
  // `minor` starts at -1, so a value of at least 0 proves that the reader has written it.
  int32_t major = 0, minor = -1;
  Kx_GetVersion(kx_, &major, &minor);
  EXPECT_TRUE(major == 4 && minor >= 0);
  // The argument "-x y" contains a space and therefore appears in quotes.
  EXPECT_STREQ(Kx_GetCommandLine(kx_), "-l1033 a.tav \"-x y\"");
  char name[TAV_NAME_SIZE];
  EXPECT_EQ(Kx_GetQueryComponent(kx_, 3, name), -1);
  Kx_SetQueryComponent(kx_, KX_COMPONENT_NATURAL, "Mine");
  EXPECT_TRUE(Kx_GetQueryComponent(kx_, KX_COMPONENT_NATURAL, name) == 0 && name == std::string("Mine"));

  // Longer than the record can hold. Reading the settings and writing them back must still leave
  // all 300 characters.
  Frame_SetWebBrowserPath(std::string(300, 'b'));
  tagKXFRAMESETTINGS frame{};
  Kx_GetFrameSettings(kx_, &frame);
  // More than the reader accepts, so the size is 9 afterwards.
  frame.recentFiles = 20;
  frame.queryDialogHeight = 30;
  Kx_SetFrameSettings(kx_, &frame);
  EXPECT_EQ(Frame_GetWebBrowserPath().size(), 300);
  EXPECT_EQ(Frame_GetQueryDialogSize(), (ZSIZE{0, 30}));
  EXPECT_EQ(GetFrameState().settings.recentFiles.GetSize(), 9);

  const tagKXCONTENTSSETTINGS contents{.horizontalBar = 1, .queryResults = 1, .imageID = 152};
  // Names a font but no size, and the view is expected to have 9 points.
  const tagKXVIEWSETTINGS general{.tabStyle = 1, .tabs = 1, .autoOpenPopups = 1, .fontFace = "Serif"};
  Kx_SetContentsSettings(kx_, view, &contents);
  Kx_SetViewSettings(kx_, view, &general);
  Kx_SetValue(kx_, KXM_SET_OBJECT_ZOOM, view, 50);
  EXPECT_TRUE(view_.values["horizontal 1"] && TavView_AreQueryResultsVisible(view) &&
              TavView_GetAutoOpenPopups(view));
  EXPECT_EQ(TavView_GetContentsImageID(view), 152);
  EXPECT_TRUE(view_.font.face == "Serif" && view_.font.points == 9);
  tagKXOBJECTSETTINGS object{.size = 5};
  Kx_GetObjectSettings(kx_, view, &object);
  EXPECT_TRUE(object.size == 5 && object.zoom == 50);
}

TEST_F(Extensions, AddPagesToOptions) {
  Start();
  // Static, because the dialog procedure below is a plain function pointer and its lambda can't
  // capture a local variable.
  static uintptr_t user;
  const tagKXOPTIONSPAGE page{sizeof page,
                              uikit::g_hinstResource->GetHandle(),
                              184,
                              "Mine",
                              [](ZWND, uint32_t message, uintptr_t, intptr_t lparam) {
                                // At this message, `lparam` is the address of the page's record,
                                // through which the extension gets its own value 42 back.
                                if (message == WM_INITDIALOG)
                                  user = reinterpret_cast<tagKXOPTIONSPAGE*>(lparam)->user;
                                return intptr_t{0};
                              },
                              42};
  Kx_AddOptionsPage(kx_, &page);
  // Removes the reader's own pages. The added page is then the first one in the sheet and is
  // initialized without being selected.
  Kx_SetOptionsPages(kx_, 0);
  ExpectDialog(kSheetDialog, [](ZWND sheet) { ClickControl(sheet, kIdCancel); });
  RunCommand(msg::kCmdOptions);
  EXPECT_EQ(user, 42);
}

}  // namespace
}  // namespace reader::shell
