// Tables of contents must keep the branches that a client has opened when headings change.
#include <map>
#include <random>
#include <ranges>

#include "engine/retrieval/binder_and_page_handles.h"
#include "engine/retrieval/search_result_record_sets.h"
#include "engine/retrieval/test_pages.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_seed.h"

namespace retrieval {
namespace {

using storage::CTumbler;
using storage::Set;

// In these tests, the length of a heading's name is its depth: part A contains chapter A1, which contains
// section A1a.
class BranchesTest : public PagesTest {
 protected:
  // Each level names the level that it goes above, so the levels are created from the innermost
  // outwards. The headings are then written in document order, each after the one before. This
  // gives part A with chapters A1 (which holds section A1a) and A2, part B with B1 and B2, and
  // part C without chapters. They are committed before the infobase is opened again, so a rollback
  // in a test returns to this state.
  void SetUp() override {
    PagesTest::SetUp();
    levels_[3] = AddLevel(tav, "Section");
    levels_[2] = AddLevel(tav, "Chapter", "Section");
    levels_[1] = AddLevel(tav, "Part", "Chapter");
    for (const char* name : {"A", "A1", "A1a", "A2", "B", "B1", "B2", "C"}) AddAfter(last, name);
    Commit(tav);
    Srv_CloseInfobase(tav);
    tav = Open("Law.tav", 2);
    ASSERT_EQ(result, 0) << error;
  }

  // The length of `name` selects the level, so it must be 1 to 3: any other length would insert an
  // empty level into `levels_`. An empty `previous` puts the heading before all others. `last` and
  // the entry in `ids_` are replaced, which lets a series of calls build on `last`. The word "cat"
  // makes each heading a hit for the binders that search for it.
  void AddAfter(const STAVID& previous, const std::string& name, tagSRVTAV* user = nullptr) {
    last = ids_[name] = Write(user ? user : tav, previous, '\7' + name + "\7 cat", levels_[name.size()]);
    ASSERT_EQ(result, 0) << error;
  }

  // Returns the names of the headings that the table of contents shows.
  std::string GetContents() {
    // Works on `pages[0]`, so a test with several binders must first set `pages` to those of the
    // binder it wants. The name starts at the second character and ends before the first ')'. If
    // that is at index 3, two characters are taken, as for A1.
    std::string names;
    for (const std::string& text : Read(pages[0]))
      names += (names.empty() ? "" : " ") + text.substr(1, text.find(')') - 1);
    return names;
  }
  // Opens these branches one after another, or closes those that are open.
  void Toggle(const std::vector<const char*>& names) {
    // Whether a branch is open is found by trying: if adding the children changes nothing, they
    // were already there and are removed instead. {"A", "A1", "A", "A"} opens A and A1, closes A
    // and opens it again. A1a is then hidden, because closing A also forgets that A1 was open. A
    // failed assertion leaves only this method, so callers wrap it in ASSERT_NO_FATAL_FAILURE.
    for (const char* name : names) {
      uint32_t index;
      int32_t flag;
      ASSERT_EQ(Srv_FindRecordByID(pages[0], &ids_[name], &index, &flag, &version, error), 0) << error;
      const std::string before = GetContents();
      ASSERT_EQ(Srv_AddChildren(pages[0], index, 0, &version, error), 0) << error;
      if (GetContents() == before) {
        ASSERT_EQ(Srv_RemoveChildren(pages[0], index, &version, error), 0) << error;
      }
    }
  }

  // Refreshing the infobase must not change what the table of contents shows.
  void ExpectContentsAfterChange(const std::string& names) {
    // `result` still holds the outcome of the write or deletion that the test made just before.
    // The contents are compared before the refresh as well, because the user's own changes must
    // show without one.
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(GetContents(), names);
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    EXPECT_EQ(GetContents(), names);
  }

  // The key is the depth, from 1 for parts to 3 for sections.
  std::map<size_t, STAVID> levels_;
  // Inserting into a std::map keeps references to its other elements valid, so AddAfter can take
  // `ids_[previous]` by reference and still add a new name.
  std::map<std::string, STAVID> ids_;
};

// New headings appear in open branches and stay hidden in closed ones. With [toc,2], toggling B
// closes it, so B3 is hidden, but C1 is shown: C had no chapters that the client could have
// closed. With [toc,9] all levels start open, and A1b is hidden because A1 was closed.
TEST_F(BranchesTest, StayOpenWhenOthersSaveNewHeadings) {
  constexpr char kText[] = "[include:[universe][fulltext]]";
  const struct {
    const char* page;
    std::vector<const char*> toggled;
    const char *before, *after;
  } kCases[] = {
      {"[include:[toc,1][heading]]", {}, "A B C", "A B C D"},
      {"[include:[toc,1][heading]]", {"A", "A1"}, "A A1 A1a A2 B C", "A A1 A1a A1b A2 A3 B C D"},
      {"[include:[toc,1][heading]]", {"A", "A1", "A", "A"}, "A A1 A2 B C", "A A1 A2 A3 B C D"},
      {"[include:[toc,2][heading]]", {"B"}, "A A1 A2 B C", "A A1 A2 A3 B C C1 D D1"},
      {"[include:[toc,9][heading]]", {"A1"}, "A A1 A2 B B1 B2 C", "A A1 A2 A3 B B1 B2 B3 C C1 D D1"},
      {"[include:[hittoc,1][heading]]", {"B"}, "A B B1 B2 C", "A B B1 B2 B3 C D"},
  };
  // All binders stay open together, so one commit by the colleague must update six tables of
  // contents in different states. Their pages are kept in `shown` because each OpenBinder leaves
  // its own pages in `pages`.
  std::vector<tagSRVBINDER*> binders;
  std::vector<std::vector<tagSRVPAGE*>> shown;
  for (const auto& test : kCases) {
    binders.push_back(OpenBinder("cat", {test.page, kText}));
    ASSERT_EQ(result, 0) << error;
    ASSERT_NO_FATAL_FAILURE(Toggle(test.toggled));
    EXPECT_EQ(GetContents(), test.before);
    shown.push_back(pages);
  }

  tagSRVTAV* const colleague = Open("Law.tav", 2);
  // The order matters: D is placed after C1, and D1 after D, so each must have been written and
  // have its ID in `ids_` first. The document then reads A A1 A1a A1b A2 A3 B B1 B2 B3 C C1 D D1.
  const std::pair<const char*, const char*> kAdded[] = {{"A1a", "A1b"}, {"A2", "A3"}, {"B2", "B3"},
                                                        {"C", "C1"},    {"C1", "D"},  {"D", "D1"}};
  for (const auto& [previous, name] : kAdded) AddAfter(ids_[previous], name, colleague);
  Commit(colleague);
  // The second round sets the text page of each binder to the description it already has. The
  // contents share the binder with that page and must come out the same.
  for (const bool sortsAgain : {false, true}) {
    for (const auto& binderPages : shown) {
      if (sortsAgain) {
        ASSERT_EQ(Srv_ChangePage(binderPages[1], kText, &version, error), 0) << error;
      }
    }
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    for (size_t i = 0; i < shown.size(); ++i) {
      pages = shown[i];
      EXPECT_EQ(GetContents(), kCases[i].after) << i;
    }
  }
  for (tagSRVBINDER* binder : binders) Srv_DestroyBinder(binder);
}

// When a heading goes, those below it move to the branch before it. Without B, the chapters B1 and
// B2 belong to A. They are shown if A was open and hidden if it was closed. If B was open, they
// were visible and must remain so, which opens A and also reveals A1 and A2. Without A, its
// chapters have no part above them and are shown at the top.
TEST_F(BranchesTest, GetTheHeadingsOfDeletedBranches) {
  const struct {
    const char* page;
    std::vector<const char*> toggled;
    const char *deleted, *after;
  } kCases[] = {
      {"[include:[toc,1][heading]]", {"A"}, "B", "A A1 A2 B1 B2 C"},
      {"[include:[toc,1][heading]]", {}, "B", "A C"},
      {"[include:[toc,1][heading]]", {"B"}, "B", "A A1 A2 B1 B2 C"},
      {"[include:[toc,1][heading]]", {}, "A", "A1 A2 B C"},
      {"[include:[toc,1][heading]]", {"A"}, "A1", "A A1a A2 B C"},
      {"[include:[toc,2][heading]]", {"B"}, "B", "A A1 A2 B1 B2 C"},
  };
  for (const auto& test : kCases) {
    // A heading can vanish in two ways, by deletion or by losing its level, and both must give the
    // same contents.
    for (const bool becomesText : {false, true}) {
      SCOPED_TRACE(std::string(test.page) + test.deleted + test.after);
      tagSRVBINDER* const binder = OpenBinder("", {test.page});
      ASSERT_EQ(result, 0) << error;
      ASSERT_NO_FATAL_FAILURE(Toggle(test.toggled));
      events.clear();
      if (becomesText)
        Rewrite(tav, ids_[test.deleted], "text");
      else
        Destroy(tav, ids_[test.deleted]);
      ExpectContentsAfterChange(test.after);
      Srv_DestroyBinder(binder);
      // Brings the heading back, since the next case starts from the committed headings.
      ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
    }
  }
}

// The headings end in E E1a E2 F F1a, where E1a and F1a are sections directly in a part, with no
// chapter between. Here the depth is given by each case and not by the length of the name. A
// visible heading that moves into a closed branch opens it: when D becomes a chapter, C opens to
// keep showing D.
TEST_F(BranchesTest, ShowTheSameBeforeAndAfterRefreshing) {
  AddAfter(ids_["C"], "D");
  AddAfter(ids_["D"], "E");
  AddAfter(ids_["E"], "E1a");
  AddAfter(ids_["E1a"], "E2");
  AddAfter(ids_["E2"], "F");
  AddAfter(ids_["F"], "F1a");
  Commit(tav);
  // With [toc,2], E starts with E2 visible but the deeper E1a hidden. Toggling E twice therefore
  // first adds E1a and then closes E, and the new chapter X stays hidden in it. A new section X
  // right after A is shown although it is deeper than 2, because A is open; if A was closed, X is
  // hidden. An empty `previous` is not null: its ID in `ids_` is empty, so X is written before A.
  const struct {
    const char* page;
    std::vector<const char*> toggled;
    const char* previous;  // null if the heading exists and its level changes
    const char* heading;
    size_t depth;
    const char* after;
  } kCases[] = {
      {"[include:[toc,1][heading]]", {"A"}, nullptr, "A1", 1, "A A1 A1a A2 B C D E F"},
      {"[include:[toc,1][heading]]", {}, nullptr, "D", 2, "A B C D E F"},
      {"[include:[toc,1][heading]]", {"A"}, "A1", "X", 1, "A A1 X A1a A2 B C D E F"},
      {"[include:[toc,1][heading]]", {}, nullptr, "A", 2, "A A1 A2 B C D E F"},
      {"[include:[toc,1][heading]]", {}, nullptr, "B", 2, "A A1 A2 B B1 B2 C D E F"},
      // A chapter with an open branch is now in a part whose branch was closed.
      {"[include:[toc,1][heading]]", {"F"}, nullptr, "F", 2, "A B C D E E1a E2 F F1a"},
      {"[include:[toc,2][heading]]", {"E", "E"}, "E", "X", 2, "A A1 A2 B B1 B2 C D E F"},
      {"[include:[toc,3][heading]]", {"A"}, nullptr, "A2", 3, "A B B1 B2 C D E E1a E2 F F1a"},
      {"[include:[toc,2][heading]]", {}, "A", "X", 3, "A X A1 A2 B B1 B2 C D E E2 F"},
      {"[include:[toc,2][heading]]", {"A"}, "A", "X", 3, "A B B1 B2 C D E E2 F"},
      {"[include:[toc,1][heading]]", {}, "", "X", 2, "X A B C D E F"},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.after);
    tagSRVBINDER* const binder = OpenBinder("", {test.page});
    ASSERT_NO_FATAL_FAILURE(Toggle(test.toggled));
    const std::string text = std::string("\7") + test.heading + "\7 cat";
    if (test.previous)
      Write(tav, ids_[test.previous], text, levels_[test.depth]);
    else
      Rewrite(tav, ids_[test.heading], text, levels_[test.depth]);
    ExpectContentsAfterChange(test.after);
    Srv_DestroyBinder(binder);
    ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
  }
}

// The contents show the parts, but not the chapter before the first part. If this part becomes a section of
// the chapter, both are shown.
TEST_F(BranchesTest, ShowHeadingAboveMovedHeading) {
  // The two letters make P1 a chapter, and the empty ID puts it before part A, where no part
  // contains it.
  AddAfter({}, "P1");
  Commit(tav);
  tagSRVTAV* const colleague = Open("Law.tav", 2);
  // The colleague must come last. That round commits A as a section, which the rollback at the end
  // of the loop does not undo, whereas the user's own change is undone.
  for (tagSRVTAV* const user : {tav, colleague}) {
    tagSRVBINDER* const binder = OpenBinder("", {"[include:[toc,1][heading]]"});
    ASSERT_NO_FATAL_FAILURE(Toggle({"B"}));
    EXPECT_EQ(GetContents(), "A B B1 B2 C");
    Rewrite(user, ids_["A"], "\7A\7 cat", levels_[3]);
    if (user == colleague) {
      Commit(colleague);
      ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    }
    ExpectContentsAfterChange("P1 A A1 A2 B B1 B2 C");
    Srv_DestroyBinder(binder);
    ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
  }
}

// A new level above all others changes the depth of all headings.
TEST_F(BranchesTest, ShowNewHeadingsBelowNewLevel) {
  tagSRVBINDER* const binder = OpenBinder("", {"[include:[toc,1][heading]]"});
  ASSERT_NO_FATAL_FAILURE(Toggle({"B"}));
  // `levels_` is not changed, so a name with one letter still gives a part, although parts are now
  // at depth 2. No heading has the new level, so [toc,1] must go on showing the parts as its
  // topmost headings.
  AddLevel(tav, "Volume", "Part");
  Commit(tav);
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  EXPECT_EQ(GetContents(), "A B B1 B2 C");
  AddAfter({}, "X");
  ExpectContentsAfterChange("X A B B1 B2 C");
  Commit(tav);
  tagSRVTAV* const colleague = Open("Law.tav", 2);
  AddAfter(ids_["C"], "D", colleague);
  AddAfter(ids_["D"], "D1", colleague);
  Commit(colleague);
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  EXPECT_EQ(GetContents(), "X A B B1 B2 C D");
  Srv_DestroyBinder(binder);
}

// The table of contents is empty only because two users have deleted all headings, and not because the client
// has closed it.
TEST_F(BranchesTest, ShowNewHeadingsAfterAllOthersWereDeleted) {
  tagSRVBINDER* const binder = OpenBinder("", {"[include:[toc,1][heading]]"});
  // Opens B and closes it again, so the client has closed a branch before the headings disappear.
  // This must not be mistaken for closing the whole table of contents.
  ASSERT_NO_FATAL_FAILURE(Toggle({"B", "B"}));
  tagSRVTAV* const colleague = Open("Law.tav", 2);
  for (const char* name : {"B1", "B2"}) Destroy(colleague, ids_[name]);
  Commit(colleague);
  for (const char* name : {"A", "A1", "A1a", "A2", "B", "C"}) Destroy(tav, ids_[name]);
  Commit(tav);
  EXPECT_EQ(GetContents(), "");
  AddAfter({}, "D", colleague);  // gets the position that A had
  Commit(colleague);
  ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
  EXPECT_EQ(GetContents(), "D");
  Srv_DestroyBinder(binder);
}

using Headings = std::vector<std::pair<CTumbler, uint32_t>>;  // positions and depths

// Both A and A1 are open when their headings are deleted. The headings are created again with the
// IDs they had, and the contents must then show A1a and A2 as before, without another call to open
// the branches.
TEST_F(BranchesTest, AreOpenAgainAfterHeadingsWereRestored) {
  tagSRVBINDER* const binder = OpenBinder("", {"[include:[toc,1][heading]]", ""});
  ASSERT_NO_FATAL_FAILURE(Toggle({"A", "A1"}));
  const std::string before = GetContents();
  const std::vector<const char*> names{"A", "A1", "A1a", "A2"};
  for (const char* name : names) Destroy(tav, ids_[name]);
  EXPECT_EQ(GetContents(), "B C");
  // Empty at first, so A returns to the start of the document, before B. Each later heading
  // follows the one just restored, which requires `names` to be in document order.
  STAVID previous{};
  for (const char* name : names) {
    tagSRVRECORD* record;
    ASSERT_EQ(Srv_CreateRecord(tav, pages[1], &previous, &ids_[name], nullptr, &record, &version, error), 0);
    previous = WriteAndClose(record, std::string("\7") + name + "\7", levels_[strlen(name)]);
  }
  ExpectContentsAfterChange(before);
  Srv_DestroyBinder(binder);
}

// A client is notified once, and the contents are updated when it reads them.
TEST_F(BranchesTest, AreUpdatedWhenTheyAreRead) {
  tagSRVBINDER* const binder = OpenBinder("", {"[include:[toc,1][heading]]", ""});
  tagSRVPAGE *const contents = pages[0], *const text = pages[1];
  const auto countContentsEvents = [&] { return std::ranges::count(events, contents, &Event::page); };
  // Each round makes three changes, two additions and a deletion, but expects one event. The
  // second round shows that reading the contents in the first makes the next change notify again.
  for (const char* name : {"D", "E"}) {
    events.clear();
    AddAfter(last, name);
    AddAfter(last, name + std::string("1"));
    Destroy(tav, last);
    // The heading that `last` referred to was just deleted. The next round needs an existing one
    // to write after.
    last = ids_[name];
    // Reading the other page of the binder must not update the contents, which are still outdated
    // afterwards.
    Count(text);
    EXPECT_TRUE(Get(*contents).AreContentsOutdated());
    EXPECT_EQ(countContentsEvents(), 1);
    EXPECT_EQ(GetContents(), name == std::string("D") ? "A B C D" : "A B C D E");
  }
  Srv_DestroyBinder(binder);
}

// Computes the expected result of KeepOpenBranches, one branch at a time instead of level by level.
struct SimpleContents {
  // Must be sorted by position, because a branch is found as a run of deeper headings after its
  // first. The struct holds references, so the headings and sets must outlive it.
  const Headings& headings;
  // `shown` is what the contents displayed before the change, `known` the headings they had taken
  // into account by then, and `added` those that the user has added since.
  const Set &shown, &known, &added;
  uint32_t depth;
  const Set* filter;
  Set result{};

  // The index after the last heading is allowed and gives a position after all records, so a range
  // can extend to the end of the document.
  CTumbler GetPosition(size_t heading) const {
    return heading < headings.size() ? headings[heading].first : CTumbler::AfterAllRecords();
  }
  // Handles the headings from `first` up to but not including `end`, which all lie below `parent`.
  // `wasOpen` tells whether anything in this branch was visible before; the root counts as open.
  void AddBranches(size_t first, size_t end, uint32_t parentDepth, const CTumbler& parent = kRoot,
                   bool wasOpen = true) {
    // In a branch above `depth`, headings that are deeper than `depth` come before all others.
    size_t deeperEnd = first;
    while (deeperEnd < end && headings[deeperEnd].second > depth) ++deeperEnd;
    const bool hasAdded = std::any_of(headings.begin() + first, headings.begin() + deeperEnd,
                                      [&](const auto& heading) { return added.Contains(heading.first); });
    // Headings deeper than `depth` are shown as a group or not at all. They are shown if the
    // parent is itself that deep, if one was added to an open branch, or if one was visible
    // already. The count includes the parent, so it is subtracted. For example, if part A becomes
    // a section after chapter P1, the run P1 A A1 A1a A2 contains the visible A, so P1 appears
    // too.
    const bool areDeeperShown =
        parentDepth >= depth || (wasOpen && hasAdded) ||
        shown.GetCount(parent, GetPosition(deeperEnd)) > uint32_t{shown.Contains(parent)};
    for (size_t next; first < end; first = next) {
      const auto& [heading, ownDepth] = headings[first];
      // The branch of a heading ends at the next heading that is not deeper.
      for (next = first + 1; next < end && headings[next].second > ownDepth;) ++next;
      const auto hasHeadingBelow = [&](const Set& set) {
        return std::any_of(&headings[first] + 1, &headings[first] + (next - first),
                           [&](const auto& below) { return set.Contains(below.first); });
      };
      if (ownDepth > depth && !areDeeperShown) continue;
      // A hit anywhere in the branch keeps the heading, so the path to each hit remains visible.
      if (filter && filter->GetCount(heading, GetPosition(next)) == 0) continue;
      result.Add(heading);
      // A branch is open if something in it was visible. Above `depth` it also opens if none of
      // its headings were known, as the client cannot have closed it. With a depth of 2, C opens
      // for its first chapter C1, but B stays closed because B1 was known and hidden.
      if (hasHeadingBelow(shown) || (ownDepth < depth && !hasHeadingBelow(known)))
        AddBranches(first + 1, next, ownDepth, heading, hasHeadingBelow(shown));
    }
  }
};

TEST_F(BranchesTest, StayOpenAfterRandomChanges) {
  const uint32_t seed = platform::GetTestSeed();
  // Prints the seed with each failure, so that the same run can be repeated.
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  // `count` must not be 0, since it is a divisor.
  const auto pick = [&](size_t count) { return static_cast<uint32_t>(random() % count); };
  // Each number repeats the depth in the description. The page with hits must stay at index 2,
  // where the comparison applies the filter.
  const std::pair<const char*, uint32_t> kPages[] = {{"[include:[toc,1][heading]]", 1},
                                                     {"[include:[toc,2][heading]]", 2},
                                                     {"[include:[hittoc,1][heading]]", 1}};
  std::vector<tagSRVBINDER*> binders;
  std::vector<tagSRVPAGE*> contents;
  for (const auto& [description, depth] : kPages) {
    binders.push_back(OpenBinder("cat", {description}));
    ASSERT_EQ(result, 0) << error;
    contents.push_back(pages[0]);
  }
  tagSRVTAV* const colleague = Open("Law.tav", 2);

  // Collects the headings as this user sees them, level by level, and then sorts them into
  // document order.
  const auto getHeadings = [&](tagSRVTAV* user) {
    Headings headings;
    for (const auto& [depth, level] : levels_) {
      const Set set = user->infobase->Get<InfobaseQueryBackend>().GetHeadingsOfLevel(level);
      for (uint32_t i = 0; i < set.GetCount(); ++i) headings.emplace_back(set.At(i), depth);
    }
    std::ranges::sort(headings, {}, &Headings::value_type::first);
    return headings;
  };
  const auto change = [&](tagSRVTAV* user) {
    const Headings headings = getHeadings(user);
    const STAVID id = headings.empty()
                          ? STAVID{}
                          : engine::GetRecord(*user->infobase, headings[pick(headings.size())].first).id;
    // Depth 0 gives a record without a level, so a rewrite can turn a heading into text.
    const uint32_t depth = pick(4);
    const STAVID level = depth ? levels_.at(depth) : STAVID{};
    const std::string text = std::string(depth ? "\7H\7" : "") + (pick(2) ? " cat" : " dog");
    // Keeps the number of headings roughly between 5 and 15. With fewer than 5 a record is always
    // written, so the empty ID used when there are no headings never reaches Destroy or Rewrite.
    const uint32_t action = headings.size() < 5 ? 0 : headings.size() > 15 ? 1 : pick(3);
    if (action == 0) Write(user, id, text, level);
    if (action == 1) Destroy(user, id);
    if (action == 2) Rewrite(user, id, text, level);
    ASSERT_EQ(result, 0) << error;
  };
  const auto getShown = [](tagSRVPAGE* page) { return Get(*page).GetVisibleRecords().GetOrderedSet(); };
  // Compares the tables of contents with what they must show after a change. `before` contains the sets that
  // the pages had before they were updated, and the headings that the user had added.
  const auto expectSameBranches = [&](const std::vector<std::pair<PageSets, Set>>& before) {
    const Headings headings = getHeadings(tav);
    // If the topmost headings are chapters, this is 2, and a page with depth 1 is expected to show
    // chapters. Without headings there is no minimum to take, so 1 is used.
    const uint32_t top = headings.empty() ? 1 : std::ranges::min(headings | std::views::values);
    for (size_t i = 0; i < contents.size(); ++i) {
      const auto& [sets, added] = before[i];
      if (!sets.knownHeadings) continue;
      // Deleted headings count as shown, because they are evidence that the branch they were in
      // was open.
      const AnySetPtr shownBefore = AddSet(sets.view, sets.deletedHeadings);
      const Set& shown = shownBefore->GetOrderedSet();
      const Set& hits = Get(*contents[i]).GetBinder().GetHits().records->GetOrderedSet();
      // Without hits the contents are expected to show all headings and not to be empty.
      const bool isFiltered = i == 2 && !hits.Empty();
      SimpleContents expected{headings,
                              shown,
                              sets.knownHeadings->GetOrderedSet(),
                              added,
                              std::max(kPages[i].second, top),
                              isFiltered ? &hits : nullptr};
      // The contents stay empty if the client has closed them, but not if there was nothing to show before.
      const auto isKnown = [&](const auto& heading) { return expected.known.Contains(heading.first); };
      if (!shown.Empty() || std::ranges::none_of(headings, isKnown))
        expected.AddBranches(0, headings.size(), 0);
      ASSERT_EQ(getShown(contents[i]), expected.result) << "page " << i;
    }
  };

  for (int step = 0; step < 100; ++step) {
    for (tagSRVPAGE* page : contents) {
      // With nothing visible there is no index to pick, and the test before `||` ensures that
      // `pick` is not called with 0. Otherwise two of three calls open a branch.
      if (const uint32_t count = getShown(page).GetCount(); count == 0 || pick(3) > 0) {
        Srv_AddChildren(page, count ? pick(count) : UINT32_MAX, pick(4) == 0, &version, error);
      } else {
        Srv_RemoveChildren(page, pick(count), &version, error);
      }
    }
    const bool isColleague = pick(2);
    tagSRVTAV* const user = isColleague ? colleague : tav;
    // Refreshed before the changes, so that the user picks from headings that exist after the
    // other's last commit.
    ASSERT_EQ(Srv_RefreshInfobase(user, &version, error), 0) << error;
    for (uint32_t changes = 1 + pick(3); changes > 0; --changes) ASSERT_NO_FATAL_FAILURE(change(user));
    std::vector<std::pair<PageSets, Set>> before;
    // Must run after the changes but before the pages are updated, because an update replaces the
    // sets that the comparison starts from.
    const auto remember = [&] {
      before.clear();
      for (tagSRVPAGE* page : contents)
        before.emplace_back(Get(*page).GetSets(), Get(*page).GetAddedHeadings());
    };
    remember();
    // In about half of the steps with own changes, the pages are read before the commit, which
    // updates them early. The state is then remembered again, because the commit must be compared
    // with these newer contents.
    if (!isColleague && pick(2)) {
      for (tagSRVPAGE* page : contents) Count(page);
      ASSERT_NO_FATAL_FAILURE(expectSameBranches(before)) << step;
      remember();
    }
    Commit(user);
    ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
    ASSERT_NO_FATAL_FAILURE(expectSameBranches(before)) << step;
  }
  for (tagSRVBINDER* binder : binders) Srv_DestroyBinder(binder);
}

}  // namespace
}  // namespace retrieval
