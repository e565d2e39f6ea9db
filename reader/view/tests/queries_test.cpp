/*
 * Runs queries from the query box, dialogs, links and direct calls, and checks hits, status texts,
 * messages, history and recent queries. Typed text normally becomes a question in the checked
 * branches, while some syntax makes it an advanced query, so tests also compare query types.
 * ExpectMessageBox and ExpectDialog must come before the action that opens the window. A replaced
 * library function can imitate an endless query. In the sample book, "red" is in records 1 and 5,
 * "pears" in 2 and "leeks" in 6, counted from 0; many expected numbers follow from this.
 */
#include <dlfcn.h>

#include "common/test_message_matching.h"
#include "controls/templates/control_kinds.h"
#include "controls/templates/query_template_file.h"
#include "platform/test_listener.h"
#include "platform/test_network_folder.h"
#include "platform/test_process.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/tests/view_fixture.h"
#include "reader/view/toolbar/query_boxes.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/progress/progress_dialog.h"

namespace {

using common::HasMessage;

// The variable outlives a test, so a test that sets it has to reset it before other queries run.
bool queriesTakeLong = false;  // if true, queries don't finish until they are canceled

}  // namespace

// Replaces the manager library's function, so that tests can simulate a slow query.
int32_t Tav_ChangeQueryA(tagTAVBINDER* binder, const char* query, TavQueryProc progress, void* user) {
  // RTLD_NEXT looks for the next definition after this one. Calling the function by its name would
  // end up here again.
  const auto real = reinterpret_cast<decltype(&Tav_ChangeQueryA)>(dlsym(RTLD_NEXT, "Tav_ChangeQueryA"));
  if (!queriesTakeLong) return real(binder, query, progress, user);
  // The callback returns -1 once the user has canceled. Each round therefore presses Cancel in the
  // progress dialog, if it is open already, and asks again.
  while (progress(user, TAV_QUERY_WORKING, 0) != -1) {
    for (const ZWND dialog : desk::Wnd_FindByClass(nullptr, desk::kDialogClass))
      if (desk::Wnd_GetId(dialog) == uikit::kProgressDialog)
        desk::test::ClickControl(dialog, desk::kIdCancel);
  }
  return TAV_FAILED;
}

namespace reader::test {
namespace {

// Adds notes to the common fixture: a second infobase that refers to the open one as its master,
// so that tests can replace the master's file below it.
class QueriesTest : public ViewTest {
 protected:
  // Creates a shadow of the current infobase, and opens it.
  static void CreateNotes() {
    const tagTAVCREATEOPTIONSA options{
        .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = TavView_GetTav(View())};
    // A failed ASSERT leaves just this function, and the calling test continues.
    ASSERT_TRUE(TavView_Create("notes.sdw", options, false, false));
  }
};

TEST_F(QueriesTest, RunsTypedQueriesAndMovesBetweenHits) {
  StartOnBook();
  RunTypedQuery("[Level Part:fruit]");
  // Brackets make the text an advanced query, so the type lacks kNaturalQuery, unlike that of the
  // plain word below.
  EXPECT_EQ(TavView_GetLastQuery(View())->type, kQueryCheckedBranches);
  RunTypedQuery("red");
  EXPECT_EQ(TavView_GetLastQuery(View())->type, kQueryCheckedBranches | kNaturalQuery);
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 2 / 7", "With hits: 1 / 2", "Query: red"));
  EXPECT_EQ(Wnd_GetFocus(), Text());
  PressAndReleaseKey(VK_F3);
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 6 / 7", "With hits: 2 / 2", "Query: red"));
  // The hit list counts from 0, so this is the second hit.
  EXPECT_EQ(HitList_GetCurrentRecord(GetViewData().hitList), 1);
  EXPECT_FALSE(IsEnabled("Next Hit"));

  RunCommand("View HitList");
  // Goes to the first entry of the hit list, and Enter then opens its record in the text.
  PressAndReleaseKey(VK_HOME, kCtrlModifier);
  PressAndReleaseKey(VK_RETURN);
  EXPECT_EQ(GetCurrentRecord(View()), 1);
  RunCommand("Clear Query");
  EXPECT_EQ(GetStatusTexts()[1], "With hits: 0");
  EXPECT_FALSE(IsEnabled("Clear Query"));
}

// Publishers move a new edition to the path of the old one. Open views continue to use the old edition.
TEST_F(QueriesTest, ReportsOnceThatSearchedFileWasReplaced) {
  StartOnBook();
  // The notes are opened last and are the active view, so the loop below meets them first and the
  // book after closing them.
  CreateNotes();
  MakeBook("new.tav");
  // The open views keep using the renamed file. As long as nothing is at the old path, a query
  // must not report a replacement, so no message box is announced for it.
  std::filesystem::rename("book.tav", "old.tav");
  RunTypedQuery("pears");  // the file is only missing
  std::filesystem::rename("new.tav", "book.tav");
  for (const char* opened : {"notes.sdw", "book.tav"}) {
    SCOPED_TRACE(opened);
    ExpectMessageBox();
    RunTypedQuery("red");
    EXPECT_EQ(GetStatusTexts()[1], "With hits: 1 / 2");
    // No message box is announced for this second query, since each view reports the replacement
    // once. Two views give the two equal messages at the end.
    RunTypedQuery("pears");
    RunCommand("Close");
  }
  const std::string message = uikit::FormatResourceString(msg::kSearchesReplacedFile, {"book.tav"});
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(message, message));
}

TEST_F(QueriesTest, SavedNotesReportOnceThatMasterWasReplaced) {
  StartOnBook();
  CreateNotes();
  MakeBook("new.tav");
  std::filesystem::rename("new.tav", "book.tav");
  ExpectMessageBox();
  // Both saves must succeed and leave nothing modified, but just the first one may report the new
  // edition.
  for (const char* name : {"First", "Second"}) {
    AddGroup(name);
    RunCommand("Save");
    RunIdleProcessing();
    EXPECT_FALSE(Tav_IsModified(TavView_GetTav(View())));
  }
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(uikit::FormatResourceString(msg::kSearchesReplacedFile, {"book.tav"})));
}

TEST_F(QueriesTest, ReportsReplacedMasterEvenIfNotesAreUnsaved) {
  StartOnBook();
  CreateNotes();
  // The unsaved group leaves the notes modified while their master is replaced. The next query
  // must report this without waiting for a save.
  AddGroup("Unsaved");
  MakeBook("new.tav");
  std::filesystem::rename("new.tav", "book.tav");
  ExpectMessageBox();
  RunTypedQuery("red");
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(uikit::FormatResourceString(msg::kSearchesReplacedFile, {"book.tav"})));
}

// When a network folder is mounted again, its files can get other inodes.
TEST_F(QueriesTest, RemountedFolderIsNotReportedAsNewEdition) {
  std::filesystem::create_directory("server");
  MakeBook("server/book.tav");
  // The optional allows the test to unmount the folder with reset and mount it again with emplace
  // while the views stay open.
  std::optional<platform::TestNetworkFolder> network(std::in_place, "server", "far");
  if (!network->IsPossible()) GTEST_SKIP() << "this user cannot mount";
  Start("far/book.tav");
  CreateNotes();
  network.reset();
  // Created while the folder is not mounted. After the new mount, this file is looked up before
  // the book, so that the book gets a different inode.
  std::ofstream("server/a.txt") << "a";
  network.emplace("server", "far");
  EXPECT_TRUE(std::filesystem::exists("far/a.txt"));  // gets the inode that the book had before
  // The first pass uses the notes, the second the book. No message box is announced, because the
  // file is still the same edition.
  for (int opened = 0; opened < 2; ++opened) {
    RunTypedQuery("red");
    EXPECT_EQ(GetStatusTexts()[1], "With hits: 1 / 2");
    RunCommand("Close");
  }
}

TEST_F(QueriesTest, RunsOneQueryPerEnterAndNoneOnLosingFocus) {
  StartOnBook();
  RunTypedQuery("red");
  RunTypedQuery("pears");
  for (int i = 0; i < 2; ++i) {  // the second time, the query is already in the list of recent queries
    ExpectMessageBox();
    RunTypedQuery("nothing");
  }
  EXPECT_THAT(GetMessageBoxTexts(), testing::Each("No records were found for: nothing"));
  // After a query without hits, the focus stays in the box, so that the user can correct the text.
  EXPECT_TRUE(Wnd_IsWithin(Wnd_GetFocus(), QueryBox()));
  TypeInto(Frame_GetWindow(), msg::kCmdQueryTool, "red");
  // Escape must drop the typed "red" without running it: the box shows the last query again, and
  // the focus returns to the text.
  PressAndReleaseKey(VK_ESCAPE);
  EXPECT_EQ(Wnd_GetFocus(), Text());
  EXPECT_EQ(GetStatusTexts()[2], "Query: nothing");
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "nothing");

  TypeInto(Frame_GetWindow(), msg::kCmdQueryTool, "red");
  constexpr ZPOINT kMagnifier{14, 14};
  // A click on the magnifier runs the typed text just as Enter does.
  Click(QueryBox(), kMagnifier);
  EXPECT_EQ(GetStatusTexts()[2], "Query: red");
}

TEST_F(QueriesTest, FocusLeavesAnEmptyHitListButNotTheQueryBox) {
  StartOnBook();
  const auto askInVain = [] { ExpectMessageBox(), RunTypedQuery("nothing"); };
  const auto clear = [] { RunCommand("Clear Query"); };
  const auto clearFromBox = [] { Wnd_SetFocus(QueryBox()), TavView_ClearQuery(View(), true); };
  // The flag tells if the focus should be in the query box afterwards. The hit list has the focus
  // at first, but it becomes empty, so it must not keep or regain the focus.
  const std::pair<std::function<void()>, bool> cases[] = {
      {clear, false}, {askInVain, true}, {clearFromBox, true}};
  for (const auto& [emptyList, staysInBox] : cases) {
    RunTypedQuery("red");
    RunCommand("View HitList");
    emptyList();
    EXPECT_EQ(Wnd_IsWithin(Wnd_GetFocus(), QueryBox()), staysInBox);
    // Even after leaving the box, the focus must go to the text and not back to the empty hit
    // list.
    if (staysInBox) PressAndReleaseKey(VK_ESCAPE);
    EXPECT_EQ(Wnd_GetFocus(), Text());
  }
}

TEST_F(QueriesTest, KeepsAHalfTypedQueryWhileTheUserReads) {
  StartOnBook();
  RunTypedQuery("red");
  RunIdleProcessing();
  TypeInto(Frame_GetWindow(), msg::kCmdQueryTool, "green");
  ClickAt(Text(), 1, 1);
  RunIdleProcessing();
  EXPECT_EQ(Wnd_GetFocus(), Text());
  // Updating the entries must not replace the unfinished "green". The query that is run in the end
  // consists of this word and the later addition.
  QueryTool_UpdateQueryToolEntries();
  Click(QueryBox(), {60, 10});
  PressAndReleaseKey(VK_END);
  TypeCharacters(" pears");
  PressAndReleaseKey(VK_RETURN);
  EXPECT_EQ(GetStatusTexts()[2], "Query: green pears");
}

TEST_F(QueriesTest, ClearQueryEmptiesTheBoxWhileTheUserTypesThere) {
  StartOnBook();
  RunTypedQuery("red");
  RunIdleProcessing();
  TypeInto(Frame_GetWindow(), msg::kCmdQueryTool, "green");
  // The box has to be emptied although it has the focus. Otherwise, the next characters would be
  // added to "green". What is typed afterwards must survive the change of focus.
  RunCommand("Clear Query");
  TypeCharacters("pears");
  Wnd_SetFocus(Text());
  RunIdleProcessing();
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "pears");
}

TEST_F(QueriesTest, QueryBoxShowsTheQueryOfTheActiveWindow) {
  MakeBook("other.tav");
  StartOnBook();
  const ZWND first = View();
  RunTypedQuery("red");
  ASSERT_TRUE(TavView_Open("other.tav"));
  RunIdleProcessing();
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "");
  ASSERT_TRUE(TavView_RunQuery(View(), "pears", kAdvancedQuery));
  RunIdleProcessing();
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "pears");
  ASSERT_TRUE(TavView_RunQuery(View(), "[s]red", kAdvancedQuery));
  RunIdleProcessing();
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "[s]red");
  // The box shows "[s]red" as the current query, but the list of recent queries still starts with
  // "pears".
  EXPECT_EQ(List_Text(QueryBox(), kSelf, 0), "pears");
  Mdi_Activate(first);
  RunIdleProcessing();
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf), "red");
  Wnd_SetFocus(QueryBox());
  PressAndReleaseKey(VK_RETURN);
  // Enter repeats the first window's query with its own type, although advanced queries were run
  // in the other window in between.
  EXPECT_EQ(*TavView_GetLastQuery(first), (Query{"red", kQueryCheckedBranches | kNaturalQuery}));
}

TEST_F(QueriesTest, AllQueryBoxesListTheSameQueries) {
  StartOnBook();
  const ZWND first = QueryBox(), second = TavView_ToolBarProc(CMDCONTROL_CREATE, msg::kCmdQueryTool, 0);
  // Takes the command's id away from the second box, so that a search for this id cannot find it
  // instead of the first.
  Wnd_SetId(second, 0);
  RunTypedQuery("red");
  for (const ZWND box : {first, second}) EXPECT_EQ(List_Text(box, kSelf, 0), "red");
  // After one box is gone, the list of the remaining one must still be updated.
  Wnd_Destroy(second);
  RunTypedQuery("pears");
  EXPECT_EQ(List_Text(QueryBox(), kSelf, 0), "pears");
}

TEST_F(QueriesTest, RejectsInvalidQueriesAndShowsAllRecordsIfThereAreNoHits) {
  StartOnBook();
  TavView_SetViewAfterQuery(View(), kAfterQueryRecordsWithHits);
  RunTypedQuery("red");
  EXPECT_EQ(Document_GetRecordCount(Text()), 2);
  ExpectMessageBox();
  RunTypedQuery("pears [field");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kCannotRunQuery, "bqrenu4")));
  // An invalid query changes nothing: the hits and the status text of "red" remain.
  EXPECT_THAT(GetStatusTexts(), ElementsAre(testing::_, "With hits: 1 / 2", "Query: red"));
  // A query dialog may leave an invalid query in the binder.
  RequireSuccess(Tav_ChangeQueryA(GetViewData().binder, "[and:red", nullptr, nullptr));
  // Must fail with an error although "red" is valid by itself, because the binder still contains
  // the broken query.
  EXPECT_FALSE(TavView_Query(View(), "red", kAdvancedQuery, false));
  EXPECT_THAT(uikit::Brevio_GetError(), HasMessage(msg::kCannotRunQuery, "bqrenu4"));

  RunTypedQuery("red");
  PressAndReleaseKey(VK_F3);
  // The field doesn't exist. Position, hits and hit list must stay at the second hit, where F3
  // led.
  EXPECT_FALSE(TavView_Query(View(), "[Field Colour: red]", kAdvancedQuery));
  EXPECT_THAT(uikit::Brevio_GetError(), HasSubstr("'Colour'"));
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 2 / 2", "With hits: 2 / 2", "Query: red"));
  EXPECT_EQ(HitList_GetCurrentRecord(GetViewData().hitList), 1);
  // A valid query without hits does become the current query, with the tab turned into a space.
  // All records are displayed, since a view restricted to hits would be empty.
  EXPECT_FALSE(TavView_Query(View(), "no\tthing", kAdvancedQuery));
  EXPECT_EQ(GetQueryText(View()), "no thing");
  EXPECT_EQ(Document_GetRecordCount(Text()), kRecords);

  // Each round adds 17 characters to the first 5, so the loop ends after 353 rounds with 6,006
  // characters. This is more than the query box can hold, but a direct call must accept it.
  std::string longQuery = "pears";
  while (longQuery.size() < 6000) longQuery += " or \"green pears\"";
  EXPECT_TRUE(TavView_Query(View(), longQuery, kAdvancedQuery)) << uikit::Brevio_GetError();
}

TEST_F(QueriesTest, ShowsAllRecordsAgainWhenTheyAreNoLongerHiddenAfterQueries) {
  StartOnBook();
  TavView_SetViewAfterQuery(View(), kAfterQueryRecordsWithHits);
  RunTypedQuery("red");
  EXPECT_EQ(Document_GetRecordCount(Text()), 2);
  // No new query is run here. Changing the preference must itself bring back the records that it
  // had hidden.
  TavView_SetViewAfterQuery(View(), kAfterQueryKeepView);
  EXPECT_EQ(Document_GetRecordCount(Text()), kRecords);

  // If the user has chosen to see only records with hits, this has nothing to do with the preference.
  TavView_ViewRecords(View(), kViewRecordsWithHits);
  TavView_SetViewAfterQuery(View(), kAfterQueryKeepView);
  EXPECT_EQ(Document_GetRecordCount(Text()), 2);
}

TEST_F(QueriesTest, CancelingALongQueryKeepsThePreviousHits) {
  StartOnBook();
  RunTypedQuery("red");
  AllowDialog(uikit::kProgressDialog);
  queriesTakeLong = true;
  // Canceling makes the query fail but is no error, so the error text must stay empty.
  EXPECT_FALSE(TavView_RunQuery(View(), "pears", kAdvancedQuery));
  EXPECT_STREQ(uikit::Brevio_GetError(), "");
  // An end note fetches its text with a query too. If this is canceled, no popup may open and no
  // error may be reported.
  FollowLink(
      Link({.type = LinkType::kEndNote, .query = EncodeQuery("pears"), .width = 4000, .height = 2000}));
  EXPECT_STREQ(uikit::Brevio_GetError(), "");
  EXPECT_FALSE(Popup_GetHwnd());
  queriesTakeLong = false;
  EXPECT_THAT(GetStatusTexts(), ElementsAre(testing::_, "With hits: 1 / 2", "Query: red"));
  // After a canceled query, the view must be able to run normal ones again.
  EXPECT_TRUE(TavView_RunQuery(View(), "pears", kAdvancedQuery));
}

TEST_F(QueriesTest, QueriesInTheHelpSearchAllTopics) {
  {
    document::SampleInfobase book("book.tav");
    book.AddGroup("Reader-1");
    book.SetRecords({"how to write", "{group Reader-1}how to read", "how to print"});
  }
  Start("book.tav");
  g_bBrixaHelp = true;
  ASSERT_TRUE(TavView_RunQuery(View(), "[Group Reader-1]", kAdvancedQuery)) << uikit::Brevio_GetError();
  TavView_ViewRecords(View(), kViewRecordsWithHits);
  EXPECT_EQ(Document_GetRecordCount(Text()), 1);
  EXPECT_EQ(GetDisplayQuery("[Gruppe Reader-1]"), "");
  // "print" is not in the group that was queried before. The typed query must search all three
  // topics and display them all again.
  RunTypedQuery("print");
  g_bBrixaHelp = false;
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 3 / 3", "With hits: 1 / 1", "Query: print"));
}

TEST_F(QueriesTest, QueryBoxSearchesOnlyCheckedBranches) {
  StartOnBook();
  // Checks the branch at entry 1, records 4 to 6. "pears" is in record 2, outside of it, so the
  // query finds nothing and a special message says why.
  RequireSuccess(Tav_TagChildren(GetViewData().contentsPage, 1, true));
  ExpectMessageBox();
  RunTypedQuery("pears");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kNoRecordsInCheckedBranches, "bqrenu4")));
  // Of the two records with "red", just record 5 is in the checked branch, hence one hit and the
  // longer label in the status bar.
  RunTypedQuery("red");
  EXPECT_THAT(GetStatusTexts(),
              ElementsAre("Record: 6 / 7", "With hits: 1 / 1", "Query in checked branches: red"));
  RunCommand("Checked Branches");
  EXPECT_EQ(Document_GetRecordCount(Text()), 3);
  RunCommand("View Contents");
  RunCommand("Clear All Checks");
  RunCommand("View Document");
  // The text displays all seven records again after the checks are gone, without a command that
  // asks for it.
  RunIdleProcessing();
  EXPECT_EQ(Document_GetRecordCount(Text()), 7);
  RunTypedQuery("red");
  EXPECT_THAT(GetStatusTexts(), ElementsAre(testing::_, "With hits: 1 / 2", "Query: red"));
}

TEST_F(QueriesTest, TypedTextIsAQuestionEvenIfAnAdvancedQueryHasTheSameWords) {
  StartOnBook();
  const auto type = [] { return TavView_GetLastQuery(View())->type; };
  const auto kinds = [] { return std::pair(QueryTool_GetEntryKindLabel(0), QueryTool_GetEntryKindLabel(1)); };
  // Run the query in the same way as the Advanced Query dialog.
  ASSERT_TRUE(TavView_RunQuery(View(), "red", kAdvancedQuery));
  RunIdleProcessing();
  Wnd_SetFocus(QueryBox());
  // Enter without typing repeats the entry with its type, whereas typing the same word below makes
  // it a question.
  PressAndReleaseKey(VK_RETURN);
  EXPECT_EQ(type(), kAdvancedQuery);
  RunTypedQuery("red");
  EXPECT_EQ(type(), kQueryCheckedBranches | kNaturalQuery);
  // Both entries read "red". The question is first as the most recent one, and the label tells the
  // advanced query apart from it.
  EXPECT_EQ(kinds(), std::pair(std::string(), std::string("   (Advanced Query)")));
  Wnd_SetFocus(QueryBox());
  // Selects the second entry, so the advanced query runs again. The list must not get a third
  // entry from this.
  for (const uint32_t key : {VK_DOWN, VK_DOWN, VK_RETURN}) PressAndReleaseKey(key);
  EXPECT_EQ(type(), kAdvancedQuery);
  EXPECT_EQ(List_Count(QueryBox(), kSelf), 2);
  // It remains an advanced query if it was also run in checked branches.
  ASSERT_TRUE(TavView_RunQuery(View(), "red", kQueryCheckedBranches));
  RunIdleProcessing();
  Wnd_SetFocus(QueryBox());
  PressAndReleaseKey(VK_RETURN);
  EXPECT_FALSE(type() & kNaturalQuery);
  // A distance after a phrase, such as #3 or /5, makes typed text an advanced query.
  for (const char* distance : {"\"red green\"#3", "\xE2\x80\x9Cred apples\xE2\x80\x9D/5"}) {
    RunTypedQuery(distance);
    EXPECT_FALSE(type() & kNaturalQuery) << distance;
  }
  // Here the slash stands between two words instead of introducing a distance, so the text remains
  // a question.
  RunTypedQuery("\"red apples\" red/beets");
  EXPECT_TRUE(type() & kNaturalQuery);
}

TEST_F(QueriesTest, StatusBarSaysIfOnlyTheBestHitsAreShown) {
  {
    document::SampleInfobase book("long.tav");
    // Fifty records with "rose" just reach the limit, and 51 with "tulips" exceed it by one.
    // "rose" thus gets the normal label, while "tulips" gets "best 50", though both show 50 hits.
    std::vector<std::string> records(50, "a rose");
    records.insert(records.end(), 51, "two tulips");
    book.SetRecords(records);
  }
  Start("long.tav");
  for (const std::string all : {"rose", "+rose a", "+a -tulips"}) {
    RunTypedQuery(all);
    EXPECT_THAT(GetStatusTexts(), ElementsAre(testing::_, "With hits: 1 / 50", "Query: " + all));
  }
  for (const std::string more : {"tulips", "rose tulips", "-rose two"}) {
    RunTypedQuery(more);
    EXPECT_THAT(GetStatusTexts(), ElementsAre(testing::_, "With hits: 1 / 50", "Query, best 50: " + more));
  }
}

TEST_F(QueriesTest, ReportsThatPastedTextWasTruncated) {
  // Five characters more than the 4,095 that the query box takes. The text is copied from the
  // document, because pasting is what must report the truncation.
  document::SampleInfobase("long.tav").SetRecords({std::string(4100, 'x')});
  Start("long.tav");
  Document_SetSelection(Text(), 0, 0, 0, DOCUMENT_END);
  PressAndReleaseKey('C', kCtrlModifier);
  RunIdleProcessing();
  Wnd_SetFocus(QueryBox());
  ExpectMessageBox();
  PressAndReleaseKey('V', kCtrlModifier);
  ProcessPendingEvents();
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("4,095 characters")));
  EXPECT_EQ(Dlg_Text(QueryBox(), kSelf).size(), 4095u);
}

TEST_F(QueriesTest, QuerySelectionIgnoresOperatorsInTheText) {
  StartOnBook();
  EXPECT_FALSE(IsEnabled("Query Selection"));
  Document_SetSelection(Text(), 3, 0, 3, DOCUMENT_END);
  RunCommand("Query Selection");
  // The operators in the selected text have become blanks, so they cannot change the meaning of
  // the query.
  EXPECT_EQ(GetQueryText(View()), " sweet   plums");
  EXPECT_EQ(GetStatusTexts()[1], "With hits: 1 / 1");
}

TEST_F(QueriesTest, QuerySelectionFindsWordsWithSpecialCharacters) {
  document::SampleInfobase("joined.tav")
      .SetRecords({"COVID-19", "Leser*innen", "Leserinnen", "- *", "find?id"});
  Start("joined.tav");
  // Pairs of a record and its expected hits. "Leser*innen" has two, since "Leserinnen" is found as
  // well; the others find just themselves.
  for (const auto& [record, hits] : {std::pair(0, "1 / 1"), {1, "1 / 2"}, {4, "1 / 1"}}) {
    Document_SetSelection(Text(), record, 0, record, DOCUMENT_END);
    RunCommand("Query Selection");
    EXPECT_EQ(GetStatusTexts()[1], std::string("With hits: ") + hits);
  }
}

TEST_F(QueriesTest, ViewShowsTheQueriesOfTheDialogs) {
  enum { kAdvancedDialog = 101, kNaturalDialog = 103, kApplyToAll = 159 };
  MakeBook("other.tav");
  StartOnBook();
  const ZWND first = View();
  ASSERT_TRUE(TavView_Open("other.tav"));
  ExpectDialog(kAdvancedDialog,
               [](ZWND dialog) { TypeCharacters("red"), ClickControl(dialog, kApplyToAll); });
  RunCommand("Advanced Query");
  EXPECT_THAT(GetStatusTexts(),
              ElementsAre("Record: 2 / 7", "With hits: 1 / 2", testing::StartsWith("Query: red")));
  // The first window is not active, but applying the query to all infobases must have given it its
  // two hits too.
  EXPECT_EQ(GetCount(TavView_GetViewData(first)->documentPage).hits, 2);
  ExpectDialog(kNaturalDialog,
               [](ZWND dialog) { TypeCharacters("who grows leeks"), ClickControl(dialog, kIdOk); });
  RunCommand("Query");
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 7 / 7", "With hits: 1 / 1", "Query: who grows leeks"));
}

TEST_F(QueriesTest, QueryDialogsStartWithTheCurrentQueryIfItIsInTheirLanguage) {
  constexpr int32_t kAdvancedDialog = 101, kNaturalDialog = 103, kQueryField = 100;
  StartOnBook();
  TavView_SetShowCurrentQuery(View(), true);
  // Returns the text that the dialog shows when it opens, and cancels it so that no query is run.
  // The handler may refer to the local string, because RunCommand returns after the dialog has
  // closed.
  const auto getShownQuery = [](int32_t dialogId, const char* command) {
    std::string shown;
    ExpectDialog(dialogId, [&shown](ZWND dialog) {
      shown = Dlg_Text(dialog, kQueryField);
      ClickControl(dialog, kIdCancel);
    });
    RunCommand(command);
    return shown;
  };
  ExpectDialog(kAdvancedDialog, [](ZWND dialog) { TypeCharacters("pears"), ClickControl(dialog, kIdOk); });
  RunCommand("Advanced Query");
  // The last query was an advanced one, so the dialog for questions must start empty. A typed
  // "red" can be shown in both dialogs.
  EXPECT_EQ(getShownQuery(kNaturalDialog, "Query"), "");
  RunTypedQuery("red");
  EXPECT_EQ(getShownQuery(kNaturalDialog, "Query"), "red");
  EXPECT_EQ(getShownQuery(kAdvancedDialog, "Advanced Query"), "red");
}

TEST_F(QueriesTest, HitListStaysSortedUntilTheNextQuery) {
  constexpr int32_t kAdvancedDialog = 101;
  StartOnBook();
  RunTypedQuery("red");
  const ZWND hitList = GetViewData().hitList;
  const tagHITLISTSORTKEY infobaseOrder{.size = sizeof infobaseOrder, .used = 1, .ascending = 1};
  HitList_SetSorting(hitList, 1000, 1, &infobaseOrder);
  // Canceling the dialog keeps the one sort key. Confirming it runs a new query, which resets the
  // sorting to no keys.
  for (const auto& [button, keysAfter] : {std::pair(kIdCancel, 1), {kIdOk, 0}}) {
    ExpectDialog(kAdvancedDialog,
                 [button = button](ZWND dialog) { TypeCharacters("pears"), ClickControl(dialog, button); });
    RunCommand("Advanced Query");
    // A value that is no possible count, so a call that doesn't fill it in is noticed.
    int32_t keys = -1;
    HitList_GetSorting(hitList, nullptr, &keys, nullptr);
    EXPECT_EQ(keys, keysAfter);
  }
}

TEST_F(QueriesTest, QueryInAllInfobasesReportsWhichOthersHaveHits) {
  constexpr int32_t kAdvancedDialog = 101, kApplyToAll = 159;
  document::SampleInfobase("other.tav").SetRecords({"figs"});
  StartOnBook();
  ASSERT_TRUE(TavView_Open("other.tav"));
  ExpectDialog(kAdvancedDialog,
               [](ZWND dialog) { TypeCharacters("red"), ClickControl(dialog, kApplyToAll); });
  // The active infobase has no "red", so the message has to point to the book, where the query
  // does have hits.
  ExpectMessageBox();
  RunCommand("Advanced Query");
  EXPECT_THAT(GetMessageBoxTexts(),
              ElementsAre(testing::MatchesRegex("No records were found for: .*red\n\n"
                                                "Other open infobases have hits:\n.*book.*")));
}

TEST_F(QueriesTest, QueryInAllInfobasesClearsOldHitsWhereAFieldIsMissing) {
  constexpr int32_t kAdvancedDialog = 101, kApplyToAll = 159;
  document::SampleInfobase("other.tav").SetRecords({"red figs"});
  StartOnBook();
  const ZWND first = View(), other = TavView_Open("other.tav");
  RunTypedQuery("red");
  Mdi_Activate(first);
  // The second infobase has no field "Author", so its old hits must be cleared. Running the query
  // twice must not add a useless step to its history: a single "Go Back" has to return to "red".
  for (int times = 0; times < 2; ++times) {
    ExpectDialog(kAdvancedDialog, [](ZWND dialog) {
      TypeCharacters("[Field Author: miller]"), ClickControl(dialog, kApplyToAll);
    });
    RunCommand("Advanced Query");
  }
  EXPECT_EQ(GetStatusTexts()[1], "With hits: 1 / 1");
  EXPECT_EQ(GetCount(TavView_GetViewData(other)->documentPage).hits, 0);
  EXPECT_EQ(GetQueryText(other), "");
  Mdi_Activate(other);
  RunCommand("Go Back");
  EXPECT_EQ(GetQueryText(other), "red");
}

TEST_F(QueriesTest, ShowsAllRecordsIfTheHitsWouldBeHidden) {
  StartOnBook();
  RequireSuccess(Tav_TagChildren(GetViewData().contentsPage, 1, true));
  RunCommand("Checked Branches");
  ASSERT_TRUE(TavView_RunQuery(View(), "red", kAdvancedQuery));
  // "red" has a hit in record 5, which is visible, so the view keeps its three records. "pears" is
  // in record 2, which is hidden, so all records must come back.
  EXPECT_EQ(Document_GetRecordCount(Text()), 3);
  ASSERT_TRUE(TavView_RunQuery(View(), "pears", kAdvancedQuery));
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 3 / 7", "With hits: 1 / 1", testing::_));
  PressAndReleaseKey(VK_DOWN);
  // Record 3 has no hit, so the status bar gives the number of hits without a current one.
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 4 / 7", "With hits: 1", testing::_));
}

TEST_F(QueriesTest, GoBackRestoresTheViewAfterInfobaseHelp) {
  {
    document::SampleInfobase book("book.tav");
    book.AddGroup("Help");
    book.SetRecords({"red apples", "{group Help}how to read", "red beets"});
  }
  Start("book.tav");
  RunTypedQuery("red");
  PressAndReleaseKey(VK_F3);
  // Runs a query for the group "Help", which replaces query, hits and position. "Go Back" has to
  // restore all three, including the selected entry of the hit list.
  RunCommand("Infobase");
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 2 / 3", "With hits: 1 / 1", "Query: [Group Help]"));
  RunCommand("Go Back");
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 3 / 3", "With hits: 2 / 2", "Query: red"));
  EXPECT_EQ(HitList_GetCurrentRecord(GetViewData().hitList), 1);
}

TEST_F(QueriesTest, GoBackAfterAQueryWithoutHitsRestoresThePreviousOne) {
  StartOnBook();
  RunTypedQuery("pears");
  RunTypedQuery("red");
  RunCommand("Records with Hits");
  PressAndReleaseKey(VK_F3);
  const auto before = GetStatusTexts();
  ExpectMessageBox();
  RunTypedQuery("rde");
  EXPECT_EQ(Document_GetRecordCount(Text()), kRecords);
  // The query without hits leaves the focus in the query box, so it is moved to the view before
  // going back.
  Wnd_SetFocus(View());
  RunCommand("Go Back");
  EXPECT_EQ(GetStatusTexts(), before);
  EXPECT_EQ(Document_GetRecordCount(Text()), 2);
  // The query without hits must not become a step in the history, so there is nothing to go
  // forward to.
  EXPECT_FALSE(IsEnabled("Go Forward"));
}

TEST_F(QueriesTest, GoBackShowsThePositionEvenIfTheQueriedFieldWasDeleted) {
  StartOnBook();
  RunTypedQuery("[Field Author: miller]");
  RunTypedQuery("red");
  RunCommand("Records with Hits");
  RequireSuccess(Tav_RemoveFieldA(TavView_GetTav(View()), "Author"));
  RunCommand("Refresh");
  // The query for the author cannot be run again. Its position, record 6, is restored among all
  // records, while the hits of "red" remain. Record 6 is none of them, so no current hit is shown.
  RunCommand("Go Back");
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 7 / 7", "With hits: 2", "Query: red"));
}

TEST_F(QueriesTest, RefreshAndSaveReportOnceThatAQueriedFieldWasRenamed) {
  StartOnBook();
  // The second row starts with the name that the first one has introduced.
  for (const auto& [command, name, newName] :
       {std::array{"Refresh", "Author", "Writer"}, {"Save", "Writer", "Poet"}}) {
    RunTypedQuery("[Field " + std::string(name) + ": miller]");
    {
      // Acts as another user who renames the field in the same file. The inner block closes this
      // second access before the reader refreshes or saves.
      document::SampleInfobase other("book.tav", document::SampleInfobase::Existing());
      RequireSuccess(Tav_RenameFieldA(other.infobase, name, newName));
      RequireSuccess(Tav_CommitA(other.infobase, nullptr, nullptr));
    }
    AddGroup(command);
    ExpectMessageBox();
    RunCommand(command);
    EXPECT_THAT(GetMessageBoxTexts(), testing::Contains(HasSubstr("'" + std::string(name) + "'")));
    AddGroup(newName);
    // No message box is announced this time: after the first report, the same command must stay
    // silent.
    RunCommand(command);
  }
}

TEST_F(QueriesTest, OtherWindowsReportWhenActivatedThatAQueriedFieldWasRenamed) {
  StartOnBook();
  const ZWND first = View();
  RunTypedQuery("[Field Author: miller]");
  RunCommand("New Window");
  ASSERT_NE(View(), first);
  RequireSuccess(Tav_RenameFieldA(TavView_GetTav(first), "Author", "Writer"));
  // Refreshing happens in the active second window. The first one must wait with its message until
  // it is activated, so the message box is announced afterwards.
  RunCommand("Refresh");
  ExpectMessageBox();
  Mdi_Activate(first);
  ProcessPendingEvents();
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasSubstr("'Author'")));
}

TEST_F(QueriesTest, RefreshListsQueryTemplatesOfOtherUsers) {
  MakeBook("book.tav");
  // The other process is set up before the reader starts, but its step runs later, when the book
  // is already open. It returns the result of the commit, which is compared with TAV_OK.
  platform::TestProcess other({[] {
    document::SampleInfobase book("book.tav", document::SampleInfobase::Existing());
    tagTAVOBJECT* object = nullptr;
    RequireSuccess(Tav_CreateObjectA(book.infobase, templates::kTemplateClass, "Form", TAVOBJECT_WRITE,
                                     nullptr, nullptr, &object));
    RequireSuccess(Tav_CloseObject(object));
    return Tav_CommitA(book.infobase, nullptr, nullptr);
  }});
  Start("book.tav");
  EXPECT_EQ(other.RunStep(0), TAV_OK);
  RunCommand("Refresh");
  EXPECT_THAT(TavView_GetQueryTemplates(View()), ElementsAre("Form"));
}

TEST_F(QueriesTest, RecentQueriesContainEachQueryOnce) {
  const uikit::Key key(uikit::KeyRoot::kUser, "Trial");
  const uikit::Key stored = key.GetSubkey("Query Tool");
  stored.Write("Maximum Queries", "4");
  int number = 0;
  // The kind ends at the first comma, so "one, two" keeps its own comma. The fourth entry repeats
  // the first in capitals and is dropped, as is the one without text. "plain" has no kind and
  // comes last.
  for (const char* entry : {"1,one, two", "plain", "0,three", "3,ONE, TWO", "0,"})
    stored.Write(std::to_string(number++), entry);
  RecentQueries queries, again;
  queries.Read(key);
  EXPECT_THAT(queries.List(), ElementsAre(Query{"one, two", kNaturalQuery}, Query{"three"},
                                          Query{"plain", kQueryCheckedBranches}));
  // New queries go to the front. With a maximum of four, the two additions push out "plain", the
  // last of the three.
  queries.Append({"four"});
  queries.Append({"five"});
  queries.Write(key);
  again.Read(key);
  EXPECT_THAT(again.List(),
              ElementsAre(Query{"five"}, Query{"four"}, Query{"one, two", kNaturalQuery}, Query{"three"}));
  // A query that is already in the list moves to the front instead of appearing twice.
  again.Append({"four"});
  EXPECT_THAT(again.List(),
              ElementsAre(Query{"four"}, Query{"five"}, Query{"one, two", kNaturalQuery}, Query{"three"}));
}

TEST_F(ViewTest, RunsTemplatesPartitionHitsAndInfobaseHelp) {
  StartOnBook();
  tagTAV* const book = TavView_GetTav(View());
  EXPECT_FALSE(IsEnabled("Query Template 1") || IsEnabled("Infobase"));
  const templates::KindInfo& field = templates::GetKindInfo(templates::Kind::kEdit);
  // The template has a single edit field, and #E1 in its query stands for what the user types
  // there. Typing "red" below gives "red or pears".
  const std::string form = *templates::WriteTemplate(
      {.items = {{5, 5, field.cx, field.cy, field.firstId, field.style, std::string(field.className)}},
       .query = "#E1 or pears",
       .help = "leeks"});
  tagTAVOBJECT* object = nullptr;
  RequireSuccess(Tav_CreateObjectA(book, templates::kTemplateClass, "Form.tem", TAVOBJECT_WRITE, nullptr,
                                   nullptr, &object));
  RequireSuccess(Tav_WriteObject(object, form.data(), static_cast<uint32_t>(form.size())));
  RequireSuccess(Tav_CloseObject(object));
  tagTAVID part;
  RequireSuccess(Tav_GetLevelIDA(book, "Part", &part));
  // Makes each "Part" a partition. Records 0 to 3 then form the first one and records 4 to 6 the
  // second.
  RequireSuccess(Tav_SetDefPartitionID(book, &part));
  AddGroup("Help");
  RunCommand("Save");
  Restart();
  EXPECT_TRUE(IsEnabled("Query Template 1") && !IsEnabled("Query Template 2") && IsEnabled("Infobase"));
  EXPECT_THAT(TavView_GetQueryTemplates(View()), ElementsAre("Form"));

  // Must listen before the dialog opens, because F1 in the dialog sends the template's help query
  // to the help reader.
  platform::TestListener helpReader(uikit::kHelpService, uikit::kHelpTopic);
  ExpectDialog(kStoredDialog, [&](ZWND dialog) {
    PressAndReleaseKey(VK_F1);
    TypeInto(dialog, field.firstId, "red"), PressAndReleaseKey(VK_RETURN);
  });
  RunCommand("Query Template 1");
  EXPECT_THAT(helpReader.StopAndTakeCommands(), testing::Contains(HasSubstr("book.tav|TRUE|leeks")));
  EXPECT_EQ(GetCurrentRecord(View()), 1);
  RunCommand("Next Partition Hit");
  // The command goes to the start of the next partition with hits, which is record 4, and not to
  // the hit itself in record 5.
  EXPECT_EQ(GetCurrentRecord(View()), 4);
  PressAndReleaseKey(VK_DOWN);  // still in the same part of the book
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Part: 2 / 2", "With hits: 2 / 2", testing::_));
  EXPECT_FALSE(IsEnabled("Next Partition Hit"));
  PressAndReleaseKey(VK_UP);
  RunCommand("Previous Partition Hit");
  EXPECT_EQ(GetCurrentRecord(View()), 0);

  ExpectMessageBox();
  // The group "Help" exists, which enables the command, but no record belongs to it, so a message
  // appears.
  RunCommand("Infobase");
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kNoInfobaseHelp, "bqrenu4")));
}

}  // namespace
}  // namespace reader::test
