// What pages deliver of records.
#include "engine/retrieval/test_pages.h"

namespace retrieval {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

using PageTest = PagesTest;

TEST_F(PageTest, DeliversWhatItsDescriptionAsksFor) {
  const STAVID chapter = AddLevel(tav, "Chapter");
  const STAVID title = AddField("Title", 1, 5);
  const auto in = [](const STAVID& field, const std::string& text) {
    return MemoryInfobase::Begin(field) + text + MemoryInfobase::End(field);
  };
  Append("\7Pets and cats\7 of the house\4", chapter);
  Append("A dog, a " + in(title, "black cat") + " and a dog\4no cat here\4");
  Append("\7Others\7", chapter);
  Append("nothing");

  const struct {
    const char *query, *page;
    std::vector<std::string> records;
  } kCases[] = {
      {"cat", "[include:[hitrecords][fulltext]]", {"A dog, a \\black cat! and a dog/no cat here/"}},
      {"cat",
       "[include:[hitrecords][fulltext][highlight]]",
       {"A dog, a \\black {cat}! and a dog/no {cat} here/|"}},
      {"[orderedprox,0:black cat]",
       "[include:[hitrecords][fulltext][highlight]]",
       {"A dog, a \\{black cat}! and a dog/no cat here/|"}},
      {"[field,Title]", "[include:[hitrecords][field,Title][highlight]]", {"\\{black cat}!|"}},
      {"cat", "[include:[hitrecords][kwic,1]]", {"<black {cat} and>|<no {cat} here>|"}},
      {"dog", "[include:[hitrecords][kwic,2]]", {"<A {dog}, a black>|<and a {dog}>|"}},
      {"cat", "[include:[universe][kwic,1]]", {"|", "<black {cat} and>|<no {cat} here>|", "|", "|"}},
      {"cats", "[include:[toc,1][heading][highlight]]", {"(Pets and {cats})|", "(Others)|"}},
      {"cat",
       "[include:[toc,1][heading][hitcount][branchinfo]]",
       {"(Pets and cats)|#35=1 #34=0 ", "(Others)|#35=0 #34=0 "}},
      {"cat", "[include:[hitrecords][fullheading]]", {"Pets and cats|"}},
      {"cat",
       "[include:[toc,1][heading]][include:[hitrecords][fullheading]]",
       {"(Pets and cats)|", "Pets and cats|", "(Others)|"}},
      {"zebra", "[include:[hitrecords]]", {}},
  };
  for (const auto& [query, page, records] : kCases) {
    tagSRVBINDER* binder = Ask(query, {page});
    ASSERT_EQ(result, 0) << error;
    EXPECT_EQ(Read(pages[0]), records) << query << "  " << page;
    Srv_DestroyBinder(binder);
  }
}

}  // namespace
}  // namespace retrieval
