/*
 * Tests rows and their viewport on a small book. The random tests change the book or the settings
 * step by step and compare the long-lived view with rows that have just been read, so that
 * anything not updated shows up as a difference. Their seeds are fixed, which makes a failing step
 * repeatable. Several other tests build a few records and compare the lines, written out by
 * `GetLineTexts`, with literal text. The last test needs no rows: it compares the check boxes
 * before and after they are restored.
 */
#include <gmock/gmock.h>

#include "controls/rows/list_viewport.h"
#include "controls/rows/record_and_heading_lookup.h"
#include "controls/rows/search_hit_rows.h"
#include "controls/rows/table_of_contents_check_boxes.h"
#include "controls/rows/table_of_contents_rows.h"
#include "controls/rows/test_book.h"
#include "platform/test_folder.h"
#include "uikit/base/locale_resources.h"

namespace controls {
namespace {

using testing::ElementsAre;

const char* const kQueries[] = {
    "", "oak", "ash", "[and:oak ash]", "[not:oak]", "nothing", "[rank,20:[sum:oak ash]]"};

class RowsTest : public platform::TestFolder {
 protected:
  RowsTest() { uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, "Zrc%s%s"); }

  // The book must contain records, because the first two choices take a remainder by their number.
  // Saving is a choice of its own, so a query may also directly follow a change.
  void ChangeRecordsOrQuery(std::mt19937& random) {
    const uint32_t choice = random() % 4;
    if (choice == 0) book_.Remove(random() % book_.records.size());
    if (choice == 1) book_.AddRandomRecord(random, random() % 4, random() % book_.records.size());
    if (choice == 2) book_.Save();
    if (choice == 3) book_.RunQuery(kQueries[random() % std::size(kQueries)]);
  }

  TestBook book_;
};

// The ranges include edge cases: a record beyond the last one, both ends of the scroll bar, and
// the height 0, after which `ExpectShows` still needs a line if the page has any.
void MoveAtRandom(ListViewport& view, std::mt19937& random) {
  const uint32_t choice = random() % 4;
  // The cast comes before the subtraction, because 3 - 10 would wrap around in the generator's
  // unsigned type.
  if (choice == 0) view.MoveByLines(static_cast<int32_t>(random() % 21) - 10);
  if (choice == 1) view.GoTo(random() % 60);
  if (choice == 2) view.SetScrollPosition(random() % 101, 100);
  if (choice == 3) view.SetHeight(random() % 15);
}

// Checks that the lines fill the window, include the current line, and are the same as in `fresh`, which has
// just read the same page.
void ExpectShows(ListViewport& view, RecordRowCache& fresh) {
  // `Count` and `GetRow` don't process a pending change themselves.
  fresh.Update();
  std::vector<std::pair<LinePosition, ContentsOrHitLine>> all, shown;
  for (uint32_t record = 0; record < fresh.Count(); ++record) {
    const auto row = fresh.GetRow(record);
    for (uint32_t line = 0; line < row->lines.size(); ++line)
      all.push_back({{record, line}, row->lines[line]});
  }
  for (const VisibleLine& line : view.GetVisibleLines(view.Height())) shown.push_back({line.position, *line});
  // With a height of 5, a page of 12 lines must show 5 of them, and a page of 3 lines must show 3.
  ASSERT_EQ(shown.size(), std::min<size_t>(view.Height(), all.size()));
  // An empty page has no current line, and searching for nothing would return an empty range.
  if (all.empty()) return;
  // The shown lines must occur in `all` as one unbroken run, with the same positions and contents.
  ASSERT_FALSE(std::ranges::search(all, shown).empty());
  ASSERT_EQ(shown.at(view.GetState().current).first, view.Current()->position);
}

std::vector<std::string> GetLineTexts(RecordRowCache& rows) {
  std::vector<std::string> texts;
  ListViewport view(rows);
  // Makes the new view read the page again, even if an earlier view has already consumed the
  // change.
  rows.MarkStale();
  for (const VisibleLine& line : view.GetVisibleLines(100)) {
    std::string text = line->marked.text;
    // Goes from the last hit to the first, and inserts the end before the start, so that the
    // remaining offsets stay valid. For a hit from 4 to 7 in "The oak", ">" is inserted at 7 and
    // then "<" at 4, which gives "The <oak>".
    for (auto hit = line->marked.hits.rbegin(); hit != line->marked.hits.rend(); ++hit) {
      text.insert(hit->end, ">").insert(hit->start, "<");
    }
    for (const std::string& cell : line->cells) text += cell + "|";
    // Depth 2 gives one space. The depth must be at least 1, or the subtraction would wrap around.
    texts.push_back(std::string(line->depth - 1, ' ') + text);
  }
  return texts;
}

TEST_F(RowsTest, KeepsPositionWhenShownDuringSave) {
  std::mt19937 random(3);
  book_.AddRandomRecords(random, 90);
  TableOfContentsRows rows;
  ListViewport view(rows);
  rows.BindPage(book_.NewPage(rows.Description()));
  view.SetHeight(5);
  view.GoTo(3);
  book_.Remove(book_.records.size() - 1);
  // Runs in the middle of the save. As long as the infobase can't be read, `Update` leaves the
  // change pending, so the view still has its old lines and its position.
  const TavProgressProc show = [](void* view, uint32_t, const char*) -> int {
    return !static_cast<ListViewport*>(view)->GetVisibleLines(5).empty();
  };
  // Leaves a change pending when the save begins, so the view has a reason to update during it.
  rows.MarkStale();
  ASSERT_EQ(Tav_CommitA(book_.infobase, show, &view), TAV_OK) << Tav_GetErrorA();
  EXPECT_EQ(view.CurrentRecord(), 3u);
}

TEST_F(RowsTest, ContentsEqualNewlyReadPage) {
  std::mt19937 random(3);
  book_.AddRandomRecords(random, 90);
  TableOfContentsRows rows;
  ListViewport view(rows);
  rows.BindPage(book_.NewPage(rows.Description()));
  for (int step = 0; step < 600; ++step) {
    SCOPED_TRACE(step);
    const std::optional<VisibleLine> before = view.Current();
    const uint32_t choice = random() % 10;
    const bool onHeading = before && !(*before)->isContext;
    if (choice < 3 && onHeading) rows.Open(before->position.record, choice == 0);
    if (choice == 3 && onHeading) rows.Close(before->position.record);
    if (choice == 4 && onHeading) rows.SetChecked(before->position.record, random() % 2);
    if (choice == 5) {
      const auto coin = [&] { return random() % 2 == 0; };
      rows.SetOptions(
          {coin(), coin(), coin(), coin(), coin() ? 2u : 0u, 1 + static_cast<uint32_t>(random() % 3)});
    }
    if (choice > 5) ChangeRecordsOrQuery(random);
    // If the page still shows the record, the view must stay on it, even if its index has changed.
    // `before` keeps the old row alive for this comparison.
    if (before && FindRecordIndex(rows.Page(), before->row->id)) {
      ASSERT_EQ(view.Current()->row->id, before->row->id);
    }
    // The first pass checks the view after the change, the second after a move. The second move is
    // checked in the next step, together with the next change.
    for (int moves = 0; moves < 2; ++moves) {
      TableOfContentsRows fresh;
      // The options are set while there is no page yet, so they can't change the description of
      // the page, which `rows` uses too.
      fresh.SetOptions(rows.Options());
      fresh.BindPage(rows.Page());
      ASSERT_NO_FATAL_FAILURE(ExpectShows(view, fresh));
      MoveAtRandom(view, random);
    }
  }
}

TEST_F(RowsTest, HitListEqualsNewPage) {
  std::mt19937 random(4);
  book_.AddRandomRecords(random, 70);
  SearchHitRows rows;
  ListViewport view(rows);
  rows.BindPage(book_.NewPage(rows.Description()));
  for (int step = 0; step < 300; ++step) {
    SCOPED_TRACE(step);
    const uint32_t choice = random() % 6;
    if (choice == 0) {
      std::vector<tagHITLISTCOLUMN> columns(random() % 4);
      for (tagHITLISTCOLUMN& column : columns)
        column = {0, 50, static_cast<uint32_t>(random() % 5), book_.year};
      rows.SetColumns(columns);
    }
    if (choice == 1) rows.SetContextWords(random() % 3);
    if (choice == 2 && !rows.Columns().empty()) {
      rows.SetSorting(rows.MaxRecords(), rows.GetKeysAfterClick(random() % rows.Columns().size()));
      // A new sort order must take the view back to the first record.
      ASSERT_EQ(view.CurrentRecord(), 0u);
    }
    if (choice > 2) ChangeRecordsOrQuery(random);
    SearchHitRows fresh;
    fresh.SetColumns(rows.Columns());
    fresh.SetContextWords(rows.ContextWords());
    fresh.SetSorting(rows.MaxRecords(), rows.Keys());
    // The description depends on the settings, so all of them must be set before the page is
    // created.
    fresh.BindPage(book_.NewPage(fresh.Description()));
    ASSERT_NO_FATAL_FAILURE(ExpectShows(view, fresh));
    // Otherwise, each step would leave a page behind. The removal must also make `fresh` forget
    // its page.
    Tav_RemovePage(fresh.Page());
    ASSERT_EQ(fresh.Page(), nullptr);
    MoveAtRandom(view, random);
  }
}

TEST_F(RowsTest, ShowsContextBelowHeadingAndSelectsHeadingAfterCollapsing) {
  book_.Add(1, "Trees");
  const tagTAVID oak = book_.Add(2, "The oak");
  book_.Add(TestBook::kText, "one two oak three four");
  book_.Add(1, "Shrubs");
  book_.Save();
  TableOfContentsRows rows;
  EXPECT_EQ(rows.Description(), "[include:[toc,1][branchinfo][heading]]");
  rows.SetOptions({.contextWords = 1, .depth = 2});
  rows.BindPage(book_.NewPage(rows.Description()));
  book_.RunQuery("oak");
  // The context has one word on each side of the hit. Its line is one level below the heading at
  // depth 2, hence the two spaces.
  EXPECT_THAT(GetLineTexts(rows),
              ElementsAre("Trees", " The oak", "  The <oak>", "  two <oak> three", "Shrubs"));
  rows.SetOptions({.contextWords = 1});  // the hits' own headings are in a collapsed branch
  EXPECT_THAT(GetLineTexts(rows), ElementsAre("Trees", " The <oak>", " two <oak> three", "Shrubs"));
  rows.SetOptions({.contextWords = 1, .depth = 2});
  book_.RunQuery("[not:four]");  // finds records that contain no words to highlight
  EXPECT_THAT(GetLineTexts(rows), ElementsAre("Trees", " The oak", "Shrubs"));

  ListViewport view(rows);
  rows.SetOptions({});
  rows.ExpandToRecord(oak);
  view.GoTo(1);
  rows.SetOptions({.hitCounts = true});
  // The new options collapse the branch and hide "The oak", so the heading before it becomes the
  // current one.
  EXPECT_EQ(view.Current().value()->marked.text, "Trees");
  // The query is still `[not:four]`. In this branch, it finds "Trees" and "The oak", but not the
  // text, which contains "four".
  EXPECT_EQ(view.Current().value()->hitCount, 2u);
}

TEST_F(RowsTest, StartsWithFirstLevelThatHasHeadings) {
  TableOfContentsRows rows;
  rows.BindPage(book_.NewPage(rows.Description()));
  EXPECT_THAT(GetLineTexts(rows), ElementsAre());
  EXPECT_EQ(rows.Options().depth, 1u);
  book_.Add(2, "The oak");
  book_.Add(3, "Its leaves");
  book_.Save();
  // No heading has level 1, so the contents start at level 2, which gives one space. "Its leaves"
  // is a level deeper and stays hidden.
  rows.SetOptions({});
  EXPECT_THAT(GetLineTexts(rows), ElementsAre(" The oak"));
}

TEST_F(RowsTest, FormatsFirstValueOfFieldsAndIgnoresDeletedFields) {
  book_.Add(TestBook::kText, "oak",
            {{book_.date, "March 4, 21"}, {book_.time, "0:05"}, {book_.date, "1/1/1999"}});
  book_.Add(TestBook::kText, "oak", {{book_.date, "some day"}});
  book_.Save();
  SearchHitRows rows;
  const tagHITLISTCOLUMN columns[] = {{0, 9, HITLIST_COLUMN_FIELD, book_.year},
                                      {0, 9, HITLIST_COLUMN_FIELD, book_.date},
                                      {0, 9, HITLIST_COLUMN_FIELD, book_.time}};
  rows.SetColumns(columns);
  rows.BindPage(book_.NewPage(rows.Description()));
  book_.RunQuery("oak");
  // The first bar ends the empty cell for the year. The first record has two dates, of which only
  // the first one is shown.
  EXPECT_THAT(GetLineTexts(rows), ElementsAre("|March 4, 21|0:05|", "|some day||"));

  TestBook::ExpectSuccess(Tav_RemoveFieldA(book_.infobase, "Year"));
  // Sorts by the column whose field has just been removed, which must not fail.
  rows.SetSorting(1000, rows.GetKeysAfterClick(0));
  rows.SetAppliesFieldFormats(true);
  book_.Save();
  // "some day" can't be read as a date, so it stays as it was entered.
  EXPECT_THAT(GetLineTexts(rows), ElementsAre("|3/4/21|12:05 am|", "|some day||"));
  EXPECT_EQ(rows.GetColumnTitle(0), "Field");
  EXPECT_EQ(rows.GetColumnTitle(1), "Date");

  const std::string description = rows.Description();
  // After the page has rejected the sorting, the old settings must be back, so the description is
  // the same as before.
  EXPECT_ANY_THROW(rows.SetSorting(-5, {}));
  EXPECT_EQ(rows.Description(), description);
}

TEST_F(RowsTest, ShowsOnlyContextBelowPartition) {
  book_.Add(1, "Trees");
  book_.Add(TestBook::kText, "one two oak three four");
  book_.Save();
  TestBook::ExpectSuccess(Tav_SetDefPartitionID(book_.infobase, &book_.levels[0]));
  SearchHitRows rows;
  rows.SetColumns(std::array{tagHITLISTCOLUMN{0, 9, HITLIST_COLUMN_RELEVANCE},
                             tagHITLISTCOLUMN{0, 9, HITLIST_COLUMN_PARTITION}});
  rows.SetContextWords(1);
  rows.BindPage(book_.NewPage(rows.Description()));
  book_.RunQuery("oak");
  // The first bar ends the empty relevance cell. The context line has neither cells nor
  // indentation.
  EXPECT_THAT(GetLineTexts(rows), ElementsAre("|Trees|", "two <oak> three"));
}

TEST_F(RowsTest, RestoresChecksOfAllRecords) {
  std::mt19937 random(5);
  book_.AddRandomRecords(random, 80);
  tagTAVPAGE *headings = book_.NewPage("[include:[toc,3]]"),
             *checked = book_.NewPage("[include:[toctagged]]");
  // Returns one flag for each record in the order of the book, so two results can be compared
  // directly.
  const auto checkedRecords = [&] {
    std::vector<bool> flags;
    for (const tagTAVID& record : book_.records)
      flags.push_back(FindRecordIndex(checked, record).has_value());
    return flags;
  };
  for (int step = 0; step < 60; ++step) {
    // Every tenth step changes all branches at once, the others only the branch of a random
    // heading.
    const uint32_t index =
        step % 10 ? random() % GetPageCounts(headings).view : TableOfContentsRows::kAllBranches;
    TestBook::ExpectSuccess(Tav_TagChildren(headings, index, random() % 2));
    const std::vector<bool> before = checkedRecords();
    // The checks must be read before the next call overwrites them in all branches. That call
    // alternates between 0 and 1, so restoring has to work from both states.
    const std::vector<tagTOCCHECK> changes = ReadChecks(book_.binder);
    TestBook::ExpectSuccess(Tav_TagChildren(headings, TableOfContentsRows::kAllBranches, step % 2));
    ApplyChecks(book_.binder, changes);
    ASSERT_EQ(checkedRecords(), before) << step;
  }
}

}  // namespace
}  // namespace controls
