/*
 * Tests the parser with fixed queries, deep nesting, escape characters and random text.
 * RecordingParser turns the calls of Message into a string that can be compared, and checks the
 * position of each event on the way. It is a template so that the same recording works for the
 * full grammar and for the base class, which accepts any nesting of operators. The numbers in the
 * expected strings are token IDs, error codes and positions in the query.
 */
#include "common/query_grammar.h"

#include <gtest/gtest.h>

#include <random>

namespace common {
namespace {

// Records everything that the parser reports as a string: "<id parameters ... id>" for an operator, and
// quoted text for an operand.
template <typename Parser>
class RecordingParser : public Parser {
 public:
  using Parser::Parser;

  // Events that were reported before a syntax error stay in the result, so a case also shows how
  // far the parser got.
  std::string GetEvents(std::string_view query) {
    events_.clear();
    if (const int error = this->Parse(query)) {
      events_ += "error " + std::to_string(error) + " at " + std::to_string(this->GetErrorStart());
    }
    return events_;
  }

  // Position in the query where the text of the last event ends. The parser must report events in the order
  // of the query text.
  size_t lastEnd = 0;

 protected:
  // Parse calls this before it scans the first token, which matters because that scan can already
  // report a comment.
  void Reset() override {
    Parser::Reset();
    lastEnd = 0;
  }
  void Message(int id, bool end, size_t start, size_t length,
               std::span<const PARAMINFO> parameters) override {
    // An event can't begin before the end of the previous one. This fails, for example, if the
    // parser scans past a comment before it has reported the operator in front of it.
    EXPECT_GE(start, lastEnd);
    lastEnd = start + length;
    EXPECT_LE(lastEnd, this->GetSource(0, std::string_view::npos).size());
    if (id == kQueryText || id == kQueryEmbedded) {
      events_ += "'" + this->GetText(start, length) + "' ";
      return;
    }
    events_ += end ? std::to_string(id) + "> " : "<" + std::to_string(id);
    for (const PARAMINFO& p : parameters) {
      if (p.type == kParamId) {
        // Only the first and the last of the four words are recorded. "1.2.A.FF" becomes "1.255".
        events_ += " ID " + std::to_string(p.id.serial) + "." + std::to_string(p.id.replicaHigh);
      } else if (p.type == kParamInteger) {
        events_ += " " + std::to_string(p.integer);
      } else {
        events_ += " \"" + this->GetText(p.start, p.length) + "\"";
      }
    }
    if (!end) events_ += " ";
  }

 private:
  std::string events_;
};

// Each case is a query and its expected events. In "[rank,5:[domain:a]b]" the domain ends at
// position 17, and the "b" at 18 stands where "sum" is required, hence "error 19 at 18".
TEST(QueryGrammar, ReportsOperatorsAndErrors) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"cat dog", "'cat dog' "},
      {"[Field , Title : cat]", "<18 \"Title\" 'cat' 18> "},
      {"[field,1.2.A.FF:x]", "<18 ID 1.255 'x' 18> "},
      {"[field,1.2.A.FF.9:x]", "<18 ID 1.255 'x' 18> "},
      {"[field,1.2.3:x]", "<18 \"1.2.3\" 'x' 18> "},
      {"[field,1..2.3:x]", "<18 \"1..2.3\" 'x' 18> "},
      {"[field, a\\,b\\]\\ ]", "<18 \"a,b] \" 18> "},
      {"[and:a, b: c[or,label:d]]", "<23 'a, b: c' <24 \"label\" 'd' 24> 23> "},
      {"[and:a[comment,3:]]]]b]", "<23 'a' <42 3 ']]]' 42> 'b' 23> "},
      {"[and:[comment,1:x]b]", "<23 <42 1 'x' 42> 'b' 23> "},
      {"[headings,Part,One,,Three]", "<27 \"Part\" \"One\" \"\" \"Three\" 27> "},
      {"[selected][partition,Chapter][not:x]", "<40 40> <39 \"Chapter\" 39> <26 'x' 26> "},
      {"[rank,5:[domain:a][sum:cat[windowprox,4:b[merge:c]]]]",
       "<6 5 <8 'a' 8> <7 'cat' <13 4 'b' <10 'c' 10> 13> 7> 6> "},
      {"[recordprox,3:[and:[parents,L:x]]]", "<28 3 <23 error 15 at 19"},
      {"[levelprox,L:[and:[parents,L:x]]]", "<29 \"L\" <23 <30 \"L\" 'x' 30> 23> 29> "},
      {"[field,F:[and:[>=:5][<:9]]]", "<18 \"F\" <23 <38 '5' 38> <35 '9' 35> 23> 18> "},
      {"[field,F:a[or:b]]", "<18 \"F\" 'a' error 9 at 10"},
      {"[>=:5]", "error 12 at 0"},
      {"[and:[>=:5]]", "<23 error 13 at 5"},
      {"[windowprox,abc:x]", "error 3 at 12"},
      {"[windowprox:x]", "error 3 at 12"},
      {"[windowprox,4294967296:x]", "error 3 at 12"},
      {"[foo:x]", "error 12 at 0"},
      {"[rank,5:cat]", "<6 5 error 20 at 8"},
      {"[rank,5:[domain:a]b]", "<6 5 <8 'a' 8> error 19 at 18"},
      {"[partition,P]", "<39 \"P\" 39> error 13 at 13"},
      {"[and,a,b:x]", "<23 \"a\" error 9 at 7"},
      {"[and:x", "<23 'x' error 9 at 6"},
      {"a]", "'a' error 10 at 1"},
      {"[comment,9:x]", "<42 9 error 9 at 13"},
      {"[comment,4294967295:x]", "<42 4294967295 error 9 at 22"},
      {"", "error 12 at 0"},
  };
  RecordingParser<CQueryParser> parser(255);
  for (const auto& [query, events] : cases) EXPECT_EQ(parser.GetEvents(query), events) << query;
}

TEST(QueryGrammar, LimitsNesting) {
  std::string query;
  for (int i = 0; i < 1000; ++i) query += "[and:";
  const std::string closed(1000, ']');
  RecordingParser<CQueryParser> parser(255);
  EXPECT_EQ(parser.Parse(query + "x" + closed), 0);
  // One operator more than the 1000 levels that are allowed.
  EXPECT_EQ(parser.Parse(query + "[and:x]" + closed), kQueryTooLarge);
  // The second bracket ends the empty keyword of the first. This is an unknown operator, so the
  // parser stops at once and doesn't recurse.
  EXPECT_EQ(parser.Parse(std::string(5'000'000, '[')), kQueryPartitionOrSetExpected);
}

TEST(QueryGrammar, RemovesEscapeCharacters) {
  RecordingParser<CQueryParser> parser(255);
  const std::string_view query = "a\\?b?\\[c*\\";
  parser.Parse(query);
  // The escaped question mark stays as it is, and only the bare one is replaced. The backslash at
  // the end has nothing to escape and is kept.
  EXPECT_EQ(parser.GetText(0, query.size(), "?*", "\2\3"), "a?b\2[c\3\\");
  // An escape pair counts as one character and keeps its backslash: after "a", the two characters
  // are "\?" and "b".
  EXPECT_EQ(parser.GetSection(0, 1, 2), "\\?b");
  EXPECT_EQ(parser.GetSection(0, 4, 99), "\\[c*\\");
}

// For any text, the parser must finish. All events that it reports must be inside the text and in the order
// of the text.
TEST(QueryGrammar, HandlesRandomText) {
  const std::string_view pieces[] = {"[",
                                     "]",
                                     ",",
                                     ":",
                                     "\\",
                                     " ",
                                     "a",
                                     "1.2.3.4",
                                     "5",
                                     "[and:",
                                     "[or,x:",
                                     "[field,T:",
                                     "[rank,2:",
                                     "[sum:",
                                     "[domain:",
                                     "[comment,2:",
                                     "[error,0:]",
                                     "[windowprox,3:",
                                     "[headings,A,B]",
                                     "[recordprox,1:",
                                     "[<:",
                                     "\xFF"};
  RecordingParser<CQueryParser> strict(255);
  // No operators are registered here, so all keywords are unknown, and "comment" is read like any
  // other operator.
  RecordingParser<CParserToolBase> loose(3);
  std::mt19937 random(11);
  int validCount = 0;
  for (int i = 0; i < 100000; ++i) {
    std::string query;
    int open = 0;
    for (size_t n = random() % 12; n > 0; --n) {
      const std::string_view piece = pieces[random() % std::size(pieces)];
      // Counts the brackets that a piece leaves open. Half of the queries get an operand and this
      // many closing brackets, because random pieces alone would rarely be valid.
      open += piece.starts_with('[') && !piece.ends_with(']');
      query += piece;
    }
    if (random() % 2) query += "x" + std::string(static_cast<size_t>(open), ']');
    SCOPED_TRACE(query);
    loose.Parse(query);
    validCount += strict.Parse(query) == 0;
    // The checks are in Message. Stopping at the first failure keeps the output to one query.
    if (HasFailure()) return;
  }
  // Makes sure that the random text also exercises complete, valid queries and not just early
  // errors.
  EXPECT_GT(validCount, 1000);
}

}  // namespace
}  // namespace common
