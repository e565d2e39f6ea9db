// Tests commands that go to search hits, links, destinations and bookmarks.
#include "common/test_message_matching.h"
#include "controls/document/tests/document_test.h"
#include "controls/document/view/strings.enu.h"

namespace document {
namespace {

using common::HasMessage;

// A position is written as record:offset, and a paragraph break counts as one character. In "big
// cat and big cat{p}a big cat", the second paragraph starts at 20, so its hit is at 22.
class Hits : public DocumentTest {
 protected:
  // Calls `step` until it fails, and returns the positions of the caret after each call. Checks that
  // `hasNext` always predicts the result of `step`.
  Texts Walk(int32_t (*step)(ZWND), int32_t (*hasNext)(ZWND) = nullptr) {
    Texts places;
    // The limit ends the loop if a command keeps succeeding, for example by going back and forth
    // between two hits.
    while (places.size() < 20) {
      // The prediction must be taken before the step, which moves the caret. The call that fails
      // is compared too, so `hasNext` must also be right at the last hit.
      const bool isForetold = hasNext && hasNext(window_);
      const bool hasMoved = step(window_) == 0;
      EXPECT_TRUE(!hasNext || isForetold == hasMoved) << "at " << DescribeCaret();
      if (!hasMoved) break;
      places.push_back(DescribeCaret());
    }
    return places;
  }
};

TEST_F(Hits, AreVisitedInBothDirections) {
  Texts records = MakeNumberedRecords(100);
  records[3] = "big {char bold=1}cat{char} and big cat{p}a big cat";
  records[50] = "a big cat";
  records[70] = "see {popup a big cat}this{/link}{p}{note my big cat}and this";
  ShowRecords(records);
  // Without a query there are no hits, and the command fails with a message.
  EXPECT_EQ(Document_FirstHit(window_), 1);
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kNoMoreHits, "zrcenu4"));
  Sample().RunQuery("[orderedprox,0:big cat]");
  EXPECT_THAT(Walk(Document_NextHit, Document_IsNextHit),
              ElementsAre("3:0", "3:12", "3:22", "50:2", "70:4", "70:9"));
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_HITLINK),
              ElementsAre("link Popup 64,48,104,64 1", "note Popup 24,48,104,64 1"));
  // The walk starts at the last hit, the one in the note, and doesn't visit it again. So there is
  // only one event, for the popup link, and its last number is 0 instead of 1.
  EXPECT_THAT(Walk(Document_PrevHit, Document_IsPrevHit), ElementsAre("70:4", "50:2", "3:22", "3:12", "3:0"));
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_HITLINK), ElementsAre("link Popup 64,48,104,64 0"));

  // The hits of a record are counted from 1.
  Document_GotoRecordHit(window_, 3, 2);
  EXPECT_EQ(DescribeCaret(), "3:12");
  // Record 50 has only one hit. Asking for the second one leads to the start of the record, not to
  // the hit at 50:2.
  Document_GotoRecordHit(window_, 50, 2);
  EXPECT_EQ(DescribeCaret(), "50:0");
  Sample().RunQuery("r20");
  // The last hit is entered at its end, here after the three characters of "r20", but the first
  // hit at its start.
  Document_LastHit(window_);
  EXPECT_EQ(DescribeCaret(), "20:3");
  Document_FirstHit(window_);
  EXPECT_EQ(DescribeCaret(), "20:0");
  EXPECT_EQ(Document_GetTopVisibleRecord(window_), 20u);
}

// The current hit is painted with the text color and the page color swapped, or in yellow on a dark
// background.
TEST_F(Hits, CurrentHitIsEmphasized) {
  const auto black = [this] {
    Texts fills;
    for (const std::string& each : GetPaintedLines(window_))
      if (each.starts_with("fill ") && each.ends_with(" #000000")) fills.push_back(each);
    return fills;
  };
  ShowRecords({"a cat, a cat{p}{popup a cat}this{/link}"});
  EXPECT_THAT(black(), IsEmpty());
  Sample().RunQuery("cat");
  Document_FirstHit(window_);
  EXPECT_THAT(black(), ElementsAre("fill 44,0,74,16 #000000"));
  Document_NextHit(window_);
  EXPECT_THAT(black(), ElementsAre("fill 114,0,144,16 #000000"));
  Document_NextHit(window_);
  // This hit is in the popup text, which isn't visible, so the whole link text "this" is
  // emphasized in its place.
  EXPECT_THAT(black(), ElementsAre("fill 24,16,64,32 #000000"));
  Document_LastHit(window_);
  Document_PrevHit(window_);
  EXPECT_THAT(black(), ElementsAre("fill 114,0,144,16 #000000"));
  // Selecting other text ends the emphasis, even though the selection contains a hit.
  Select(0, 9);
  EXPECT_THAT(black(), IsEmpty());
  ShowRecords({"{para shade=0}a cat"});
  Sample().RunQuery("cat");
  Document_FirstHit(window_);
  EXPECT_THAT(GetPaintedLines(window_), testing::IsSupersetOf({"fill 44,0,74,16 #ffff00",
                                                               "text 24,12 a  [#ffffff]", "text 44,12 cat"}));
}

TEST_F(Hits, CanBeInLinkTextAndInLinkContent) {
  Sample().AddDestination("Zoo");
  ShowRecords(
      {"a {popup big cat}big cat or big cat{/link} or big {link Jump Zoo}cat{/link} or "
       "{popup big cat}two{/link}"});
  Sample().RunQuery("[orderedprox,0:big cat]");
  // The popup text of the first link has a hit too, but its place is the start of the link, where
  // the link text also has one. Both are a single stop at 0:2.
  EXPECT_THAT(Walk(Document_NextHit, Document_IsNextHit), ElementsAre("0:2", "0:13", "0:24", "0:35"));
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_HITLINK), testing::SizeIs(2));
  EXPECT_THAT(Walk(Document_PrevHit, Document_IsPrevHit), ElementsAre("0:24", "0:13", "0:2"));
  // Drops the events from walking back, so that the last check counts only those from the loop.
  TakeEvents(DOCUMENT_EVENT_HITLINK);
  // The hits in popup texts come after all others.
  for (const auto& [hit, caret] : {std::pair(3u, "0:24"), {4u, "0:2"}, {5u, "0:35"}, {6u, "0:0"}}) {
    // Hits 1 to 3 are in the text, at 2, 13 and 24, and hits 4 and 5 in the two popup texts. There
    // is no sixth, so the caret goes to the start of the record.
    Document_GotoRecordHit(window_, 0, hit);
    EXPECT_EQ(DescribeCaret(), caret);
  }
  EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_HITLINK), testing::SizeIs(2));
}

TEST_F(Hits, NextHitIsSearchedFromVisibleText) {
  std::string book = "cat";
  // Puts "cat" in paragraphs 0, 100 and 200. Each paragraph takes 4 characters with its break, so
  // these are at 0, 400 and 800. From the middle of the text, the next hit is the one at 800,
  // although 400 is the next after the caret.
  for (int i = 1; i < 300; ++i) book += i % 100 ? "{p}dog" : "{p}cat";
  ShowRecords({book});
  Sample().RunQuery("cat");
  ScrollToThumb(DOCUMENT_SCROLL_RANGE / 2);
  Document_NextHit(window_);
  EXPECT_EQ(DescribeCaret(), "0:800");
}

TEST_F(Hits, AreSkippedIfNotInPage) {
  Texts records = MakeNumberedRecords(20);
  for (const int index : {2, 5, 6, 9, 15}) records[index] = "a cat";
  ShowRecords(records);
  Sample().RunQuery("cat");
  for (const uint32_t index : {0, 2, 3, 7, 9, 10, 16})
    RequireSuccess(Tav_TagRecord(Sample().page, 1, index, 1));
  Document_SetViewRecords(window_, DOCUMENT_VIEW_TAGGED);
  SetCaret(0, 0);
  // Only records 2 and 9 are both tagged and hits. In the view of tagged records, they have the
  // indexes 1 and 4.
  EXPECT_THAT(Walk(Document_NextHit, Document_IsNextHit), ElementsAre("1:2", "4:2"));
  EXPECT_THAT(Walk(Document_PrevHit, Document_IsPrevHit), ElementsAre("1:2"));
  Document_LastHit(window_);
  EXPECT_EQ(DescribeCaret(), "4:5");
  // The only hit is in a record that isn't tagged, so there is none to go to.
  Sample().RunQuery("r19");
  EXPECT_EQ(Document_FirstHit(window_), 1);
}

TEST_F(Hits, AreVisitedInOrderOfSortedView) {
  ShowRecords({"a cat among many other words that say nothing", "dog", "cat cat", "one cat here"});
  Sample().RunQuery("[rank,10:[sum:cat]]");
  Document_SetViewRecords(window_, DOCUMENT_VIEW_HITS_SORTED);
  Document_FirstHit(window_);
  EXPECT_EQ(DescribeCaret(), "0:0");
  // "cat cat" comes first in this view. The test leaves open which of the other two records is
  // more relevant, so it doesn't check their offsets.
  EXPECT_THAT(Walk(Document_NextHit, Document_IsNextHit),
              ElementsAre("0:4", testing::StartsWith("1:"), testing::StartsWith("2:")));
  EXPECT_THAT(Walk(Document_PrevHit, Document_IsPrevHit),
              ElementsAre(testing::StartsWith("1:"), "0:4", "0:0"));
}

TEST_F(Hits, AreNotSkippedAfterScrollingOrClicking) {
  Texts records = MakeNumberedRecords(60);
  records[5] = "one cat among many other words";
  records[40] = "cat cat cat";
  records[50] = "a cat and a cat";
  ShowRecords(records);
  Sample().RunQuery("[rank,10:[sum:cat]]");
  Document_FirstHit(window_);
  // The view isn't sorted, but the hits are still visited by relevance, so record 40 comes before
  // record 5.
  EXPECT_EQ(DescribeCaret(), "40:0");
  const Texts all = Walk(Document_NextHit);
  // There are 1, 3 and 2 hits in the records, and the first of these 6 is already current.
  EXPECT_EQ(all.size(), 5u);

  Document_FirstHit(window_);
  ScrollToThumb(DOCUMENT_SCROLL_RANGE / 6);
  EXPECT_EQ(Walk(Document_NextHit, Document_IsNextHit), all);
  Document_FirstHit(window_);
  Click(window_, {34, 40});
  EXPECT_NE(Document_GetCaretRecord(window_), 40u);
  EXPECT_EQ(Walk(Document_NextHit, Document_IsNextHit), all);
  Document_FirstHit(window_);
  Click(window_, {34, 24});
  // Going back after this click finds all hits of record 40, including the current one at its
  // start.
  EXPECT_THAT(Walk(Document_PrevHit, Document_IsPrevHit), ElementsAre("40:8", "40:4", "40:0"));
  Document_FirstHit(window_);
  SetCaret(0, 0);  // without a current hit, the order of the text applies instead of the relevance
  Document_NextHit(window_);
  EXPECT_EQ(Document_GetCaretRecord(window_), 5u);
}

TEST_F(Hits, AreSkippedIfHidden) {
  ShowRecords({"a cat and {char hidden=1}a cat{char} and a cat"});
  Sample().RunQuery("cat");
  // The offsets include hidden text, so the last hit is at 22 even while the one at 12 is skipped.
  EXPECT_THAT(Walk(Document_NextHit, Document_IsNextHit), ElementsAre("0:2", "0:22"));
  Document_SetShowHidden(window_, true);
  EXPECT_THAT(Walk(Document_PrevHit, Document_IsPrevHit), ElementsAre("0:12", "0:2"));
}

TEST_F(Hits, AreVisitedInTextWithoutPage) {
  // Here the hits come from the markup instead of a query.
  ShowText("a {hit}cat{/hit} and a {hit}cat{/hit}");
  EXPECT_THAT(Walk(Document_NextHit, Document_IsNextHit), ElementsAre("0:2", "0:12"));
  Document_FirstHit(window_);
  EXPECT_EQ(DescribeCaret(), "0:2");
}

TEST_F(Hits, PartitionsAreVisitedInBothDirections) {
  Sample().AddLevel("Chapter", "");
  const std::string chapter = "{level Chapter}{heading}Chapter{/heading}";
  ShowRecords({chapter, "dog", chapter, "cat", "cat", chapter, "dog", chapter, "dog", "cat"});
  Sample().RunQuery("[partition,Chapter]cat");
  // Only the chapters at 2 and 7 contain a "cat". The first of them has two, but is visited once.
  EXPECT_THAT(Walk(Document_NextPartitionHit, Document_IsNextPartitionHit), ElementsAre("2:0", "7:0"));
  // From inside a chapter, the previous stop is the start of this same chapter.
  SetCaret(9, 1);
  EXPECT_THAT(Walk(Document_PrevPartitionHit, Document_IsPrevPartitionHit), ElementsAre("7:0", "2:0"));
  Document_LastPartitionHit(window_);
  EXPECT_EQ(DescribeCaret(), "7:0");
  Document_FirstPartitionHit(window_);
  EXPECT_EQ(DescribeCaret(), "2:0");
}

TEST_F(Hits, LinksAreVisitedInBothDirections) {
  ShowText("a {link Jump x}bb{char size=240 bold=1}b{link Jump y}cc{/link} d {link Jump x}e{/link} f");
  // Between the first two links, the caret would also touch the first one, so it stops one character later.
  EXPECT_THAT(Walk(Document_NextLink), ElementsAre("0:2", "0:6", "0:10"));
  // Going back, the caret stops at the end of each link: "cc" ends at 7 and "bbb" at 5. The change
  // to bold doesn't split the first link.
  EXPECT_THAT(Walk(Document_PrevLink), ElementsAre("0:7", "0:5"));
  Select(3, 3);
  Document_StartOfLink(window_, 0);
  // The 1 extends the selection instead of moving the caret.
  Document_EndOfLink(window_, 1);
  EXPECT_EQ(DescribeCaret(), "0:2-0:5");
  Select(8, 8);
  EXPECT_EQ(Document_StartOfLink(window_, 0), 1);
}

TEST_F(Hits, FindsDistantLinksUnlessCanceled) {
  Texts records = MakeNumberedRecords(100);
  records[0] = "{link Jump x}a{/link}";
  records[40] = "b {char hidden=1}{link Jump x}c{/link}{char} d";
  records[70] = "e {link Jump x}f{/link}";
  ShowRecords(records);
  SetCaret(2, 1);
  int left = 30;
  // Cancels at the 31st call for seeking. After that, `left` is negative and never 0 again, so the
  // searches below run to their end.
  onWork_ = [&](uint32_t state) { return state == DOCUMENT_WORK_SEEKING && left-- == 0; };
  EXPECT_EQ(Document_NextLink(window_), ZRCTRL_CANCELLED);
  EXPECT_EQ(DescribeCaret(), "2:1");
  // The link in record 40 is hidden, so it is passed over in both directions.
  EXPECT_THAT(Walk(Document_NextLink), ElementsAre("70:2"));
  EXPECT_THAT(Walk(Document_PrevLink), ElementsAre("0:1"));
  EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kNoMoreLinks, "zrcenu4"));
}

TEST_F(Hits, EveryLinkIsReachedInBothDirections) {
  constexpr const char* kParts[] = {"a",
                                    "{p}",
                                    "{link Jump x}b c{/link}",
                                    "{link Jump y}d{/link}",
                                    "{link Jump z}e{p}f{/link}",
                                    "{table}g{c}{link Jump x}h{/link}{/table}"};
  // Counts a link that the caret touches at the beginning, because the step would leave it without
  // visiting it. A step that succeeds without moving the caret ends the loop, which could
  // otherwise run forever.
  const auto countLinks = [this](int32_t (*step)(ZWND)) {
    int links = Document_GetLinkSize(window_) != 0;
    for (std::string before = DescribeCaret(); step(window_) == 0 && before != DescribeCaret(); ++links) {
      before = DescribeCaret();
      EXPECT_NE(Document_GetLinkSize(window_), 0u) << before;
    }
    return links;
  };
  Wnd_Move(window_, {0, 0, 348, 900});  // tall enough to show all lines
  // With a fixed seed, each run tests the same 300 texts. Some can be empty, as there are 0 to 8
  // parts.
  std::mt19937 random(1);
  for (int round = 0; round < 300 && !HasFailure(); ++round) {
    std::string markup;
    for (size_t parts = random() % 9; parts > 0; --parts) markup += kParts[random() % std::size(kParts)];
    SCOPED_TRACE(markup);
    ShowText(markup);
    const int forward = countLinks(Document_NextLink);
    // This is the end of the text only because the window shows all lines.
    Document_EndOfView(window_, 0);
    EXPECT_EQ(countLinks(Document_PrevLink), forward);
  }
}

TEST_F(Hits, FindsDestinationsAndBookmarks) {
  for (const char* name : {"First", "Second", "Nowhere"}) Sample().AddDestination(name);
  Sample().AddBookmark("Mark");
  Texts records = MakeNumberedRecords(100);
  records[40] = "a{p}{dest First}{dest Second}heading";
  records[60] = "in the {bookmark Mark}middle";
  ShowRecords(records);
  ASSERT_EQ(Document_FirstDestination(window_, &Sample().names["First"]), 0);
  // The destinations are in the second paragraph, after "a" and the break. This paragraph is
  // scrolled to the top, not the start of its record.
  EXPECT_EQ(DescribeCaret(), "40:2");
  EXPECT_EQ(GetVisibleTexts().front(), "heading");
  ASSERT_EQ(Document_FirstBookmark(window_, &Sample().names["Mark"]), 0);
  // The bookmark is after 7 characters, at 24 + 70 = 94. Unlike the destination, it isn't in the
  // top line, but three lines of 16 below.
  EXPECT_EQ(Wnd_GetCaret(window_).TopLeft(), (ZPOINT{94, 48}));
  // This destination is defined, but no record contains it.
  EXPECT_EQ(Document_FirstDestination(window_, &Sample().names["Nowhere"]), 1);
  EXPECT_THAT(ZrCtrl_GetErrorA(), testing::StartsWith("The text at \"Nowhere\" was deleted"));
}

}  // namespace
}  // namespace document
