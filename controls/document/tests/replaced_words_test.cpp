// Tests which fields, links and formats the words of a replacement get.
#include "controls/document/tests/editing_test.h"

namespace document {
namespace {

// Replaces words in a single record and compares the result with expected markup. Each case shows
// its text, runs ReplaceAll from the start of the record, then reads the stored record back. The
// expected markup goes through ParseRecord and DescribeRecord as well, so both sides are described
// in the same way and only real differences in text, marks or formats count.
class ReplacedWordsTest : public EditingTest {
 protected:
  // The caret goes to the start first, so that the search doesn't depend on where an earlier step
  // left it. The result is ZRCTRL_NO_DATA in all cases here, whether or not something was
  // replaced, so only the text shows what happened.
  int32_t ReplaceAll(const char* text, const char* replacement, bool isWholeWord = false) {
    SetCaret(0, 0);
    const tagDOCUMENTFINDA request{
        .find = text, .replacement = replacement, .wholeWord = isWholeWord, .mode = DOCUMENT_REPLACE_ALL};
    return Document_FindReplaceA(window_, &request, nullptr);
  }
};

TEST_F(ReplacedWordsTest, MayContainSoftHyphensButNotForeignLetters) {
  // An e after \xAD is written as \x65, because a hex escape would take the letter as another
  // digit. A soft hyphen inside a word doesn't prevent a match, but one between letters doesn't
  // end a word either: "Meyer\xADhofer" stays, while "Meyer\xAD." changes. If the searched text
  // has a soft hyphen itself, only text with one matches. The byte \xD9 in charset 161 continues
  // the word, whereas the symbols \xAE and \xB4 don't.
  const struct {
    std::string find, before, after;
    bool isWholeWord = true;
  } cases[] = {
      {"meyerhofer", "Mey\xAD\x65rhof\xAD\x65r, Meyerhofer", "Mayer, Mayer"},
      {"meyer", "Meyer\xADhofer Ober\xADmeyer Meyer\xAD.", "Meyer\xADhofer Ober\xADmeyer Mayer\xAD."},
      {"meyer", "Mey\xAD\x65r\xADhofer", "Mayer\xADhofer", false},
      {"m", "m {char face=Arial charset=161}\xD9{char}m {char face=Symbol charset=3}W{char}m",
       "mayer {char face=Arial charset=161}\xD9{char}m {char face=Symbol charset=3}W{char}m"},
      {"m", "m{char face=Symbol charset=3}\xAE", "mayer{char face=Symbol charset=3}\xAE"},
      {"m", "m{char face=Symbol charset=3}\xB4{char}m", "mayer{char face=Symbol charset=3}\xB4{char}mayer"},
      {"r\xADh", "Meyer\xADhofer Meyerhofer", "Meyemayerofer Meyerhofer", false}};
  for (const auto& [find, before, after, isWholeWord] : cases) {
    ShowRecords({before});
    EXPECT_EQ(ReplaceAll(find.c_str(), "mayer", isWholeWord), ZRCTRL_NO_DATA);
    EXPECT_EQ(DescribeRecord(FlushAndReadRecords()[0]), DescribeRecord(ParseRecord(after, Sample().names)));
  }
}

TEST_F(ReplacedWordsTest, KeepTheirFieldsLinksAndFormats) {
  for (const char* field : {"Price", "Person"}) Sample().AddField(field, "");
  Sample().AddDestination("Here");
  const std::string price = "{field Price}12.50{/field Price}";
  // Words that remain keep their marks, and new ones take those of the words they replace: in
  // "cost 12.50" to "was 9.90", the field moves to 9.90. If "EUR 12.50" becomes "12.50 EUR", the
  // field covers both words. Spaces keep their kind, so "Art.{_}12" gives "Section{_}7". Capitals
  // are kept too; STRASSE stays as it is because \xDF has no single capital here and becomes SS.
  const struct {
    std::string before;
    const char *find, *replacement;
    std::string after;
  } cases[] = {
      {"It cost " + price + ".", "cost 12.50", "was 12.50", "It was " + price + "."},
      {"cost " + price + ".", "cost 12.50", "was 9.90", "was {field Price}9.90{/field Price}."},
      {"the cost " + price, "the cost 12.50", "price 12.60", "price {field Price}12.60{/field Price}"},
      {"({field Price}12.50{/field Price})", "(12.50)", "(9.9)", "({field Price}9.9{/field Price})"},
      {price + " paid", "12.50 paid", "12.50 already paid", price + " already paid"},
      {"cost " + price, "cost 12.50", "cost about 12.50", "cost about " + price},
      {"by {field Person}Ray{/field Person}", "by Ray", "by Ann Lee",
       "by {field Person}Ann Lee{/field Person}"},
      {"by {field Person}Ann Lee Ray{/field Person}", "by Ann Lee Ray", "by Ray, Ann Lee",
       "by {field Person}Ray, Ann Lee{/field Person}"},
      {"on {field Price}June 1, 2026{/field Price}", "on June 1, 2026", "on 1 June 2026",
       "on {field Price}1 June 2026{/field Price}"},
      {"Born, {field Price}1 June{/field Price}", "Born, 1 June", "Born June 1",
       "Born {field Price}June 1{/field Price}"},
      {"{field Price}June 1{/field Price} in", "June 1 in", "1 June, in",
       "{field Price}1 June{/field Price}, in"},
      {"EUR " + price, "EUR 12.50", "12.50 EUR", "{field Price}12.50 EUR{/field Price}"},
      {price + " EUR", "12.50 EUR", "EUR 12.50", "{field Price}EUR 12.50{/field Price}"},
      {"The {char bold=1}old{char} law", "old law", "new brown law", "The {char bold=1}new brown{char} law"},
      {"{char bold=1}Note:{char} see", "note: see", "Note: please see",
       "{char bold=1}Note:{char} please see"},
      {"The {field Person}dog{/field Person} rose", "The dog rose", "The rose", "The rose"},
      {"{field Person}The dog{/field Person} rose", "The dog rose", "The rose",
       "{field Person}The{/field Person} rose"},
      {"The {link Jump j}dog rose{/link}", "The dog rose", "The rose", "The {link Jump j}rose{/link}"},
      {"in {link Jump j}usa{/link}", "usa", "United States", "in {link Jump j}United States{/link}"},
      {"a {dest Here}b c", "b c", "c", "a {dest Here}c"},
      {"the weight {field Price}{/field Price}kg is", "weight kg", "mass g",
       "the mass {field Price}{/field Price}g is"},
      {"x- {field Price}1{/field Price}", "- 1", "", "x"},
      {"Art.{_}12 and Art.\xA0"
       "12",
       "Art. 12", "Section 7",
       "Section{_}7 and Section\xA0"
       "7"},
      {"{char face=Symbol charset=3}a\xA0"
       "b",
       "a b", "c",
       "{char face=Symbol charset=3}a\xA0"
       "b"},
      {"\xDF{char face=Arial charset=161}\xDF\xDF{char}\xDF", "\xDF", "ss",
       "ss{char face=Arial charset=161}\xDF\xDF{char}ss"},
      {"{char face=Arial charset=161}\xDF Ray", "Ray",
       "J\xFC"
       "n",
       "{char face=Arial charset=161}\xDF J{char face=Arial charset=1}\xFC{char face=Arial charset=161}n"},
      {"STRASSE, Strasse", "strasse",
       "stra\xDF"
       "e",
       "STRASSE, Stra\xDF"
       "e"}};
  // Only record 0 is compared, because each case replaces the shown text with one record.
  for (const auto& [before, find, replacement, after] : cases) {
    ShowRecords({before});
    EXPECT_EQ(ReplaceAll(find, replacement), ZRCTRL_NO_DATA);
    EXPECT_EQ(DescribeRecord(FlushAndReadRecords()[0]), DescribeRecord(ParseRecord(after, Sample().names)))
        << before;
  }
}

}  // namespace
}  // namespace document
