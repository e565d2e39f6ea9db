/*
 * Checks how headings are found by path and how lists of them are ordered, flagged and limited.
 * `SetUp` builds three chapters with sections below them, and `last` links the steps: `Add` writes
 * after the record in `last` and then moves it on, so the order of the calls is the order of the
 * records. The tests ask `Find` for IDs and `List` for names, and `List` leaves its outcome in
 * `result` and `error`. In the expected lists, the flags add up from 1 for the starting entry, 2
 * for the first one and 4 for the last one.
 */
#include "engine/model/table_of_contents.h"

#include "engine/heading_list_types.h"
#include "engine/model/test_records.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ContentsTest : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    tav = Create("Law.tav");
    ASSERT_EQ(result, 0) << error;
    chapter = AddLevel(tav, "Chapter");
    section = AddLevel(tav, "Section");
    for (const char* heading : {"Abacus", "abbey", "Zeta"}) {
      Add(heading, chapter);
      Add("", {});
      Add("Scope & Purpose", section);
      // The comparison is case-sensitive, so "abbey" and "Zeta" get a second section, but "Abacus"
      // doesn't. The final record is "More of Zeta", which `FindsHeadingsByPath` expects in
      // `last`.
      if (heading[0] != 'A') Add(std::string("More of ") + heading, section);
    }
  }
  STAVID Add(const std::string& heading, const STAVID& level) {
    // Without a level, `heading` is ignored. Otherwise, a byte 7 on each side separates the
    // heading from the rest of the text.
    return last = Write(tav, last, IsNone(level) ? "text" : '\7' + heading + "\7 text", level);
  }

  // Returns the listed names, each followed by a slash and its flags.
  std::vector<std::string> List(uint32_t kind, const char* scope, const char* path, const char* start,
                                uint32_t before = 0, int32_t forward = 1) {
    std::vector<std::string> names;
    const SrvNameProc take = [](void* user, uint32_t flags, const char* name) {
      static_cast<std::vector<std::string>*>(user)->push_back(std::string(name) + '/' +
                                                              std::to_string(flags));
      return 1;
    };
    result = Srv_Iterate(tav, kind, scope, path, start, before, forward, take, &names, &version, error);
    return names;
  }
  STAVID Find(const std::string& path) { return FindHeadingId(*tav->infobase, path); }

  tagSRVTAV* tav = nullptr;
  STAVID chapter{}, section{}, last{};
};

TEST_F(ContentsTest, FindsHeadingsByPath) {
  EXPECT_EQ(Find(""), STAVID{});
  EXPECT_EQ(Find("zeta\1more OF zeta!"), last);
  // If two headings have the same text, the requested one can be below the second one.
  const STAVID twin = Add("Abacus", chapter);
  const STAVID below = Add("Only here", section);
  EXPECT_NE(Find("abacus"), twin);
  EXPECT_EQ(Find("abacus\1only here"), below);
  List(SRV_CHILDREN, "Abacus\1Missing", nullptr, nullptr);
  EXPECT_EQ(result, 5);
  EXPECT_THAT(error, HasSubstr("The Record named 'missing' could not be found."));
}

// Children keep the order of their records, so "scope purpose" precedes "more of zeta". In a
// backward list, the extra entry before the start is the one with the later record, here "abbey".
TEST_F(ContentsTest, ListsChildrenInOrder) {
  EXPECT_THAT(List(SRV_CHILDREN, "", nullptr, nullptr), ElementsAre("abacus/3", "abbey/0", "zeta/4"));
  EXPECT_THAT(List(SRV_CHILDREN, "", nullptr, "AB", 1, 0), ElementsAre("abbey/0", "abacus/3"));
  EXPECT_THAT(List(SRV_CHILDREN, "Zeta", nullptr, nullptr), ElementsAre("scope purpose/3", "more of zeta/4"));
  EXPECT_THAT(List(SRV_WRITTEN_CHILDREN, "zeta", nullptr, "more"), ElementsAre("More of Zeta/5"));
  List(SRV_CHILDREN, "Zeta\1Scope & Purpose", nullptr, nullptr);
  EXPECT_EQ(result, 2);
  EXPECT_THAT(error, HasSubstr("End of data."));
}

TEST_F(ContentsTest, ListsHeadingsBelowPathAlphabetically) {
  // Both rounds expect the same lists, so headings must also be found before they are committed.
  for (const bool isSaved : {false, true}) {
    if (isSaved) Commit(tav);
    EXPECT_THAT(List(SRV_HEADINGS, "Section", "m*", nullptr),
                ElementsAre("more of abbey/3", "more of zeta/4"));
    // Both matching chapters contain "Scope & Purpose", but equal texts are listed only once.
    EXPECT_THAT(List(SRV_HEADINGS, "Chapter", "a*\1*", nullptr),
                ElementsAre("more of abbey/3", "scope purpose/4"));
    EXPECT_THAT(List(SRV_HEADINGS, "Chapter", "*\1*", "n", 1),
                ElementsAre("more of zeta/0", "scope purpose/5"));
    EXPECT_THAT(List(SRV_WRITTEN_HEADINGS, "Chapter", "*\1*", "Scope & Pur", 1),
                ElementsAre("More of Zeta/0", "Scope & Purpose/5"));
    List(SRV_HEADINGS, "Chapter", "b*", nullptr);
    EXPECT_EQ(result, 2);
  }
  Add("More", section);
  EXPECT_THAT(List(SRV_HEADINGS, "Section", "more*", nullptr, 0, 0),
              ElementsAre("more of zeta/5", "more of abbey/0", "more/2"));
  // A list in the opposite direction also starts at the first text at or after the requested one.
  EXPECT_THAT(List(SRV_HEADINGS, "Section", "more*", "more of a", 0, 0),
              ElementsAre("more of abbey/1", "more/2"));
}

}  // namespace
}  // namespace engine
