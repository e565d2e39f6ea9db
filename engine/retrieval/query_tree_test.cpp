/*
 * Runs query trees against a small infobase in memory and checks their hits, hit counts and reuse
 * of earlier results. `textReadCount` shows whether a phrase was evaluated again, since texts must
 * be read for that. Subclasses of QueryProgress are called back from DoQuery: they count the
 * steps, cancel the query by throwing, or compare the running tree with another. Most expected
 * numbers follow from the five records that the fixture adds.
 */
#include "engine/retrieval/query_tree.h"

#include <gmock/gmock.h>

#include <thread>

#include "common/exception.h"
#include "engine/retrieval/test_infobase.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_folder.h"

namespace retrieval {
namespace {

using testing::ElementsAre;

// Chapter 1 has the records 2 and 3, and chapter 4 has record 5. So "dog" is in three records and
// both chapters, "cat" in two records of one chapter, and "emu" only in record 5.
class QueryTreeTest : public platform::TestFolder {
 protected:
  QueryTreeTest() {
    infobase_.AddItem({10}, "Title", engine::kFieldClass, engine::kTextType, engine::kIndexWords);
    const auto title = [](const std::string& text) {
      return MemoryInfobase::MakeBeginTag({10}) + text + MemoryInfobase::MakeEndTag({10});
    };
    infobase_.AddRecord({1}, "One ", MemoryInfobase::kChapter);
    infobase_.AddRecord({2}, title("cat dog"));
    infobase_.AddRecord({3}, title("dog cat"));
    infobase_.AddRecord({4}, "Two ", MemoryInfobase::kChapter);
    infobase_.AddRecord({5}, title("dog emu"));
  }
  std::vector<std::string> Map(const CQueryTree& tree) {
    std::vector<std::string> nodes;
    tree.Map(infobase_, [&](uint32_t, uint32_t children, const std::string& text, uint32_t hits) {
      nodes.push_back(text + ' ' + std::to_string(children) + ' ' + std::to_string(hits));
      return true;
    });
    return nodes;
  }

  MemoryInfobase infobase_;
};

// Counts how many parts of a query have been evaluated, and cancels the query after a certain number.
class Progress final : public QueryProgress {
 public:
  explicit Progress(int last = 1000) : QueryProgress(0), last(last) {}
  void Results() override {
    // With `last` 0 the first call cancels; with `last` one less than the total, the final call
    // does.
    if (++parts > last) ThrowCanceled();
  }
  void TimeSlice() override {}
  int parts = 0, last;
};

TEST_F(QueryTreeTest, ReusesResultsOfAnOlderTree) {
  const std::string phrase = "[field,Title:[orderedprox,0:cat dog]]";
  const auto first = CreateQueryTree(infobase_, "[and:" + phrase + " dog]");
  first->DoQuery(infobase_, nullptr);
  // Only the records 2 and 3 contain both words, so only their texts have to be searched for the
  // phrase.
  EXPECT_EQ(infobase_.textReadCount, 2u);

  const auto second = CreateQueryTree(infobase_, "[and:" + phrase + " emu]");
  EXPECT_FALSE(second->Compare(*first));
  second->TransferSets(*first);
  EXPECT_EQ(second->DoQuery(infobase_, nullptr).hits->GetCount(), 0u);
  // The unchanged count shows that the phrase wasn't evaluated again.
  EXPECT_EQ(infobase_.textReadCount, 2u);

  // The results can't be reused if other records are searched, or after the infobase has changed.
  const auto universe = std::make_shared<const storage::Set>(storage::Set{{3}});
  const auto third = CreateQueryTree(infobase_, phrase);
  third->DoQuery(infobase_, universe);
  EXPECT_EQ(third->GetHitCount(), 0u);
  const auto fourth = CreateQueryTree(infobase_, phrase);
  fourth->TransferSets(*third);
  // Record 2 matches. A count of 0 would mean that the sets of `third`, which searched only record
  // 3, had been used.
  EXPECT_EQ(fourth->DoQuery(infobase_, nullptr).hits->GetCount(), 1u);
  const auto fifth = CreateQueryTree(infobase_, phrase);
  fifth->TransferSets(*fourth);
  infobase_.AddRecord({6}, MemoryInfobase::MakeBeginTag({10}) + "cat dog" + MemoryInfobase::MakeEndTag({10}));
  // The shared cache is flushed so that only the transferred sets could still supply the old count
  // of 1.
  infobase_.GetSetCache().Flush();
  EXPECT_EQ(fifth->DoQuery(infobase_, nullptr).hits->GetCount(), 2u);
}

TEST_F(QueryTreeTest, CountsPartitions) {
  const auto tree = CreateQueryTree(infobase_, "[partition,Chapter][or:dog cat]");
  const QueryResult result = tree->DoQuery(infobase_, nullptr);
  EXPECT_EQ(result.hits->GetOrderedSet(), (storage::Set{{2}, {3}, {5}}));
  EXPECT_EQ(result.partitions->GetOrderedSet(), (storage::Set{{1}, {4}}));
  // The words count records here, but the operator counts chapters: its three hits lie in two of
  // them.
  EXPECT_THAT(Map(*tree), ElementsAre("dog 0 3", "cat 0 2", "[or] 2 2"));
  tree->DoQuery(infobase_, nullptr, nullptr, true);
  // Now "cat" counts 1, because the records 2 and 3 are in the same chapter.
  EXPECT_THAT(Map(*tree), ElementsAre("dog 0 2", "cat 0 1", "[or] 2 2"));
  // If the query has partitions, "and" finds chapters that contain both words, and "not" finds chapters
  // without the word.
  EXPECT_EQ(CreateQueryTree(infobase_, "[partition,Chapter][and:emu dog]")
                ->DoQuery(infobase_, nullptr)
                .hits->GetOrderedSet(),
            (storage::Set{{5}}));
  // "emu" is in chapter 4, which leaves chapter 1. The hit is the record of its heading.
  EXPECT_EQ(CreateQueryTree(infobase_, "[partition,Chapter][not:emu]")
                ->DoQuery(infobase_, nullptr)
                .hits->GetOrderedSet(),
            (storage::Set{{1}}));
}

TEST_F(QueryTreeTest, CanBeCanceledAtAnyTimeAndEvaluatedAgain) {
  const char* const query = "[or:[not:dog] [levelprox,Chapter:cat [field,Title:[windowprox,2:dog cat]]]]";
  Progress whole;
  const auto expected = CreateQueryTree(infobase_, query)->DoQuery(infobase_, nullptr, &whole);
  EXPECT_GT(whole.parts, 5);
  for (int last = 0; last < whole.parts; ++last) {
    const auto tree = CreateQueryTree(infobase_, query);
    Progress progress(last);
    EXPECT_TRUE(tree->DoQuery(infobase_, nullptr, &progress).isCanceled);
    // The tree still has whatever it kept from the canceled run, so a half-finished set would show
    // up as a wrong result here.
    EXPECT_EQ(tree->DoQuery(infobase_, nullptr).hits->GetOrderedSet(), expected.hits->GetOrderedSet());
  }
}

// Checks after each part of a query whether the results so far can be reused for a similar query.
TEST_F(QueryTreeTest, ReportsWhetherARunningQueryIsStillUseful) {
  class Comparing final : public QueryProgress {
   public:
    Comparing(const CQueryTree& running, const CQueryTree& other)
        : QueryProgress(0), running_(running), other_(other) {}
    void Results() override { isUseful.push_back(running_.CompareCurrent(other_)); }
    void TimeSlice() override {}
    std::vector<bool> isUseful;

   private:
    const CQueryTree &running_, &other_;
  };
  const auto tree = CreateQueryTree(infobase_, "[and:cat dog]");
  const auto other = CreateQueryTree(infobase_, "[and:cat emu]");
  Comparing progress(*tree, *other);
  tree->DoQuery(infobase_, nullptr, &progress);
  // "cat" is common to both queries, so the first report is true. Once "dog" has been reached, the
  // other query can't reuse everything any more. The last report comes from DoQuery itself, after
  // the root has been evaluated.
  EXPECT_THAT(progress.isUseful, ElementsAre(true, false, false, false));
}

TEST_F(QueryTreeTest, ListsWordsThatAreHitsAnywhere) {
  const auto tree = CreateQueryTree(
      infobase_, "[or:dog c* nothing [windowprox,3:emu dog] [field,Title:emu] [not:[field,Title]]]");
  tree->DoQuery(infobase_, nullptr);
  const CHitList* hits = tree->GetHitTermList(infobase_);
  const auto isHit = [&](const STAVID* field, const char* word) {
    const std::vector<uint8_t> key = infobase_.GetLanguageInfo().MakeSortKey(word);
    const CHitListNode* node = hits->FindNode(field);
    return node && node->IsMatch(std::string_view(reinterpret_cast<const char*>(key.data()), key.size()));
  };
  const STAVID title{10}, other{11};
  EXPECT_TRUE(isHit(nullptr, "Dog"));
  // No record contains "cow"; the pattern c* matches it all the same.
  EXPECT_TRUE(isHit(nullptr, "cow"));
  // "emu" occurs in the query only within a proximity operator and a field, so it isn't a hit
  // everywhere.
  EXPECT_FALSE(isHit(nullptr, "emu"));
  EXPECT_FALSE(isHit(nullptr, "nothing"));  // no record contains this word
  EXPECT_FALSE(isHit(&other, "dog"));
  EXPECT_FALSE(isHit(&title, "dog"));
}

// It takes a long time to search a text for many words, so a query must not read many texts before it can be
// canceled.
TEST_F(QueryTreeTest, LongPhraseIsCanceledAfterFewTexts) {
  // hardware_concurrency may return 0, so 1 is added wherever the number is used.
  const uint32_t threads = std::thread::hardware_concurrency();
  std::string words;
  for (int i = 0; i < 1000; ++i) words += "cat ";
  for (uint32_t i = 0; i < 4 * (threads + 1); ++i)
    infobase_.AddRecord({6 + i},
                        MemoryInfobase::MakeBeginTag({10}) + words + MemoryInfobase::MakeEndTag({10}));

  class Canceling final : public QueryProgress {
   public:
    explicit Canceling(const MemoryInfobase& infobase) : QueryProgress(1), infobase_(infobase) {}
    void Results() override {}
    void TimeSlice() override {
      if (infobase_.textReadCount > 0) ThrowCanceled();
    }

   private:
    const MemoryInfobase& infobase_;
  } progress(infobase_);
  const auto tree = CreateQueryTree(infobase_, "[field,Title:[orderedprox,0:" + words + "]]");
  // An invalid query would read no texts, and the last check would then prove nothing.
  ASSERT_EQ(tree->GetError(), "");
  EXPECT_TRUE(tree->DoQuery(infobase_, nullptr, &progress).isCanceled);
  // With 8 threads, 36 long texts were added, and at most 18 may be read before the cancellation
  // takes effect.
  EXPECT_LE(infobase_.textReadCount, 2 * (threads + 1));
}

}  // namespace
}  // namespace retrieval
