/*
 * Drives the reader with keys, commands and window messages and checks when changed text can be
 * found, saved or refused. The fixture supplies a small sample infobase. An expected message box
 * or dialog is announced before the step that opens it, since the answer is needed while that step
 * runs. Some tests also mount a network folder or run a second process, to act as another computer
 * or user.
 */
#include <thread>

#include "common/test_message_matching.h"
#include "language/enu/strings.h"
#include "platform/clock.h"
#include "platform/test_network_folder.h"
#include "platform/test_process.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/tests/view_fixture.h"
#include "uikit/progress/progress_dialog.h"

namespace reader::test {
namespace {

using EditingTest = ViewTest;

// Two windows show one infobase. Text typed in the second is found from the first before anything
// was saved. Reopening the file proves that "Yes" stored both words, since the phrase only matches
// if they stand in front of "green".
TEST_F(EditingTest, FindsAndSavesTextThatWasTypedInAnyWindow) {
  StartOnBook();
  const ZWND first = View();
  RunCommand("New Window");
  const ZWND clone = View();
  Document_SetSelection(Text(), 2, 0, 2, 0);
  TypeCharacters("quinces ");
  EXPECT_TRUE(IsEnabled("Save"));
  EXPECT_TRUE(TavView_Query(first, "quinces", kAdvancedQuery));
  TypeCharacters("medlars ");
  Wnd_Send(clone, WM_CLOSE);
  ExpectMessageBox("Yes");
  Wnd_Send(first, WM_CLOSE);
  ASSERT_TRUE(TavView_Open("book.tav"));
  EXPECT_TRUE(TavView_Query(View(), "\"quinces medlars green\"", kAdvancedQuery));
}

// Destroys the edited record directly in the infobase while the view holds typed text for it.
// "Yes" brings the record back, "No" gives it up. "Yes" must come first, because the second round
// edits the restored record.
TEST_F(EditingTest, SaveAsksAboutRecordsThatSomebodyElseHasDeleted) {
  StartOnBook();
  tagTAV* const infobase = TavView_GetTav(View());
  for (const char* answer : {"Yes", "No"}) {
    Document_SetSelection(Text(), 2, 0, 2, 0);
    TypeCharacters(answer + std::string("mine "));
    RequireSuccess(Tav_CommitA(infobase, nullptr, nullptr));
    tagTAVID id;
    Document_GetRecordID(Text(), 2, &id);
    ExpectMessageBox("Cancel");
    RequireSuccess(Tav_DestroyRecord(infobase, &id));
    // Cancelling fails the save but leaves the error empty, because the user's own choice is
    // nothing to report.
    EXPECT_FALSE(TavView_Save(&GetViewData()));
    EXPECT_STREQ(uikit::Brevio_GetError(), "");
    ExpectMessageBox(answer);
    EXPECT_TRUE(TavView_Save(&GetViewData()));
    ProcessPendingEvents();
    EXPECT_EQ(Document_GetRecordCount(Text()), answer[0] == 'Y' ? kRecords : kRecords - 1);
  }
  // The first round leaves "Yesmine green pears"; the second types in front of that, and its
  // message quotes the result.
  EXPECT_THAT(GetMessageBoxTexts(), testing::Contains(HasSubstr("\"Nomine Yesmine green pears\"")));
}

// Calls the document's event handler directly, as a long operation would, so that the test decides
// when progress is reported. A result other than 0 asks the operation to stop.
TEST_F(EditingTest, ShowsProgressOfLongOperationsAndCancelsThem) {
  StartOnBook();
  AllowDialog(uikit::kProgressDialog);
  AllowDialog(uikit::kProgressDialogNoCancel);
  DOCUMENTEVENTPROC tell = nullptr;
  void* user = nullptr;
  Document_GetEventHandler(Text(), &tell, &user);
  const auto dialog = [] { return Wnd_FindByClass(nullptr, kDialogClass).front(); };
  const auto isCancelled = [&](uint32_t state) { return tell(user, DOCUMENT_EVENT_WORK, 50, state) != 0; };
  EXPECT_FALSE(isCancelled(DOCUMENT_WORK_CHANGING));
  EXPECT_FALSE(uikit::IsProgressRunning());
  // The first report opened no dialog. After just over a second, the next one does.
  std::this_thread::sleep_for(std::chrono::milliseconds(1010));
  EXPECT_FALSE(isCancelled(DOCUMENT_WORK_CHANGING));
  ClickControl(dialog(), kIdCancel);
  EXPECT_TRUE(isCancelled(DOCUMENT_WORK_CHANGING));
  // This state can't be cancelled: the earlier click no longer counts, and the dialog shown is the
  // one without Cancel.
  EXPECT_FALSE(isCancelled(DOCUMENT_WORK_BACK));
  EXPECT_EQ(Wnd_GetId(dialog()), uikit::kProgressDialogNoCancel);
  isCancelled(DOCUMENT_WORK_DONE);
  EXPECT_FALSE(uikit::IsProgressRunning());
}

TEST_F(EditingTest, EditedRecordStaysVisibleWhenItIsNoLongerAHit) {
  constexpr uint32_t kBeets = 5;
  StartOnBook();
  RunTypedQuery("red");
  TavView_ViewRecords(View(), kViewRecordsWithHits);
  PressAndReleaseKey(VK_HOME);
  // Numbers in the document count the shown records: 1 is the second hit, "red beets", which is
  // record 5 of the infobase. The selection covers "red", so typing replaces the word that
  // matched.
  Document_SetSelection(Text(), 1, 3, 1, 0);
  TypeCharacters("big");
  RunCommand("Save");
  TypeCharacters("ger");
  EXPECT_EQ(Document_GetRecordCount(Text()), 2u);
  EXPECT_EQ(GetCurrentRecord(View()), kBeets);
  RunCommand("Save");
  // After the refresh the record is no hit any more. The view then shows all records instead of
  // hiding the one being edited.
  RunCommand("Refresh");
  TypeCharacters(" and better");
  EXPECT_EQ(Document_GetRecordCount(Text()), kRecords);
  EXPECT_EQ(GetCurrentRecord(View()), kBeets);
  EXPECT_THAT(GetShownText(Text()), HasSubstr("bigger and better beets"));
}

TEST_F(EditingTest, ClosingAsksAboutTypedText) {
  StartOnBook();
  TypeCharacters("x");
  ExpectMessageBox("Cancel");
  EXPECT_FALSE(TavView_CanClose(View(), true));
}

TEST_F(EditingTest, ShowsOnlyTaggedRecordsUntilTheTagsAreCleared) {
  StartOnBook();
  EXPECT_FALSE(IsEnabled("Tag Records") || IsEnabled("Clear All Tags"));
  Document_SetSelection(Text(), 2, 0, 2, 0);
  RunCommand("Tag");
  // The selection runs back from record 2 to record 1. In this mixed state the command tags both;
  // if it toggled them one by one, only one record would be shown below.
  Document_SetSelection(Text(), 2, 1, 1, 0);
  RunCommand("Tag");  // only one of the two records was tagged before
  RunCommand("Tag Records");
  EXPECT_EQ(Document_GetRecordCount(Text()), 2);
  RunCommand("Clear All Tags");
  EXPECT_EQ(Document_GetRecordCount(Text()), kRecords);
  EXPECT_EQ(GetCurrentRecord(View()), 2);
  EXPECT_FALSE(IsEnabled("Save"));
}

TEST_F(EditingTest, CopyRequiresASelectionAndTheUserRight) {
  StartOnBook();
  EXPECT_FALSE(IsEnabled("Copy"));
  // Characters 4 to 10 of "red apples" are "apples", which is pasted after the typed "red ".
  Document_SetSelection(Text(), 1, 4, 1, 10);
  PressAndReleaseKey('C', kCtrlModifier);
  RunIdleProcessing();  // the query box is enabled during idle processing
  TypeInto(Frame_GetWindow(), msg::kCmdQueryTool, "red ");
  PressAndReleaseKey('V', kCtrlModifier);
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "red apples");
  PressAndReleaseKey(VK_ESCAPE);
  GetViewData().security &= ~TAV_RIGHT_COPY;
  EXPECT_FALSE(IsEnabled("Copy"));
}

// A command that works in an editable infobase but not in a read-only one must carry
// `CMDFLAG_CHANGES`; "Note" is excepted because it also opens notes for reading. While
// confirmation is pending, commands must be enabled as if editing were allowed, since using one is
// what brings up the question.
TEST_F(EditingTest, CommandsThatAReadOnlyInfobaseDisablesAreMarkedAsChanges) {
  StartOnBook();
  Document_SetSelection(Text(), 1, 0, 1, 3);
  for (const std::string& category : uikit::CmdMgr_EnumCategories()) {
    for (const tagZRCMDINFOA* command : uikit::CmdMgr_EnumCommands(category)) {
      GetViewData().editing = EditingState::kAllowed;
      const bool isPossible = IsEnabled(command->lpszName);
      GetViewData().editing = EditingState::kNever;
      const bool isRefused = isPossible && !IsEnabled(command->lpszName);
      GetViewData().editing = EditingState::kMustConfirm;
      Document_SetReadOnly(Text(), 1);
      EXPECT_EQ(IsEnabled(command->lpszName), isPossible) << command->lpszName;
      // The next command is tested with editing allowed first, so the document must be writeable
      // again.
      Document_SetReadOnly(Text(), 0);
      const bool alsoReads = command->lpszName == std::string_view("Note");
      EXPECT_TRUE(!isRefused || alsoReads || command->dwFlags & CMDFLAG_CHANGES) << command->lpszName;
    }
  }
}

// The first attempt to change something brings up the question. A refusal holds until the view is
// refreshed, and then the question can come again. A confirmation lasts, so the later typing and
// saving need no further answer.
TEST_F(EditingTest, InSyncFoldersTheUserConfirmsBeforeTheFirstChange) {
  constexpr int32_t kQuestion = 10095;
  std::filesystem::create_directory("server");
  MakeBook("server/book.tav");
  const platform::TestNetworkFolder cloud("server", "cloud", "fuse.rclone");
  if (!cloud.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  Start("cloud/book.tav");
  Document_SetSelection(Text(), 2, 0, 2, 3);
  ClickInNextDialog(kQuestion, kIdCancel);
  TypeCharacters("q");
  EXPECT_FALSE(IsEnabled("Save") || IsEnabled("Bold"));
  EXPECT_TRUE(TavView_Refresh(&GetViewData(), false));
  EXPECT_TRUE(IsEnabled("Bold"));
  RunIdleProcessing();
  ClickInNextDialog(kQuestion, kIdCancel);
  ClickControl(Wnd_FindById(Frame_GetWindow(), msg::kCmdHighlighterControl), 1);  // would add a highlighter
                                                                                  // if editing were allowed
  EXPECT_TRUE(Document_IsSelection(Text()));
  EXPECT_TRUE(TavView_Refresh(&GetViewData(), false));
  // Copying changes nothing, so it runs before an answer is prepared.
  RunCommand("Copy");
  ClickInNextDialog(kQuestion, kIdOk);
  RunCommand("Bold");
  EXPECT_TRUE(IsEnabled("Save"));
  TypeCharacters("quinces ");
  RunCommand("Save");
  EXPECT_TRUE(TavView_Query(View(), "quinces", kAdvancedQuery));
}

// Someone who is typing may hit Space just when the question appears, and the key would press a
// button. The dialog must ignore it during the first 500 ms; after that, Space closes it.
TEST_F(EditingTest, ContinuedTypingDoesNotConfirmEditing) {
  constexpr int32_t kQuestion = 10095, kPause = 500;
  StartOnBook();
  GetViewData().editing = EditingState::kMustConfirm;
  Document_SetReadOnly(Text(), 1);
  const uint64_t begin = platform::GetMonotonicMilliseconds();
  ExpectDialog(kQuestion, [=](ZWND dialog) {
    TypeCharacters(" ");
    // The time is taken after the key. If a slow machine has used up the pause, the dialog may
    // rightly be closed.
    const bool isTypingOn = platform::GetMonotonicMilliseconds() - begin < kPause;
    EXPECT_TRUE(Wnd_IsVisible(dialog) || !isTypingOn);
    if (!Wnd_IsVisible(dialog)) return;
    std::this_thread::sleep_for(std::chrono::milliseconds(kPause));
    TypeCharacters(" ");
    EXPECT_FALSE(Wnd_IsVisible(dialog));
  });
  TypeCharacters("q");
}

TEST_F(EditingTest, InSyncFoldersPopupsAndDialogsNeedConfirmationToo) {
  constexpr int32_t kQuestion = 10095, kBookmarks = 125;
  std::filesystem::create_directory("server");
  MakeBook("server/book.tav");
  const platform::TestNetworkFolder cloud("server", "cloud", "fuse.rclone");
  if (!cloud.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  Start("cloud/book.tav");
  Document_SetSelection(Text(), 1, 0, 1, 0);
  // Tells whether the bookmark dialog enables OK once a name is entered. Escape leaves it, so no
  // bookmark is added.
  const auto mayAddBookmark = [] {
    bool mayAdd = false;
    ExpectDialog(kBookmarks, [&](ZWND dialog) {
      TypeCharacters("new");
      mayAdd = Dlg_IsEnabled(dialog, kIdOk);
      PressAndReleaseKey(VK_ESCAPE);
    });
    RunCommand("Bookmark");
    return mayAdd;
  };

  ClickInNextDialog(kQuestion, kIdCancel);
  EXPECT_FALSE(mayAddBookmark());
  const ZWND first = View();
  RunCommand("New Window");
  ASSERT_NE(View(), first);
  Document_SetSelection(Text(), 1, 0, 1, 0);
  // The refusal extends to the new window, for which no further answer is prepared. Likewise,
  // refreshing this window makes the first one writeable again.
  EXPECT_FALSE(mayAddBookmark());
  EXPECT_TRUE(TavView_Refresh(&GetViewData(), false));
  EXPECT_TRUE(TavView_IsWriteable(first));
  RunCommand("Note");
  ClickInNextDialog(kQuestion, kIdCancel);
  TypeCharacters("q");
  ExpectMessageBox();
  TypeCharacters("q");  // the key is rejected, but the question doesn't appear again
  EXPECT_EQ(Document_IsRecordDirty(GetPopupDocument()), 0);
  EXPECT_TRUE(Popup_CloseAll());
  ProcessPendingEvents();

  EXPECT_TRUE(TavView_Refresh(&GetViewData(), false));
  RunCommand("Note");
  ClickInNextDialog(kQuestion, kIdOk);
  RunCommand("Paragraph Break");
  EXPECT_NE(Document_IsRecordDirty(GetPopupDocument()), 0);
  Popup_CloseAllWithoutSaving(View());
  ProcessPendingEvents();
  EXPECT_TRUE(mayAddBookmark());
}

TEST_F(EditingTest, TextCanBeEditedAsSoonAsSomebodyElseHasSavedANewLevel) {
  MakeBook("book.tav");
  std::optional<document::SampleInfobase> book;
  // The other process keeps `book` between its steps: the first adds a level without committing
  // it, the second commits. In between, the reader opens the file, and its first key is refused.
  platform::TestProcess other({[&] {
                                 book.emplace("book.tav", document::SampleInfobase::Existing());
                                 book->AddLevel("Section", "bold=1");
                                 return 0;
                               },
                               [&] { return Tav_CommitA(book->infobase, nullptr, nullptr); }});
  other.RunStep(0);
  Start("book.tav");
  RunIdleProcessing();
  Document_SetSelection(Text(), 2, 0, 2, 0);
  ExpectMessageBox();
  TypeCharacters("q");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(common::HasMessage(msg::kOpenedExclusively)));
  EXPECT_EQ(other.RunStep(1), TAV_OK);
  constexpr int32_t kPen = 1;
  EXPECT_TRUE(Dlg_IsEnabled(Wnd_FindById(Frame_GetWindow(), msg::kCmdHighlighterControl), kPen));
  TypeCharacters("quinces ");
  EXPECT_THAT(GetShownText(Text()), HasSubstr("quinces green pears"));
}

// If the parameter is true, another file replaces the infobase while it is being saved. The reader then
// continues to use the old file.
class SavedElsewhere : public ViewTest, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(AndReplaced, SavedElsewhere, testing::Bool());

// Freezes another process in the middle of its save, reads records until the view reports this,
// then lets the process go on. The same record must finally show its new text, or the old text if
// the file was replaced.
TEST_P(SavedElsewhere, AppearsWhenTheOtherComputerHasFinished) {
  const bool isReplaced = GetParam();
  constexpr uint32_t kLast = 8000, kStep = 20;
  const auto text = [](uint32_t record, const char* word) {
    std::string words = word;
    // Multiplying by an odd number modulo 2^32 gives different results for different numbers, so
    // no two records share these words.
    for (uint32_t i = 0; i < 9; ++i) words += ' ' + std::to_string((record * 9 + i) * 2654435761u);
    return words;
  };
  std::filesystem::create_directory("server");
  {
    std::vector<std::string> records;
    for (uint32_t i = 0; i <= kLast; ++i) records.push_back(text(i, "old"));
    document::SampleInfobase("server/book.tav").SetRecords(records);
  }
  const platform::TestNetworkFolder folder("server", "far");
  if (!folder.IsPossible()) GTEST_SKIP() << "this user cannot mount";
  const auto save = [&] {
    document::SampleInfobase book("server/book.tav", document::SampleInfobase::Existing());
    for (uint32_t i = 0; i <= kLast; i += kStep) book.ReplaceRecord(i, text(i, "new"));
    const auto stop = [](void*, uint32_t, const char* step) {
      static int written = 0;  // number of progress reports while the pages are written
      // The process stops itself at the 60th report about pages, so the reader meets a half-saved
      // file. The count is static because a callback without captures has no other place for it.
      if (step && std::string_view(step).starts_with("PF-") && ++written == 60) raise(SIGSTOP);
      return 1;
    };
    return Tav_CommitA(book.infobase, stop, nullptr);
  };
  platform::TestProcess other({save});
  Start("far/book.tav");
  const auto shown = [](uint32_t record) {
    std::string words;
    const auto take = [](void* user, uint32_t token, uintptr_t a, uintptr_t b) {
      if (token == TXR_TEXT) static_cast<std::string*>(user)->append(reinterpret_cast<const char*>(a), b);
      return 1;
    };
    Document_SetSelection(Text(), record, 0, record, 200);
    Document_GetSelectionTxr(Text(), take, &words);
    return words;
  };
  other.StartStep(0);
  // Begins at record 40 and visits only rewritten records, another one in each round, because a
  // page that was read before may not be read again.
  uint32_t record = 2 * kStep;
  while (record < kLast && !common::ContainsMessage(shown(record), msg::kSavedElsewhere)) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    record += kStep;
  }
  ASSERT_LT(record, kLast);
  if (isReplaced) {
    std::filesystem::copy_file("server/book.tav", "far/edition.tav");
    std::filesystem::rename("far/edition.tav", "far/book.tav");
  }
  other.Resume();
  // Once its file has lost its name to another one, the writer must report a failure instead of a
  // successful save.
  EXPECT_EQ(other.WaitForResult() != 0, isReplaced);
  EXPECT_TRUE(WaitUntil([&] { return shown(record).starts_with(isReplaced ? "old" : "new"); }));
}

}  // namespace
}  // namespace reader::test
