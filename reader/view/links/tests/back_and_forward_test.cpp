// Tests Go Back, Go Forward, the history and Go To.
#include <map>
#include <random>

#include "common/test_message_matching.h"
#include "platform/desk/dialog.h"
#include "reader/view/links/strings.enu.h"
#include "reader/view/links/tests/link_fixture.h"

namespace reader::test {
namespace {

using common::HasMessage;

constexpr int32_t kGoToDialog = 121, kHistoryDialog = 171;

// Registers the answer to a dialog before it runs the command that opens this dialog. Both helpers
// depend on that order, because the command would otherwise meet a dialog that the test doesn't
// expect.
class WayBack : public LinkTest {
 protected:
  static void GoToRecord(uint32_t index) {
    ExpectDialog(kGoToDialog, [index](ZWND dialog) {
      // The dialog counts records from 1 but `index` counts from 0, so index 4 is typed as "5".
      TypeInto(dialog, 100, std::to_string(index + 1));
      ClickControl(dialog, kIdOk);
    });
    RunCommand("Go To");
  }

  static void ShowHistory(size_t row) {
    ExpectDialog(kHistoryDialog, [row](ZWND dialog) {
      List_Select(dialog, 186, static_cast<int>(row));
      ClickControl(dialog, 159);
    });
    RunCommand("Show History");
  }
};

// Makes random steps in the reader, and checks its lists for Go Back, Go Forward and the history against
// simple lists of positions, which are kept separately for each window.
class Walk : public WayBack, public testing::WithParamInterface<bool> {
 protected:
  // A position that a window can show: the infobase by its file name without extension, and the
  // record by its index among all records.
  struct Spot {
    std::string book;
    uint32_t record;
    std::optional<std::string> query;  // empty if the step doesn't change the window's query
  };
  // `before` is where Go Back leads and `after` is where Go Forward leads. One of them is empty if
  // the step led to another window, because each of the two windows then knows only its own half.
  struct Step {
    std::optional<Spot> before, after;
  };
  // Go Back searches the steps below `position` from the end, and Go Forward searches those from
  // `position` on. Invariant: `position` is at most `steps.size()`.
  struct Lists {
    std::vector<Step> steps;
    size_t position = 0;
    std::vector<Spot> history;
  };

  // Performs the move, and checks that the view then shows this position.
  void Arrive(const Spot& spot, const std::function<void()>& move) {
    // The queries must be read before the move, which can replace them. A window with a different
    // infobase counts as having no query, because its old query says nothing about the infobase
    // that it shows next.
    std::map<ZWND, std::string> queries;
    for (const ZWND view : ViewSite_GetViews())
      queries[view] = GetBookName(view) == spot.book ? GetQueryText(view) : "";
    move();
    ASSERT_EQ(GetBookName(View()), spot.book);
    ASSERT_EQ(GetCurrentRecord(View()), spot.record);
    // A spot with a query must match exactly, as both alternatives are then the same. Without one,
    // the window may have kept its earlier query or have none. For a window that the move has
    // created, the map yields an empty string.
    ASSERT_THAT(GetQueryText(View()),
                testing::AnyOf(spot.query.value_or(""), spot.query.value_or(queries[View()])));
  }

  // Follows a step in the reader and then records it in the expected lists. `leavesBook` is true
  // for links that name an infobase, even if they happen to name the one that is already shown.
  void Take(const Spot& after, bool leavesBook, const std::function<void()>& move) {
    const ZWND source = View();
    Spot before{GetBookName(source), GetCurrentRecord(source), {}};
    // The earlier query is only recorded if the step can change it. Otherwise it stays empty, and
    // Arrive accepts either result when Go Back returns here.
    if (leavesBook || after.query) before.query = GetQueryText(source);
    Arrive(after, move);
    // Links that name an infobase don't appear in the history of the window that they start from.
    if (!leavesBook) lists_[source].history.push_back(after);
    if (View() == source) return Add(source, {before, after});
    // The window that was reached can only go back, and the window that was left can only go
    // forward. Go Back in the first and Go Forward in the second therefore switch between the two.
    Add(View(), {before, {}});
    Add(source, {{}, after});
  }

  void Add(ZWND view, const Step& step) {
    Lists& lists = lists_[view];
    // A new step discards whatever Go Forward could have repeated. With five steps and position 2,
    // two steps remain and the new one becomes the third.
    lists.steps.resize(lists.position);
    lists.steps.push_back(step);
    // A step without `before` stays at `position` instead of below it, so that Go Forward finds it
    // there.
    lists.position += step.before.has_value();
  }

  void Back() {
    const ZWND view = View();
    Lists& lists = lists_[view];
    // Decrementing in the condition keeps the unsigned index from wrapping, and position 0 gives
    // no iterations. Steps without `before` belong to Go Forward alone and are skipped.
    for (size_t i = lists.position; i-- > 0;) {
      if (!lists.steps[i].before) continue;
      // Go Forward returns to the position that the user leaves now, which may come from the history.
      std::optional<Spot>& after = lists.steps[i].after;
      if (after && after->book == GetBookName(view)) after->record = GetCurrentRecord(view);
      Arrive(*lists.steps[i].before, [] { RunCommand("Go Back"); });
      // If Go Back has activated another window, this window hasn't moved, so its step must remain
      // available for the next Go Back.
      if (View() == view) lists.position = i;
      return;
    }
    ASSERT_FALSE(uikit::CmdMgr_GetState(uikit::CmdMgr_GetCommandID("Go Back")).enabled);
  }

  void Forward() {
    const ZWND view = View();
    Lists& lists = lists_[view];
    for (size_t i = lists.position; i < lists.steps.size(); ++i) {
      if (!lists.steps[i].after) continue;
      Arrive(*lists.steps[i].after, [] { RunCommand("Go Forward"); });
      // The repeated step now lies below `position`, so Go Back would undo it first.
      if (View() == view) lists.position = i + 1;
      return;
    }
    ASSERT_FALSE(uikit::CmdMgr_GetState(uikit::CmdMgr_GetCommandID("Go Forward")).enabled);
  }

  void History(size_t chosen) {
    std::vector<Spot>& history = lists_[View()].history;
    if (history.empty()) return;
    const auto entry = history.begin() + static_cast<ptrdiff_t>(chosen % history.size());
    Arrive(*entry, [&] { ShowHistory(chosen % history.size()); });
    // The chosen entry becomes the newest, so A, B, C turns into B, C, A if A is chosen. Nothing
    // is added to `steps`, so Go Back still leads to the position before the last real step.
    std::rotate(entry, entry + 1, history.end());
  }

  // Draws one record and derives a word and a destination from it, so that jumps, queries and Go
  // To all have the same expected record. For record 4, these are "word4" and "d4".
  void OneStep(std::mt19937& random) {
    const uint32_t record = random() % Book::kRecords;
    const std::string here = GetBookName(View()), book(1, static_cast<char>('a' + random() % 3));
    const std::string word = "word" + std::to_string(record), name = "d" + std::to_string(record);
    const bool hitsOnly = random() % 2;
    const std::vector<ZWND> views = ViewSite_GetViews();
    tagTAVID id{};
    // A jump link holds the ID of a destination, which must come from the infobase that is shown
    // now.
    RequireSuccess(Tav_GetDestinationIDA(TavView_GetTav(View()), name.c_str(), &id));
    // Of the 16 values, three go forward and four go back, so nearly half of the steps test the
    // lists that the others build up.
    switch (random() % 16) {
      case 0:
        return Take({here, record, {}}, false, [&] { FollowLink({{.type = LinkType::kJump, .id = id}}); });
      case 1:
        return Take({here, record, word}, false, [&] { TavView_RunQuery(View(), word, kAdvancedQuery); });
      case 2:
        return Take({here, record, word}, false, [&] {
          FollowLink({{.type = LinkType::kQuery, .query = EncodeQuery(word), .showsOnlyHits = hitsOnly}});
        });
      case 3:
        return Take({here, record, {}}, false, [&] { GoToRecord(record); });
      case 4:
        return Take({book, record, {}}, true,
                    [&] { FollowLink({{.type = LinkType::kInterJump, .locator = book, .name = name}}); });
      case 5:
        return Take({book, record, word}, true, [&] {
          FollowLink({{.type = LinkType::kInterQuery,
                       .locator = book,
                       .query = EncodeQuery(word),
                       .showsOnlyHits = hitsOnly}});
        });
      case 6:
        return History(random());
      case 7:
        // Opens at most four windows, and otherwise activates a random one, which may be the
        // current one.
        return views.size() < 4 && random() % 2 ? RunCommand("New Window")
                                                : Mdi_Activate(views[random() % views.size()]);
      case 8:
        // The last window stays open, because the next step needs a view. `void()` gives both
        // branches the same type.
        return views.size() > 1 ? RunCommand("Close") : void();
      case 9:
      case 10:
      case 11:
        return Forward();
      default:
        return Back();
    }
  }

  std::map<ZWND, Lists> lists_;
};

TEST_P(Walk, AlwaysShowsTheRightInfobase) {
  { Book a("a.tav"), b("b.tav"), c("c.tav"); }
  Start("a.tav");
  Frame_SetRecycleView(GetParam());
  // The seed is 0 unless the tests are shuffled, so ordinary runs repeat the same walk. To repeat
  // a failed shuffled run, pass its seed to GoogleTest.
  const auto seed =
      static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed()) * GTEST_FLAG_GET(shuffle);
  std::mt19937 random(seed);
  for (int step = 0; step < 150; ++step)
    ASSERT_NO_FATAL_FAILURE(OneStep(random)) << "seed " << seed << ", step " << step;
}
INSTANTIATE_TEST_SUITE_P(Recycling, Walk, testing::Bool());

TEST_F(WayBack, HistoryListsPositionsAndReportsDeletedOnes) {
  { Book book("a.tav"); }
  Start("a.tav");
  tagTAVID id{};
  RequireSuccess(Tav_GetDestinationIDA(TavView_GetTav(View()), "d2", &id));
  RequireSuccess(Tav_WritePropertyA(TavView_GetTav(View()), nullptr, 0, "TTL", "Title", 5));
  FollowLink({{.type = LinkType::kJump, .id = id}});
  // The history is expected to show this query as "word1", without the prefix in brackets.
  TavView_RunQuery(View(), "[CQC:Brixa Advanced Query Component]word1", kAdvancedQuery);
  FollowLink({{.type = LinkType::kWeb, .text = "http://a.example"}});
  GoToRecord(4);
  ExpectDialog(kHistoryDialog, [](ZWND dialog) {
    std::vector<std::string> rows;
    for (int i = 0; i < List_Count(dialog, 186); ++i)
      rows.push_back(List_Text(dialog, 186, i, 0) + "|" + List_Text(dialog, 186, i, 1) + "|" +
                     List_Text(dialog, 186, i, 2));
    EXPECT_THAT(rows, ElementsAre("Jump|d2|Title", "Query|word1|Title", "Web|http://a.example|Title",
                                  "Go To|Record 5|Title"));
    ClickControl(dialog, kIdCancel);
  });
  RunCommand("Show History");
  ShowHistory(2);
  // The web link has been opened twice: once by FollowLink and once from row 2 of the history.
  EXPECT_EQ(programs_.TakeCalls().size(), 2);

  // The entry remains in the history after its destination is gone, so choosing it must give a
  // message.
  RequireSuccess(Tav_RemoveDestinationA(TavView_GetTav(View()), "d2"));
  ExpectMessageBox();
  ShowHistory(0);
  EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(msg::kCannotShowPlaceAgain, "bqrenu4"));
}

TEST_F(WayBack, GoToAcceptsOnlyExistingPositionsAndCancelChangesNothing) {
  { Book book("a.tav"); }
  Start("a.tav");
  FollowLink({{.type = LinkType::kQuery, .query = EncodeQuery("word4"), .showsOnlyHits = true}});
  ExpectDialog(kGoToDialog, [](ZWND dialog) {
    // "word4" is in record 4, the fifth of six. The dialog counts all records, although the view
    // shows only the hit.
    EXPECT_EQ(Dlg_Text(dialog, 100) + " of " + Dlg_Text(dialog, 132), "5 of 6");
    // Covers both sides of the range 1 to 6, trailing characters and a number that exceeds 32
    // bits. The valid "6" comes last, so the button must also become enabled again.
    for (const char* number : {"0", "7", "2x", "99999999999", "6"}) {
      TypeInto(dialog, 100, number);
      EXPECT_EQ(Dlg_IsEnabled(dialog, kIdOk), number == std::string("6")) << number;
    }
    ClickControl(dialog, kIdCancel);
  });
  RunCommand("Go To");
  EXPECT_EQ(Document_GetViewRecords(Text()), DOCUMENT_VIEW_HITS);

  ExpectDialog(kGoToDialog, [](ZWND dialog) {
    // Types without choosing a field first, so the focus must start in the one for names. One of
    // the TAV_NAME_SIZE characters must be refused, which leaves room for the terminating null.
    TypeCharacters(std::string(TAV_NAME_SIZE, 'x'));
    EXPECT_EQ(Dlg_Text(dialog, 175).size(), TAV_NAME_SIZE - 1);
    ExpectMessageBox();
    PressAndReleaseKey(VK_RETURN);
    // The dialog has stayed open after the message, and this text must replace the rejected name
    // rather than extend it.
    TypeCharacters("d1");
    PressAndReleaseKey(VK_RETURN);
    EXPECT_FALSE(Wnd_IsVisible(dialog));
  });
  RunCommand("Go To");
  EXPECT_EQ(DescribePosition(), "a 1 word4");
  RunCommand("Go Back");
  EXPECT_EQ(DescribePosition(), "a 4 word4");
  // Record 1 isn't a hit for "word4", so Go To had to show all records. Go Back restores the
  // record and the query, but not the restriction to hits.
  EXPECT_EQ(Document_GetViewRecords(Text()), DOCUMENT_VIEW_ALL);
}

TEST_F(WayBack, GoToHidesGeneratedDestinationNames) {
  {
    Book book("a.tav");
    for (const char* name :
         {"#5e91acd3-0a1b-4c2d-8e3f-0123456789ab", "b.html-86c3f4bae464a014#there", "c#4-1"})
      book.AddDestination(name);
  }
  Start("a.tav");
  ExpectDialog(kGoToDialog, [](ZWND dialog) {
    // Alphabetically, the two generated names come before "c#4-1", and "d0" to "d5" come after it.
    // A "#" within a name isn't enough to hide it.
    EXPECT_EQ(Dlg_Text(dialog, 175), "c#4-1");
    ClickControl(dialog, 220);
    TypeCharacters("3");
    EXPECT_EQ(Dlg_Text(dialog, 100), "3") << "who chooses a number types it at once";
    ClickControl(dialog, kIdCancel);
  });
  RunCommand("Go To");
}

TEST_F(WayBack, DistinguishesEditionsAndCopiesWithTheSameName) {
  for (const char* folder : {"2023", "2024", "copy"}) std::filesystem::create_directory(folder);
  { Book old("2023/law.tav"), current("2024/law.tav"); }
  // The copy has the same infobase ID as the 2023 edition, so only the path tells them apart.
  std::filesystem::copy("2023/law.tav", "copy");
  const auto shown = [this] {
    return std::filesystem::path(GetLocator(TavView_GetTav(View())))
        .lexically_relative(currentFolder_)
        .string();
  };
  const auto follow = [](const std::string& locator, const tagTAVID& id) {
    return FollowLink({{.type = LinkType::kInterJump, .infobaseId = id, .locator = locator, .name = "d2"}});
  };
  Start("2023/law.tav");
  const tagTAVID own = TavView_GetViewData(View())->infobaseId;
  for (const bool recycle : {false, true}) {
    SCOPED_TRACE(recycle);
    Frame_SetRecycleView(recycle);
    // The path is relative to the folder of the infobase that contains the link, and uses Windows
    // separators.
    ASSERT_TRUE(follow("..\\2024\\law.tav", {}));
    EXPECT_EQ(shown(), "2024/law.tav");
    RunCommand("Go Back");
    EXPECT_EQ(shown(), "2023/law.tav");
    // The ID also matches the infobase that is already shown, but the link must open the copy that
    // its path names.
    ASSERT_TRUE(follow(currentFolder_ + "/copy/law.tav", own));
    EXPECT_EQ(shown(), "copy/law.tav");
    RunCommand("Go Back");
    EXPECT_EQ(shown(), "2023/law.tav");
    RunCommand("Go Forward");
    EXPECT_EQ(shown(), "copy/law.tav");
    RunCommand("Go Back");

    // This is the path that the same folders would have on Windows.
    ASSERT_TRUE(follow("C:\\Law\\2024\\law.tav", own));
    // The ID belongs to the 2023 edition, but the folder in the path decides.
    EXPECT_EQ(shown(), "2024/law.tav");
    RunCommand("Go Back");
  }
}

TEST_F(WayBack, LinksFromAndToInfobasesWithNotes) {
  { Book one("one.tav"), two("two.tav"); }
  std::filesystem::create_directory("notes");
  Start("one.tav");
  const ZWND withoutNotes = View();
  // Creates a shadow infobase for notes on the named infobase. The master must be open while the
  // shadow is created, and its own view is closed afterwards.
  const auto addNotes = [](const std::string& name) {
    const ZWND master = TavView_Open(name + ".tav");
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    options.flags = TAVCREATE_SHADOW;
    options.master = TavView_GetTav(master);
    const ZWND notes = TavView_Create("notes/" + name + ".sdw", options, false, false);
    TavView_Close(master, false);
    return notes;
  };
  const auto follow = [](const std::string& locator) {
    EXPECT_TRUE(FollowLink({{.type = LinkType::kInterJump, .locator = locator, .name = "d2"}}));
    return std::filesystem::path(GetLocator(TavView_GetTav(View()))).filename();
  };
  const ZWND notes = addNotes("two");
  Mdi_Activate(addNotes("one"));
  // The link names the infobase itself, but its notes are open and take precedence.
  EXPECT_EQ(follow("two.tav"), "two.sdw");
  EXPECT_EQ(DescribePosition(), "two 2");
  TavView_Close(notes, false);
  EXPECT_EQ(follow("two.tav"), "two.tav");

  // This link has closed the notes on the other book, although a window still shows this book.
  EXPECT_EQ(follow("one.tav"), "one.sdw");
  TavView_Close(withoutNotes, false);
  EXPECT_EQ(follow("two"), "two.sdw") << "names without an extension also mean the notes";
  ASSERT_TRUE(TavView_Open(View(), "one.tav"));
  EXPECT_EQ(follow("two.tav"), "two.tav");
  EXPECT_EQ(follow("one.tav"), "one.tav") << "the notes weren't shown last";
}

TEST_F(WayBack, GoForwardReturnsToTheLastPosition) {
  { Book book("a.tav"); }
  Start("a.tav");
  GoToRecord(2);
  // Moves to record 4 without a step of its own. Go Forward must return here and not to record 2,
  // where Go To led.
  RequireSuccess(Document_SetSelection(Text(), 4, 0, 4, 0));
  RunCommand("Go Back");
  EXPECT_EQ(DescribePosition(), "a 0");
  RunCommand("Go Forward");
  EXPECT_EQ(DescribePosition(), "a 4");
}

TEST_F(WayBack, GoForwardReturnsToTheLastPositionAfterGoBackHasActivatedAnotherWindow) {
  { Book a("a.tav"), b("b.tav"); }
  Start("a.tav");
  Frame_SetRecycleView(true);
  const ZWND view = View();
  ASSERT_TRUE(FollowLink({{.type = LinkType::kInterJump, .locator = "b", .name = "d2"}}));
  // `view` now shows "b", so Go Back would have to open "a" again. This second window already
  // shows "a" and is activated instead.
  const ZWND other = TavView_Open("a.tav");
  Mdi_Activate(view);
  RunCommand("Go Back");
  ASSERT_EQ(View(), other);
  TavView_Close(other, false);
  ASSERT_EQ(DescribePosition(), "b 2");
  // The first Go Back left the step in place, so it can be undone again. Go Forward must then
  // return to record 4, where the window was left the second time, and not to record 2.
  RequireSuccess(Document_SetSelection(Text(), 4, 0, 4, 0));
  RunCommand("Go Back");
  EXPECT_EQ(DescribePosition(), "a 0");
  RunCommand("Go Forward");
  EXPECT_EQ(DescribePosition(), "b 4");
}

TEST_F(WayBack, GoForwardShowsRecordsThatTheRepeatedQueryDoesNotFind) {
  { Book book("a.tav"); }
  Start("a.tav");
  for (const char* word : {"word3", "word1"})
    FollowLink({{.type = LinkType::kQuery, .query = EncodeQuery(word), .showsOnlyHits = true}});
  ShowHistory(0);
  ASSERT_EQ(DescribePosition(), "a 3 word3");
  // Go Back stores record 3 in the step whose query is "word1". Record 3 isn't a hit for it, so Go
  // Forward has to show more than the hits.
  RunCommand("Go Back");
  RunCommand("Go Forward");
  EXPECT_EQ(DescribePosition(), "a 3 word1");
}

TEST_F(WayBack, ShowsTheSameLinesAfterZooming) {
  std::string words;
  // A single record with 4000 words of five characters each, so that the record number alone can't
  // restore the position.
  for (int i = 1000; i < 5000; ++i) words += "w" + std::to_string(i) + " ";
  Book("a.tav").SetRecords({words});
  Start("a.tav");
  Document_VScroll(Text(), SB_THUMBPOSITION, DOCUMENT_SCROLL_RANGE / 2);
  const auto getTopLine = [] { return GetPaintedTexts(Text()).front(); };
  const std::string before = getTopLine(), word = before.substr(before.find('w'), 5);
  TavView_RunQuery(View(), "w1000", kAdvancedQuery);
  ASSERT_THAT(getTopLine(), HasSubstr("w1000"));
  // Doubling the zoom breaks the lines at other places. The test therefore looks for the first
  // word of the former top line and not for the same line.
  Document_SetZoom(Text(), 2 * Document_GetZoom(Text()));
  RunCommand("Go Back");
  EXPECT_THAT(getTopLine(), HasSubstr(word));
}

TEST_F(WayBack, FollowsLinksWithTheKeyboard) {
  {
    Book book("a.tav");
    book.AddLinks({{{.type = LinkType::kJump, .id = book.names["d2"]}}});
  }
  Start("a.tav");
  RunCommand("Previous Link");
  // There is no link before the start. CountBeeps returns the total so far, so each expected
  // number is one higher than the last.
  EXPECT_EQ(CountBeeps(), 1);
  // The document must not treat Ctrl+Enter like Enter, which would insert a paragraph.
  PressAndReleaseKey(VK_RETURN, kCtrlModifier);
  EXPECT_EQ(CountBeeps(), 2);
  EXPECT_EQ(Document_IsRecordDirty(Text()), 0);
  RunCommand("Next Link");
  EXPECT_EQ(DescribePosition(), "a 6");
  // No link follows, so the reader beeps, but the current link stays selected and Ctrl+Enter can
  // follow it.
  RunCommand("Next Link");
  EXPECT_EQ(CountBeeps(), 3);
  PressAndReleaseKey(VK_RETURN, kCtrlModifier);
  EXPECT_EQ(DescribePosition(), "a 2");
}

}  // namespace
}  // namespace reader::test
