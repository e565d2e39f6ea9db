/*
 * Checks completion in three ways: a table fixes the expected list and both insertions for single
 * carets, a typing simulation accepts suggestions along the way, and random fragments probe odd
 * text and carets. The random test also sends its text through encoding, decoding, translation for
 * the engine and the map label. Read and Show convert between TypedQuery and a notation with
 * braces, so that expected results can be compared as strings.
 */
#include "query/query_autocompleter.h"

#include <gtest/gtest.h>

#include <random>
#include <utility>

#include "query/component.h"
#include "query/engine_query_generator.h"
#include "query/query_part_hit_count_labels.h"
#include "query/quoted_literals.h"
#include "query/scanner.h"
#include "query/stored_query.h"

namespace query {
namespace {

// Braces enclose the selection. If nothing is selected, they mark the caret.
TypedQuery Read(std::string text) {
  // Both positions are taken before anything is erased, and the closing brace goes first so that
  // `caret` stays valid. In "o{ak }" the braces are at 1 and 5, which gives the text "oak ", the
  // caret 1 and a selection of 5 - 1 - 1 = 3 characters. The text must contain both braces.
  const size_t caret = text.find('{'), end = text.find('}');
  return {text.erase(end, 1).erase(caret, 1), caret, end - caret - 1};
}
std::string Show(TypedQuery query) {
  // Inserts the closing brace first, because an earlier "{" would shift its position by one.
  return query.text.insert(query.caret + query.selection, "}").insert(query.caret, "{");
}

TEST(Completion, ChoosesListAndInsertsEntry) {
  const LocalizedKeywords english = LocalizedKeywords::Load(0x409).value();
  const QueryAutocompleter completer(kCurrentSyntax, english);
  // The row for "O{}" reads: the words list opens at "O", completing with "oak" gives "o{ak }",
  // where the entry's lower case replaces the typed letter, and forcing it gives "oak {}". If an
  // entry doesn't begin with the typed text, `completed` equals `typed`.
  const struct {
    const char* typed;
    int32_t kind;
    const char *name, *mask, *position, *entry, *completed, *forced;
  } kCases[] = {
      {"{}", QUERYLIST_WORDS, "", "*", "a", "and", "{}", "'and' {}"},
      {"O{}", QUERYLIST_WORDS, "", "*", "O", "oak", "o{ak }", "oak {}"},
      {"o{} x", QUERYLIST_WORDS, "", "*", "o", "oak", "o{ak} x", "oak {}x"},
      {"o{ak }", QUERYLIST_WORDS, "", "*", "oak", "ash", "o{ak }", "ash {}"},
      {"o{}k", QUERYLIST_WORDS, "", "*", "ok", "okay", "o{}k", "okay {}"},
      {"oak{}", QUERYLIST_WORDS, "", "*", "oak", "ash", "oak{}", "oak | ash {}"},
      {"oak {}", QUERYLIST_WORDS, "", "*", "a", "ash", "oak {}", "oak | ash {}"},
      {"oak and{}", QUERYLIST_WORDS, "", "*", "a", "ash", "oak and{}", "oak and ash {}"},
      {"\"oak {}\"", QUERYLIST_WORDS, "", "*", "a", "ash", "\"oak {}\"", "\"oak ash {}\""},
      {"\"a b\"/3{}", QUERYLIST_WORDS, "", "*", "a", "30", "\"a b\"/3{}", "\"a b\"/3 30 {}"},
      {"o*k{}", QUERYLIST_WORDS, "", "o*k", "o*k", "oak", "o*k{}", "oak {}"},
      {"'it''{}", QUERYLIST_WORDS, "", "*", "it'", "it's", "'it''{s' }", "'it''s' {}"},
      {"[{}", QUERYLIST_KEYWORDS, "", "", "", "Field", "[{}", "[Field {}"},
      {"a [n{}", QUERYLIST_KEYWORDS, "", "", "n", "Note", "a [N{ote }", "a [Note {}"},
      {"[Field {}]", QUERYLIST_FIELDS, "", "*", "", "a:b", "[Field {}]", "[Field 'a:b':{}]"},
      {"[Field ti{}", QUERYLIST_FIELDS, "", "*", "ti", "Title", "[Field Ti{tle:}", "[Field Title:{}"},
      {"[H y{}:a]", QUERYLIST_HIGHLIGHTERS, "", "*", "y", "Yes", "[H Y{es}:a]", "[H Yes:{}a]"},
      {"[G a b{}", QUERYLIST_GROUPS, "", "*", "a b", "a bc", "[G a b{c]}", "[G a bc]{}"},
      {"[P b{}", QUERYLIST_PARTITIONS, "", "*", "b", "Book", "[P B{ook]}", "[P Book]{}"},
      {"[Headings b{}", QUERYLIST_LEVELS, "", "*", "b", "Book", "[Headings B{ook,}", "[Headings Book,{}"},
      {"[F 'a b':n{}]", QUERYLIST_FIELD_WORDS, "a b", "*", "n", "new york", "[F 'a b':'n{ew york' }]",
       "[F 'a b':'new york' {}]"},
      {"[F f:a] {}", QUERYLIST_WORDS, "", "*", "a", "b", "[F f:a] {}", "[F f:a] b {}"},
      {"[H y:{}]", QUERYLIST_HIGHLIGHTER_WORDS, "y", "*", "a", "b", "[H y:{}]", "[H y:b {}]"},
      {"[Note {}", QUERYLIST_NOTE_WORDS, "Note", "*", "a", "b", "[Note {}", "[Note b {}"},
      {"[Po:b{}", QUERYLIST_POPUP_WORDS, "Popup", "*", "b", "b", "[Po:b{ }", "[Po:b {}"},
      {"[L l:a {}", QUERYLIST_WORDS, "", "*", "a", "b", "[L l:a {}", "[L l:a b {}"},
      {"[Headings L,a,{}", QUERYLIST_HEADINGS, "L\1a\1", "*", "", "b", "[Headings L,a,{}",
       "[Headings L,a,b{}"},
      {"[C 'Why?',OA{}", QUERYLIST_CHILDREN, "Why ", "*", "OA", "Oaks, old", "[C 'Why?','OA{ks, old'}",
       "[C 'Why?','Oaks, old'{}"},
      {"[C a,'b',c{}]", QUERYLIST_CHILDREN, "a\1b", "*", "c", "c d", "[C a,'b',c{ d}]", "[C a,'b',c d{}]"},
      {"[S][field,a{}", QUERYLIST_FIELDS, "", "*", "a", "a,b", "[S][field,a{\\,b:}", "[S][field,a\\,b:{}"},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.typed);
    const ListRequest list = completer.ChooseList(Read(test.typed));
    EXPECT_EQ(std::tie(list.kind, list.name, list.mask, list.position),
              std::make_tuple(test.kind, test.name, test.mask, test.position));
    EXPECT_EQ(Show(completer.BlowInString(Read(test.typed), test.entry)), test.completed);
    EXPECT_EQ(Show(completer.ForceBlowIn(Read(test.typed), test.entry)), test.forced);
  }
}

// Types each query letter by letter and accepts every matching suggestion on the way. The final
// text must still be the typed one, because the next letter replaces the selected rest of a
// suggestion.
TEST(Completion, NeverChangesWhatUserTypes) {
  const std::pair<uint32_t, const char*> kQueries[] = {
      {0x409, "[Partition Book] oak or \"old oaks\"/3 not [Field Title: oak | ash] [Group My Trees]"},
      {0x409, "[Rank 10][Domain [Contents my trees,oak]] [Weight 2: ash] [Note o]"},
      {0x407,
       "[Ebene Book: oak oder ash] und [\xDC"
       "berschriften Book,oak] [Popup-Verkn\xFCpfung old]"}};
  for (const auto& [locale, wanted] : kQueries) {
    const LocalizedKeywords vocabulary = LocalizedKeywords::Load(locale).value();
    const QueryAutocompleter completer(kCurrentSyntax, vocabulary);
    std::vector<std::string> keywords;
    // Steps through the numeric values, so every value from kField to kHeadings has to be a token
    // that GetKeyword accepts.
    for (auto token = QUERYTOKEN::kField; token <= QUERYTOKEN::kHeadings; token = QUERYTOKEN(int(token) + 1))
      keywords.emplace_back(vocabulary.GetKeyword(token));
    // Many entries go on where a typed word ends: "orange" after "or", "nothing" after "not",
    // "Books" after "Book". A suggestion that stays in the query would thus change it.
    const std::vector<std::string> words = {"100", "ashes", "my trees", "nothing", "oaks", "older", "orange"},
                                   names = {"Books", "My Trees too", "Title"};
    TypedQuery query;
    for (const char letter : std::string_view(wanted)) {
      // Acts like an edit control: the letter overwrites the selection, or is inserted if nothing
      // is selected, and the caret moves behind it.
      query.text.replace(query.caret++, std::exchange(query.selection, 0), 1, letter);
      const ListRequest list = completer.ChooseList(query);
      const bool isName = list.kind >= QUERYLIST_LEVELS && list.kind <= QUERYLIST_GROUPS;
      // `list` isn't chosen again inside this loop. After "o", the entries "oaks", "older" and
      // "orange" all match, and each one is applied to the query that the previous one left.
      for (const std::string& entry : list.kind == QUERYLIST_KEYWORDS ? keywords : isName ? names : words)
        if (isalnum(letter) && StartsWithIgnoringCase(entry, list.position))
          query = completer.BlowInString(query, entry);
    }
    EXPECT_EQ(Show(query), wanted + std::string("{}"));
  }
}

TEST(Completion, HandlesAnyTextAndCaret) {
  const char* kPieces[] = {"[",   "]",     "[F ", "[L ",   "[C ",      "[Headings ", "[N",
                           "[S]", "[R 1]", "[D",  "[W 1:", "[tocnode", "[rank",      "(",
                           ")",   "'",     "\"",  ",",     ":",        "/",          "@",
                           "\\",  " ",     "a",   "or",    "^",        "<",          "%"};
  // The seed comes from GoogleTest, so a failing sequence can be repeated with the same seed.
  std::mt19937 random(GTEST_FLAG_GET(random_seed));
  for (int round = 0; round < 10000; ++round) {
    TypedQuery query;
    while (random() % 10) query.text += kPieces[random() % std::size(kPieces)];
    // The caret can be one position behind the end of the text, and the selection can reach beyond
    // it too.
    query.caret = random() % (query.text.size() + 2);
    query.selection = random() % 3;
    const QueryAutocompleter completer(round % 4 ? kCurrentSyntax : kHeadingPaths, GetEnglishKeywords());
    completer.ChooseList(query);
    completer.BlowInString(query, "a'b,");
    const TypedQuery forced = completer.ForceBlowIn(query, "or");
    ASSERT_LE(forced.caret, forced.text.size()) << query.text;

    std::string server;
    TranslateQuery(server, DecodeQuery(EncodeQuery(query.text, GetEnglishKeywords()), GetEnglishKeywords()),
                   GetEnglishKeywords());
    ASSERT_LT(TranslateMap(server, GetEnglishKeywords()).size(), 128u);
  }
}

TEST(Literals, AreQuotedWhereNecessary) {
  // A comma separates headings, so a name that contains one needs quotes while a word doesn't. A
  // leading quote forces quoting in both forms and is doubled inside.
  EXPECT_EQ(InsertQueryLiterals("ab,c", Literal::kName), "'ab,c'");
  EXPECT_EQ(InsertQueryLiterals("ab,c", Literal::kWord), "ab,c");
  EXPECT_EQ(InsertQueryLiterals("'tis", Literal::kName), "'''tis'");
  EXPECT_EQ(RemoveQueryLiterals("'''tis'"), "'tis");
}

}  // namespace
}  // namespace query
