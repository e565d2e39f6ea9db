// In the test font, a 12-point character is 10 units wide, and a line is 16 units high. An inch has 96 units.
#include <gmock/gmock.h>

#include <sstream>

#include "controls/document/layout/record_layout.h"
#include "controls/document/testing/markup.h"
#include "platform/desk/testing/ui_driver.h"

namespace document {
namespace {

// The fixture is also the content provider of its typesetter, so the sizes of objects and the
// generated text in these tests come from the overrides below.
class LayoutTest : public desk::test::DeskTest, public ContentProvider {
 protected:
  ZSIZE GetNaturalSize(const ObjectPtr& object) override {
    // Twips, of which 15 make a unit: object 1 is 30 units wide and 60 high. Other objects report
    // an empty size, which tests the fallback.
    return object->id.serial == 1 ? ZSIZE{450, 900} : ZSIZE{};
  }
  bool HasBeenRemoved(const ObjectPtr&) override { return false; }
  std::string GetGeneratedText(uint8_t) override { return "a\nb"; }

  // A size of 240 twips is 12 points, so the default width of 100 units holds ten characters.
  RecordLayout MakeLayout(const std::string& markup, int64_t width = 100) {
    return {typesetter_, ParseRecord("{char size=240}" + markup), width};
  }

  // Returns the positions at which the words of each line start, such as "0:one 40:two|0:three" for two
  // lines.
  std::string DescribeLines(RecordLayout layout) {
    std::ostringstream text;
    for (uint32_t offset = 0; offset < layout.Text().Length();) {
      const LineBox line = layout.FindLine(offset);
      // Holds "|" until the first word of a later line is written, and a space from then on.
      const char* separator = offset ? "|" : "";
      bool inWord = false;
      for (const PlacedCharacter& placed : line.GetPlacedCharacters(typesetter_)) {
        // Hard spaces, objects and generated text become visible signs, so that they count as
        // parts of words.
        const char c = placed.character == kHardSpace                                  ? '~'
                       : placed.character == kObject || placed.character == kGenerated ? '@'
                                                                                       : placed.character;
        if (c > ' ' && !inWord) text << std::exchange(separator, " ") << placed.x << ':';
        if ((inWord = c > ' ')) text << c;
      }
      // The separator is still unused if the line has no words, so it is written here. "a{n}{n}b"
      // thus gives "0:a||0:b", with nothing between the bars for the empty line.
      if (*separator == '|') text << '|';
      offset = line.End();
    }
    return text.str();
  }

  Typesetter typesetter_{*this};
};

TEST_F(LayoutTest, BreaksAndAlignsLines) {
  // In the justified case "a b c dddddd", the first line keeps "a b c", which is 50 units wide.
  // The other 50 units are shared by two blanks, so "b" moves from 20 to 45 and "c" from 40 to 90.
  // Lines that end at a line break or at the end of the paragraph aren't stretched.
  const std::pair<std::string, const char*> cases[] = {
      {"one two three", "0:one 40:two|0:three"},
      {"exactly 10     next", "0:exactly 80:10|0:next"},
      {"abcdefghijklmnopqrstuvw x", "0:abcdefghij|0:klmnopqrst|0:uvw 40:x"},
      {"seven-and-a-bit", "0:seven-and-|0:a-bit"},
      {"takes 500{_}mg", "0:takes|0:500~mg"},
      {"words wo{char size=240 bold=1}rds", "0:words|0:words"},
      {"a{n}{n}b", "0:a||0:b"},
      {"{para width=75}ab", "0:a|0:b"},
      {"{para left=300 first=-150 right=300}aa bb cc dd ee", "10:aa 40:bb|20:cc 50:dd|20:ee"},
      {"{para left=-300 first=-150}a", "0:a"},
      {"{para align=1}abcd   efghijkl", "30:abcd|10:efghijkl"},
      {"{para align=2}ab cd", "50:ab 80:cd"},
      {"{para align=3}a b c dddddd e{n}f g", "0:a 45:b 90:c|0:dddddd 70:e|0:f 20:g"},
      {"{para align=3}a{_}b c dddddd", "0:a~b 90:c|0:dddddd"},
      {"aaaaaaaa{picture 1}b{generate 1}c", "0:aaaaaaaa|0:@b@c"},
      {"a{char size=240 hidden=1}gone gone gone{p}all{p}x{char size=240}b", "0:ab"},
      {"{char size=240 hidden=1}gone{p}{char size=240}{para align=2}b", "90:b"},
      {"a{char size=240 hidden=1}{p}{table gap=0}{p}{char size=240}b{char size=240 hidden=1}{/table}c",
       "0:a|0:b|"},
  };
  for (const auto& [markup, lines] : cases) EXPECT_EQ(DescribeLines(MakeLayout(markup)), lines) << markup;
}

TEST_F(LayoutTest, ReturnsOnlyFirstAndLastOfManyTrailingBlanks) {
  constexpr uint32_t kBlankCount = 100000;
  RecordLayout layout = MakeLayout("ab" + std::string(kBlankCount, ' ') + "c");
  const std::vector<PlacedCharacter> line = layout.FindLine(0).GetPlacedCharacters(typesetter_);
  // These are offsets 0 to 10 and the last blank. The blanks between them are left out, so the
  // result stays small however many blanks there are.
  EXPECT_EQ(line.size(), 12u);
  EXPECT_EQ(line.back().offset, kBlankCount + 1);
  // An offset among the omitted blanks still has a caret position, at the right edge of the line.
  EXPECT_EQ(GetCaretX(line, kBlankCount / 2), 100);
  // Offset 10 is at 100, which is nearer to 96 than offset 9 at 90.
  EXPECT_EQ(FindNearestCharacter(line, 96).offset, 10u);
}

TEST_F(LayoutTest, AlignsTextAtTabStops) {
  // The number after the colon is the kind of tab: 0 left, 1 centered, 2 right, 3 decimal. A
  // position of 1500 twips is 100 units, so the three digits before the point in "123.45" start at
  // 70. Without stops, tabs go to multiples of 48 units, or are 12 units wide in right-aligned
  // text.
  const std::pair<std::string, const char*> cases[] = {
      {"a{t}b{t}{t}c", "0:a 48:b 144:c"},
      {"{para tab=1500:0}{t}a{t}b", "100:a 144:b"},
      {"{para tab=1500:1}{t}abcd", "80:abcd"},
      {"{para tab=1500:2}a{t}bc d", "0:a 60:bc 90:d"},
      {"{para tab=1500:3}{t}123.45", "70:123.45"},
      {"{para tab=1500:3}{t}123", "70:123"},
      {"{para tab=300:2}a{t}too long", "0:a 10:too 50:long"},
      {"{para tab=32766:1 tab=32767:2}{t}ab{t}cd", "90:ab 180:cd"},
      {"{para tab=9000:0}a{t}{t}b", "0:a||0:b"},
      {"{para align=2 tab=1500:0}a{t}b", "168:a 190:b"},
      {"{para align=3}a b{t}c d eeeeeeeeeeeeeee", "0:a 20:b 48:c 190:d|0:eeeeeeeeeeeeeee"},
      {"{para align=3 tab=1500:2}a{t}c d eeeeeeeeeeeeeeeeeee", "0:a 70:c 90:d|0:eeeeeeeeeeeeeeeeeee"},
  };
  for (const auto& [markup, lines] : cases)
    EXPECT_EQ(DescribeLines(MakeLayout(markup, 200)), lines) << markup;
  // The tabs need 41 * 48 = 1968 of the 10000 units, so the line ends because of the limit of 40
  // tabs and not for lack of space.
  std::string tabs;
  for (int i = 0; i < 41; ++i) tabs += "{t}";
  EXPECT_EQ(MakeLayout(tabs, 10000).FindLine(0).End(), 40u);
}

TEST_F(LayoutTest, CalculatesHeightsFromFormats) {
  // The low byte of the spacing counts whole lines and the high byte adds 256ths of a line. For
  // 0x8001 that is 16 + 128 * 16 / 256 = 24. With a spacing of 2 and a minimum height of 300
  // twips, it is 20 + 20 = 40.
  const std::pair<const char*, int64_t> cases[] = {
      {"a{p}b", 32},
      {"{para spacing=0}a", 16},
      {"{para spacing=0x8001}a", 24},
      {"{para spacing=2 height=300}a", 40},
      {"{para before=150 after=300 box=15:30}a{n}b", 32 + 30 + 6},
      {"{para before=-150 after=-300 height=-9 spacing=-9 box=-15:-30}a", 16},
      {"a{char size=480}b", 32},
      {"a{char size=240 offset=90}b{char size=240}", 22},
      {"{char size=0}", 14},
      {"{picture 1}", 60},
      {"{para spacing=0x8002}{picture 1}", 60 + 16 + 8},
      {"{para spacing=2 height=300}a{picture 1}", 60 + 20},
      {"{picture 1 900 0}", 120},
      {"{picture 1 30000 0}", 31680 / 15},
      {"{picture 2}", 24},
      {"{picture 2 -5 -5}", 24},
      {"a{p}{char size=240 hidden=1}{table}x{c}{p}{r}{c}y{/table}{p}{char size=240}b", 32},
  };
  for (const auto& [markup, height] : cases) EXPECT_EQ(MakeLayout(markup, 200).Height(), height) << markup;
}

TEST_F(LayoutTest, ReducesPicturesToParagraphWidthOnPaper) {
  typesetter_.ApplySettings({.maxPictureWidth = 3000});
  // An indent of 2550 twips leaves 30 of the 200 units, just enough for the picture. The next one
  // leaves 25, so the height shrinks in proportion from 60 to 50.
  EXPECT_EQ(MakeLayout("{para left=2550}{picture 1}", 200).Height(), 60);
  EXPECT_EQ(MakeLayout("{para left=2625}{picture 1}", 200).Height(), 50);
}

TEST_F(LayoutTest, BreaksLinesAlikeAtEveryZoom) {
  desk::test::UseRealFonts();
  // The width is given in twips, because the 100 units from `MakeLayout` would be a different
  // width at each resolution.
  std::string markup = "{para width=3000}";
  for (int i = 0; i < 40; ++i) markup += "To AVOID a wavy line of " + std::to_string(i * i) + " words ";
  std::vector<std::vector<uint32_t>> breaks;
  for (const int32_t resolution : {96, 10, 115, 600}) {
    typesetter_.ApplySettings({.resolution = resolution});
    RecordLayout layout = MakeLayout(markup);
    breaks.emplace_back();
    for (const Line& line : layout.FindLine(0).passage->lines) breaks.back().push_back(line.end);
  }
  EXPECT_THAT(breaks, testing::Each(breaks.front()));
}

TEST_F(LayoutTest, DistributesSpaceInTables) {
  using Edges = std::vector<int64_t>;
  // Each case lists the expected edges of the columns and then of the rows. In the first one, the
  // gap of 10 units widens the table on both sides, from -10 to 410, so its two columns get 210
  // units each.
  const std::tuple<const char*, Edges, Edges> cases[] = {
      {"{table gap=150}{c}{r}{c}", {-10, 200, 410}, {3, 25, 47}},
      {"{table gap=0 cols=1500,-5000 padding=0 before=0}{c}{c}", {0, 100, 250, 290}, {0, 16}},
      {"{table gap=150 cols=0,1500 align=1 padding=-9 before=-9}{c}", {290, 310, 410}, {0, 16}},
      {"{table gap=0 cols=1500 align=2 left=1500 padding=0 before=0}{cell height=750}", {200, 300}, {0, 50}},
      {"{table gap=0 padding=0 before=0}{cell rows=2 height=765}{c}{r}", {0, 200, 400}, {0, 26, 51}},
      {"{table gap=150 cols=1500,1500 left=-750 padding=0 before=0}{c}", {-10, 90, 190}, {0, 16}},
  };
  for (const auto& [markup, columns, rows] : cases) {
    RecordLayout layout = MakeLayout(markup, 400);
    // Lays out the whole table. `FindLine(0)` alone may stop after the first rows, and the later
    // row edges would be missing.
    layout.Height();
    EXPECT_EQ(layout.FindLine(0).table->columnEdges, columns) << markup;
    EXPECT_EQ(layout.FindLine(0).table->rowEdges, rows) << markup;
  }
  EXPECT_EQ(MakeLayout("{table gap=0 padding=0 before=0}{c}").Height(), 19);
  EXPECT_EQ(MakeLayout("{table gap=0 padding=0 before=0}{c}{/table}a").Height(), 35);
  RecordLayout aligned = MakeLayout("{table padding=0 before=0}{cell height=750 align=1}{c}{cell align=2}");
  EXPECT_EQ(aligned.FindLine(0).top, 34);
  EXPECT_EQ(aligned.FindLine(1).top, 17);
}

TEST_F(LayoutTest, LaysOutTablesOnlyAsFarAsNeeded) {
  const char* const table =
      "{table gap=0 padding=0 before=0 after=300}{cell header=1}a{r}{cell rows=2}b{c}c{r}d{r}e{r}f{/table}g";
  RecordLayout layout = MakeLayout(table), whole = MakeLayout(table);
  const int64_t height = whole.Height();
  EXPECT_EQ(layout.MeasureHeightUpTo(10), 16);
  // A height of 20 ends in the second row, but the cell with "b" also covers the third one. Both
  // rows are therefore laid out, which gives 3 * 16 = 48.
  EXPECT_EQ(layout.MeasureHeightUpTo(20), 48);
  EXPECT_EQ(layout.LaidOutLength(), 8u);
  EXPECT_EQ(layout.FindLine(10).top, 64);
  // The table is now complete, but the paragraph after it isn't laid out yet.
  EXPECT_EQ(layout.LaidOutLength(), 12u);
  EXPECT_EQ(layout.Height(), height);
}

TEST_F(LayoutTest, ReusesLinesOfUnchangedBlocks) {
  for (uint32_t seed = 0; seed < 100; ++seed) {
    // Seeding with the loop's counter makes a failure repeatable from the seed in its message.
    std::mt19937 random(seed);
    RecordLayout layout = MakeLayout(MakeRandomMarkup(random) + "{p}" + MakeRandomMarkup(random), 300);
    for (int step = 0; step < 4; ++step) {
      // Lays out a random part of the text first, so that `SetText` also meets layouts that are
      // only partly done.
      layout.FindLine(static_cast<uint32_t>(random() % (2 * layout.Text().Length())));
      const TextPieceList<Block> before = layout.Text().blocks;
      // Drops up to two blocks. The last block always stays, so the changed record is never empty.
      const size_t from = random() % before.size(), to = std::min(from + random() % 3, before.size() - 1);
      Record changed;
      for (size_t i = 0; i < from; ++i) changed.blocks.Append(before[i]);
      if (random() % 3) changed.blocks.Append(ParseRecord(MakeRandomMarkup(random)).blocks[0]);
      for (size_t i = to; i < before.size(); ++i) changed.blocks.Append(before[i]);
      layout.SetText(changed);
    }
    // A layout made from scratch is the reference: reusing lines must not change any position or
    // the height.
    RecordLayout fresh(typesetter_, layout.Text(), 300);
    ASSERT_EQ(DescribeLines(layout), DescribeLines(fresh)) << "seed " << seed;
    ASSERT_EQ(layout.Height(), fresh.Height()) << "seed " << seed;
  }
  RecordLayout layout = MakeLayout("a{p}b{p}c{p}d");
  // Equal pointers later prove that the lines were kept and not just broken again in the same way.
  const ParagraphLines *const first = layout.FindLine(0).passage, *const last = layout.FindLine(6).passage;
  layout.SetText(layout.Text().TransformParagraphs(
      [](const ParagraphPtr& old) { return old->text[0] == 'c' ? EmptyParagraph() : old; }));
  EXPECT_EQ(layout.FindLine(0).passage, first);
  // Replacing "c" by an empty paragraph removes one character, so "d" moves from offset 6 to 5.
  EXPECT_EQ(layout.FindLine(5).passage, last);

  RecordLayout afterTable = MakeLayout("{table}a{c}b{/table}c");
  const ParagraphLines* const cell = afterTable.FindLine(2).passage;
  afterTable.SetText(afterTable.Text().TransformParagraphs(
      [](const ParagraphPtr& old) { return old->text[0] == 'c' ? EmptyParagraph() : old; }));
  // A change after the table must leave the lines in its cells alone.
  EXPECT_EQ(afterTable.FindLine(2).passage, cell);
}

}  // namespace
}  // namespace document
