/*
 * Drives view windows through commands, typed text and prepared dialog answers, and checks what
 * happens when infobases are opened, shared, replaced, damaged, locked by a pass phrase or layered
 * as shadow and master. The tests make their files in the current folder and then act on the
 * window that View() returns at that moment, so opening or closing a window changes the target of
 * the lines that follow. Answers to message boxes and dialogs must be registered before the
 * command that raises them. Results are read from the focus, the status texts, the enabled
 * commands and the shared error text of Brevio_GetError.
 */
#include <fstream>

#include "common/test_message_matching.h"
#include "controls/document_editing_api.h"
#include "controls/ole_object_api.h"
#include "language/enu/strings.h"
#include "platform/desk/property_sheet.h"
#include "platform/file.h"
#include "platform/test_program_recorder.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/tests/view_fixture.h"
#include "reader/view/window/infobase_error_messages.h"
#include "reader/view/window/view_window.h"

namespace reader::test {
namespace {

using common::HasMessage;

using namespace std::string_literals;
using OpeningTest = ViewTest;

// The unsaved group belongs to the infobase that both windows share, not to the window where it
// was added. Closing the first window therefore loses nothing and asks nothing; the question comes
// when the last window closes.
TEST_F(OpeningTest, WindowsShareAnInfobaseAndOnlyTheLastOneAsksAboutSaving) {
  StartOnBook({{"TTL", "Garden"}});
  const ZWND first = View();
  EXPECT_EQ(Wnd_GetText(first), "Garden");
  EXPECT_EQ(GetLocator(TavView_GetTav(first)), currentFolder_ + "/book.tav");
  EXPECT_FALSE(IsEnabled("Save"));
  AddGroup("Mine");
  EXPECT_TRUE(IsEnabled("Save"));
  // Record 5 is far from the start, so a new window that ignored the position of the old one would
  // be noticed.
  Document_SetSelection(Text(), 5, 2, 5, 2);
  RunCommand("New Window");
  ASSERT_NE(View(), first);
  EXPECT_EQ(TavView_GetTav(View()), TavView_GetTav(first));
  EXPECT_EQ(Document_GetCaretRecord(Text()), 5);

  // No answer is registered for this close, because the second window still holds the infobase.
  Wnd_Send(first, WM_CLOSE);
  EXPECT_FALSE(Wnd_Exists(first));
  // Cancel must leave the window open, so the same command can be run again below and answered
  // with Yes.
  ExpectMessageBox("Cancel");
  RunCommand("Close");
  ASSERT_TRUE(View());
  ExpectMessageBox("Yes");
  RunCommand("Close");
  EXPECT_FALSE(View());
  EXPECT_THAT(GetMessageBoxTexts(), testing::Each(HasSubstr("\"Garden\"?")));

  // Reopening reads the groups from the file: "Mine" was saved by Yes, while "Dropped", added
  // next, must be gone after No.
  ASSERT_TRUE(TavView_Open("book.tav"));
  EXPECT_TRUE(HasGroup("Mine"));
  AddGroup("Dropped");
  ExpectMessageBox("No");
  RunCommand("Close");
  ASSERT_TRUE(TavView_Open("book.tav"));
  EXPECT_FALSE(HasGroup("Dropped"));
}

TEST_F(OpeningTest, NewWindowKeepsThePositionDespiteADefaultQuery) {
  StartOnBook({{"QRY", "leeks"}});
  // A default query limits the view to the records with hits. All records are shown first so that
  // record 2 is a position the query didn't choose, and the new window must copy it instead of
  // starting from the query.
  TavView_ViewRecords(View(), kViewAllRecords);
  Document_SetSelection(Text(), 2, 1, 2, 1);
  RunCommand("New Window");
  EXPECT_EQ(Document_GetCaretRecord(Text()), 2);
}

// The pane that was used last is remembered when a window closes. An empty infobase has nothing to
// show in the other panes, so the text must get the focus whichever pane was left, both when the
// infobase is created and when it is opened again.
TEST_F(OpeningTest, EmptyInfobaseOpensWithTheFocusInTheText) {
  StartOnBook();
  // Opens a second window on the book, moves the focus to the given pane and closes the window,
  // which makes this pane the remembered one. It has to run again before each open, since the
  // window closed in between may have changed what is remembered.
  const auto leaveBookFrom = [](const char* pane) {
    TavView_Open("book.tav");
    RunCommand(pane);
    RunCommand("Close");
  };
  for (const char* pane : {"View Contents", "View HitList", "View Object"}) {
    SCOPED_TRACE(pane);
    const std::string path = pane + ".tav"s;
    leaveBookFrom(pane);
    const tagTAVCREATEOPTIONSA options{.size = sizeof options};
    ASSERT_TRUE(TavView_Create(path, options, false, false)) << uikit::Brevio_GetError();
    EXPECT_TRUE(IsEnabled("Import"));
    RunCommand("Close");
    leaveBookFrom(pane);
    ASSERT_TRUE(TavView_Open(path));
    // The character reaches the infobase only if the text has the focus, so an enabled Save
    // command proves where the focus was.
    TypeCharacters("a");
    EXPECT_TRUE(IsEnabled("Save"));
    ExpectMessageBox("No");
    RunCommand("Close");
  }

  // A book with headings, and a new shadow of it, do start in the remembered contents pane. This
  // shows that the rule for empty infobases doesn't apply to all new files.
  leaveBookFrom("View Contents");
  ASSERT_TRUE(TavView_Open("book.tav"));
  EXPECT_EQ(Wnd_GetFocus(), GetViewData().contents);
  const tagTAVCREATEOPTIONSA options{
      .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = TavView_GetTav(View())};
  ASSERT_TRUE(TavView_Create("mine.sdw", options, false, false));
  EXPECT_EQ(Wnd_GetFocus(), GetViewData().contents);
}

TEST_F(OpeningTest, FocusStartsInTheLastPaneUnlessItIsEmpty) {
  StartOnBook();
  MakeBook("asking.tav", {{"QRY", "leeks"}});
  document::SampleInfobase("notes.tav").SetRecords({"Call Miller"});
  {
    Book book("popup.tav");
    // The popup of this link contains the word that the default query looks for. The row for
    // popup.tav expects the focus in activeDocument, although the contents pane was used last.
    Link link({.type = LinkType::kPopup});
    link.content = document::MakeStoredText("{field Popup}leeks{/field Popup}", book.names);
    book.AddLinks({link});
    // The length 5 counts the letters of "leeks" without the terminating null.
    RequireSuccess(Tav_WritePropertyA(book.infobase, nullptr, 0, "QRY", "leeks", 5));
  }
  const int32_t allPanes = 0, reading = TavView_FindView(View(), kReadingView),
                listAlone = TavView_FindView(View(), kHitListView);
  // Each row leaves book.tav from a pane in a tab, opens the next file and names the pane that
  // must have the focus. With all panes shown, the hit list of book.tav is empty without a query,
  // so the text gets the focus, but asking.tav fills the list with its default query and starts
  // there. The member pointer lets a row name a pane before its window exists.
  const struct {
    int32_t tab;
    const char *pane, *next;
    ZWND tagTAVVIEW::*begins;
  } cases[] = {
      {allPanes, "View HitList", "book.tav", &tagTAVVIEW::document},
      {allPanes, "View HitList", "asking.tav", &tagTAVVIEW::hitList},
      {listAlone, "View HitList", "book.tav", &tagTAVVIEW::hitList},
      {allPanes, "View Contents", "popup.tav", &tagTAVVIEW::activeDocument},
      {reading, "View Contents", "book.tav", &tagTAVVIEW::contents},
      {allPanes, "View Contents", "notes.tav", &tagTAVVIEW::document},
  };
  for (const auto& [tab, pane, next, begins] : cases) {
    SCOPED_TRACE(pane + " "s + next);
    TavView_Open("book.tav");
    // The tab is set before the pane command, because the close must remember both: the next
    // window has to come up with the same tab as well as the right focus.
    TavView_SetActiveView(View(), tab);
    RunCommand(pane);
    RunCommand("Close");
    ASSERT_TRUE(TavView_Open(next));
    EXPECT_EQ(TavView_GetActiveView(View()), tab);
    EXPECT_EQ(Wnd_GetFocus(), GetViewData().*begins);
  }

  TavView_SetActiveView(View(), reading);
  RunCommand("New Window");
  EXPECT_EQ(Wnd_GetFocus(), Text());

  // Here the hit list is used in one tab, but the window is closed in another. When the first tab
  // is shown again, the remembered hit list is empty, so the focus must go to the text.
  TavView_Open("book.tav");
  TavView_SetActiveView(View(), allPanes);
  RunCommand("View HitList");
  TavView_SetActiveView(View(), reading);
  RunCommand("Close");
  TavView_Open("book.tav");
  TavView_SetActiveView(View(), allPanes);
  EXPECT_EQ(Wnd_GetFocus(), Text());
}

TEST_F(OpeningTest, NewWindowStartsInTheSamePaneAtTheSamePosition) {
  StartOnBook();
  // With synchronization on, the contents and the text can move each other. The loop therefore
  // sets both positions, and the new window must keep record 4 whether the focus was in the
  // contents or in the text.
  TavView_SetSyncDocumentToContents(View(), true);
  constexpr uint32_t kRoots = 4;
  for (const auto& [command, pane] :
       {std::pair("View Contents", &tagTAVVIEW::contents), {"View Document", &tagTAVVIEW::document}}) {
    RunCommand(command);
    Document_SetSelection(Text(), kRoots, 0, kRoots, 0);
    Contents_SetCurrentRecord(GetViewData().contents, 1);
    RunCommand("New Window");
    // Idle processing runs before the checks so that a delayed synchronization that moved the
    // position would be noticed.
    RunIdleProcessing();
    EXPECT_EQ(Wnd_GetFocus(), GetViewData().*pane);
    EXPECT_EQ(GetCurrentRecord(View()), kRoots);
  }
}

// While both infobases are open, the title "Garden" alone is ambiguous, so the first question adds
// the path of other.tav. Once that window is closed, the remaining infobase is the only one with
// this title and the second question uses the title alone.
TEST_F(OpeningTest, QuestionsDistinguishInfobasesWithTheSameTitle) {
  MakeBook("other.tav", {{"TTL", "Garden"}});
  StartOnBook({{"TTL", "Garden"}});
  ASSERT_TRUE(TavView_Open("other.tav"));
  AddGroup("Mine");
  ExpectMessageBox("No");
  RunCommand("Close");
  // The close above made the window of book.tav current again, so this group goes into the other
  // infobase.
  AddGroup("Mine");
  ExpectMessageBox("No");
  RunCommand("Close");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("\"Garden (" + currentFolder_ + "/other.tav)\""),
                                                HasSubstr("\"Garden\"")));
}

TEST_F(OpeningTest, DeletesFilesThatWereOpenedFromAnInfobase) {
  constexpr int32_t kOpenDialog = 150, kOpenButton = 120;
  StartOnBook();
  // The temporary stream is destroyed at the end of the statement, which writes and closes the
  // file before the object is made from it.
  std::ofstream("letter.txt") << "Dear Sir";
  const tagOLEREQUEST request{sizeof request, OLEREQUEST_FROM_FILE, "letter.txt"};
  tagCLIENT client;
  tagTAVID id;
  tagOBJECT* object = nullptr;
  ASSERT_EQ(Ole_Create(View(), &client, TavView_GetTav(View()), &request, &id, &object), 0) << Ole_GetError();
  // Records the programs that are started, so the test learns which file was handed over. It must
  // exist before the verb is executed.
  platform::ProgramRecorder programs;
  ExpectDialog(kOpenDialog, [](ZWND dialog) { ClickControl(dialog, kOpenButton); });
  EXPECT_EQ(Ole_ExecuteVerb(object, View(), 0, 0, 0), 0) << Ole_GetError();
  // The object is released before the copy is checked: the copy must outlive it, because the
  // started program may still be using the file. Closing the infobase is what deletes the copy.
  Ole_Destroy(object);
  const std::vector<std::string> calls = programs.TakeCalls();
  ASSERT_EQ(calls.size(), 1u);
  // The path follows the first '|' of the recorded call. Without a '|', find returns npos, npos +
  // 1 wraps to 0 and the whole text is taken as the path.
  const std::string copy = calls[0].substr(calls[0].find('|') + 1);
  EXPECT_TRUE(std::filesystem::exists(copy)) << copy;
  ExpectMessageBox("No");
  RunCommand("Close");
  EXPECT_FALSE(std::filesystem::exists(copy));
}

// An infobase is recognized by the file behind a name, not by the name. A link to an open file
// leads to the same infobase with its unsaved text, whereas a different file under the old name is
// opened separately.
TEST_F(OpeningTest, OpeningAnOpenInfobaseShowsUnsavedText) {
  StartOnBook();
  const ZWND first = View();
  Document_SetSelection(Text(), 2, 0, 2, 0);
  TypeCharacters("quinces ");
  // The second name refers to the same file, so a comparison of paths would take it for another
  // infobase and show the text without "quinces".
  std::filesystem::create_symlink("book.tav", "link.tav");
  ASSERT_TRUE(TavView_Open("link.tav"));
  ASSERT_NE(View(), first);
  EXPECT_EQ(TavView_GetTav(View()), TavView_GetTav(first));
  EXPECT_THAT(GetShownText(Text()), HasSubstr("quinces green pears"));
  Document_SetSelection(Text(), 1, 0, 1, 0);
  TypeCharacters("medlars ");
  // Text typed in the second window must be found by a query in the first one, so the two windows
  // share the search index as well as the text.
  EXPECT_TRUE(TavView_Query(first, "\"medlars red\"", kAdvancedQuery));

  // The rename puts a new file in the place of book.tav, while the open infobase keeps the old
  // one. The path is unchanged, but the next open must yield a different infobase.
  std::filesystem::copy_file("book.tav", "newer.tav");
  std::filesystem::rename("newer.tav", "book.tav");
  ASSERT_TRUE(TavView_Open("book.tav"));
  EXPECT_NE(TavView_GetTav(View()), TavView_GetTav(first));
}

TEST_F(OpeningTest, OpensNoMoreThanFifteenWindows) {
  StartOnBook();
  // One window is open already, so 16 more commands ask for 17 windows in all. The last two must
  // have no effect.
  for (int i = 0; i < 16; ++i) RunCommand("New Window");
  EXPECT_EQ(ViewSite_GetViews().size(), 15);
}

// Passing a view to TavView_Open replaces the infobase inside that window. If the new file can't
// be opened, the window must keep its infobase, query and filter, which the unchanged status texts
// show.
TEST_F(OpeningTest, KeepsTheOldInfobaseIfTheNewOneCannotBeOpened) {
  MakeBook("other.tav", {{"TTL", "Other"}});
  std::ofstream("junk.tav") << "no infobase";
  StartOnBook({{"TTL", "Garden"}});
  const ZWND view = View();
  RunTypedQuery("red");
  RunCommand("Records with Hits");
  const std::vector<std::string> status = GetStatusTexts();
  for (const char* name : {"missing.tav", "junk.tav"}) {
    EXPECT_FALSE(TavView_Open(view, name));
    EXPECT_THAT(uikit::Brevio_GetError(), HasSubstr(name));
    EXPECT_EQ(GetStatusTexts(), status);
  }
  // A successful replacement drops the query and the filter of the old infobase: all 7 records are
  // shown and the query is empty again.
  ASSERT_TRUE(TavView_Open(view, "other.tav"));
  EXPECT_EQ(Wnd_GetText(view), "Other");
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 1 / 7", "With hits: 0", "Query: "));
}

TEST_F(OpeningTest, ErrorsNameTheFileAndExplainWhatToDo) {
  StartOnBook();
  std::filesystem::create_directory("folder.tav");
  std::ofstream("empty.tav");
  std::ofstream("junk.tav") << "no infobase";
  std::ofstream("letter.txt") << "no infobase";
  std::ofstream("letter.docx") << "no infobase";
  std::filesystem::copy("book.tav", "cut.tav");
  std::filesystem::resize_file("cut.tav", std::filesystem::file_size("cut.tav") / 2);
  std::filesystem::copy("book.tav", "start.tav");
  // Keeps just the first 4096 bytes, so the start of the file is intact but the rest is missing.
  // cut.tav loses its second half instead, and both must be reported as incomplete.
  std::filesystem::resize_file("start.tav", 4096);
  // The same bytes are stored in junk.tav, letter.txt and letter.docx, so the different advice for
  // them follows from the file name. The value 0 stands for a file without special advice, for
  // which the general message is expected.
  const std::pair<const char*, uint32_t> cases[] = {
      {"cut.tav", msg::kInfobaseIsIncomplete}, {"start.tav", msg::kInfobaseIsIncomplete},
      {"missing.tav", msg::kNoSuchFile},       {"folder.tav", msg::kFileIsFolder},
      {"empty.tav", msg::kInfobaseIsEmpty},    {"junk.tav", 0},
      {"letter.txt", msg::kFileIsNoInfobase},  {"letter.docx", msg::kFileIsOfficeDocument},
  };
  for (const auto& [name, advice] : cases) {
    // The file is opened by its full path, but the error must mention just its name, without the
    // folder.
    EXPECT_FALSE(TavView_Open(currentFolder_ + "/" + name));
    const std::string error = uikit::Brevio_GetError();
    EXPECT_THAT(error,
                testing::AllOf(HasSubstr(name),
                               advice ? HasMessage(advice, "bqrenu4") : HasMessage(msg::kNotAnInfobase),
                               Not(HasSubstr(currentFolder_))))
        << name;
  }
  // The system's own explanation has to survive in the error text, since the general message
  // wouldn't tell the user that the file is in use.
  EXPECT_FALSE(SetOpenError("law.tav", TAV_FAILED, "'/books/law.tav' is in use"));
  EXPECT_THAT(uikit::Brevio_GetError(), HasSubstr("in use"));
  // The folder is removed from the name of the opened file but kept in other paths, which the user
  // needs in full: "'<folder>/book.tav': add 1 = <folder>/locks" becomes "'book.tav': add 1 =
  // <folder>/locks".
  EXPECT_FALSE(SetOpenError(currentFolder_ + "/book.tav", TAV_FAILED,
                            "'" + currentFolder_ + "/book.tav': add 1 = " + currentFolder_ + "/locks"));
  EXPECT_THAT(uikit::Brevio_GetError(), HasSubstr("'book.tav': add 1 = " + currentFolder_ + "/locks"));
}

// Damages each page of an infobase in turn. If the title or the formats can't be read, the infobase must be
// read-only until the file is replaced with a backup. Otherwise, typing, saving and searching either work or
// explain what to do.
TEST_F(OpeningTest, ReportsDamageWithAdvice) {
  constexpr int64_t kPageSize = 4096;
  // The s suffix keeps the zero byte inside the font property; a plain literal would end there
  // when converted to a string. The property is needed for the font check after the repair.
  StartOnBook({{"TTL", "Garden"}, {"FON", "\xF0\0\1\2Serif"s}});
  tagTAVID level;
  // The ID is read from the intact book. The damaged files are copies of it, so the same ID
  // identifies the level in them.
  RequireSuccess(Tav_GetLevelIDA(TavView_GetTav(View()), "Part", &level));
  // Tells whether the title and the formats could be read, which decides if the infobase may be
  // edited. It looks at the current window on each call, so it serves for the damaged file and
  // again after the repair.
  const auto isComplete = [&] {
    tagTAVSTYLE style{.size = sizeof style};
    tagTAVPARA paragraph{.size = sizeof paragraph};
    tagTAVCHARA character{.size = sizeof character};
    return Wnd_GetText(View()) == "Garden" &&
           Tav_ReadLevelA(TavView_GetTav(View()), &level, &style, &paragraph, &character) == TAV_OK;
  };
  AllowUnexpectedDialogs(true);
  int incomplete = 0, notSaved = 0, notFound = 0;
  const auto pages = static_cast<int64_t>(std::filesystem::file_size("book.tav")) / kPageSize;
  // Page 0 is left out.
  for (int64_t page = 1; page < pages; ++page) {
    SCOPED_TRACE(page);
    const std::string name = "damaged" + std::to_string(page) + ".tav";
    std::filesystem::copy("book.tav", name);
    // Opening for both input and output keeps the existing content, where output alone would
    // truncate the file. One byte is overwritten at offset 1000 of the page, for page 2 at 2 *
    // 4096 + 1000 = 9192. The temporary stream closes the file before it is opened in the view.
    std::fstream(name, std::ios::in | std::ios::out | std::ios::binary).seekp(page * kPageSize + 1000) << '!';
    if (!TavView_Open(View(), name)) {
      // A file that the view rejects must be unreadable for the engine too; otherwise the reader
      // gives up on an infobase that could be shown.
      EXPECT_ANY_THROW(document::SampleInfobase(name, document::SampleInfobase::Existing())) << "can be read";
      continue;
    }
    if (isComplete()) {
      // Clears the message left by an earlier page, so that the checks below see just the errors
      // of this save and this query.
      uikit::Brevio_SetError({});
      Document_SetSelection(Text(), 2, 0, 2, 0);
      TypeCharacters("x");
      // Saving and searching may fail here, because they can reach the damaged page. The failures
      // are counted, and their message must not be a bare CRC error.
      notSaved += !TavView_Save(&GetViewData());
      EXPECT_THAT(uikit::Brevio_GetError(), Not(HasSubstr("CRC")));
      notFound += !TavView_Query(View(), "apples", kAdvancedQuery);
      EXPECT_THAT(uikit::Brevio_GetError(), Not(HasSubstr("CRC")));
      continue;
    }
    ++incomplete;
    EXPECT_THAT(uikit::Brevio_GetError(), HasMessage(msg::kInfobaseIsDamaged, "bqrenu4"));
    EXPECT_TRUE(TavView_Refresh(&GetViewData())) << "the user already knows about the damage";
    EXPECT_EQ(GetViewData().editing, EditingState::kNever);
    EXPECT_EQ(GetShadowAdvice(&GetViewData()), "");

    // The view moves to the intact book first so that it lets go of the damaged file, which can
    // then be opened for writing by somebody else.
    ASSERT_TRUE(TavView_Open(View(), "book.tav"));
    platform::CFile otherUser;
    ASSERT_EQ(otherUser.TryOpen(platform::kOpenWrite, name), 0) << "exclusive access";
    ASSERT_TRUE(TavView_Open(View(), name));
    EXPECT_EQ(GetViewData().editing, EditingState::kNever);

    // An empty file can't be loaded, so the refresh fails. That must not make the infobase
    // editable.
    std::filesystem::resize_file(name, 0);
    EXPECT_FALSE(TavView_Refresh(&GetViewData()));
    EXPECT_EQ(GetViewData().editing, EditingState::kNever);

    // The other user has to let go of the file before the backup can take its place. The refresh
    // then reads the title, formats and font again and lifts the write protection without a new
    // window.
    otherUser.Close();
    std::filesystem::copy_file("book.tav", name, std::filesystem::copy_options::overwrite_existing);
    EXPECT_TRUE(TavView_Refresh(&GetViewData())) << uikit::Brevio_GetError();
    EXPECT_EQ(GetViewData().editing, EditingState::kAllowed);
    EXPECT_TRUE(isComplete());
    EXPECT_TRUE(TavView_GetInfobaseFont(View()));
  }
  // These counts guard against a test that passes because the damage never hit the interesting
  // pages.
  EXPECT_GT(incomplete, 1);
  EXPECT_GT(notSaved, 1);
  EXPECT_GT(notFound, 0);
}

// The infobase has so many headings that their positions are stored on a page of their own, near the end of
// the file. The test damages one page at a time until it finds this page.
TEST_F(OpeningTest, InfobaseWithDamagedContentsIsReadOnly) {
  constexpr uint64_t kPageSize = 4096;
  std::vector<std::string> records;
  for (size_t i = 0; i < 1500; ++i) {
    records.push_back("{level Part}{heading}Plants{/heading}");
    // Adds 0, 4, 3, 2, 1, 0, ... records after successive headings, so the headings lie at uneven
    // distances. That makes 3000 records between the 1500 headings.
    records.insert(records.end(), i * 7919 % 5, "leeks");
  }
  StartOnBook();
  {
    document::SampleInfobase book("many.tav");
    book.AddLevel("Part", "");
    book.SetRecords(records);
  }
  AllowUnexpectedDialogs(true);
  // Searches from the last page towards the start, because the wanted page lies near the end, and
  // stops above page 0. A missing contentsPage in a file that could be opened marks the right
  // page.
  for (uint64_t page = std::filesystem::file_size("many.tav") / kPageSize - 1; page > 0; --page) {
    const std::string name = "damaged" + std::to_string(page) + ".tav";
    std::filesystem::copy("many.tav", name);
    std::fstream(name, std::ios::in | std::ios::out | std::ios::binary).seekp(page * kPageSize + 1000) << '!';
    if (TavView_Open(View(), name) && !GetViewData().contentsPage) break;
  }
  // Fails if the loop ran out of pages without finding the one with the positions.
  ASSERT_FALSE(GetViewData().contentsPage);
  EXPECT_THAT(uikit::Brevio_GetError(), HasMessage(msg::kInfobaseIsDamaged, "bqrenu4"));
  EXPECT_EQ(GetViewData().editing, EditingState::kNever);
  EXPECT_EQ(GetShadowAdvice(&GetViewData()), "");
  EXPECT_THAT(GetShownText(Text()), HasSubstr("leeks"));

  // A second window shares the damaged infobase. The refresh is called for one window, but both
  // must become editable and show the 1500 headings again.
  RunCommand("New Window");
  const std::string path = GetLocator(TavView_GetTav(View()));
  std::filesystem::copy_file("many.tav", path, std::filesystem::copy_options::overwrite_existing);
  EXPECT_TRUE(TavView_Refresh(&GetViewData())) << uikit::Brevio_GetError();
  for (const ZWND window : ViewSite_GetViews()) {
    const tagTAVVIEW& view = *TavView_GetViewData(window);
    EXPECT_EQ(view.editing, EditingState::kAllowed);
    EXPECT_EQ(GetCount(Contents_GetBinderPage(view.contents)).view, 1500u);
  }
}

TEST_F(OpeningTest, RecommendsShadowFileUnlessInfobaseIsOne) {
  StartOnBook();
  const tagTAVCREATEOPTIONSA options{
      .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = TavView_GetTav(View())};
  ASSERT_TRUE(TavView_Create("notes.sdw", options, false, false));
  for (const auto& [name, isRecommended] : {std::pair{"book.tav", true}, {"notes.sdw", false}}) {
    ASSERT_TRUE(TavView_Open(name));
    // Takes away the right to write, which is the situation where a shadow file is recommended. A
    // shadow gets no such advice, as it is one already.
    GetViewData().security &= ~TAV_RIGHT_WRITE;
    EXPECT_EQ(!GetShadowAdvice(&GetViewData()).empty(), isRecommended) << name;
  }
}

TEST_F(OpeningTest, IgnoresCommandsWhileTheDiscIsChanged) {
  StartOnBook();
  const ZWND view = View();
  // The longer name shares its beginning with the folder but isn't the folder itself, so nothing
  // may be closed. The call still succeeds, because no infobase stands in the way.
  EXPECT_TRUE(CloseTavsOnDrive(view, currentFolder_ + "x"));
  ASSERT_TRUE(TavView_GetTav(view));
  // Closes the infobase but keeps the window. Until the next open, the window has no infobase, and
  // idle processing, painting and the commands below must cope with that.
  EXPECT_TRUE(CloseTavsOnDrive(view, currentFolder_));
  EXPECT_FALSE(TavView_GetTav(view));
  RunIdleProcessing();
  CaptureWindow(view);
  for (const char* name :
       {"Refresh", "Zoom", "Next Hit", "Go To", "New Window", "Next Link", "CreateShortcut"})
    RunCommand(name);
  ASSERT_TRUE(TavView_Open(view, "book.tav"));
  EXPECT_EQ(GetStatusTexts()[0], "Record: 1 / 7");
}

TEST_F(OpeningTest, AsksForThePasswordUntilItIsRightAndRemembersIt) {
  constexpr int32_t kPassPhraseDialog = 10023;
  StartOnBook();
  const tagTAVCREATEOPTIONSA options{.size = sizeof options, .encryption = 2, .passPhrase = "sesame"};
  ASSERT_TRUE(TavView_Create("locked.tav", options, true, false));
  tagTAVID field;
  uint32_t index = 0;
  // Creating the infobase also defines the field "Popup", whose index options must include
  // TAVFIELD_OUTSIDE.
  RequireSuccess(Tav_GetFieldIDA(TavView_GetTav(View()), "Popup", &field));
  RequireSuccess(Tav_GetFieldIndexOptions(TavView_GetTav(View()), &field, &index));
  EXPECT_TRUE(index & TAVFIELD_OUTSIDE);
  RunCommand("Close");

  int32_t result = 0;
  // Cancelling is reported by the result code alone. The error text stays empty, so the user isn't
  // shown a message about a choice of their own.
  ExpectDialog(kPassPhraseDialog, [](ZWND dialog) { ClickControl(dialog, kIdCancel); });
  EXPECT_FALSE(TavView_Open("locked.tav", nullptr, &result));
  EXPECT_EQ(result, TAV_PASS_PHRASE);
  EXPECT_STREQ(uikit::Brevio_GetError(), "");
  // Both answers are registered before a single open: the wrong phrase must bring up the dialog
  // again instead of failing. The lambda copies phrase, because it runs after the loop has ended.
  for (const char* phrase : {"wrong", "sesame"}) {
    ExpectDialog(kPassPhraseDialog,
                 [=](ZWND dialog) { TypeInto(dialog, 100, phrase), ClickControl(dialog, kIdOk); });
  }
  ASSERT_TRUE(TavView_Open("locked.tav"));
  RunCommand("Close");
  // No dialog is registered, so this open succeeds only with the remembered phrase.
  EXPECT_TRUE(TavView_Open("locked.tav"));
  // The phrase is changed in the infobase itself, so the remembered "sesame" no longer fits. The
  // reader must ask again, but without the hint about a wrong phrase, since the user hasn't typed
  // one.
  RequireSuccess(Tav_ChangePassPhraseA(TavView_GetTav(View()), "sesame", "poppy"));
  RunCommand("Close");
  ExpectDialog(kPassPhraseDialog, [](ZWND dialog) {
    EXPECT_FALSE(Wnd_IsVisible(Wnd_FindById(dialog, 101))) << "nothing wrong has been typed yet";
    TypeInto(dialog, 100, "poppy"), ClickControl(dialog, kIdOk);
  });
  EXPECT_TRUE(TavView_Open("locked.tav"));
}

// A new edition of a book may have a new password, and readers can protect their notes with a password of
// their own.
TEST_F(OpeningTest, AsksForDifferentPasswordsOfShadowAndMaster) {
  StartOnBook();
  // Changes the pass phrase through the engine while no view is involved, as if it had happened
  // elsewhere.
  const auto change = [](const char* path, const char* before, const char* now) {
    tagTAVOPENOPTIONSA options{.size = sizeof options, .masterDepth = 1, .access = 2};
    std::strcpy(options.passPhrase, before);
    tagTAV* infobase = nullptr;
    RequireSuccess(Tav_OpenInfobaseA(g_pSession, path, &options, &infobase));
    RequireSuccess(Tav_ChangePassPhraseA(infobase, before, now));
    Tav_CloseInfobase(infobase);
  };
  // Registers one answer and checks that the dialog names the expected file, so the order of the
  // calls also fixes the order in which the files must be asked about.
  const auto answer = [](const char* file, const char* phrase) {
    ExpectDialog(10023, [=](ZWND dialog) {
      EXPECT_THAT(Wnd_GetText(dialog), testing::StartsWith(file));
      TypeInto(dialog, 100, phrase), ClickControl(dialog, kIdOk);
    });
  };
  struct Case {
    uint32_t encryption;
    const char *master, *shadow;  // the new passwords; null if they don't change
    std::vector<const char*> asked;
  };
  // With encryption 1 the master needs a phrase and its new shadow doesn't; with 2 the shadow
  // starts with the phrase of its master. A phrase that was entered for the shadow is tried on the
  // master too, so {2, "law", "law"} asks once, while {2, nullptr, "mine"} asks twice because
  // "mine" doesn't open a master that still has "sesame".
  const Case cases[] = {
      {0, nullptr, nullptr, {}},
      {0, nullptr, "mine", {"mine.sdw"}},
      {0, "law", nullptr, {"law.tav"}},
      {1, nullptr, nullptr, {"law.tav"}},
      {1, "law", "mine", {"mine.sdw", "law.tav"}},
      {1, "", "mine", {"mine.sdw"}},
      {2, nullptr, nullptr, {"mine.sdw"}},
      {2, "law", nullptr, {"mine.sdw", "law.tav"}},
      {2, nullptr, "mine", {"mine.sdw", "law.tav"}},
      {2, "law", "law", {"mine.sdw"}},
  };
  for (const Case& now : cases) {
    SCOPED_TRACE(std::to_string(&now - cases));
    const char* first = now.encryption ? "sesame" : "";
    tagTAVCREATEOPTIONSA options{.size = sizeof options, .encryption = now.encryption};
    std::strcpy(options.passPhrase, first);
    ASSERT_TRUE(TavView_Create("law.tav", options, false, false));
    options = {.size = sizeof options, .flags = TAVCREATE_SHADOW, .master = TavView_GetTav(View())};
    ASSERT_TRUE(TavView_Create("mine.sdw", options, false, false));
    AddGroup("Mine");
    // The first Close is for the shadow and the second for its master, so both files are free when
    // their phrases are changed.
    RunCommand("Save"), RunCommand("Close"), RunCommand("Close");
    if (now.master) change("law.tav", first, now.master);
    if (now.shadow) change("mine.sdw", now.encryption == 2 ? first : "", now.shadow);

    for (const char* file : now.asked)
      answer(file, *file == 'm' ? (now.shadow ? now.shadow : first) : (now.master ? now.master : first));
    // Decline to give the shadow the password of its master. The reader doesn't offer this again.
    if (now.asked.size() == 2) ExpectMessageBox("No");
    // Phrases remembered from the previous row would suppress dialogs that this row expects.
    TavView_ForgetPassPhrases();
    // The second round has no answers registered, so it proves that the phrases of both files are
    // remembered.
    for (int i = 0; i < 2; ++i) {
      ASSERT_TRUE(TavView_Open("mine.sdw")) << uikit::Brevio_GetError();
      EXPECT_TRUE(HasGroup("Mine"));
      RunCommand("Close");
    }
  }

  const auto openAnew = [](const char* path) {
    TavView_ForgetPassPhrases();
    return TavView_Open(path) != nullptr;
  };
  // The last row left "law" on both files. Now the shadow differs, so "law" is rejected for it,
  // "mine" opens it and "law" opens the master. After Yes the shadow has "law" as well, and one
  // answer is enough for both files.
  change("mine.sdw", "law", "mine");
  answer("mine.sdw", "law"), answer("mine.sdw", "mine"), answer("law.tav", "law");
  ExpectMessageBox("Yes");  // gives the shadow the password of its master
  ASSERT_TRUE(openAnew("mine.sdw"));
  RunCommand("Close");
  answer("mine.sdw", "law");
  ASSERT_TRUE(openAnew("mine.sdw"));
  RunCommand("Close");
  // This time the master is opened first. Its phrase must also be tried on the shadow, for which
  // no dialog is registered.
  answer("law.tav", "law");
  ASSERT_TRUE(openAnew("law.tav"));
  ASSERT_TRUE(TavView_Open("mine.sdw"));
  RunCommand("Close"), RunCommand("Close");

  change("mine.sdw", "law", "mine");
  // Both files move together, and the shadow must find its master in the new folder.
  std::filesystem::create_directory("moved");
  for (const char* file : {"mine.sdw", "law.tav"}) std::filesystem::rename(file, "moved/"s + file);
  answer("mine.sdw", "mine"), answer("law.tav", "law");
  ExpectMessageBox("No");
  ASSERT_TRUE(openAnew("moved/mine.sdw"));
  RunCommand("Close");

  std::filesystem::copy("moved/mine.sdw", "law.tav");  // this file now names itself as its master
  std::filesystem::remove_all("moved");
  answer("law.tav", "mine");
  // The file leads back to itself when its master is looked up. The open must fail after one
  // question instead of asking or searching without end.
  EXPECT_FALSE(openAnew("law.tav"));
}

TEST_F(OpeningTest, UsesDefaultsInsteadOfDamagedProperties) {
  StartOnBook(
      {{"FON", "\xF0\0\1\2"s}, {"TPG", "short"}, {"HIT", std::string(30, '\xFF')}, {"QRY", "[field"}});
  EXPECT_FALSE(TavView_GetInfobaseFont(View()));
  EXPECT_FALSE(GetViewData().titlePage);
  EXPECT_EQ(GetStatusTexts()[0], "Record: 1 / 7");

  // These properties are long enough but hold extreme values. The font size is limited to 72
  // points and the 99 letters of the face name to 31, while the valid query still runs and limits
  // the view to 2 records.
  MakeBook(
      "wild.tav",
      {{"FON", "\xFF\x7F\xFF\xFF" + std::string(99, 'x')}, {"TPG", std::string(16, '\7')}, {"QRY", "red"}});
  ASSERT_TRUE(TavView_Open("wild.tav"));
  EXPECT_EQ(TavView_GetInfobaseFont(View())->points, 72);
  EXPECT_EQ(TavView_GetInfobaseFont(View())->face.size(), 31);
  EXPECT_FALSE(GetViewData().titlePage);
  EXPECT_THAT(GetStatusTexts(), ElementsAre(testing::_, "With hits: 1 / 2", "Query: red"));
  EXPECT_EQ(Document_GetRecordCount(Text()), 2);
}

TEST_F(OpeningTest, TitlePageFitsTheViewAndAppearsOnce) {
  {
    document::SampleInfobase book("book.tav");
    book.AddPicture("Cover", 60000, 30000);
    RequireSuccess(
        Tav_WritePropertyA(book.infobase, nullptr, 0, "TPG", &book.names["Cover"], sizeof(tagTAVID)));
    book.SetRecords({"text"});
  }
  // The title page belongs to the start of the program, so the book is passed on the command line
  // instead of being opened in a running reader.
  ASSERT_TRUE(shell::Brevio_InitializeInstance({"-l1033", "book.tav"}));
  const ZRECT page = Wnd_GetScreenRect(GetViewData().titlePage);
  EXPECT_GT(page.Width(), 100);
  EXPECT_LE(page.Width(), Wnd_GetScreenRect(View()).Width());
  // Sending the timer message removes the title page at once, without waiting for the timer.
  Wnd_Send(View(), WM_TIMER);
  EXPECT_FALSE(GetViewData().titlePage);
  RunCommand("Close");
  ASSERT_TRUE(TavView_Open("book.tav"));
  EXPECT_FALSE(GetViewData().titlePage);
}

TEST_F(OpeningTest, ReconcilesAShadowWhoseMasterHasChanged) {
  StartOnBook();
  // The highlighter is saved in the master before the shadow is made, so the shadow can use it.
  // Removing it from the master later leaves the shadow's mark without its highlighter, which is
  // the conflict that has to be reconciled.
  const tagTAVCHARA italic{.size = sizeof italic, .mask = TAVCHAR_ITALIC, .italic = 255};
  tagTAVID pen{};
  RequireSuccess(Tav_AddHighlighterA(TavView_GetTav(View()), "Pen", &italic, nullptr, &pen));
  RunCommand("Save");
  const tagTAVCREATEOPTIONSA options{
      .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = TavView_GetTav(View())};
  ASSERT_TRUE(TavView_Create("mine.sdw", options, false, false)) << uikit::Brevio_GetError();
  EXPECT_THAT(Wnd_GetText(View()), testing::EndsWith(" (shadow)"));
  Document_SetSelection(Text(), 0, 3, 0, 0);
  ASSERT_EQ(Document_SetHighlighter(Text(), &pen), 0);
  RunCommand("Save");
  RunCommand("Close");
  // The shadow is closed, so these changes go to the master and make the shadow out of date.
  RequireSuccess(Tav_RemoveHighlighterA(TavView_GetTav(View()), "Pen"));
  AddGroup("Later");
  RunCommand("Save");
  RunCommand("Close");

  for (const int32_t progress : {10020, 10022}) AllowDialog(progress);
  // Selects the same three characters that were marked and reads their format. It moves the
  // selection of the current text.
  const auto isMarkShown = [] {
    Document_SetSelection(Text(), 0, 3, 0, 0);
    tagTAVCHARA shown{.size = sizeof shown};
    Document_GetCharFormat(Text(), &shown);
    return shown.italic != 0;
  };
  ExpectMessageBox("Yes");
  // The sheet is inspected while it is open: the mark must be invisible at this point and come
  // back once the chosen option has been applied.
  ExpectDialog(kSheetDialog, [&](ZWND sheet) {
    EXPECT_FALSE(isMarkShown());
    const ZWND page = Sheet_CurrentPage(sheet);
    SavePng(sheet, "reconcile");
    ClickControl(page, 199);
    EXPECT_THAT(Dlg_Text(page, 133), HasMessage(msg::kRecordsStayUnreconciled + 3, "bqrenu4"));
    ClickControl(sheet, kIdOk);
  });
  ASSERT_TRUE(TavView_Open("mine.sdw"));
  // Finishes work that the open may have queued before the results are checked.
  ProcessPendingEvents();
  EXPECT_FALSE(IsEnabled("Reconcile Shadow"));
  EXPECT_TRUE(HasGroup("Later"));
  EXPECT_TRUE(isMarkShown());
  RunCommand("Save");
  RunCommand("Close");

  // Unsaved changes in the shadow are saved before it is reconciled.
  ASSERT_TRUE(TavView_Open("book.tav"));
  AddGroup("Much later");
  RunCommand("Save");
  RunCommand("Close");
  // No leaves the shadow usable but out of date, so that the command can reconcile it later, after
  // a group has been added without saving.
  ExpectMessageBox("No");
  ASSERT_TRUE(TavView_Open("mine.sdw"));
  RunCommand("New Window");  // the second window doesn't ask again
  EXPECT_EQ(ViewSite_GetViews().size(), 2u);
  RunCommand("Close");
  AddGroup("Mine");
  ClickInNextDialog(kSheetDialog, kIdOk);
  RunCommand("Reconcile Shadow");
  EXPECT_FALSE(IsEnabled("Reconcile Shadow"));
  EXPECT_TRUE(HasGroup("Mine"));
}

TEST_F(OpeningTest, MasterSpecifiesHowShadowsAreReconciled) {
  // Packs the two numbers into the property value as raw bytes in the order of the machine.
  const auto stored = [](uint32_t kind, uint32_t options) {
    const uint32_t words[] = {kind, options};
    return std::string(reinterpret_cast<const char*>(words), sizeof words);
  };
  MakeBook("home.tav");
  Start("home.tav");
  const ZWND home = View();
  AllowDialog(10020), AllowDialog(10022);
  // Makes a shadow, closes it and then saves a change in its master, so the shadow is out of date
  // when it is opened next. Both windows are closed at the end, which leaves the home window.
  const auto makeStaleShadow = [&](const std::string& name, uint32_t kind) {
    MakeBook(name + ".tav", {{"RECONCILE", stored(kind, TAVRECONCILE_WITH_SHADOW)}});
    ASSERT_TRUE(TavView_Open(name + ".tav"));
    const tagTAVCREATEOPTIONSA options{
        .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = TavView_GetTav(View())};
    ASSERT_TRUE(TavView_Create(name + ".sdw", options, false, false)) << uikit::Brevio_GetError();
    RunCommand("Close");
    AddGroup("Later");
    RunCommand("Save");
    RunCommand("Close");
  };
  for (const uint32_t kind : {0u, uint32_t{TAVRECONCILE_ALL}}) {  // 0: the shadow isn't reconciled; in both
                                                                  // cases, the user isn't asked
    const std::string name = "kind" + std::to_string(kind);
    makeStaleShadow(name, kind);
    ASSERT_TRUE(TavView_Open(name + ".sdw")) << uikit::Brevio_GetError();
    ProcessPendingEvents();
    // The command stays available for kind 0, since the shadow is still out of date, and is
    // disabled after the automatic reconciliation.
    EXPECT_EQ(IsEnabled("Reconcile Shadow"), kind == 0);
    TavView_Close(View(), false);
    ProcessPendingEvents();
  }

  // A read-only shadow is opened without reconciling it.
  makeStaleShadow("locked", TAVRECONCILE_ALL);
  // Asks for fixed read-only access. The master demands reconciliation, but that would have to
  // write to the shadow, so the title says that it isn't reconciled.
  tagTAVOPENOPTIONSA reading{.size = sizeof reading, .access = 1, .fixedAccess = 1};
  ASSERT_TRUE(TavView_Open(home, "locked.sdw", &reading)) << uikit::Brevio_GetError();
  EXPECT_EQ(GetBookName(home), "locked");
  EXPECT_THAT(Wnd_GetText(home), testing::HasSubstr("not reconciled"));
}

// An old copy of the master replaces the one from which the shadow was made. Reconciling could
// then lose newer content, so the user is asked even if the master demands reconciliation; if it
// forbids it, there is nothing to ask.
TEST_F(OpeningTest, AsksBeforeReconcilingWithAnOlderMaster) {
  const uint32_t all[] = {TAVRECONCILE_ALL, TAVRECONCILE_WITH_SHADOW}, nothing[] = {0, 0};
  const auto stored = [](const uint32_t(&words)[2]) {
    return std::string(reinterpret_cast<const char*>(words), sizeof words);
  };
  const struct {
    std::string name;
    std::map<std::string, std::string> properties;
    bool asks;
  } cases[] = {{"free", {}, true},
               {"all", {{"RECONCILE", stored(all)}}, true},
               {"nothing", {{"RECONCILE", stored(nothing)}}, false}};
  MakeBook("home.tav");
  Start("home.tav");
  AllowDialog(10020), AllowDialog(10022);
  for (const auto& [name, properties, asks] : cases) {
    SCOPED_TRACE(name);
    MakeBook(name + ".tav", properties);
    // The copy is taken before the three saves below, so it is older than the state on which the
    // shadow is based.
    std::filesystem::copy_file(name + ".tav", "old.tav", std::filesystem::copy_options::overwrite_existing);
    ASSERT_TRUE(TavView_Open(name + ".tav"));
    for (const char* group : {"One", "Two", "Three"}) {
      AddGroup(group);
      RunCommand("Save");
    }
    const tagTAVCREATEOPTIONSA options{
        .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = TavView_GetTav(View())};
    ASSERT_TRUE(TavView_Create(name + ".sdw", options, false, false)) << uikit::Brevio_GetError();
    RunCommand("Close");
    RunCommand("Close");
    std::filesystem::rename("old.tav", name + ".tav");

    // No comes first because it leaves the shadow unreconciled, so the question appears again in
    // the second round.
    for (const char* answer : {"No", "Yes"}) {
      const size_t before = GetMessageBoxTexts().size();
      if (asks) ExpectMessageBox(answer);
      // The sheet with the options appears after Yes only if the master doesn't specify them
      // itself.
      if (asks && *answer == 'Y' && properties.empty()) ClickInNextDialog(kSheetDialog, kIdOk);
      ASSERT_TRUE(TavView_Open(name + ".sdw")) << uikit::Brevio_GetError();
      ProcessPendingEvents();
      EXPECT_EQ(IsEnabled("Reconcile Shadow"), !asks || *answer == 'N');
      // The bool counts as 0 or 1, so exactly one box must have appeared if a question is due and
      // none otherwise.
      ASSERT_EQ(GetMessageBoxTexts().size(), before + asks);
      if (asks) {
        EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(msg::kMasterIsOlder, "bqrenu4"));
      }
      TavView_Close(View(), false);
      ProcessPendingEvents();
    }
  }
}

}  // namespace
}  // namespace reader::test
