// Tables of contents must keep the branches that a client has opened when headings change.
#include <map>

#include "engine/retrieval/test_pages.h"

namespace retrieval {
namespace {

// The length of a heading's name is its depth: part A contains chapter A1, which contains section A1a.
class BranchesTest : public PagesTest {
 protected:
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

  void AddAfter(const STAVID& previous, const std::string& name, tagSRVTAV* user = nullptr) {
    last = ids_[name] = Write(user ? user : tav, previous, '\7' + name + "\7 cat", levels_[name.size()]);
    ASSERT_EQ(result, 0) << error;
  }

  // Returns the names of the headings that the table of contents shows.
  std::string GetContents() {
    std::string names;
    for (const std::string& text : Read(pages[0]))
      names += (names.empty() ? "" : " ") + text.substr(1, text.find(')') - 1);
    return names;
  }
  // Opens these branches one after another, or closes those that are open.
  void Toggle(const std::vector<const char*>& names) {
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

  std::map<size_t, STAVID> levels_;
  std::map<std::string, STAVID> ids_;
};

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
  const std::pair<const char*, const char*> kAdded[] = {{"A1a", "A1b"}, {"A2", "A3"}, {"B2", "B3"},
                                                        {"C", "C1"},    {"C1", "D"},  {"D", "D1"}};
  for (const auto& [previous, name] : kAdded) AddAfter(ids_[previous], name, colleague);
  Commit(colleague);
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
      ASSERT_EQ(result, 0) << error;
      EXPECT_EQ(GetContents(), test.after);
      ASSERT_EQ(Srv_RefreshInfobase(tav, &version, error), 0) << error;
      EXPECT_EQ(GetContents(), test.after);
      Srv_DestroyBinder(binder);
      ASSERT_EQ(Srv_Rollback(tav, &version, error), 0) << error;
    }
  }
}

}  // namespace
}  // namespace retrieval
