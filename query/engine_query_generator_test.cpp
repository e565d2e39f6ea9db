/*
 * Compares the server text made from typed queries with the exact text expected for it. Queries in
 * the query language go through ParseQuery, and a helper turns the resulting nodes into text with
 * WriteServerText, whether or not the parser met an error. Plain questions go through
 * TranslateNaturalQuery, which has no errors to check. The end-to-end checks use TranslateQuery
 * and then read the typed text and the error message back out of the result. The tests with German
 * keywords and with plain words load a language resource module, so they fail if none can be
 * found.
 */
#include "query/engine_query_generator.h"

#include <gtest/gtest.h>

#include "query/engine_query_error_and_comment_parser.h"
#include "query/natural_language_query.h"
#include "query/query_element_at_caret.h"
#include "query/scanner.h"

namespace query {
namespace {

// Ignores the parser's error on purpose: the nodes read before it are still written, which the
// tests of faulty queries rely on.
std::string Written(std::string_view typed, const LocalizedKeywords& vocabulary = GetEnglishKeywords()) {
  std::string text;
  WriteServerText(text, ParseQuery(typed, vocabulary).nodes);
  // WriteServerText puts a blank after each node, so one is left at the end. A query without nodes
  // gives an empty string, on which pop_back would be undefined.
  if (!text.empty()) text.pop_back();
  return text;
}

std::string Repeated(std::string_view piece, size_t count) {
  std::string text;
  while (count--) text += piece;
  return text;
}

TEST(ServerText, TranslatesValidQueries) {
  // Several literals are split after a hexadecimal escape because the escape takes in every
  // hexadecimal digit that follows: "\x93" directly before "a" would be read as one larger number.
  // The cases also fix the precedence: OR binds tighter than XOR, and XOR tighter than AND, so in
  // "a b OR c ~ d" the OR node holds b and c, the XOR node holds that and d, and the AND node
  // holds a and the XOR node.
  const std::pair<const char*, const char*> kCases[] = {
      {"a b & c", "[and:a b c]"},
      {"a b OR c ~ d", "[and:a [xor:[or:b c] d]]"},
      {"a andb not (c)))", "[and:a andb [not:c]]"},
      {"red ~ green xor blue ~ x", "[xor:[xor:[xor:red green] blue] x]"},
      {"^() a | () (b &)", "[and:[or:a] [and:b]]"},
      {R"("a and b" 1/2 x@y)", "[and:[orderedprox,0:a and b] 1/2 x@y]"},
      {R"("a b"/3 "a"@P2 "a"/s "a"@s1 "a"/ps "a"@7 "a"#9999)",
       "[and:[orderedprox,3:a b] [parawindowprox,2:a] [sentorderedprox,0:a] [sentwindowprox,1:a] "
       "[paraorderedprox,0:a] [windowprox,7:a] [recordprox,9999:a]]"},
      {"\x93"
       "a b\x94 \x84"
       "c d\x93/5 'e \x94' [G My \x93Group\x94]",
       "[and:[orderedprox,0:a b] [orderedprox,5:c d] [and:e \x94] [group,My \x93Group\x94]]"},
      {R"('it''s a*' 'b]' c% d$ e?* f\ %)",
       R"([and:[or:it's a\*] [and:b\]] [stem:c] [thesaurus:d] e?* f\\ %])"},
      {R"("What is truth?" "a?"/5 "a?"#2 "wom?n? ??" b?)",
       "[and:[orderedprox,0:What is [or:truth? truth]] [orderedprox,5:[or:a? a]] [recordprox,2:a?] "
       "[orderedprox,0:[or:wom?n? wom?n] ??] b?]"},
      {"x-ray", "[and:x-ray]"},
      {"^x-ray$", "[not:[and:[thesaurus:x-ray]]]"},
      {"x-ray | scan", "[or:[and:x-ray] scan]"},
      {"[Field City: Rome | Paris | Ulm%]", "[field,City:[or:[and:Rome] [and:Paris] [stem:Ulm]]]"},
      {"[Field Date: May 12, 1999]", "[field,Date:[and:May 12, 1999]]"},
      {"[Field Rate: 36,7%]", "[field,Rate:[and:36,7%]]"},
      {"[fi A.b c: >= 1.5 <'x y'][F 'a*,'][H y*:]",
       R"([and:[field,A\.b c:[and:[>=:1.5] [<:x y]]] [field,a\*\,] [highlighter,y*]])"},
      {"[Note][Po: a|b][G My Group]", "[and:[field,Note] [field,Popup:[or:a b]] [group,My Group]]"},
      {"[P Book][Level L] [L M: a & x-y | b c-d]",
       "[partition,Book] [and:[headings,L] [levelprox,M:a [or:[and:x-y] b] c-d]]"},
      {"[Contents a b,'Why?', c][Headings L,,'Why?',]",
       R"([and:[tocnode,a b,Why ,c] [tocheadings,L,,Why\?]])"},
      {"[Rank 10] a", "[rank,10:[sum:a] ]"},
      {"[Rank 10][Domain: [Group g] or [F f]] a | 'b' and [W 5: c x-y]",
       "[rank,10:[domain:[or:[group,g] [field,f]]] [sum:[merge:a [or:b]] and [scalar,5:c x-y ]] ]"},
      {"[Rank 32767][Field F: sing% dance%][Note a b]",
       "[rank,32767:[sum:[field,F:[stem:sing]] [field,F:[stem:dance]] [field,Note:a b]] ]"},
      {R"([Server][or:a \] b])", R"([or:a \] b])"},
      {"[S][field,F:[Server] > 1 [Server]][Server]", "[field,F: [and:[>:1]] ]"},
      {"[Partition P][Server]a", "[partition,P] a"},
  };
  for (const auto& [typed, server] : kCases) {
    EXPECT_EQ(ParseQuery(typed, GetEnglishKeywords()).error, kNoError) << typed;
    EXPECT_EQ(Written(typed), server) << typed;
  }
}

// The parser adds a node before it reads the operands, so the tree holds what came before the
// error. Nodes left without operands are then dropped. In "a | ^" the NOT node has none and
// disappears, which leaves "[or:a]". In "[Rank 5][Domain a]" the sum is empty, and a rank without
// a sum is dropped too, so nothing is written and the query counts as empty.
TEST(ServerText, TranslatesPartBeforeError) {
  const struct {
    const char* typed;
    // The expected QUERYERROR as a plain number, so renumbering the enumerators makes this test
    // fail. Message() computes string IDs from the same numbers.
    int error;
    const char* written;
  } kCases[] = {
      {" ", 1, ""},
      {"[Partition x] ^()", 1, "[partition,x]"},
      {"[Rank 5][Domain a]", 1, ""},
      {"[Level]", 3, ""},
      {"[Field:a]", 4, ""},
      {"[Field '':a]", 4, ""},
      {"[H]", 5, ""},
      {"[Group", 6, ""},
      {"[Contents]", 9, ""},
      {"[Note [Field f]]", 10, "[field,Note]"},
      {"[F f:[Note]]", 12, "[field,f]"},
      {"[F f:[Popup]]", 13, "[field,f]"},
      {"[F f:[Group g]]", 14, "[field,f]"},
      {"[F f:[Level l]]", 15, "[field,f]"},
      {"[F f:[Contents a]]", 16, "[field,f]"},
      {"[L l:[Level m]]", 17, "[headings,l]"},
      {"[L l:a [Contents a]]", 18, "[levelprox,l:a]"},
      {"[Rank 5] a [Field f]", 19, "[rank,5:[sum:a] ]"},
      {"[Field f,a]", 20, ""},
      {"[Contents a:", 21, "[tocnode,a]"},
      {"([Level l: a)", 22, "[levelprox,l:a]"},
      {"[Level l: a", 22, "[levelprox,l:a]"},
      {"[Group g", 22, "[group,g]"},
      {"[F f: > =]", 23, "[field,f]"},
      {R"(a "")", 23, "[and:a]"},
      {R"("a b)", 24, "[orderedprox,0:a b]"},
      {R"("a"#0)", 25, "[orderedprox,0:a]"},
      {R"("a"/3x)", 25, "[orderedprox,0:a]"},
      {"a [Other]", 26, "[and:a]"},
      {"[Rank 5] a [Group g]", 27, "[rank,5:[sum:a] ]"},
      {"[x]", 28, ""},
      {"[Rank 5][Group g]", 27, ""},
      {"[Partition p][x]", 29, "[partition,p]"},
      {"oak ) ash", 30, "oak"},
      {"a | ^", 30, "[or:a]"},
      {"[Rank 5][Field f:]", 31, ""},
      {"> 5", 32, ""},
      {"[Rank 10x] a", 33, ""},
      {"[Rank 70000] a", 33, ""},
      {"[Rank 5][Weight 0: a]", 34, ""},
      {"(a", 35, "a"},
      {"[F f:[Headings l]]", 36, "[field,f]"},
      {"red]", 46, "[and:red]"},
      {"[Level l:(a]", 30, "[levelprox,l:[and:a]]"},
      {"[Group g:a]", 47, "[group,g]"},
      {"a [Rank 5]", 48, "[and:a]"},
      {"[Rank 5] a [Partition p]", 48, "[rank,5:[sum:a] ]"},
      {"[Headings l:a]", 49, "[tocheadings,l]"},
      {"\"'a b\"", 50, "[orderedprox,0:[or:'a b\"]]"},
      {"\"", 24, ""},
      {"[", 28, ""},
  };
  for (const auto& test : kCases) {
    EXPECT_EQ(ParseQuery(test.typed, GetEnglishKeywords()).error, test.error) << test.typed;
    EXPECT_EQ(Written(test.typed), test.written) << test.typed;
  }
}

// "G" shows the precedence: here "[G 2:b]" becomes a scalar element, while with English keywords
// "[G My Group]" is a group. The English word "or" is no operator in this vocabulary and remains a
// search word, although "[Group" is still understood.
TEST(ServerText, GermanKeywordsTakePrecedenceOverEnglishOnes) {
  const LocalizedKeywords german = LocalizedKeywords::Load(0x407).value();
  EXPECT_EQ(Written("[\xFC"
                    "berschriften K,a] ODER [Group Help Contents] or",
                    german),
            "[and:[or:[tocheadings,K,a] [group,Help Contents]] or]");
  // The NOT is accepted because it is in the domain, which is parsed before the query counts as
  // ranked. In the ranked part, the parser rejects NOT.
  EXPECT_EQ(Written("[R 5][DOM\xC4NE nicht a][G 2:b]", german),
            "[rank,5:[domain:[not:a]] [sum:[scalar,2:b ]] ]");
  std::string text;
  EXPECT_EQ(TranslateQuery(text, "a |", german), kOperandExpected);
  // The 3 is the length of the typed text "a |". The error message stands between the two parts
  // that are compared here.
  EXPECT_TRUE(text.starts_with("[or:a] [error,") && text.ends_with("][comment,3:a |]")) << text;
  EXPECT_TRUE(FindErrorMessage(text).starts_with("Neben ")) << text;
}

// Recursion must stop at a fixed depth instead of exhausting the stack, while long queries without
// nesting must still be translated in full.
TEST(ServerText, HandlesVeryDeepAndLongQueries) {
  for (const char* opening : {"(", "^", "[Weight 1:"}) {
    // Only the Weight opening gets the Rank prefix. "^" must not have it, since a ranked query
    // refuses NOT at once and the nesting would never be counted.
    const std::string prefix = *opening == '[' ? "[Rank 1]" : "";
    // A depth of 1000 must be accepted, but the unclosed parentheses and brackets still cause
    // other errors, so the test only rules out kTooDeep.
    EXPECT_NE(ParseQuery(prefix + Repeated(opening, 1000) + "a", GetEnglishKeywords()).error, kTooDeep);
    const std::string deep = prefix + Repeated(opening, 100000) + "a";
    EXPECT_EQ(ParseQuery(deep, GetEnglishKeywords()).error, kTooDeep);
    // The result is not looked at: the call only has to return for input this deep, with the caret
    // at the end.
    ParseQueryInfo(deep, deep.size(), kCurrentSyntax, GetEnglishKeywords());
  }
  // Each "~" adds eight characters, namely "[xor:", a blank, an "a" and "]", and the first "a"
  // adds one: "a~a" gives the nine characters of "[xor:a a]". The parser collects all operands in
  // one node, so this chain doesn't count as nesting.
  EXPECT_EQ(Written(Repeated("a~", 50000) + "a").size(), 50000 * 8 + 1);
  const std::string name(20000, 'n');
  EXPECT_EQ(Written("[Group " + name + "]"), "[group," + name + "]");
  // A ranked field is normally written once for each operand. With 5000 operands and a name of
  // 20000 characters, that would be 100 million characters, so the limit checks that the name
  // isn't repeated each time.
  EXPECT_LT(Written("[Rank 1][Field " + name + ":" + Repeated("a% ", 5000) + "]").size(), 1000000u);
}

TEST(ServerText, TranslatesPlainWords) {
  const std::pair<const char*, const char*> kCases[] = {
      {"apple +banana - cherry",
       "[domain:[and:[stem:banana][not:[stem:cherry]]]][sum:[stem:apple][stem:banana]]"},
      {"a+b$ % c% +", "[domain:[and:[thesaurus:b]]][sum:[stem:a][thesaurus:b][stem:c]]"},
      {"\"oak tree", "[sum:[orderedprox,0:[stem:oak][stem:tree]]]"},
      {"+\"a+b -c\"d \"\" -\"?\"",
       "[domain:[and:[orderedprox,0:[stem:a+b][stem:-c]]]][sum:[orderedprox,0:[stem:a+b][stem:-c]][stem:d]]"},
      {"+\x84oak tree\x93 \x93red wine\x94 ash",
       "[domain:[and:[orderedprox,0:[stem:oak][stem:tree]]]]"
       "[sum:[orderedprox,0:[stem:oak][stem:tree]][orderedprox,0:[stem:red][stem:wine]][stem:ash]]"},
      {"-\"red wine\" grape", "[domain:[and:[not:[orderedprox,0:[stem:red][stem:wine]]]]][sum:[stem:grape]]"},
      {"-x-ray bone", "[domain:[and:[not:[orderedprox,0:[stem:x-ray]]]]][sum:[stem:bone]]"},
      {"john 3:16: -a's",
       "[domain:[and:[not:[and:[stem:a's]]]]][sum:[stem:john][orderedprox,0:[stem:3:16:]]]"},
      {"note:x [2]", R"([sum:[stem:note:x][scalar,4:[orderedprox,0:[stem:note:x]]][stem:\[2\]]])"},
      {"AT&T user@host.org http://a.org/b?c=d https://",
       "[sum:[orderedprox,0:[stem:AT&T]][orderedprox,0:[stem:user@host.org]]"
       "[orderedprox,0:[stem:a.org/b c=d]][stem:https://]]"},
      {"1914\x96"
       "1918 5\xB0"
       "C",
       "[sum:[stem:1914-1918][stem:5\xB0"
       "C][scalar,4:[orderedprox,0:[stem:5\xB0"
       "C]]]]"},
      {"\xA7 12 \"\xA7 7\" - \xA7 8 \xA7 a",
       "[sum:[stem:\xA7"
       "12][stem:12][orderedprox,0:[stem:\xA7"
       "7]][stem:8][stem:a]]"},
      {"Bo\x9E"
       "ena",
       "[sum:[orderedprox,0:[stem:Bo\x9E"
       "ena]]]"},
      {"don't 1970's", "[sum:[stem:don't][stem:1970's][scalar,4:[orderedprox,0:[stem:1970's]]]]"},
      {"he/she +book(s) -a/b 1/2",
       "[domain:[and:[stem:book(s)][not:[and:[stem:a/b]]]]]"
       "[sum:[stem:he/she][scalar,4:[orderedprox,0:[stem:he/she]]]"
       "[stem:book(s)][scalar,4:[orderedprox,0:[stem:book(s)]]][stem:1/2]]"},
      {" HOW can I print? +where", "[domain:[and:[stem:where]]][sum:[stem:print][stem:where]]"},
      {"how do I", "[sum:[stem:how][stem:do][stem:I]]"},
      {"I can do", "[sum:[stem:I][stem:can][stem:do]]"},
      {"--a time--that b/-c \"d\"-e -f",
       "[domain:[and:[not:[stem:f]]]]"
       "[sum:[stem:a][stem:time][stem:that][stem:b/][stem:c][orderedprox,0:[stem:d]][stem:e]]"},
      {"a*b +\"c d*e\" x-y*z *f",
       "[domain:[and:[merge:[orderedprox,0:[stem:c][stem:d*e]][orderedprox,0:[stem:c][stem:d][stem:e]]]]]"
       "[sum:[merge:[stem:a*b][orderedprox,0:[stem:a][stem:b]]]"
       "[merge:[orderedprox,0:[stem:c][stem:d*e]][orderedprox,0:[stem:c][stem:d][stem:e]]]"
       "[merge:[orderedprox,0:[stem:x-y*z]][orderedprox,0:[stem:x-y][stem:z]]][stem:*f]]"},
      {"wom?n legal?! \xE4-b *", "[sum:[stem:wom?n][stem:legal!][orderedprox,0:[stem:\xE4-b]][stem:*]]"},
  };
  // GetEnglishKeywords() wouldn't do here: it has no resource strings, so the list of question
  // words would be empty and "how" would never be ignored.
  const LocalizedKeywords english = LocalizedKeywords::Load(0x409).value();
  for (const auto& [typed, inner] : kCases) {
    std::string text, expected = std::string("[rank,50:") + inner + "]";
    TranslateNaturalQuery(text, typed, 50, english);
    // Adds the comment element with the same function as the translator, so that the table needn't
    // spell out the length of each typed text.
    AppendComment(expected, typed);
    EXPECT_EQ(text, expected);
  }
}

// The typed texts contain elements that look like the translator's own, and one ends in a
// backslash. None of this may be mistaken for the real comment or an error, or damage the comment
// that follows.
TEST(ServerText, ReturnsTypedTextAndErrorMessage) {
  for (const std::string typed :
       {"a", "[Server][comment,1:x] a", "'[comment,1:x]' '[error,1:y]'", "[Server]a\\"}) {
    std::string text;
    TranslateQuery(text, typed, GetEnglishKeywords());
    EXPECT_EQ(UnTranslateQuery(text), typed);
    EXPECT_EQ(FindErrorMessage(text), "");
  }
  // The length decides where the message ends, not the first bracket: "[comment,1:x]" has 13
  // characters.
  EXPECT_EQ(FindErrorMessage("[error,13:[comment,1:x]][comment,1:y]"), "[comment,1:x]");
  // The length is too large for a 64-bit integer and the closing bracket is missing. Whatever text
  // is there must be returned.
  EXPECT_EQ(UnTranslateQuery("[comment,99999999999999999999999:cut"), "cut");
  // An escaped bracket doesn't begin an element, and a comment without a length has no text.
  EXPECT_EQ(UnTranslateQuery(R"([and:\[comment,1:x] [comment])"), "");
}

}  // namespace
}  // namespace query
