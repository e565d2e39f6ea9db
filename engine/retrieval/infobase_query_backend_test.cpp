// Tests queries in a real infobase, before and after its records change.
#include "engine/retrieval/infobase_query_backend.h"

#include "common/unique_id_compression.h"
#include "engine/index/index_update.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/records_visible_to_user.h"
#include "engine/model/test_records.h"
#include "engine/retrieval/permitted_records_query.h"
#include "engine/retrieval/query_tree.h"
#include "engine/retrieval/test_infobase.h"

namespace retrieval {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

// Runs queries and listings against an infobase that is created for each test, through the same
// service functions that clients call. Tests add levels and fields, write records, update the
// index and then compare what is found with the expected records. Search identifies a record by
// its first word, so the records of a test start with different words. The index must be updated
// after writing, or the new words can't be expected in the results. Security queries are set in
// one read call and apply to later ones.
class OpenInfobaseTest : public engine::RecordsTest {
 protected:
  // The services are registered after the base class has set itself up. If Create fails, the fatal
  // assertion in SetUp keeps the test body from running with an unusable handle.
  void SetUp() override {
    RecordsTest::SetUp();
    engine::GetServiceRegistry().index = &engine::GetIndexService();
    engine::GetServiceRegistry().queries = &GetQueryService();
    tav = Create("Law.tav");
    ASSERT_EQ(result, 0) << error;
  }

  // Returns the first word of each record that was found.
  std::vector<std::string> Search(const std::string& text) {
    std::vector<std::string> found;
    EXPECT_EQ(
        engine::RunForReading(tav, &version, error,
                              [&](engine::CInfobase& infobase) {
                                InfobaseQueryBackend& searched = infobase.Get<InfobaseQueryBackend>();
                                const auto tree = CreateQueryTree(searched, text);
                                // A syntax error shows up here with its message, not just as an
                                // unexpected list of records.
                                EXPECT_EQ(tree->GetError(), "");
                                // The security set is passed as the universe, so Search sees what
                                // the user may see and not the whole infobase.
                                const QueryResult result = tree->DoQuery(searched, searched.GetSecuritySet());
                                storage::CTumbler record;
                                // ReadAt returns false for the first index past the end, which
                                // ends the loop without asking for a count.
                                for (uint32_t i = 0; result.hits->ReadAt(i, record); ++i) {
                                  const auto text = searched.ReadText(record);
                                  // Copies up to the first space, or the whole text if there is
                                  // none. The \7 marks around a heading are kept: "\7Cats\7 of the
                                  // house" becomes "\7Cats\7".
                                  found.emplace_back(text.begin(), std::find(text.begin(), text.end(), ' '));
                                }
                              }),
        0)
        << error;
    return found;
  }
  // A failed assertion leaves this function but not the test that called it.
  void UpdateIndex() { ASSERT_EQ(Srv_UpdateIndex(tav, nullptr, nullptr, &version, error), 0) << error; }
  STAVID AddField(const char* name, uint32_t type, uint32_t options) {
    const engine::Format format;
    STAVID id{};
    // This must be EXPECT: the ASSERT macros return without a value, which doesn't compile in a
    // function that returns an id.
    EXPECT_EQ(Srv_AddField(tav, name, type, options, &format.character, 0, nullptr, &id, &version, error), 0)
        << error;
    return id;
  }

  tagSRVTAV* tav = nullptr;
};

TEST_F(OpenInfobaseTest, SearchesTheIndexAndTheHeadings) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  const STAVID title = AddField("Title", 1, 5), price = AddField("Price", 3, 2), day = AddField("Day", 4, 2);
  // The space after the end tag separates the value from the word that follows.
  const auto in = [](const STAVID& field, const std::string& text) {
    return MemoryInfobase::MakeBeginTag(field) + text + MemoryInfobase::MakeEndTag(field) + ' ';
  };
  STAVID last{};
  const auto write = [&](const std::string& text, const STAVID& level = {}) {
    // Passing the previous id places the records one after another. So b and c belong to the
    // branch of Cats, d belongs to Dogs, and a comes before the first heading.
    last = Write(tav, last, text, level);
    ASSERT_EQ(result, 0) << error;
  };
  write("a " + in(title, "brown dog") + "and a cat");
  write("\7Cats\7 of the house", chapter);
  write("b " + in(title, "dog, large and brown") + in(price, "2.50") + in(price, "9"));
  write("c " + in(price, "2.504") + in(day, "5/17/1999") + "cat dog");
  write("\7Dogs\7 of the house", chapter);
  write("d " + in(price, "7") + in(day, "6/1/1999"));
  UpdateIndex();

  // The prices of b are 2.50 and 9. Searching for both with "and" finds b, but the range above 2.5
  // and up to 7 doesn't, although 9 meets the first limit and 2.50 the second: a single value has
  // to meet both. The levelprox case finds b and c because "large" and "cat" occur in the same
  // chapter, while the "cat" in a is outside of it.
  const struct {
    const char* query;
    std::vector<std::string> found;
  } kCases[] = {
      {"cat", {"a", "c"}},
      {"[and:cat dog]", {"a", "c"}},
      {"[orderedprox,0:cat dog]", {"c"}},
      {"[field,Title:[orderedprox,0:brown dog]]", {"a"}},
      {"[field,title:[windowprox,4:brown dog]]", {"a", "b"}},
      {"[field,T*]", {"a", "b"}},
      {"[field,Price:2.50]", {"b", "c"}},
      {"[field,Price:[and:2.50 9]]", {"b"}},
      {"[field,Price:[and:[>:2.5][<=:7]]]", {"c", "d"}},
      {"[field,Day:5/*/1999]", {"c"}},
      {"[field,Day:[>=:6/*/1999]]", {"d"}},
      {"[field,Nothing:cat]", {}},
      {"c*", {"a", "\7Cats\7", "c"}},
      {"[headings,Chapter]", {"\7Cats\7", "\7Dogs\7"}},
      {"[tocheadings,Chapter,cats]", {"\7Cats\7", "b", "c"}},
      {"[tocnode,Dogs]", {"\7Dogs\7", "d"}},
      {"[parents,Chapter:[field,Day]]", {"\7Cats\7", "\7Dogs\7"}},
      {"[levelprox,Chapter:large cat]", {"b", "c"}},
  };
  for (const auto& [query, found] : kCases) EXPECT_EQ(Search(query), found) << query;

  // Deleted records aren't found, even if the index hasn't been updated yet.
  Destroy(tav, last);
  // The deleted record is d, the last one written. Its heading remains, so the Dogs branch is
  // still found, but without d.
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(Search("[tocnode,Dogs]"), ElementsAre("\7Dogs\7"));
  EXPECT_THAT(Search("[field,Day:[>=:6/*/1999]]"), IsEmpty());
  UpdateIndex();
  // Repeated because the deleted record is now left out by way of the updated index, and the
  // result must be the same.
  EXPECT_THAT(Search("[field,Day:[>=:6/*/1999]]"), IsEmpty());
}

TEST_F(OpenInfobaseTest, FindsOnlyRecordsThatTheSecurityQueryAllows) {
  // Returns the status instead of checking it, since some of the texts below are expected to fail.
  const auto allow = [&](const std::string& text) {
    return engine::RunForReading(
        tav, &version, error, [&](engine::CInfobase& infobase) { engine::SetSecuritySet(infobase, text); });
  };
  // The level exists so that the partition queries below can't be refused merely for naming an
  // unknown level.
  AddLevel(tav, "Volume");
  const STAVID first = Write(tav, {}, "a secret plan");
  const STAVID second = Write(tav, first, "b plan");
  UpdateIndex();
  ASSERT_EQ(allow("[not:secret]"), 0) << error;
  EXPECT_THAT(Search("plan"), ElementsAre("b"));
  EXPECT_THAT(Search("secret"), IsEmpty());  // the cached set must not reveal the record later
  EXPECT_THAT(Search("plan"), ElementsAre("b"));

  // Now both records contain "secret". The security query has to be applied to the new text, or b
  // would still be found.
  Rewrite(tav, second, "b secret plan");
  UpdateIndex();
  EXPECT_THAT(Search("plan"), IsEmpty());

  for (const char* text :
       {"...", "[and:", "[partition,Volume]", "[partition,Volume]plan", "[rank,5:[sum:plan]]"}) {
    EXPECT_EQ(allow(text), 1) << text;
    EXPECT_THAT(error, StartsWith("'" + std::string(text) + "' is an invalid security query.")) << text;
  }
  // Still nothing is found, which shows that the rejected texts didn't replace the security query
  // that was set before.
  EXPECT_THAT(Search("plan"), IsEmpty());
  ASSERT_EQ(allow(""), 0) << error;
  EXPECT_THAT(Search("plan"), ElementsAre("a", "b"));
}

TEST_F(OpenInfobaseTest, ListsOnlyWhatVisibleRecordsContain) {
  const STAVID price = AddField("Price", 3, 2), day = AddField("Day", 4, 2);
  const auto write = [&](const std::string& number, const std::string& date, const std::string& text,
                         const STAVID& level = {}) {
    const auto tag = [](const STAVID& field, const std::string& value) {
      return MemoryInfobase::MakeBeginTag(field) + value + MemoryInfobase::MakeEndTag(field) + ' ';
    };
    Write(tav, {}, "\7" + text + "\7 " + tag(price, number) + tag(day, date), level);
    ASSERT_EQ(result, 0) << error;
  };
  const STAVID chapter = AddLevel(tav, "Chapter");
  write("1", "6/1/1999", "open plan", chapter);
  write("2", "6/2/1999", "secret plan", chapter);
  write("3", "6/3/1999", "secret agent");
  write("1", "6/4/1999", "visible");
  UpdateIndex();
  ASSERT_EQ(engine::RunForReading(
                tav, &version, error,
                [&](engine::CInfobase& infobase) { engine::SetSecuritySet(infobase, "[not:secret]"); }),
            0)
      << error;

  const auto list = [&](uint32_t kind, const char* scope, bool forward = true, const char* start = "") {
    std::vector<std::string> names;
    // A lambda without captures converts to the plain function pointer that Srv_Iterate takes, so
    // the vector has to travel through the user pointer. Returning 1 lets the listing go on.
    const SrvNameProc add = [](void* user, uint32_t, const char* name) -> int32_t {
      static_cast<std::vector<std::string>*>(user)->push_back(name);
      return 1;
    };
    EXPECT_EQ(Srv_Iterate(tav, kind, scope, "", start, 0, forward, add, &names, &version, error), 0) << error;
    return names;
  };
  // "plan" is listed although a hidden record contains it, because a visible one does, too.
  // "secret" and "agent" occur in hidden records only.
  EXPECT_THAT(list(SRV_WORDS, ""), ElementsAre("open", "plan", "visible"));
  // The start word is hidden itself. The backward list begins with the next visible word after it
  // and goes down from there.
  EXPECT_THAT(list(SRV_WORDS, "", false, "secret"), ElementsAre("visible", "plan", "open"));
  // The value 1 is in two visible records but is listed once; 2 and 3 belong to hidden ones.
  EXPECT_THAT(list(SRV_FIELD_TERMS, "Price"), ElementsAre("1"));
  EXPECT_THAT(list(SRV_FIELD_TERMS, "Day", false), ElementsAre("06-04-1999", "06-01-1999"));
  EXPECT_THAT(list(SRV_CHILDREN, ""), ElementsAre("open plan"));
  EXPECT_THAT(list(SRV_HEADINGS, "Chapter"), ElementsAre("open plan"));
}

}  // namespace
}  // namespace retrieval
