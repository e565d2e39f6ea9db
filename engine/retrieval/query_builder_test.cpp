/*
 * Builds query trees over a small in-memory infobase and checks their shape, their error messages
 * and how they cope with random input. Queries go in as text through CreateQueryTree, so parsing
 * and tree building are exercised together and CQueryBuilder is not called directly. The fixture
 * supplies the fields, the group, the highlighter and the two records that the queries refer to.
 * Two tests walk tables of queries, one comparing a printed form of the tree and the other the
 * start of the error text. The last test also runs the queries that were built without an error.
 */
#include <gmock/gmock.h>

#include <random>

#include "engine/retrieval/query_tree.h"
#include "engine/retrieval/test_infobase.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_folder.h"
#include "platform/test_seed.h"

namespace retrieval {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

// GoogleTest creates a new fixture for each test, so changes to the infobase in one test don't
// reach another. The expected trees and messages depend on the names, types and options set up
// here; after changing one, check both tables.
class QueryBuilderTest : public platform::TestFolder {
 protected:
  QueryBuilderTest() {
    const auto add = [this](uint32_t id, const char* name, uint16_t type, uint16_t options) {
      infobase_.AddItem({id}, name, engine::kFieldClass, type, options);
    };
    // The index options decide the shape of the tree. Words in Title each carry the field name,
    // Name turns "large dog" into one value, and words in Marked are gathered under a single
    // [field] node.
    add(10, "Title", engine::kTextType, engine::kIndexWords | engine::kIndexInOuterField);
    add(11, "Name", engine::kTextType, engine::kIndexValue);
    add(12, "Marked", engine::kTextType, engine::kIndexWords | engine::kIndexTags);
    // The value types differ in what they accept: 1.5 is an error in Count, while Price takes
    // 2.50. Day reads dates, including partial ones such as "June 1897".
    add(20, "Count", engine::kLongType, engine::kIndexValue);
    add(21, "Price", engine::kDoubleType, engine::kIndexValue);
    add(22, "Day", engine::kDateType, engine::kIndexValue);
    // The highlighter and the group need a class other than kFieldClass, so they can't go through
    // the helper above.
    infobase_.AddItem({30}, "Red", engine::kHighlighterClass, engine::kTextType, 5);
    infobase_.AddItem({31}, "G", engine::kGroupClass, engine::kTextType, 0);
    // The limit on hits in AcceptsRandomText relies on there being two records.
    infobase_.AddRecord({1}, "cat dog");
    infobase_.AddRecord({2}, "Intro ", MemoryInfobase::kChapter);
  }

  // Returns the text of each node, followed by its operands in braces.
  static std::string Show(const CQueryTreeNode* node) {
    // The root is null when a query holds nothing to search for, such as "...".
    if (!node) return "nothing";
    std::string shown = node->GetString();
    if (!node->children.empty()) {
      shown += '{';
      // The first operand follows the brace directly and later ones get a space before them, as in
      // "[and]{cat dog}". The recursion prints nested operators the same way.
      for (const auto& child : node->children) shown += (shown.back() == '{' ? "" : " ") + Show(child.get());
      shown += '}';
    }
    return shown;
  }

  MemoryInfobase infobase_;
};

// Compares the whole printed tree, so a lost, added or reordered node fails the case. An [and]
// inside another [and] is merged into it, but one with its own label, such as [and,Mine:...],
// stays a separate node.
TEST_F(QueryBuilderTest, SimplifiesTheTree) {
  // Comparisons joined by [and] become one range with the stricter bounds: >=3, <9 and >3 give
  // "[>]3[<]9". In a list of numbers, a comma followed by a space separates values, so "2.50,
  // 1,234" is two numbers. The 5 in [comment,5:...] is a length: five brackets are skipped as
  // plain text, and the next "]" closes the operator.
  const struct {
    const char* query;
    const char* tree;
  } kCases[] = {
      {"  ", "nothing"},
      {"...", "nothing"},
      {"[and:Cat]", "Cat"},
      {"[and:cat [and:dog [and:emu]] [or:fox [or:gnu hen]]]", "[and]{cat dog emu [or]{fox gnu hen}}"},
      {"[and:cat [and,Mine:dog emu]]", "[and]{cat [Mine]{dog emu}}"},
      {"[or,Say\\, so:cat]", "[Say\\, so]{cat}"},
      {"[comment,5:[[[[[]\\[cat", "cat"},
      {"[field,title:cat]", "[field,title]cat"},
      {"[field,Title:[windowprox,4294967295:cat d*g]]",
       "[windowprox,4294967295]{[field,Title]cat [field,Title]d*g}"},
      {"[field,Title]", "[field,Title]"},
      {"[field,T*]", "[field,T*]"},
      {"[group,G,My group]", "[My group,G]"},
      {"[field,Name:large dog]", "[field,Name]large dog"},
      {"[field,Marked:[and:cat dog]]", "[field]{cat dog}"},
      {"[field,Marked]", "[field,Marked]"},
      {"[field,Count:[and:[>=:3] [<:9] [>:3]]]", "[field,Count][>]3[<]9"},
      {"[field,Price:[and:2.50 3.5]]", "[and]{[field,Price]2.50 [field,Price]3.5}"},
      {"[field,Day:[or:May 1896, June 12, 1897]]", "[or]{[field,Day]May 1896 [field,Day]June 12, 1897}"},
      {"[field,Day:Saturday, June 12, 1897]", "[field,Day]June 12, 1897"},
      {"[field,Day:in June 1897]", "[field,Day]June 1897"},
      {"[field,Day:in 1897]", "[field,Day]1897"},
      {"[field,Day:London, June 1897]", "[field,Day]June 1897"},
      {"[field,Price:[and:EUR 2.50, 1,234]]", "[and]{[field,Price]2.50 [field,Price]1,234}"},
      {"[field,Price:[and:[<:2.50 USD] EUR]]", "[field,Price][<]2.50"},
      {"[field,Day:[and:[>=:02-00-1999] [<=:00-00-2001]]]", "[field,Day][>=]02-00-1999[<=]00-00-2001"},
      {"[and:[field,Price:[>:2]] [field,Count:300]]", "[and]{[field,Price][>]2 [field,Count]300}"},
      {"[field,Price:[or:[>:2] 300]]", "[or]{[field,Price][>]2 [field,Price]300}"},
      {"[field,Price:[or:2 EUR, 3 EUR]]", "[or]{[field,Price]2 [field,Price]3}"},
      {"[headings,Chapter,intro]", "[headings,Chapter]"},
      {"[levelprox,Normal Level:cat]", "cat"},
      {"[rank,9:[domain:cat][sum:[scalar,3:dog emu][scalar,2:[scalar,2:fox]]]]",
       "[sum]{[domain]{cat} dog emu fox}"},
      {"[selected][partition,Chapter]cat", "cat"},
  };
  for (const auto& [query, tree] : kCases) {
    const auto built = CreateQueryTree(infobase_, query);
    EXPECT_EQ(built->GetError(), "") << query;
    EXPECT_EQ(Show(built->GetRoot()), tree) << query;
  }
  // Show doesn't print weights, so they are checked here. Neither [rank] nor [scalar] leaves a
  // node: the root is [sum], its first child "cat" has taken the 3 from its [scalar], and "dog",
  // which is outside it, has 1.
  const auto ranked = CreateQueryTree(infobase_, "[rank,70000:[sum:[scalar,3:cat] dog]]");
  EXPECT_EQ(ranked->GetRoot()->children[0]->weight, 3);
  EXPECT_TRUE(ranked->GetRoot()->children[0]->GetHitData().frequencies);
  EXPECT_EQ(ranked->GetRoot()->children[1]->weight, 1);
}

TEST_F(QueryBuilderTest, ReportsErrorsAndTheirPositions) {
  std::string deep;
  // Each "[not:" is five characters long, so the operator that fails at position 150 is the 31st,
  // and 30 nested operators are still accepted.
  for (int i = 0; i < 31; ++i) deep += "[not:";
  // Positions count from 0. A surplus operand is reported where it starts: in "[xor:cat dog emu]"
  // the third word is at 13. A missing bracket is reported at the end of the text, which is 8 for
  // "[and:cat".
  const struct {
    std::string query;
    const char* error;
  } kCases[] = {
      {"cat dog", "] expected at position 4"},
      {"[not:cat dog]", "] expected at position 9"},
      {"[xor:cat dog emu]", "] expected at position 13"},
      {"[and:cat", "] expected at position 8"},
      {"[foo:cat]", "An invalid operator was encountered at position 0"},
      {"[windowprox,many:cat]", "Integer expected at position 12"},
      {deep + "cat" + std::string(31, ']'), "Query builder stack overflow at position 150"},
      {std::string(5000, '['), "An invalid operator was encountered at position 0"},
      {"[comment,4000000000:x]", "] expected at position 22"},
      {"[error,10:No [such]!]", "No [such]!"},
      {"[field,T*:cat]", "Wildcards not allowed in field name"},
      {"[field,99.0.0.0:cat]", "Invalid field ID at position 7"},
      {"[group,A.0.0.0]", "Invalid group ID at position 7"},
      {"[field,Count:many]", "'many' is not a whole number"},
      {"[field,Count:3 \\many]", "'many' is not a whole number"},
      {"[field,Count:1.5]", "'1.5' is not a whole number"},
      {"[field,Day:[and:[>=:May] 12, 1999]]", "'May' is not a date"},
      {"[field,Day:June 12 1897]", "'June 12 1897' is not a date"},
      {"[field,Day:[>:1896 Jun 1897]]", "'Jun 1897' is not a date"},
      {"[field,Day:[>=:25/12/1999]]", "'25/12/1999' is not a date"},
      {"[field,Day:? 1897]", "'? 1897' is not a date"},
      {"[field,Day:June 12 to June 14, 1897]", "'June 12 to June 14, 1897' is not a date"},
      {"[field,Day:March to May 2015]", "'March to May 2015' is not a date"},
      {"[field,Day:London, 1897]", "'London, 1897' is not a date"},
      {"[field,Price:[and:EUR]]", "'EUR' is not a number"},
      {"[field,Price:[and:2 [<:EUR] 3]]", "'EUR' is not a number"},
      {"[field,Price:- 1.5]", "'- 1.5' is not a number. Write numbers like -1234.5"},
      {"[field,Price:[and:[>=:1] 000 [<:2] 000]]", "'000' is not a number"},
      {"[field,Count:[>=:1 000 000]]", "'1 000 000' is not a whole number"},
      {"[field,Price:[>:99,95]]", "'99,95' is not a number"},
      {"[field,Day:[<:*/3/1999]]", "Wildcards cannot be used in compare operator"},
      {"[field,Name:[<:a*]]", "Wildcards cannot be used in compare operator"},
      {"[field,Count:[windowprox,3:1 2]]", "Proximity operator may not be used in non-text"},
      {"[rank,5:[sum:[field,Count:3]]]", "Non-text field may not be used in a ranked query"},
      {"[levelprox,Verse:cat]", "Level 'Verse' not found"},
      {"[children,9.9.9.9:cat]", "Invalid level id at position 10"},
      {"[headings,Section,a,b]", "Too many headings listed"},
      {"[tocnode,Intro,Nothing]", "The heading 'Intro,Nothing' was not found in the table of contents"},
      {"[tocnode,In*]", "Wildcards not allowed in heading"},
      {"[tocnode,9.9.9.9]", "Invalid tocnode ID at position 9"},
      {"[stem:cats]", "Unable to open the dictionary"},
  };
  // Only the start of the message is compared, so more text may follow it. The query is cut to 200
  // characters to keep the 5000 brackets out of the failure output.
  for (const auto& [query, error] : kCases)
    EXPECT_THAT(CreateQueryTree(infobase_, query)->GetError(), StartsWith(error)) << query.substr(0, 200);
}

// Most random text is malformed, so an error is an acceptable outcome here. What is tested is that
// building returns a tree in either case, and that a tree without an error can be run and mapped.
TEST_F(QueryBuilderTest, AcceptsRandomText) {
  // Whole operator starts are included because single characters would rarely form a valid query.
  // The last pieces are a byte that is not valid UTF-8 on its own and control characters, among
  // them \3, which GetTokens uses in place of *.
  const char* const kPieces[] = {"[",
                                 "]",
                                 ",",
                                 ":",
                                 "\\",
                                 "*",
                                 "?",
                                 " ",
                                 "cat",
                                 "-1",
                                 "2.5",
                                 "4294967295",
                                 "1/2/1999",
                                 "*/2/*",
                                 "[and:",
                                 "[or,X:",
                                 "[xor:",
                                 "[not:",
                                 "[field,",
                                 "Title:",
                                 "Marked:",
                                 "Price:",
                                 "Day:",
                                 "Count:",
                                 "[group,G]",
                                 "[>=:",
                                 "[<:",
                                 "[rank,3:",
                                 "[sum:",
                                 "[domain:",
                                 "[scalar,0:",
                                 "[merge:",
                                 "[error,",
                                 "[comment,",
                                 "3:",
                                 "A.B.C.D",
                                 "[headings,",
                                 "[tocnode,",
                                 "Chapter",
                                 "[children,",
                                 "[parents,",
                                 "[levelprox,",
                                 "[windowprox,2:",
                                 "[sentorderedprox,0:",
                                 "[approxphrase:",
                                 "[recordprox,9:",
                                 "[partition,",
                                 "[selected]",
                                 "\xE4",
                                 "\1",
                                 "\3"};
  const uint32_t seed = platform::GetTestSeed();
  // The standard fixes the output of mt19937, and the remainders below avoid distributions, whose
  // results differ between libraries. The same seed therefore repeats the same queries.
  std::mt19937 random(seed);
  int queries = 0;
  for (int round = 0; round < 20000; ++round) {
    std::string text;
    size_t open = 0;
    for (size_t i = 1 + random() % 12; i > 0; --i) {
      const std::string piece = kPieces[random() % std::size(kPieces)];
      open += std::count(piece.begin(), piece.end(), '[');
      // The minimum keeps the unsigned count from wrapping around when "]" comes with nothing
      // open.
      open -= std::min<size_t>(open, std::count(piece.begin(), piece.end(), ']'));
      text += piece;
    }
    // About three rounds in four close every bracket counted as open, and the others leave the
    // text as it is, so both complete and cut-off queries occur.
    text.append(random() % 4 ? open : 0, ']');
    SCOPED_TRACE(text + " seed " + std::to_string(seed));
    const auto tree = CreateQueryTree(infobase_, text);
    if (!tree->GetError().empty()) continue;
    ++queries;
    const QueryResult result = tree->DoQuery(infobase_, nullptr);
    ASSERT_LE(result.hits->GetCount(), 2u);
    EXPECT_TRUE(tree->Map(infobase_, [](uint32_t, uint32_t, const std::string&, uint32_t) { return true; }));
  }
  // Guards against a test that passes because nearly all queries were rejected and the checks
  // above hardly ran.
  EXPECT_GT(queries, 100);
}

}  // namespace
}  // namespace retrieval
