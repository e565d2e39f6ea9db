/*
 * Tests the query dialogs through their exported functions, with code that acts as the user while
 * a dialog is open. The actions are registered with ExpectDialog, ExpectMessageBox or
 * ExpectFileDialog before the call that opens the window, in the order in which the windows
 * appear. When the dialog has closed, the tests compare the returned code, the buffer and the hits
 * in the library. A replacement for one function of the manager can hold a search open, so that
 * interrupting it can be tested. The template tests also write a dialog template to the infobase
 * before they run it.
 */
#include <dlfcn.h>
#include <gmock/gmock.h>

#include "common/infobase_locator.h"
#include "common/test_message_matching.h"
#include "controls/queries/strings.enu.h"
#include "controls/query_dialogs/testing/query_test_base.h"

namespace {

using common::HasMessage;

// While this is true, a search doesn't end until it is canceled.
bool searchesAreSlow = false;
// The queries that were slowed down, in their order, each cut off before its first bracket.
std::vector<std::string> slowSearches;

}  // namespace

// The library calls this function instead of the manager's function, which is called from here. This allows
// the tests to slow down a search.
int32_t Tav_ChangeQueryExA(tagTAVBINDER* binder, const char* query, uint32_t options, TavQueryProc progress,
                           void* user) {
  // RTLD_NEXT finds the definition after this one. A plain call would lead back to this function.
  const auto real = reinterpret_cast<decltype(&Tav_ChangeQueryExA)>(dlsym(RTLD_NEXT, "Tav_ChangeQueryExA"));
  // A search without a progress function can't be canceled, so slowing it down would block the
  // test forever.
  if (!searchesAreSlow || !progress) return real(binder, query, options, progress, user);
  // strcspn counts the characters before the first bracket, so "oak [x]" is recorded as "oak ".
  // Without a bracket, the whole query is recorded.
  slowSearches.emplace_back(query, strcspn(query, "["));
  // The lambda below must have no captures to serve as a plain function pointer, so the caller's
  // function and its argument travel through this pair. It lives until the search has returned.
  std::pair caller(progress, user);
  const auto slowly = [](void* context, uint32_t code, uintptr_t value) {
    const auto [report, reportUser] = *static_cast<decltype(caller)*>(context);
    // Reports every half millisecond that the search is working, which gives the dialog the chance
    // to handle events. An answer of -1 cancels the search. When the flag is cleared, the original
    // report is passed on.
    for (; searchesAreSlow; usleep(500))
      if (report(reportUser, TAV_QUERY_WORKING, 0) == -1) return -1;
    return report(reportUser, code, value);
  };
  return real(binder, query, options, slowly, &caller);
}

namespace controls {
namespace {

using namespace desk;
using namespace desk::test;
using namespace templates;
using namespace std::string_literals;

constexpr int kQuery = 101, kLink = 102, kNatural = 103, kPassPhrase = 10023;

TEST_F(QueryTest, WordListFollowsCaretAndCompletesWords) {
  // Only the Apply button is requested, so the box for checked branches must be hidden. There is
  // no earlier query, so the Previous button is disabled.
  parameters.flags = QUERYDLG_APPLY_TO_ALL;
  ExpectDialog(kQuery, [&](ZWND dialog) {
    EXPECT_FALSE(Dlg_IsShown(dialog, kCheckedBranchesBox) || Dlg_IsEnabled(dialog, kPreviousButton));
    TypeCharacters("tr");
    // The braces show the selection. The completion "ee " is selected, so the next character that
    // is typed replaces it.
    EXPECT_EQ(Field(dialog) + DescribeWordList(dialog), "tr{ee }Words: tree");
    PressAndReleaseKey(VK_BACK);
    // Backspace removes just the completion and must not bring it back at once, or the user could
    // never get rid of it.
    EXPECT_EQ(Field(dialog), "tr{}");
    TypeCharacters("ee [f");
    EXPECT_EQ(Field(dialog) + DescribeWordList(dialog), "tree [F{ield }Keywords: Field");
    // While a completion is offered, Return takes it over and doesn't close the dialog. The list
    // then continues with the names of fields.
    PressAndReleaseKey(VK_RETURN);
    EXPECT_EQ(DescribeWordList(dialog), "Fields: City");
    TypeCharacters("City:n");
    // "new york" contains a blank, so a quotation mark is put before the letter already typed.
    // When "x" shows that no word matches, the mark is taken out again.
    EXPECT_EQ(Field(dialog), "tree [Field City:'n{ew york' }");
    TypeCharacters("x");
    EXPECT_EQ(Field(dialog), "tree [Field City:nx{}");
    // Two Backspaces delete "nx", and Down chooses a word from the list. Ctrl+Return is pressed
    // twice to add two words, which end up joined by an operator as "paris | rome".
    PressAndReleaseKey(VK_BACK), PressAndReleaseKey(VK_BACK), PressAndReleaseKey(VK_DOWN);
    PressAndReleaseKey(VK_RETURN, kCtrlModifier);
    // The text is cleared because "tree" alone has the same number of hits. Otherwise, `ExpectStatus`
    // wouldn't wait for the new result.
    Dlg_SetText(dialog, kResultsText, "");
    PressAndReleaseKey(VK_RETURN, kCtrlModifier);
    EXPECT_EQ(Field(dialog), "tree [Field City:paris | rome {}");
    ExpectStatus(dialog, "Records with hits: 2");
    // The map counts each part: paris and rome have 1 hit each, so | has 2, and combining these
    // with the 2 hits of tree leaves 2.
    EXPECT_EQ(GetMapTexts(Dlg_GetControl(dialog, kResultsMap)),
              "tree - 2;[City:paris] - 1;[City:rome] - 1;| - 2;& - 2;");
    // The dialog already shows 2 hits, but the library mustn't have any until the query is
    // accepted.
    EXPECT_EQ(library.FindHitRecords(), "");
    PressAndReleaseKey(VK_F1);
    ClickControl(dialog, kApplyButton);
  });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), 0);
  // The bracket that the user left open is closed in the accepted query.
  EXPECT_STREQ(buffer, "tree [Field City:paris |rome ]");
  // The hit records and the help requests are joined, so that one comparison checks both.
  EXPECT_EQ(library.FindHitRecords() + helpRequests, "230");
  EXPECT_TRUE(parameters.applyToAll && parameters.width > 0);
}

TEST_F(QueryTest, OffersHeadingsBelowTypedPath) {
  ExpectDialog(kQuery, [&](ZWND dialog) {
    // Only headings below the typed path are offered, here those under "trees" that begin with
    // "e". A path of levels works in the same way in the next step.
    TypeCharacters("[Contents trees,e");
    EXPECT_EQ(DescribeWordList(dialog), "Headings: Elms, mostly");
    TypeInto(dialog, kFirstField, "[Headings Book,bones,");
    EXPECT_EQ(DescribeWordList(dialog), "Headings: Elms, mostly");
    // The vertical position is one item height plus 2 pixels, so the click hits the second row,
    // which is Scans.
    DoubleClick(Dlg_GetControl(dialog, kWordList), {10, Style_Metric(Metric::kItemHeight) + 2});
    TypeCharacters("]");
    EXPECT_EQ(Field(dialog), "[Headings Book,bones,Scans]{}");
    // The unit in the status follows the query: a partition query counts partitions, and a word
    // counts records.
    TypeInto(dialog, kFirstField, "[Partition Book] tree");
    ExpectStatus(dialog, "Partitions with hits: 1");
    TypeInto(dialog, kFirstField, "tree");
    ExpectStatus(dialog, "Records with hits: 2");
    PressAndReleaseKey(VK_ESCAPE);
  });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), ZRCTRL_CANCELLED);
  // Searching while typing must leave no trace in the binder if the dialog is cancelled.
  EXPECT_STREQ(Tav_GetBinderQueryA(library.binder), "");
}

TEST_F(QueryTest, DoesNotCompleteNumbersAndDates) {
  ExpectDialog(kQuery, [&](ZWND dialog) {
    // Completing "19" to some year would change what the user means, so the list may not add
    // anything to numbers and dates.
    for (const std::string typed : {"[Field Year: 19", "[Field Date: 05"}) {
      TypeInto(dialog, kFirstField, "");
      TypeCharacters(typed);
      // Empty braces right after the typed text mean that nothing was completed. If this fails,
      // the word list is printed.
      EXPECT_EQ(Field(dialog), typed + "{}") << DescribeWordList(dialog);
    }
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), ZRCTRL_CANCELLED);
}

TEST_F(QueryTest, ListsHeadingsAsWrittenAndCompletesThemAsTyped) {
  // The list shows headings with their own capitals, while the field keeps the typed ones: "tr"
  // becomes "trees" although the list says Trees. Headings with a blank or a comma, such as "Elms,
  // mostly", get quotation marks in the field, because a comma otherwise separates the parts of a
  // path.
  const struct {
    const char *typed, *completed, *listed;
  } kCases[] = {{"[Contents tr", "[Contents tr{ees}", "Headings: Trees"},
                {"[Contents Trees,W", "[Contents Trees,'W{hy oaks?'}", "Headings: Why oaks?"},
                {"[Contents trees,elms", "[Contents trees,'elms{, mostly'}", "Headings: Elms, mostly"},
                {"[Headings Chapter,SC", "[Headings Chapter,SC{ans}", "Headings: Scans"}};
  ExpectDialog(kQuery, [&](ZWND dialog) {
    for (const auto& [typed, completed, listed] : kCases) {
      TypeInto(dialog, kFirstField, typed);
      EXPECT_EQ(Field(dialog), completed);
      EXPECT_EQ(DescribeWordList(dialog), listed);
    }
    // Checks that the quoted form isn't just displayed but also finds records.
    TypeInto(dialog, kFirstField, "[Contents Trees,'Why oaks?'] oak");
    ExpectStatus(dialog, "Records with hits: 1");
    TypeInto(dialog, kFirstField, "[Headings Chapter,'Why oaks?']");
    ExpectStatus(dialog, "Records with hits: 3");
    PressAndReleaseKey(VK_ESCAPE);
  });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), ZRCTRL_CANCELLED);
}

TEST_F(QueryTest, AcceptsOnlyValidQueriesWithHits) {
  // Leaves room for 10 characters and the terminating zero.
  parameters.querySize = 11;
  ExpectDialog(kQuery, [&](ZWND dialog) {
    // "zebra" has no hits, the next two lack a word next to an operator, and the last has 15
    // characters, which is too long for the buffer.
    for (const char* rejected : {"zebra", "oak |", "&", "oak | elm | ash"}) {
      TypeInto(dialog, kFirstField, rejected);
      // The box must be expected before Return is pressed, because the key press opens it.
      ExpectMessageBox();
      PressAndReleaseKey(VK_RETURN);
    }
    EXPECT_THAT(GetMessageBoxTexts(),
                testing::ElementsAre(HasMessage(msg::kNoRecordsFound, "zrcenu4"),
                                     testing::StartsWith("A word is missing next to an operator"),
                                     testing::StartsWith("A word is missing next to an operator"),
                                     HasMessage(msg::kQueryTooLong, "zrcenu4")));
    TypeInto(dialog, kFirstField, "oak or elm");
    // With the blank from its completion, "oak or elm " has 11 characters and doesn't fit. Without
    // the first letter, 10 remain, which just fills the buffer. The query is still accepted
    // because "elm" has a hit.
    PressAndReleaseKey(VK_HOME), PressAndReleaseKey(VK_DELETE), PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), 0);
  EXPECT_EQ(buffer + library.FindHitRecords(), "ak or elm 5");

  // The dialog opens with the previous query selected, so Delete clears all of it. An empty query
  // is accepted without hits and also clears the query of the binder.
  ExpectDialog(kQuery, [&](ZWND) { PressAndReleaseKey(VK_DELETE), PressAndReleaseKey(VK_RETURN); });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), 0);
  EXPECT_STREQ(Tav_GetBinderQueryA(library.binder), "");
}

TEST_F(QueryTest, ReportsIfOnlyCheckedBranchesWereSearched) {
  tagTAVPAGE* contents = nullptr;
  ASSERT_EQ(Tav_AddPageA(library.binder, "[include:[toc,1]]", &contents), TAV_OK);
  parameters.flags = QUERYDLG_CHECKED_BRANCHES;
  parameters.checkedBranches = 1;
  ExpectDialog(kQuery, [&](ZWND dialog) {
    // The box for checked branches is checked in both rounds, but in the first one no branch is.
    // The message must therefore mention branches only in the second round. The check marks change
    // while the dialog is open, so they have to be read anew for each rejection.
    for (const bool checks : {false, true}) {
      Tav_TagChildren(contents, 1, checks);
      TypeInto(dialog, kFirstField, checks ? "oak wine" : "zebra");
      ExpectMessageBox();
      PressAndReleaseKey(VK_RETURN);
    }
    PressAndReleaseKey(VK_ESCAPE);
  });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), ZRCTRL_CANCELLED);
  EXPECT_THAT(GetMessageBoxTexts(), testing::ElementsAre(HasMessage(msg::kNoRecordsFound, "zrcenu4"),
                                                         HasMessage(msg::kNoRecordsInBranches, "zrcenu4")));
}

TEST_F(QueryTest, HistoryRestoresTextsAndCheckBoxes) {
  tagTAVPAGE* headings = nullptr;
  ASSERT_EQ(Tav_AddPageA(library.binder, "[include:[toc,1][toctag]]", &headings), 0);
  ASSERT_EQ(Tav_TagChildren(headings, UINT32_MAX, 1), 0);  // otherwise, the check box is disabled
  // Fills the history with "oak" for the checked branches and then "elm" for the whole infobase,
  // so "elm" is the latest entry.
  for (int32_t checkedBranches : {1, 0}) {
    strcpy(buffer, checkedBranches ? "oak" : "elm");
    int32_t applyToAll = 0;
    ExpectDialog(kQuery, [](ZWND dialog) { ClickControl(dialog, kApplyButton); });
    EXPECT_EQ(Query_DialogA(nullptr, library.binder, history, buffer, sizeof buffer, &checkedBranches,
                            &applyToAll, nullptr),
              0);
    // The limit to the checked branches must be part of the binder's query in the first round and
    // missing in the second.
    EXPECT_EQ(std::string(Tav_GetBinderQueryA(library.binder)).starts_with("[selected]"), checkedBranches);
  }
  *buffer = '\0';
  parameters.flags = QUERYDLG_CHECKED_BRANCHES;
  // The previous query is restored only because the buffer was emptied above; a given query would
  // have priority.
  QueryDlg_SetShowPreviousQuery(1);
  ExpectDialog(kQuery, [&](ZWND dialog) {
    // On opening, the restored text is selected as a whole. After a click on the Previous button,
    // the caret is at its end instead.
    EXPECT_EQ(Field(dialog), "{elm}");
    EXPECT_FALSE(Dlg_IsEnabled(dialog, kNextButton));
    ClickControl(dialog, kPreviousButton);
    EXPECT_EQ(Field(dialog), "oak{}");
    // "oak" is the oldest entry, so its check mark is back, and there is nothing before it.
    EXPECT_TRUE(Dlg_IsChecked(dialog, kCheckedBranchesBox) && !Dlg_IsEnabled(dialog, kPreviousButton));
    ClickControl(dialog, kNextButton);
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), 0);
  EXPECT_EQ(buffer + library.FindHitRecords(), "elm5");
}

TEST_F(QueryTest, TypingAndEscapeCancelSlowSearches) {
  // This query is in the binder beforehand, and its hits must survive the cancelled dialog.
  Tav_ChangeQueryA(library.binder, "scan", nullptr, nullptr);
  slowSearches.clear();
  // Simulates what the user does during a search. A timer calls this function, because the engine's function
  // doesn't return before the search has ended.
  static std::function<void(ZWND)> watch;
  // `done` is the number of searches that have already been answered, so each slow search gets
  // exactly one reaction, although the timer fires many times during it.
  watch = [&, done = size_t{0}](ZWND dialog) mutable {
    if (slowSearches.size() == done || Dlg_Text(dialog, kResultsText) != "Records with hits: searching")
      return;
    EXPECT_TRUE(Dlg_IsShown(dialog, kAnimation));
    done = slowSearches.size();
    // The first search is for "oak " and is interrupted by typing. The second is interrupted with
    // Escape, which must also close the dialog.
    if (slowSearches.back() != "oak ") return PressAndReleaseKey(VK_ESCAPE);
    TypeInto(dialog, kFirstField, "el");
    EXPECT_EQ(Field(dialog), "el{m }");
  };
  // A helper window that passes its timer messages to `watch`. It is a child of the dialog, so the
  // dialog is its parent.
  Wnd_RegisterClass({"Watch", [](ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
                       if (message == WM_TIMER) watch(Wnd_GetParent(window));
                       return Wnd_CallDefault(window, message, wparam, lparam);
                     }});
  ExpectDialog(kQuery, [](ZWND dialog) {
    Wnd_SetTimer(Wnd_Create({.className = "Watch", .style = 0, .parent = dialog}), 1, 5);
    Dlg_SetText(dialog, kFirstField, "oak ");
    // The flag is set before the change is reported, so that the search caused by this report is
    // already a slow one.
    searchesAreSlow = true;
    Wnd_Send(dialog, WM_COMMAND, MakeCommandParam(kFirstField, kChanged));
    WaitUntil([&] { return !Wnd_IsVisible(dialog); });
  });
  EXPECT_EQ(Query_DialogExA(nullptr, &parameters), ZRCTRL_CANCELLED);
  searchesAreSlow = false;
  // Typing "el" is completed to "elm ", and this must start just one more search.
  EXPECT_EQ(slowSearches, (std::vector<std::string>{"oak ", "elm "}));
  // The buffer is still empty, and the library has kept the hits of "scan".
  EXPECT_EQ(buffer + library.FindHitRecords(), "8");
}

TEST_F(QueryTest, RanksResultsOfQuestions) {
  ExpectDialog(kNatural, [&](ZWND dialog) {
    TypeCharacters("zebras?");
    // The first question finds nothing, so a box appears, and the dialog stays open for the second
    // one.
    ExpectMessageBox();
    PressAndReleaseKey(VK_RETURN);
    TypeInto(dialog, kFirstField, "Old oaks?");
    PressAndReleaseKey(VK_F1);
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(NaturalQuery_DialogA(nullptr, library.binder, history, buffer, sizeof buffer, nullptr, 1), 0);
  EXPECT_EQ(buffer + library.FindHitRecords() + helpRequests, "Old oaks?21");
}

TEST_F(QueryTest, LinksCanNameItemsThatWillBeAddedLater) {
  // An empty path that isn't null asks for a link within the same infobase.
  char path[QUERYDLG_PATH_SIZE] = "";
  parameters.infobasePath = path;
  ExpectDialog(kLink, [&](ZWND dialog) {
    // These errors can't be cured by adding items later. The second query names a missing level,
    // which is allowed, but it also ends with an operator, which isn't.
    for (const char* rejected : {"oak |", "[Level New: oak] | ", "[Field Date: > May]"}) {
      TypeInto(dialog, kFirstField, rejected);
      ExpectMessageBox();
      ClickControl(dialog, kIdOk);
    }
    ClickControl(dialog, kIdCancel);
  });
  EXPECT_EQ(Query_LinkDialogExA(nullptr, library.tav, &parameters), ZRCTRL_CANCELLED);
  EXPECT_THAT(GetMessageBoxTexts(), testing::ElementsAre(testing::HasSubstr("next to an operator"),
                                                         testing::HasSubstr("next to an operator"),
                                                         testing::HasSubstr("not a date")));

  // Each of these has no hits or names something that doesn't exist yet, and a link must accept it
  // all the same.
  for (const char* accepted : {"zebra", "[Field New: oak] [Group New]", "[Level New: oak]",
                               "[Contents Trees, New]", "[Partition New] [Headings New, x]"}) {
    ExpectDialog(kLink, [&](ZWND dialog) {
      TypeInto(dialog, kFirstField, accepted);
      ClickControl(dialog, kIdOk);
    });
    // The length is also an input for links. With 0, the dialog starts empty instead of with the
    // query accepted in the previous round.
    parameters.queryLength = 0;
    EXPECT_EQ(Query_LinkDialogExA(nullptr, library.tav, &parameters), 0) << accepted;
  }
}

TEST_F(QueryTest, LinksCanLeadToInfobasesWithPassPhrase) {
  tagTAVID id{}, otherId;
  tagTAV* other = library.Create("other.tav", 0, "sesame");
  ASSERT_EQ(Tav_CommitA(other, nullptr, nullptr) + Tav_GetID(other, &otherId), TAV_OK);
  // The infobase is closed so that the dialog has to open it from its file and ask for the pass
  // phrase.
  Tav_CloseInfobase(other);
  // Prepares one answer to the pass phrase dialog. Several calls are used up in their order.
  const auto answer = [](const char* phrase) {
    ExpectDialog(kPassPhrase, [phrase](ZWND) { TypeCharacters(phrase), PressAndReleaseKey(VK_RETURN); });
  };

  char path[QUERYDLG_PATH_SIZE] = "";
  // The literal with `s` keeps the zero byte inside the text, and for the same reason the length
  // is passed separately. The field shows this query as "[Group Favourites]" with its 3000 blanks.
  const std::string stored = "[\3\17 \5\0Favourites\5]"s + std::string(3000, ' ');
  uint32_t length = static_cast<uint32_t>(stored.copy(buffer, sizeof buffer));
  int32_t hitsOnly = 0;
  // The variables are captured by reference, so the path, the query and the length of one call are
  // the input of the next.
  const auto run = [&] {
    return Query_LinkDialogA(nullptr, library.tav, nullptr, &id, path, buffer, &length, sizeof buffer,
                             &hitsOnly);
  };
  ExpectDialog(kLink, [&](ZWND dialog) {
    ExpectStatus(dialog, "Records with hits: 1");
    ExpectMessageBox();
    // With "x" after the blanks, the query would have 3019 characters, and the message names the
    // limit of 2,047. The "x" is then gone from the field again.
    PressAndReleaseKey(VK_END), TypeCharacters("x");
    EXPECT_THAT(GetMessageBoxTexts(), testing::ElementsAre(testing::HasSubstr("2,047 characters")));
    EXPECT_EQ(Dlg_Text(dialog, kFirstField), "[Group Favourites]" + std::string(3000, ' '));
    ExpectFileDialog(folder_ + "/other.tav");
    // The first phrase is wrong, so the dialog must ask a second time.
    answer("wrong"), answer("sesame");
    ClickControl(dialog, kInfobaseButton);
    // After the change, the caption names the file, and the word list is empty because the new
    // infobase contains no words.
    EXPECT_EQ(Dlg_Text(dialog, kSelf) + DescribeWordList(dialog), "Query link to other.tavWords: ");
    // The group has 1 hit in the first infobase and none here, which shows that the search was
    // repeated. The link is accepted without hits.
    ExpectStatus(dialog, "Records with hits: 0");
    ClickControl(dialog, kHitsOnlyBox);
    ClickControl(dialog, kIdOk);
  });
  EXPECT_EQ(run(), 0);
  // The query was decoded for the field and encoded again, and must come back byte for byte,
  // including the zero.
  EXPECT_EQ(std::string(buffer, length), stored);
  EXPECT_EQ(path, folder_ + "/other.tav");
  // The returned ID must be that of the chosen infobase and not that of the library.
  EXPECT_TRUE(hitsOnly && id == otherId);

  char own[TAV_PATH_SIZE] = "";
  Tav_GetUILA(library.tav, own);
  const std::string ownPath(common::SplitUIL(own).path);
  std::filesystem::copy(ownPath, "copy.tav");
  // A copy has the same ID but another path, so it must be stored as another infobase. Choosing
  // the library's own file gives an empty path.
  const std::pair<std::string, std::string> choices[] = {{folder_ + "/copy.tav", folder_ + "/copy.tav"},
                                                         {ownPath, ""}};
  for (const auto& [chosen, leadsTo] : choices) {
    path[0] = '\0';
    ExpectDialog(kLink, [&](ZWND dialog) {
      ExpectFileDialog(chosen);
      ClickControl(dialog, kInfobaseButton);
      ClickControl(dialog, kIdOk);
    });
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(path, leadsTo);
  }

  // This folder doesn't exist here, so the infobase must be found by its file name alone. The pass
  // phrase is expected first, because the infobase is opened before the link dialog appears.
  strcpy(path, "C:\\books\\other.tav");
  answer("sesame");
  ExpectDialog(kLink, [](ZWND) { PressAndReleaseKey(VK_ESCAPE); });
  EXPECT_EQ(run(), ZRCTRL_CANCELLED);
  // If the file isn't found at all, there is a message box but no dialog, and the call counts as
  // cancelled.
  strcpy(path, "missing.tav");
  ExpectMessageBox();
  EXPECT_EQ(run(), ZRCTRL_CANCELLED);
}

class TemplateTest : public QueryTest {
 protected:
  // Creates an item with the usual size, style and class of its kind. An ID of 0 or an empty text
  // stands for the usual one as well.
  static CDlgItem Item(Kind kind, int16_t x, int16_t y, int id = 0, std::string text = {}) {
    const KindInfo& info = GetKindInfo(kind);
    return {x,
            y,
            info.cx,
            info.cy,
            static_cast<uint16_t>(id ? id : info.firstId),
            info.style,
            std::string(info.className),
            text.empty() ? std::string(info.text) : text};
  }

  int32_t Run(const std::string& bytes) {
    tagTAVOBJECT* object = nullptr;
    // Removes the template of an earlier call. The result isn't checked, because the first call
    // finds none.
    Tav_DestroyObjectA(library.tav, kTemplateClass, "Form");
    EXPECT_EQ(
        Tav_CreateObjectA(library.tav, kTemplateClass, "Form", TAVOBJECT_WRITE, nullptr, nullptr, &object),
        0);
    // The object must be closed before the template is run by its name.
    EXPECT_EQ(
        Tav_WriteObject(object, bytes.data(), static_cast<uint32_t>(bytes.size())) + Tav_CloseObject(object),
        0);
    return Query_TemplateExA(nullptr, "Form", &parameters);
  }

  const std::string prefix = "[CQC:Brixa Advanced Query Component]";
  // A template with two fields, two radio buttons, a check box and the other kinds of controls. In
  // the encoded query, #E1 is replaced by the text of the first field. The plain query beside it
  // must not have an effect.
  QueryTemplateFile file{
      .header = {.width = 400},
      .items = {Item(Kind::kEdit, 5, 5),
                Item(Kind::kEdit, 5, 20, 131),
                Item(Kind::kRadioButton, 5, 40, 331),
                Item(Kind::kRadioButton, 5, 52, 332),
                Item(Kind::kCheckButton, 5, 64, 220),
                Item(Kind::kList, 110, 50),
                Item(Kind::kListTitle, 110, 40),
                Item(Kind::kResultsText, 5, 80, 0, "%2!lu! %3!s!%4!s!%2!s!"),
                Item(Kind::kResultsMap, 215, 50),
                Item(Kind::kInsert, 215, 5, 0, "&&"),
                Item(Kind::kInsert, 280, 5, 0, "&or "),
                Item(Kind::kHelp, 280, 20, 11),
                {5, 95, 50, 50, 250, 0, "Brixa VComboBox", ""}},
      .query = "never used",
      .help = "[Group Help]",
      .encodedQuery =
          prefix + "#E1#R32 [\3\13 \2\0City\2:#E32]#R32#R232 tree#R232#R233 ray#R233#R121 \3\6 x#R121"s};
};

TEST_F(TemplateTest, EveryControlAffectsTheQuery) {
  ExpectDialog(kStoredDialog, [&](ZWND dialog) {
    // The last item has a class that the dialog doesn't support, and it must be left out without
    // making the whole template fail.
    EXPECT_FALSE(Dlg_GetControl(dialog, 250));
    // The results text is widened up to the word list, leaving a small gap, and must not overlap
    // it.
    const int gap = Wnd_GetRect(Dlg_GetControl(dialog, kWordList)).left -
                    Wnd_GetRect(Dlg_GetControl(dialog, kResultsText)).right;
    EXPECT_TRUE(gap > 0 && gap < 10) << gap;
    EXPECT_TRUE(WaitUntil([&] { return Dlg_Text(dialog, kResultsText).starts_with("2 Records"); }));
    TypeCharacters("ash ");
    // Both insert buttons have the same ID, so the button is found by its place. Three quarters of
    // the 400 units of width are 300, which is in the button that starts at 280.
    Click(Wnd_FindAt(Wnd_ToScreen(dialog, ZPOINT{Wnd_GetClientRect(dialog).Width() * 3 / 4,
                                                 Wnd_GetClientRect(dialog).Height() / 20})),
          {5, 5});
    TypeCharacters("elm");
    EXPECT_EQ(Field(dialog), "ash or elm{}");
    PressAndReleaseKey(VK_TAB), TypeCharacters("p");
    EXPECT_EQ(Field(dialog, 131) + DescribeWordList(dialog), "p{aris }Words: paris");
    // The first Backspace removes the completion, the second the letter "p", so nothing of this
    // remains in the query.
    PressAndReleaseKey(VK_BACK), PressAndReleaseKey(VK_BACK);
    ClickControl(dialog, 332), ClickControl(dialog, 220), ClickControl(dialog, 11);
    TypeInto(dialog, kLastField, "new york");
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(Run(*WriteTemplate(file)), 0);
  // Choosing the second radio button replaces "tree" with "ray", and the check box adds "not x".
  // The prefix of the component is kept.
  EXPECT_EQ(buffer, prefix + "ash or elm [Field City:new york] ray not x");
  EXPECT_EQ(library.FindHitRecords() + helpRequests, "53[Group Help]");
}

TEST_F(TemplateTest, InsertsWordBetweenQuotationMarksAndFindsSelectedText) {
  file.encodedQuery = prefix + "'#E1'";
  file.items[0].text = "zebra";
  ExpectDialog(kStoredDialog, [&](ZWND dialog) {
    // The text of the item is the initial content of the field, and it is selected, so typing
    // replaces it.
    EXPECT_EQ(Field(dialog), "{zebra}");
    TypeCharacters("oa");
    // The click is in the first row. Its word replaces the typed letters completely, and no
    // quotation marks are added, because the template already has them around the field.
    DoubleClick(Dlg_GetControl(dialog, kWordList), {10, 5});
    EXPECT_EQ(Field(dialog), "is{}");
    Dlg_SelectText(dialog, kFirstField);
    PressAndReleaseKey(VK_RETURN);
  });
  EXPECT_EQ(Run(*WriteTemplate(file)), 0);
  EXPECT_EQ(buffer, prefix + "'is'");
}

TEST_F(TemplateTest, ExtendsResultsTextIntoFreeSpace) {
  constexpr uint32_t kCentered = 1, kRightAligned = 2;
  // The text is 75 units wide, and a margin of 4 is kept. From 150, a left-aligned text grows to
  // 400 - 4 = 396. A centered one keeps its middle at 187.5, so 4 on the left matches 371 on the
  // right. A right-aligned one keeps its right edge at 225. At 8, there is hardly any space on the
  // left, so the text grows to the right up to 134.
  for (const auto& [x, alignment, left, right] : {std::tuple(150, 0u, 150, 396),
                                                  {150, kCentered, 4, 371},
                                                  {150, kRightAligned, 4, 225},
                                                  {8, kCentered, 4, 134},
                                                  {8, kRightAligned, 4, 134}}) {
    file.items = {Item(Kind::kEdit, 5, 5), Item(Kind::kResultsText, x, 40)};
    file.items[1].style |= alignment;
    ExpectDialog(kStoredDialog, [&](ZWND dialog) {
      // Converts pixels to the units of the template, which is 400 units wide. A difference of 1
      // is allowed for rounding.
      const double unit = Wnd_GetClientRect(dialog).Width() / 400.0;
      const ZRECT text = Wnd_GetRect(Dlg_GetControl(dialog, kResultsText));
      EXPECT_NEAR(text.left / unit, left, 1);
      EXPECT_NEAR(text.right / unit, right, 1);
      PressAndReleaseKey(VK_ESCAPE);
    });
    EXPECT_EQ(Run(*WriteTemplate(file)), ZRCTRL_CANCELLED);
  }
}

TEST_F(TemplateTest, NarrowResultsTextGetsSecondLineIfThereIsSpace) {
  // The Help button prevents the text from growing to the right. A second line would take up the
  // units from 50 to 60. A check box at 90 leaves this space free, so the height becomes 20; one
  // at 55 is in the way, and it stays at 10.
  for (const auto& [y, height] : {std::pair(90, 20), {55, 10}}) {
    file.items = {Item(Kind::kEdit, 5, 5), Item(Kind::kGroupBox, 2, 30), Item(Kind::kResultsText, 8, 40),
                  Item(Kind::kHelp, 87, 40), Item(Kind::kCheckButton, 8, static_cast<int16_t>(y))};
    ExpectDialog(kStoredDialog, [&](ZWND dialog) {
      const double unit = Wnd_GetClientRect(dialog).Height() / 200.0;
      EXPECT_NEAR(Wnd_GetRect(Dlg_GetControl(dialog, kResultsText)).Height() / unit, height, 1);
      PressAndReleaseKey(VK_ESCAPE);
    });
    EXPECT_EQ(Run(*WriteTemplate(file)), ZRCTRL_CANCELLED);
  }
}

TEST_F(TemplateTest, EmptyFieldsResultInEmptyQuery) {
  file.encodedQuery = prefix + "#E1";
  // A field with only a blank counts as empty. The result must then be completely empty, without
  // the prefix of the component.
  ExpectDialog(kStoredDialog,
               [&](ZWND dialog) { TypeInto(dialog, kFirstField, " "), PressAndReleaseKey(VK_RETURN); });
  EXPECT_EQ(Run(*WriteTemplate(file)), 0);
  EXPECT_STREQ(buffer, "");
}

TEST_F(TemplateTest, ReportsDamagedTemplates) {
  // The complete template is saved before `file` is reduced to an OK button, because the damaged
  // versions and the random rounds below start from it.
  const std::string whole = *WriteTemplate(file);
  QueryTemplateFile idle = file;
  idle.query = idle.encodedQuery = "";
  file.items = {Item(Kind::kOk, 0, 0)};
  // In the third case, only the first five bytes are replaced, so the rest is intact and the
  // version alone is the reason for the error. The `s` is needed because of the zero among them.
  const std::pair<std::string, const char*> kCases[] = {{whole.substr(0, 40), "damaged"},
                                                        {"TEX", "damaged"},
                                                        {"TEM\0\2"s + whole.substr(5), "version"},
                                                        {*WriteTemplate(idle), "no query"},
                                                        {*WriteTemplate(file), "no field"}};
  for (const auto& [bytes, message] : kCases) {
    EXPECT_EQ(Run(bytes), ZRCTRL_FAILED);
    EXPECT_NE(strstr(ZrCtrl_GetErrorA(), message), nullptr) << ZrCtrl_GetErrorA();
  }
  EXPECT_EQ(Query_TemplateExA(nullptr, "Missing", &parameters), ZRCTRL_FAILED);

  // Even if the items contain random data, the dialog can be shown and closed.
  uint32_t random = 1;
  // The random numbers start from a fixed value, so a round that fails can be repeated exactly.
  for (int round = 0; round < 40; ++round) {
    QueryTemplateFile mutated;
    ReadTemplate(whole, &mutated);
    // Alternates between the smallest and the largest size that the header can hold, 0 and 65535.
    mutated.header.width = mutated.header.height = round % 2 ? 0xFFFF : 0;
    for (CDlgItem& item : mutated.items) {
      // The product wraps around at 32 bits, which is intended. The first value is 1015568748, and
      // its upper half gives the first item a width and a vertical position of 15496.
      random = random * 1664525 + 1013904223;
      item.style = random;
      // The IDs are taken from the items themselves, so several controls get the same one, while
      // all IDs remain known to the dialog.
      item.id = mutated.items[(random >> 8) % mutated.items.size()].id;
      item.cx = item.y = static_cast<int16_t>(random >> 16);
    }
    // Typing makes the dialog search and complete words with these odd controls before it is
    // closed.
    ExpectDialog(kStoredDialog, [](ZWND dialog) { TypeCharacters("o"), Wnd_Send(dialog, WM_CLOSE); });
    EXPECT_EQ(Run(*WriteTemplate(mutated)), ZRCTRL_CANCELLED) << round;
  }
}

}  // namespace
}  // namespace controls
