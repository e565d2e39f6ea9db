// Runs translated queries in the real engine, and checks which records it finds.
#include <algorithm>
#include <random>

#include "query/conversion/field_references_in_stored_queries.h"
#include "query/conversion/legacy_query_syntax_converter.h"
#include "query/conversion/query_translation_dispatcher.h"
#include "query/query_part_hit_count_labels.h"
#include "query/testing/query_test_infobase.h"

namespace query {
namespace {

// The parameter consists of flags for the infobase. They determine whether its index contains the positions
// of words.
class EngineTest : public platform::TestFolder, public testing::WithParamInterface<uint32_t> {
 protected:
  // `message` stays empty if the engine reports no error. The tests can therefore compare `message
  // + hits` with a single string, and an unexpected error shows its text in the failure.
  struct Outcome {
    std::string hits, message, labels;
  };

  // Sets the query, then reads the hits and finally the query map. Even a faulty query is expected
  // to return TAV_OK here, because its error arrives as an entry in the map. EXPECT is used since
  // ASSERT can't be used in a function that returns a value.
  Outcome Ask(const std::string& serverText) {
    EXPECT_EQ(Tav_ChangeQueryA(library.binder, serverText.c_str(), nullptr, nullptr), TAV_OK)
        << Tav_GetErrorA();
    Outcome outcome{library.FindHitRecords()};
    // The lambda captures nothing, so that it can be passed as a plain function pointer. The
    // result travels through `user` instead. Labels accumulate in the order of the map, each
    // followed by ";", whereas a later message replaces an earlier one.
    const auto take = [](void* user, uint32_t kind, uint32_t, const char* text, uint32_t) -> int32_t {
      auto& into = *static_cast<Outcome*>(user);
      if (kind == QUERYMAP_MESSAGE) into.message = text;
      if (kind != QUERYMAP_MESSAGE) into.labels += TranslateMap(text, GetEnglishKeywords()) + ';';
      return 1;
    };
    EXPECT_EQ(Tav_EnumQueryMapA(library.binder, take, &outcome), TAV_OK);
    return outcome;
  }

  // Each test gets its own infobase, so renaming an item in one test doesn't affect another.
  // Within a test, however, the new names remain.
  QueryTestInfobase library{GetParam()};
  QueryTranslationDispatcher english{0x409}, german{0x407};
};

// Both variants index headings, but only the first has TAVCREATE_PHRASES. The expected hits are
// the same for both, so phrases must also work without stored positions.
INSTANTIATE_TEST_SUITE_P(WithAndWithoutPositions, EngineTest,
                         testing::Values(TAVCREATE_PHRASES | TAVCREATE_HEADINGS, TAVCREATE_HEADINGS));

TEST_P(EngineTest, ExamplesFindExpectedRecords) {
  const std::pair<const char*, const char*> kQueries[] = {
      {"oak | ash [Field Year: > 1990]", "38"},
      {"tree not oak", "3"},
      {"oak ~ tree ~ scan", "3"},
      {"x-ray", "3"},
      {"x-ray | elm", "35"},
      {"\"tree oak\"@2", "2"},
      {"\"oak wine\"/p", "2"},
      {"\"oak ash\"#2", "23"},
      {"dance% | b?ne | im*", "358"},
      {"[Field City: Rome | Paris]", "23"},
      {"[Field City: 'New York']", "5"},
      {"[Field Date: May 12, 1999]", "2"},
      {"[Field Year: >= 1980 < 2000]", "23"},
      {"[Highlighter Yellow: ash] | [Group Fav*]", "23"},
      {"[Level Book]", "06"},
      {"[Level Chapter: oak ash]", "23"},
      {"[Contents Trees,'Why oaks?'] tree", "23"},
      {"[Headings Chapter,'Elms, mostly']", "45"},
      {"[Headings Book,trees,'Why oaks?']", "123"},
      {"[Rank 1] oak tree", "2"},
      {"[Rank 9][Domain [Group Favourites] | [Field City: Paris]] 'old oak' 'elm' [Weight 5: ash]", "23"},
      {"[Rank 9][Field Title: sing% bird%]", "5"},
      {"[Server][or:elm ash]", "35"},
  };
  for (const auto& [typed, hits] : kQueries) {
    const Outcome outcome = Ask(english.Translate(typed).text);
    EXPECT_EQ(outcome.message + outcome.hits, hits) << typed;
  }
  // These use the natural syntax, where a sign counts only in front of a term. In "-x-ray ray",
  // the first hyphen excludes and the second belongs to the word, so record 3, which "x-ray"
  // finds, is missing from the result.
  const std::pair<const char*, const char*> kQuestions[] = {
      {"Legal?", "2"}, {"+x-ray image", "3"}, {"-x-ray ray", "5"}, {"oak -\"red wine\" +", "18"}};
  for (const auto& [typed, hits] : kQuestions) {
    const Outcome outcome = Ask(english.TranslateNatural(typed).text);
    EXPECT_EQ(outcome.message + outcome.hits, hits) << typed;
  }
}

TEST_P(EngineTest, QueryMapResemblesTypedQuery) {
  // Labels come in postfix order: operands first, then their operator. Thus "oak | ^a*" gives both
  // words, then "^" for the second one, then "|" for the whole. Three operands that are joined by
  // AND share a single "&".
  const std::pair<const char*, const char*> kCases[] = {
      {"oak | ^a*", "oak;a*;^;|;"},
      {"\"old oak\" ~ \"oak tree\"/3", "old;oak;\";oak;tree;/3;~;"},
      {"\"old oak\"@p2", "old;oak;@p;"},
      {"[Field Title: birds]", "[Title:birds];"},
      {"[Field Date: >= 1/1/1990 < 1/1/2000]", "[Date:>=1/1/1990 <1/1/2000];"},
      {"[Group Favourites] [Level Book] [Contents Bones]", "[Favourites];[Book];[Contents];&;"},
      {"[Level Book: oak elm]", "oak;elm;[Book];"},
      {"[Rank 5][Domain tree] oak ash", "tree;[domain];oak;ash;+;"},
      {"elm%", "elm;elms;%;"},
  };
  for (const auto& [typed, labels] : kCases) EXPECT_EQ(Ask(english.Translate(typed).text).labels, labels);
  // The map text is translated without the engine. The keyword becomes German, while the backslash
  // that protects the bracket disappears.
  EXPECT_EQ(TranslateMap("[field,Note]a\\[", LocalizedKeywords::Load(0x407).value()), "[Notiz:a[]");
}

TEST_P(EngineTest, StoredQueriesWorkAfterItemIsRenamed) {
  // The cases depend on their order: the second renames a group to "Kept", which the third renames
  // again. The type of `rename` requires that all the manager's rename functions used here have
  // the same signature.
  const struct {
    const char* typed;
    decltype(&Tav_RenameFieldA) rename;
    const char *from, *to, *now;
  } kCases[] = {
      {"[Field Year: 1990]", Tav_RenameFieldA, "Year", "Year, printed", "[Field 'Year, printed': 1990]"},
      {"[Group favourites] oak", Tav_RenameGroupA, "Favourites", "Kept", "[Group Kept] oak"},
      {"[Group Ke*]", Tav_RenameGroupA, "Kept", "Mine", "[Group Ke*]"},
      {"[Level 'Book': oak]", Tav_RenameLevelA, "Book", "Part", "[Level 'Part': oak]"},
      {"[Highlighter Yellow]", Tav_RenameHighlighterA, "Yellow", "Green", "[Highlighter Green]"},
  };
  for (const auto& [typed, rename, from, to, now] : kCases) {
    const std::string stored = AddItemIds(library.tav, english.Encode(typed).text);
    // ASSERT ends the test, because later cases may need the new name.
    ASSERT_EQ(rename(library.tav, from, to), TAV_OK) << Tav_GetErrorA();
    // A new name gets quotes if it needs them, as "Year, printed" does because of its comma, or if
    // the typed name had them. The pattern "Ke*" has no ID, so it stays as typed although its
    // group is now called "Mine".
    EXPECT_EQ(english.Decode(UpdateItemNames(library.tav, stored)).text, now);
    // A query that is used in another infobase must lose its IDs, because they belong to other items there.
    for (const std::string& other : {UpdateItemNames(nullptr, stored), AddItemIds(nullptr, stored)})
      EXPECT_EQ(english.Decode(UpdateItemNames(library.tav, AddItemIds(nullptr, other))).text, typed);
  }
}

TEST_P(EngineTest, ConvertsQueriesOfVersion31) {
  // Results that consist of digits are error codes. In the case with "[Note y[H h]]", the note
  // leaves the field together with the "not" before it, its highlighter is then moved out of the
  // note, and "x" and "z" are joined by a blank.
  const std::pair<const char*, const char*> kCases[] = {
      {"oak or ash&elm", "oak or ash elm"},
      {"[F Year:=1990 a=b <>c", "[Field Year:1990 a b ^c]"},
      {"[Group g: a | b]", "([Group g]a |b)"},
      {"[Field A:x not [Note y[H h]]z[Level L:w]]",
       "([Field A:x z]not ([Note:y][Highlighter h])[Level L:w])"},
      {"[Level Book/Trees]", "[Headings Book,Trees]"},
      {"[Level Book/Trees:oak]", "([Headings Book,Trees][Level Book:oak])"},
      {"^[Level 'Book'/Trees, why oaks :1/2]", "^([Headings 'Book',Trees,why oaks][Level Chapter:1/2])"},
      {"a]", "44"},
      {"[Field]", "44"},
      {"[Rank 5] a", "44"},
      {"[Level Nothing/a:b]", "5"},
  };
  // Returns either the code as decimal digits or the new text, so that one table covers both
  // outcomes.
  const auto rewrite = [](tagTAV* tav, const std::string& query) {
    const ComponentResult answer = QueryText_Translate31To4(tav, query, GetEnglishKeywords());
    return answer.code ? std::to_string(answer.code) : answer.text;
  };
  for (const auto& [older, current] : kCases) EXPECT_EQ(rewrite(library.tav, older), current);
  // Without an infobase, the level below "Book" can't be looked up, so the typed name is kept.
  // With one, two headings lead one level further down, to the level that is renamed in the next
  // step. Its new name contains a comma and must be quoted.
  EXPECT_EQ(rewrite(nullptr, "[Level Book/a,b:c]"), "([Headings Book,a,b][Level Book:c])");
  ASSERT_EQ(Tav_RenameLevelA(library.tav, "Chapter", "A, B"), TAV_OK);
  EXPECT_EQ(rewrite(library.tav, "[Level Book/a,b:c]"), "([Headings Book,a,b][Level 'A, B':c])");

  // This infobase has no index of headings. Only a level with a path needs that index, so the same
  // level without a path is still converted.
  tagTAV* plain = library.Create("plain.tav", 0);
  EXPECT_EQ(rewrite(plain, "[Level Book/a]"), "45");
  EXPECT_EQ(rewrite(plain, "[Level Book:a]"), "[Level Book:a]");
  // The converter allows 30 open elements. The 31st causes the error, before the missing brackets
  // at the end matter.
  std::string deep;
  for (int i = 0; i < 31; ++i) deep += "[Note ";
  EXPECT_EQ(rewrite(nullptr, deep), "42");
}

// Creates random queries. Leaves out ranked queries that the engine is known to reject.
class QueryMaker {
 public:
  // The seed determines the whole query, so the number that a failing test prints is enough to
  // create the query again.
  explicit QueryMaker(uint32_t seed) : random_(seed) {}

  std::string Query() {
    const std::string partition = Chance(8) ? "[Partition Chapter]" : "";
    if (!Chance(4)) return partition + Expression(3, {});
    std::string text = partition + "[Rank 9]" + (Chance(2) ? "[Domain " + Expression(2, {}) + "]" : "");
    // Starts at 0, 1 or 2, which gives three, two or one ranked terms.
    for (size_t i = Below(3); i < 3; ++i) text += Ranked() + ' ';
    return text;
  }

  // Either cuts the query off at a random place or inserts one special character there. The query
  // must not be empty, because `Below` would then divide by zero. A cut can leave an empty string.
  std::string Spoiled(std::string query) {
    const size_t at = Below(query.size());
    return Chance(2) ? query.substr(0, at) : query.insert(at, 1, Any("[]()<=>&^|~\"/@#,:*?%$'\\"));
  }

  std::string Question() {
    std::string text;
    // Adds 1 to 12 pieces, about a third of them words. The list of signs starts with three blanks
    // to make blanks more frequent, so that signs also occur at the start and end of words.
    for (size_t i = Below(12); i < 12; ++i)
      text += Chance(3) ? Pick({"oak", "x", "ray", "tree", "2", "\xE4"})
                        : std::string(1, Any("   +-\"?*%$[]\\,.:'(/"));
    return text;
  }

 private:
  // Tells the recursive functions what surrounds the operand, so that they don't put elements
  // where they aren't allowed.
  struct Place {
    bool inField, inLevel;
  };

  size_t Below(size_t count) { return random_() % count; }
  bool Chance(size_t oneIn) { return Below(oneIn) == 0; }
  char Any(std::string_view signs) { return signs[Below(signs.size())]; }
  std::string Pick(std::initializer_list<const char*> texts) { return texts.begin()[Below(texts.size())]; }

  std::string Word() {
    return Pick({"oak", "tree", "ash", "x-ray", "Rome", "birds", "sing%", "x-ray%", "light$", "e*", "b?ne",
                 "'old oak'", "'a*'", "1/2", "3.5", "-"});
  }
  // Outside ranked queries, "#2" is among the endings. For ranked ones, the empty ending takes its
  // place and is simply twice as likely.
  std::string Phrase(bool inRecords) {
    return '"' + Word() + ' ' + Word() + '"' + Pick({"", "/3", "@5", "/p", "@s2", inRecords ? "#2" : ""});
  }
  std::string Ranked() {
    switch (Below(5)) {
      case 0:
        return "[Weight 3:" + Word() + ' ' + Phrase(false) + ']';
      case 1:
        return Pick({"[Field Title:", "[Note ", "[H Yellow:"}) +
               Pick({"birds", "sing% 'a b'", "a | b c", "x-ray b"}) + ']';
      case 2:
        return Word() + " | " + Phrase(false);
      default:
        return Word();
    }
  }

  // Adds another operand with a probability of one half, so there are two on average. The depth is
  // passed on unchanged, since only `Operand` reduces it.
  std::string Expression(int depth, Place place) {
    std::string text = Operand(depth, place);
    while (Chance(2))
      text += Pick({" ", " & ", "|", " ~ ", " and ", " or ", " xor "}) + Operand(depth, place);
    return text;
  }
  std::string Operand(int depth, Place place) {
    // At depth 0, only a word is possible, which ends the recursion. In a field, the numbers stop
    // at 5, which excludes the elements in cases 6 to 9. Numbers without a case of their own also
    // give a word.
    switch (depth == 0 ? 0 : Below(place.inField ? 6 : 11)) {
      case 1:
        return Phrase(true);
      case 2:
        return Chance(8) ? "()" : '(' + Expression(depth - 1, place) + ')';
      case 3:
        return Pick({"^", "not "}) + Operand(depth - 1, place);
      case 6:
        return Pick({"[Field Title:", "[Note ", "[Popup:", "[H Yellow:"}) + Expression(depth - 1, {true}) +
               ']';
      case 7:
        return Pick({"[Field Year: > 1990]", "[F Year:1980|2001]", "[F City: Rome ~ Paris]", "[Field City]",
                     "[Note]"});
      case 8:
        return Pick(
            {"[Group Favourites]", "[Headings Book,,scans]", place.inLevel ? "x" : "[Contents Trees]"});
      case 9:
        // A level inside another level is replaced by a word.
        if (place.inLevel) return Word();
        return "[Level Chapter:" + Operand(depth - 1, {false, true}) + Pick({" ", "&", "|"}) + Word() + ']';
      default:
        return Word();
    }
  }

  std::mt19937 random_;
};

bool HasAnyOf(const std::string& text, std::initializer_list<const char*> parts) {
  return std::ranges::any_of(parts, [&](const char* part) { return text.find(part) != text.npos; });
}

// If there is no comment, `find` returns npos, and `substr` then keeps the whole text.
std::string WithoutComment(const std::string& serverText) {
  return serverText.substr(0, serverText.find("[comment,"));
}

// Use --gtest_random_seed to test other queries.
TEST_P(EngineTest, EngineAcceptsRandomQueriesOrReportsTheirError) {
  // Each value of the flag gets its own range of seeds. For example, 2 tests the seeds 3000 to
  // 4499. The loop ends at the first failure.
  const uint32_t first = static_cast<uint32_t>(GTEST_FLAG_GET(random_seed)) * 1500;
  for (uint32_t seed = first; seed < first + 1500 && !HasFailure(); ++seed) {
    QueryMaker maker(seed);
    // Two of three queries are spoiled. The others must be accepted, so for them even the engine's
    // own errors count as failures.
    const bool isSpoiled = seed % 3 != 0;
    const std::string typed = isSpoiled ? maker.Spoiled(maker.Query()) : maker.Query();
    const ComponentResult server = english.Translate(typed);
    SCOPED_TRACE(std::to_string(seed) + ": " + typed + "\n" + server.text);
    // The engine is also asked if the translation failed, because the error is part of the server
    // text and must come back unchanged as the message.
    const Outcome outcome = Ask(server.text);
    // Inserting a random character can result in an unknown name, an invalid value, or a ranked query that
    // the engine doesn't support. Only the engine detects these errors.
    const bool isEnginesOwn = HasAnyOf(outcome.message, {"not found", "Wildcards", "not a whole number",
                                                         "non-text field", "Too many headings"}) ||
                              (HasAnyOf(typed, {"[Rank"}) && HasAnyOf(outcome.message, {"] expected at"}));
    if (!isSpoiled || !isEnginesOwn) {
      EXPECT_EQ(outcome.message, FindErrorMessage(server.text));
    }
    if (server.code != QUERY_OK) continue;

    // Storing the query in English and showing it in German must not change its meaning. Both
    // server texts must be equal except for the comment.
    const std::string inGerman = german.Decode(english.Encode(typed).text).text;
    EXPECT_EQ(WithoutComment(german.Translate(inGerman).text), WithoutComment(server.text)) << inGerman;
    // The typed query already has the current syntax. The converter may reject it, but if it
    // doesn't, the result must find the same records. Queries that the engine rejected have no
    // hits to compare.
    const ComponentResult rewritten = QueryText_Translate31To4(library.tav, typed, GetEnglishKeywords());
    if (rewritten.code == QUERY_OK && outcome.message.empty()) {
      const Outcome same = Ask(english.Translate(rewritten.text).text);
      EXPECT_EQ(same.message + same.hits, outcome.hits) << rewritten.text;
    }
  }
}

TEST_P(EngineTest, EngineAcceptsAnyQuestion) {
  const uint32_t first = static_cast<uint32_t>(GTEST_FLAG_GET(random_seed)) * 1500;
  for (uint32_t seed = first; seed < first + 1500 && !HasFailure(); ++seed) {
    const std::string question = QueryMaker(seed).Question();
    const ComponentResult server = english.TranslateNatural(question);
    // Unlike advanced queries, questions have no invalid form, so any message is a failure. The
    // hits don't matter here.
    EXPECT_EQ(Ask(server.text).message, "") << seed << ": " << server.text;
  }
}

}  // namespace
}  // namespace query
