/*
 * Checks that iterators return the right names while their list changes, and counts the server
 * calls they need. The fixture holds one iterator, which a test must create before it uses Go or
 * Find; these helpers turn the outcome of a call into a name or "(end)". The first test applies
 * the same random changes to the infobase and to a std::set, and compares each move with the set.
 * The others use short fixed lists and `script`, which counts server calls and can make them fail.
 */
#include <random>
#include <set>

#include "manager/testing/manager_test.h"
#include "platform/test_seed.h"

namespace manager {
namespace {

class IteratorTest : public ManagerTest {
 protected:
  using Move = int32_t (*)(tagTAVITERATOR*, uint32_t, char*);
  // `count` is the number of names to skip, so a move covers count + 1 names: from "129", a count
  // of 1 leads to "131".
  std::string Go(Move move, uint32_t count = 0) {
    char name[TAV_NAME_SIZE] = "";
    const int32_t result = move(iterator, count, name);
    EXPECT_TRUE(result == TAV_OK || result == TAV_END_OF_DATA) << Tav_GetErrorA();
    return result == TAV_OK ? name : "(end)";
  }
  std::string Find(const std::string& start) {
    char name[TAV_NAME_SIZE] = "";
    return Tav_FindA(iterator, start.c_str(), name) == TAV_OK ? name : "(end)";
  }

  tagTAVITERATOR* iterator = nullptr;
};

TEST_F(IteratorTest, FollowsChangingList) {
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  std::set<std::string> names;
  const auto anyName = [&] { return std::to_string(1000 + random() % 200); };
  const auto orEnd = [&](std::set<std::string>::iterator at) { return at == names.end() ? "(end)" : *at; };
  ASSERT_EQ(Tav_CreateGroupIteratorA(tav, "*", &iterator), TAV_OK);
  std::string current;  // empty until the first move

  // A failed ASSERT_EQ leaves the test by itself. HasFailure also ends the loop after a failed
  // expectation inside Go.
  for (int step = 0; step < 20000 && !HasFailure(); ++step) {
    const std::string name = anyName();
    std::string expected = "(end)", actual;
    const uint32_t choice = random() % 12;
    // Below 100 names, two choices add and one removes; from 100 on, one adds and two remove. The
    // list thus settles near 100 of the 200 possible names, several times the window of 30.
    if (choice == 0 || (choice == 1 && names.size() < 100)) {
      ASSERT_EQ(Tav_AddGroupA(tav, name.c_str(), nullptr, nullptr),
                names.insert(name).second ? TAV_OK : TAV_EXISTS);
      continue;
    } else if (choice <= 2) {
      ASSERT_EQ(Tav_RemoveGroupA(tav, name.c_str()), names.erase(name) ? TAV_OK : TAV_NOT_FOUND);
      continue;
    } else if (choice == 3) {
      expected = orEnd(names.lower_bound(name));
      actual = Find(name);
      // A failed Find leaves the iterator without a position, so the model forgets its own.
      if (expected == "(end)") current.clear();
    } else if (choice == 4) {
      expected = orEnd(names.begin());
      actual = Go(Tav_FirstA);
      if (expected == "(end)") current.clear();
    } else if (choice <= 8) {
      // Without a position, Next would start at the beginning of the list, which the model doesn't
      // cover here.
      if (current.empty()) continue;
      // upper_bound and, for Prev, lower_bound also give the right neighbour if `current` has been
      // removed in the meantime.
      expected = orEnd(names.upper_bound(current));
      actual = Go(Tav_NextA);
    } else {
      if (current.empty()) continue;
      const auto at = names.lower_bound(current);
      expected = at == names.begin() ? "(end)" : *std::prev(at);
      actual = Go(Tav_PrevA);
    }
    ASSERT_EQ(actual, expected) << "from " << current << " by choice " << choice << " in step " << step;
    // A Next or Prev that reaches the end doesn't move the iterator, so `current` stays as it is.
    if (expected != "(end)") current = expected;
  }
  uint32_t count = 0;
  EXPECT_EQ(Tav_GetTermIteratorCount(iterator, &count), TAV_OK);
  EXPECT_EQ(count, names.size());
}

TEST_F(IteratorTest, MovesWithinWindowWithoutServer) {
  for (int i = 100; i < 170; ++i)
    ASSERT_EQ(Tav_AddGroupA(tav, std::to_string(i).c_str(), nullptr, nullptr), TAV_OK);
  ASSERT_EQ(Tav_CreateGroupIteratorA(tav, "*", &iterator), TAV_OK);
  EXPECT_EQ(Go(Tav_FirstA, 3), "103");
  // The first fetch reads 30 names, "100" to "129". Index 3 plus 26 steps is index 29, the last
  // one in the window.
  EXPECT_EQ(Go(Tav_NextA, 25), "129");
  EXPECT_EQ(Go(Tav_NextA, 0xFFFFFFFF), "129");
  EXPECT_EQ(script->TakeCallCount("Srv_Iterate"), 1);
  // This step leaves the window. The server is asked from "129" on, and that name is dropped from
  // the answer because the iterator is already there.
  EXPECT_EQ(Go(Tav_NextA, 1), "131");
  EXPECT_EQ(script->TakeCallCount("Srv_Iterate"), 1);
  EXPECT_EQ(Go(Tav_NextA, 100), "(end)");
  EXPECT_EQ(Go(Tav_PrevA), "168");
  EXPECT_EQ(Go(Tav_LastA, 2), "167");
  // "1345" doesn't exist and sorts between "134" and "135", so Find stops at the name that
  // follows.
  EXPECT_EQ(Find("1345"), "135");
  EXPECT_EQ(Go(Tav_PrevA, 9), "125");
  EXPECT_EQ(Find("2"), "(end)");

  // If the list hasn't changed, a new iterator continues at the position where the previous one was
  // destroyed.
  EXPECT_EQ(Find("150"), "150");
  tagTAVITERATOR* former = iterator;
  Tav_DestroyIterator(iterator);
  ASSERT_EQ(Tav_CreateGroupIteratorA(tav, "*", &iterator), TAV_OK);
  EXPECT_EQ(iterator, former);
  EXPECT_EQ(Go(Tav_NextA), "151");
  uint32_t count = 0;
  script->calls.clear();
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Tav_GetTermIteratorCount(iterator, &count), TAV_OK);
  EXPECT_EQ(count, 70u);
  EXPECT_EQ(script->TakeCallCount("Srv_Iterate"), 1);
}

TEST_F(IteratorTest, DistinguishesHeadingsWithSameWords) {
  std::vector<std::string> headings;
  // Every fifth heading is "reserved", 14 in all. A name therefore doesn't identify a position,
  // and the iterator must keep the whole list in memory.
  for (int i = 0; i < 70; ++i) headings.push_back(i % 5 ? "section " + std::to_string(i) : "reserved");
  for (const std::string& heading : headings) AddRecord(heading);
  ASSERT_EQ(Tav_CreateChildrenIteratorA(tav, "", &iterator), TAV_OK);
  std::vector<std::string> visited;
  // The limit of 100 ends the loop if equal names make the iterator go round in circles.
  for (std::string at = Go(Tav_FirstA); at != "(end)" && visited.size() < 100; at = Go(Tav_NextA))
    visited.push_back(at);
  EXPECT_EQ(visited, headings);
  EXPECT_EQ(Find("section 41"), "section 41");
  EXPECT_EQ(Go(Tav_PrevA, 39), "section 1");
}

TEST_F(IteratorTest, ReturnsEachNameOnceIfOthersSave) {
  for (const char* heading : {"one", "two", "three"}) AddRecord(heading);
  ASSERT_EQ(Tav_CreateChildrenIteratorA(tav, "", &iterator), TAV_OK);
  // Iterate must repeat the call and discard what the interrupted attempt delivered; otherwise
  // names could appear twice, or the count below could exceed 3.
  script->failingCalls["Srv_Iterate"] = TAV_CHANGED;
  EXPECT_EQ(Go(Tav_FirstA), "one");
  EXPECT_EQ(Go(Tav_NextA, 1), "three");
  EXPECT_EQ(Go(Tav_NextA), "(end)");
  script->failingCalls["Srv_Iterate"] = TAV_CHANGED;
  uint32_t count = 0;
  EXPECT_EQ(Tav_GetTermIteratorCount(iterator, &count), TAV_OK);
  EXPECT_EQ(count, 3u);
}

TEST_F(IteratorTest, NoticesNewNamesInEmptyList) {
  ASSERT_EQ(Tav_CreateTermIteratorA(tav, "*", &iterator), TAV_OK);
  EXPECT_EQ(Go(Tav_FirstA), "(end)");
  // Adding a record changes the version of the infobase. An empty window is read again in any
  // case.
  AddRecord("new words");
  EXPECT_EQ(Go(Tav_FirstA), "new");
  EXPECT_EQ(Go(Tav_NextA), "words");
  uint32_t count = 0;
  EXPECT_EQ(Tav_GetTermIteratorCount(iterator, &count), TAV_OK);
  EXPECT_EQ(count, 2u);
  EXPECT_EQ(Tav_CreateTermIteratorA(OpenWithRights(TAV_RIGHT_WRITE), "*", &iterator), TAV_REFUSED);
}

}  // namespace
}  // namespace manager
