/*
 * Checks how records are loaded from tokens, written back as stored text or as ranges, and
 * stripped of uniform overrides. Most tests build a record from short markup and compare a textual
 * description of it with the expected one. The round trips also compare the stored text with
 * `PlainList`, which reads the tokens without building a record. Random cases use fixed seeds, so
 * a failure can be repeated.
 */
#include <gmock/gmock.h>

#include <set>

#include "common/record_text_parser.h"
#include "controls/document/testing/markup.h"
#include "controls/document/testing/record_description.h"
#include "controls/document/text/format_override_removal.h"
#include "controls/document/text/record_to_token_converter.h"
#include "controls/document/text/token_to_record_converter.h"

namespace document {
namespace {

// In the expected text, | ends a paragraph, and ; separates the cells within the brackets of a
// table. Even empty input gives one paragraph. A table left open is closed at the end and followed
// by a paragraph, while cell and row ends outside a table only end paragraphs.
TEST(Loading, ConvertsTokensToText) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "|"},
      {"5{_}mg{t}a{n}b{p}{picture 1}{generate 2}", "5~mg>a/b|@#|"},
      {"a\x0E\x10z", "a  z|"},
      {"a{table}b{p}c{c}d{/table}e", "a|[b|c;d]e|"},
      {"{table}a{r}b", "[a;b]|"},
      {"{table}a{/table}{table}b{/table}", "[a][b]|"},
      {"a{c}b{r}{cell cols=2 height=1}c{/table}", "a|b|c|"},
  };
  for (const auto& [markup, text] : cases) EXPECT_EQ(DescribeText(ParseRecord(markup)), text) << markup;
}

// Marks at the same position must stay in the order in which they were read, not grouped by kind,
// and marks after the last character must not get lost.
TEST(Loading, KeepsOrderOfMarks) {
  EXPECT_EQ(DescribeRecord(ParseRecord("a{dest 1}{script s}{dest 2}{bookmark 3}bc{comment x}{comment y}")),
            "a{dest 1}{script s}{dest 2}{bookmark 3}bc{comment x}{comment y}|\n");
}

// The empty hit contains no characters, so it is recorded in the link that follows it and the run
// itself isn't a hit. The second link has the same target but must not take over the flag.
TEST(Loading, TreatsEmptyHitAroundLinkAsHitInItsText) {
  const Record record = ParseRecord("{hit}{popup x}{/hit}a{popup x}b");
  EXPECT_TRUE(record.Locate(0).run->link->hasHit);
  EXPECT_FALSE(record.Locate(0).run->isHit);
  EXPECT_FALSE(record.Locate(1).run->link->hasHit);
}

// Each letter stands for a cell in reading order, and / separates rows. In the last case, the
// second cell spans both rows and can't widen, because column 2 is taken in row 1. The gap in row
// 0 therefore gets a new cell, which is sorted in as c, and the cells of row 1 become d and e.
TEST(Loading, FillsGapsInTables) {
  const std::pair<const char*, const char*> cases[] = {
      {"{c}{r}{c}", "ab/cd"},
      {"{r}{c}{c}{r}{c}", "aaa/bcd/eff"},
      {"{cell rows=2}{c}{r}{r}{c}", "ab/ac/de"},
      {"{c}{cell rows=2}{c}{r}{cell cols=3}{c}", "abc/dbe"},  // b prevents d from spanning 3 columns
      {"{cell rows=9}{c}{r}", "ab/ac"},
      {"{cell rows=2 cols=2}{r}{c}", "aa/aa/bc"},  // the first cell also covers the whole second row
      {"{c}{cell rows=2}{c}{r}", "abc/dbc"},
      {"{c}{cell rows=2}{r}{c}", "abc/dbe"},
  };
  for (const auto& [markup, grid] : cases)
    EXPECT_EQ(DescribeGrid(*ParseRecord(std::string("{table}") + markup).blocks[0].table), grid) << markup;
}

// The value 3 combines `kCellHeaderRow` and `kCellHeaderColumn`. The first cell makes row 0 a
// header row, and its neighbour that spans 2 rows extends the header to row 1. No cell in column 0
// reaches into column 1, so there is still one header column.
TEST(Loading, ExtendsHeadersToMergedCells) {
  const TablePtr table = ParseRecord("{table}{cell header=3}{c}{cell rows=2}{r}{r}{c}").blocks[0].table;
  EXPECT_EQ(table->HeaderRows(), 2u);
  EXPECT_EQ(table->HeaderColumns(), 1u);
}

TEST(Loading, RejectsNestedTablesAndOversizedRecords) {
  const auto faultOf = [](const std::string& markup) {
    TokenToRecordConverter builder;
    TokenSink sink(TokenToRecordConverter::OnToken, &builder);
    SendMarkup(markup, sink);
    EXPECT_FALSE(builder.FinishFragment());
    return builder.GetFault();
  };
  const auto times = [](int count, const std::string& markup) {
    std::string all;
    while (count--) all += markup;
    return all;
  };
  EXPECT_EQ(faultOf("{table}{table}"), TokenToRecordConverter::Fault::kTableInTable);
  std::string fields;
  for (int id = 1; id < 6000; ++id) fields += "{field " + std::to_string(id) + "}";
  EXPECT_EQ(faultOf(fields), TokenToRecordConverter::Fault::kTooLong);
  // The first table fails at its 17th cell, which starts in row 4096: 4097 * 256 = 1,048,832
  // positions. The second has hardly any text but about 1100 * 1100 positions, as its short rows
  // would have to be widened. In the third case no table is too large by itself, but together they
  // cover at least 17 * 65,535 = 1,114,095 additional places.
  for (const std::string& markup : {"{table}" + times(20, "{cell cols=256 rows=256}{r}"),
                                    "{table}" + times(1100, "{c}") + times(1100, "{r}"),
                                    times(17, "{table}{cell cols=256 rows=256}{r}{/table}")}) {
    EXPECT_EQ(faultOf(markup), TokenToRecordConverter::Fault::kTableTooLarge);
  }
}

// A simple model to compare with. It lists every character of stored text with all attributes that apply to
// the character.
class PlainList {
 public:
  // `TokenToRecordConverter` isn't involved here, so what it loses or changes shows up as a
  // difference between two lists.
  explicit PlainList(std::string_view stored) {
    const auto take = [](void* list, uint32_t token, uintptr_t a, uintptr_t b) {
      static_cast<PlainList*>(list)->AddToken(token, a, b);
      return 1;
    };
    common::CReadSIF(take, this,
                     common::Bytes(reinterpret_cast<const uint8_t*>(stored.data()), stored.size()));
  }

  std::vector<std::string> items;

 private:
  // Attributes only update `state_`, where an empty string means that the attribute has ended.
  // Marks are listed without the state, and characters are listed with it.
  void AddToken(uint32_t token, uintptr_t a, uintptr_t b) {
    const auto id = [](uintptr_t at) {
      return at ? std::to_string(reinterpret_cast<tagTAVID*>(at)->serial) : "";
    };
    const auto link = [](uintptr_t at) {
      const Link link = at ? Link::FromApiStruct(*reinterpret_cast<tagTAVLINKA*>(at)) : Link{};
      return link.type + link.data + link.content;
    };
    const auto bytes = [&] { return std::string(reinterpret_cast<char*>(a), b); };
    if (token == TXR_CHARFORMAT) state_[token] = std::to_string(reinterpret_cast<tagTAVCHARA*>(a)->mask);
    if (token == TXR_CHAR_STYLE) state_[token] = id(a);
    if (token == TXR_HIGHLIGHTER) state_[token] = id(a ? b : 0);
    if (token == TXR_CUSTOM_HEADING) state_[token] = a ? "heading" : "";
    // The link and the id in `b` share one entry, so each TXR_LINK replaces both.
    if (token == TXR_LINK) state_[token] = link(a) + id(b);
    // Several fields can be open at once, so each has its own key: field 2 is stored under 102.
    // The end of a field must pass its id as well, because `std::stoi` throws an exception on an
    // empty string.
    if (token == TXR_FIELD) state_[100 + std::stoi(id(b))] = a ? "field" : "";
    if (token == TXR_JUMPDEST || token == TXR_BOOKMARK || token == TXR_PARA_STYLE)
      items.push_back(std::to_string(token) + id(a));
    if (token == TXR_COMMENT || token == TXR_SCRIPT) items.push_back(std::to_string(token) + bytes());
    if (token == TXR_NOTE) items.push_back(link(a));
    if (token == TXR_PARA_PROXIMITY || token == TXR_SENT_PROXIMITY) items.push_back(std::to_string(token));
    // Listing single characters makes the result independent of how the text is divided into
    // TXR_TEXT tokens.
    if (token == TXR_TEXT)
      for (const char c : bytes()) AddItem({c});
    if (token == TXR_PICTURE) AddItem("picture" + id(a));
    if (std::set{TXR_TAB, TXR_NEW_LINE, TXR_HARD_SPACE, TXR_GENERATE, TXR_END_PARA}.contains(
            decltype(TXR_TAB)(token)))
      AddItem(std::to_string(token) + ":" + std::to_string(a));
  }

  // An attribute that is empty or "0" is left out, so a character format with an empty mask counts
  // the same as none. An a in field 2 without other attributes becomes "a 102=field".
  void AddItem(std::string item) {
    for (const auto& [token, value] : state_)
      if (!value.empty() && value != "0") item += " " + std::to_string(token) + "=" + value;
    items.push_back(item);
  }

  // The map is sorted by key, so the order in which attributes were set doesn't affect the items.
  std::map<uint32_t, std::string> state_;
};

TEST(RoundTrip, KeepsAllContentsAndIsStableAfterFirstPass) {
  for (uint32_t seed = 0; seed < 300; ++seed) {
    std::mt19937 random(seed);
    const std::string markup = MakeRandomMarkup(random);
    SCOPED_TRACE("seed " + std::to_string(seed) + ": " + markup);
    const std::string stored = MakeStoredText(markup);
    const Record loaded = ParseStoredText(stored).value();
    const std::string written = MakeStoredText(loaded);
    const Record again = ParseStoredText(written).value();
    // The first pass may write the same contents with different tokens, so only the items are
    // compared here. From then on, the text itself must stay the same.
    ASSERT_EQ(PlainList(written).items, PlainList(stored).items);
    ASSERT_EQ(DescribeRecord(again), DescribeRecord(loaded));
    ASSERT_EQ(MakeStoredText(again), written);

    TokenToRecordConverter builder(TokenOrder::kRange);
    TokenSink sink(TokenToRecordConverter::OnToken, &builder);
    // The same record must also survive the other token order, in which formats follow their
    // paragraphs, cells and tables.
    WriteTokenRange(loaded, 0, loaded.Length(), sink);
    ASSERT_EQ(DescribeRecord(builder.FinishFragment().value().front()), DescribeRecord(loaded));
  }
}

// `PlainList` can't notice a lost empty field, because it lists fields only along with characters.
// These cases therefore compare the stored text itself.
TEST(RoundTrip, KeepsEmptyFieldsInTheirOrder) {
  for (const char* markup :
       {"weight {field 1}{/field 1}kg",
        "{field 1}{/field 1}{field 2}{/field 2}{field 3}a{/field 3}b{field 1}{/field 1}",
        "{field 1}{field 2}{/field 2}{field 3}{/field 3}{/field 1}{p}a",
        "{field 1}a{field 2}{/field 2}{/field 1}{field 3}{field 2}{/field 2}b",
        "{table}{field 1}{/field 1}{c}{field 1}a{c}{/field 1}{field 2}{/field 2}{/table}"}) {
    const std::string stored = MakeStoredText(markup);
    // Only the end has to match, so the written text may have something in front that the original
    // lacks.
    EXPECT_THAT(MakeStoredText(ParseStoredText(stored).value()), testing::EndsWith(stored)) << markup;
  }
}

// Records just the token numbers and ignores their values, so the tests below check order and not
// content.
std::string GetTokenCodes(const char* markup, uint32_t from, uint32_t to,
                          std::optional<CellRange> onlyCells = {}) {
  std::string codes;
  TokenSink sink(
      [](void* user, uint32_t token, uintptr_t, uintptr_t) {
        *static_cast<std::string*>(user) += std::to_string(token) + " ";
        return 1;
      },
      &codes);
  WriteTokenRange(ParseRecord(markup), from, to, sink, onlyCells);
  return codes;
}

TEST(Range, WritesTokensInFixedOrder) {
  // Every cell ends with an end mark that counts as a character: a is at 0, b at 2, c at 4, d at 6
  // and e at 8. The range from 0 to 10 is thus the whole table without f.
  const char* const table = "{table}a{p}b{c}c{r}d{c}e{/table}f";
  EXPECT_EQ(GetTokenCodes("{field 1}{heading}ab{dest 2}cd", 1, 3), "21 18 16 6 21 18 30 16 6 ");
  EXPECT_EQ(GetTokenCodes("{group 1}{pagebreak}a", 0, 2), "21 6 23 17 15 13 0 ");
  EXPECT_EQ(GetTokenCodes(table, 0, 10),
            "24 21 6 23 252 21 6 23 26 27 10 21 6 23 26 27 11 21 6 23 26 27 10 21 6 23 26 27 25 12 ");
  // Only a part of the table is in this range, so its cell ends with 254 instead of the tokens for
  // a complete table. The range stops before the end mark of c, so nothing ends that cell.
  EXPECT_EQ(GetTokenCodes(table, 1, 5), "21 23 252 21 6 23 254 21 6 ");
  // Only column 1 is wanted. The cells c and e are written with their text, and d between them
  // leaves just its 254.
  EXPECT_EQ(GetTokenCodes(table, 4, 10, CellRange{0, 1, 2, 2}), "21 6 23 254 254 21 6 23 254 ");
}

TEST(Overrides, RemovesOnlyUniformOverrides) {
  const auto without = [](const char* markup) {
    return DescribeRecord(RemoveUniformOverrides(ParseRecord(markup)));
  };
  // The left indent, bold and the font face are the same everywhere and disappear, with A and a
  // counting as the same face. The alignment differs and italic is set only in the first
  // paragraph, so both stay.
  EXPECT_EQ(without("{parastyle 1}{para left=9 align=1}{style 2}{char bold=1 italic=1 face=A}a{p}"
                    "{parastyle 1}{para left=9 align=2}{char bold=1 face=a}b"),
            DescribeRecord(ParseRecord("{para align=1}{char italic=1}a{p}{para align=2}{char}b")));
  // A member set to 0 is still an override. As `left=0` and `bold=0` apply to only one of the two
  // paragraphs, nothing may be removed.
  const char* const varied = "{parastyle 1}{para left=0}{char bold=0}a{p}{char}{style 2}b";
  EXPECT_EQ(without(varied), DescribeRecord(ParseRecord(varied)));
}

}  // namespace
}  // namespace document
