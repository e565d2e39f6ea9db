/*
 * Prints the records of a document window and checks where the texts, pictures and page breaks end
 * up. Most tests show records, set print options and print on a recording surface, whose drawing
 * commands the fixture turns into short lists of texts. Page sizes are chosen so small that a few
 * 16 pixel lines fill a page, which makes the breaks easy to predict. Some tests interfere through
 * the progress callback, which can cancel printing or change the records meanwhile. The last one
 * writes a real PDF file and reads its text back.
 */
#include "platform/desk/printing.h"

#include <fstream>

#include "common/link_data.h"
#include "common/test_message_matching.h"
#include "controls/document/printing/strings.enu.h"
#include "controls/document/tests/document_test.h"
#include "controls/document_editing_api.h"

namespace document {
namespace {

using common::HasMessage;

class Printing : public DocumentTest {
 protected:
  // Without margins, the printed coordinates start at the edge of the paper and can be calculated
  // from the text alone.
  Printing() {
    const tagPAGEMARGINS none{};
    Document_SetPageMargins(window_, &none);
  }

  void SetOptions(const tagDOCUMENTPRINTOPTIONS& options) { Document_SetPrintOptionsEx(window_, &options); }

  int32_t PrintOn(ZDC surface, Position first = {}, Position last = {DOCUMENT_END, 0}) {
    // The callback is a plain function and can't capture anything, so the test itself is passed
    // along as its context. Returning false cancels printing.
    const PRINTPROGRESSPROC progress = [](void* test, uint32_t percent, uintptr_t) -> int32_t {
      return static_cast<Printing*>(test)->onProgress_(percent);
    };
    // Numbering starts with page 7, so that footers show whether the given number is used.
    return Document_Print(window_, surface, 7, first.record, first.offset, last.record, last.offset, progress,
                          this);
  }

  // Prints the text, and returns "page" for each new page and the printed texts with their positions.
  Texts Printed(ZSIZE size, Position first = {}, Position last = {DOCUMENT_END, 0}) {
    DrawingRecorder paper(size);
    EXPECT_EQ(PrintOn(paper.GetSurface(), first, last), 0) << ZrCtrl_GetErrorA();
    Texts texts;
    for (const std::string& line : paper.Lines()) {
      if (line == "page") texts.push_back(line);
      // Drops "text " and the formats in brackets. Without brackets, the search result is so large
      // that the rest of the line is kept.
      if (line.starts_with("text ")) texts.push_back(line.substr(5, line.find(" [") - 5));
    }
    return texts;
  }

  // Like `Printed`, but without positions. Texts on the same line are joined.
  Texts Lines(ZSIZE size, Position first = {}, Position last = {DOCUMENT_END, 0}) {
    Texts lines;
    std::string baseline;
    for (const std::string& text : Printed(size, first, last)) {
      const size_t comma = text.find(','), blank = text.find(' ');
      // For "0,12 a" this is ",12". A new entry starts when it differs from the one before, so
      // table cells side by side are joined.
      const std::string y = text == "page" ? "" : text.substr(comma, blank - comma);
      if (y != std::exchange(baseline, y) || y.empty()) lines.emplace_back();
      // For "page" no blank is found, and adding 1 to that result wraps around to 0, so the whole
      // word is kept.
      lines.back() += text.substr(blank + 1);
    }
    return lines;
  }

  // Stores the markup as a named object in the infobase, such as a footer or a popup, and returns
  // its ID for links that refer to it. An object of the same name is replaced.
  tagTAVID AddObject(const char* kind, const char* name, const std::string& markup) {
    const std::string stored = MakeStoredText(markup);
    tagTAVID id;
    tagTAVOBJECT* object = nullptr;
    RequireSuccess(
        Tav_CreateObjectA(Sample().infobase, kind, name, TAVOBJECT_REPLACE, nullptr, &id, &object));
    RequireSuccess(Tav_WriteObject(object, stored.data(), static_cast<uint32_t>(stored.size())));
    RequireSuccess(Tav_CloseObject(object));
    return id;
  }

  // Printing continues by default. Tests replace this to cancel or to disturb it.
  std::function<bool(uint32_t percent)> onProgress_ = [](uint32_t) { return true; };
};

TEST_F(Printing, FillsColumnsAndBreaksPages) {
  ShowRecords({"a{n}b{n}c{n}d", "{para together=1}e{n}f{n}g", "{pagebreak}h", "i"});
  // Three lines fit in a column of 50 pixels, so "d" goes to the second one at x = 224. The two
  // lines left there are too few for "e" to "g", which must stay together, so they start a page.
  SetOptions({.pageBreaks = 1, .columns = 2});
  EXPECT_THAT(Printed({400, 50}), ElementsAre("page", "0,12 a", "0,28 b", "0,44 c", "224,12 d", "page",
                                              "0,12 e", "0,28 f", "0,44 g", "224,12 h", "page", "0,12 i"));
  // With page breaks switched off, "h" and "i" share a page. Above, the break made "i" start a new
  // one.
  SetOptions({});
  EXPECT_THAT(Lines({400, 500}, {2, 0}), ElementsAre("page", "h", "i"));
}

TEST_F(Printing, KeepsTableRowsTogetherIfTheyFitOnAPage) {
  // Builds the same table twice, once with the paragraphs and once with the cells asking to be
  // kept together. The row with "b" and "c" moves to the next page as a whole, but the four lines
  // from "d" to "g" are too high for one and are split.
  const auto makeTable = [](const std::string& cell) {
    return "{table}{cell}a{r}" + cell + "b{n}c{r}" + cell + "d{n}e{n}f{n}g{r}{/table}h";
  };
  ShowRecords({makeTable("{cell}{para together=1}"), makeTable("{cell together=1}")});
  for (const uint32_t record : {0, 1}) {
    EXPECT_THAT(Lines({400, 50}, {record, 0}, {record, DOCUMENT_END}),
                ElementsAre("page", "a", "page", "b", "c", "page", "d", "e", "page", "f", "g", "page", "h"));
  }
}

TEST_F(Printing, KeepsHeadingsWithTextBelow) {
  ShowRecords({"a", "b", "{para next=1}c", "d{n}e", "{para next=1}f"});
  // The third line of the first page would be free for "c", but it has to stand with "d" and moves
  // on. The last heading has no text below and is printed alone.
  EXPECT_THAT(Lines({400, 50}), ElementsAre("page", "a", "b", "page", "c", "d", "e", "page", "f"));
}

TEST_F(Printing, KeepsHeadingsWithTextAboveIfNothingFitsBelow) {
  Sample().AddPicture("High", 3000, 12000);  // is reduced to the height of the page
  ShowRecords({"a", "{para next=1}b", "{picture High 3000 12000}", "c"});
  // The picture fills a whole page, so "b" can't share one with it and stays below "a". The second
  // of the two adjacent "page" entries holds just the picture.
  EXPECT_THAT(Lines({400, 50}), ElementsAre("page", "a", "b", "page", "page", "c"));
}

TEST_F(Printing, PrintsOnlyRangeButCompleteTables) {
  ShowRecords({"one two", "three{p}four", "x{p}{table}{cell}a{c}{cell}b{r}{cell}c{c}{cell}d{r}{/table}y"});
  const Texts before = GetVisibleTexts();
  // The range may be given backwards. In "three{p}four" the end mark has offset 5, so offset 8
  // ends the range after "fo".
  EXPECT_THAT(Lines({400, 500}, {1, 8}, {0, 4}), ElementsAre("page", "two", "three", "fo"));
  // Just the "b" is in the range, but the table is printed completely. The paragraphs around it,
  // "x" and "y", are left out.
  EXPECT_THAT(Lines({400, 500}, {2, 4}, {2, 5}), ElementsAre("page", "ab", "cd"));
  // Printing must not scroll or otherwise change what the window shows.
  EXPECT_EQ(GetVisibleTexts(), before);
}

TEST_F(Printing, MarksHitsOnlyIfRequested) {
  ShowRecords({"an old oak tree"});
  Sample().RunQuery("oak");
  for (const uint32_t marks : {0, 1}) {
    SetOptions({.options = marks});
    DrawingRecorder paper({400, 500});
    ASSERT_EQ(PrintOn(paper.GetSurface()), 0);
    // With marks at 0, this requires that there is no bold text at all.
    EXPECT_THAT(paper.GetLinesOfKind("text"), testing::Contains(testing::HasSubstr("bold")).Times(marks));
    EXPECT_THAT(paper.GetLinesOfKind("text"),
                testing::Contains(testing::EndsWith("oak [bold underline]")).Times(marks));
  }
}

TEST_F(Printing, AddsPathsPageNumbersAndListOfNotes) {
  Sample().AddLevel("Book", "size=240");
  Sample().AddLevel("Chapter", "size=240");
  AddObject("Page Layout", "Footer", "-{generate 1}-");
  ShowRecords({"{level Book}{heading}Trees{/heading}", "{level Chapter}{heading}Oaks{/heading}",
               "{note}first{p}second", "see {popup}this{p}and that{/link}."});
  SetOptions({.path = 1, .notes = 1, .popups = 1, .pathFontSize = 12});
  // The footer is drawn before the text of its page, so its number comes first. The path of
  // headings above the text follows, then the records. The list at the end starts a new page, and
  // its numbers match those in parentheses in the text.
  EXPECT_THAT(Lines({400, 100}),
              ElementsAre("page", "-7-", "Trees", "Trees", "page", "-8-", "Trees / Oaks", "Oaks", "first(1)",
                          "second", "page", "-9-", "see this", "and that(2).", "page", "-10-",
                          "Notes and Popups", "1 (Note - Note)", "page", "-11-", "2 (Popup - Popup)"));
}

TEST_F(Printing, OmitsNotesAndPopupsOfHiddenText) {
  // The popup on "b" and the note on "d" belong to text that isn't printed, so they get no number
  // and the visible ones start at 1.
  ShowRecords({"a{char hidden=1}{popup secret}b{/link}{char}c",
               "{note}{char hidden=1}d{char}{p}e{popup part}f{char hidden=1}g{/link}{char}h{p}{note}"});
  SetOptions({.notes = 1, .popups = 1});
  EXPECT_THAT(Lines({400, 500}), ElementsAre("page", "ac", "ef(1)h", "(2)", "page", "Notes and Popups",
                                             "1 (Popup - Popup)", "part", "2 (Note - Note)"));
  // With hidden text printed, the popup on "b" takes number 1.
  SetOptions({.hidden = 1, .notes = 1, .popups = 1});
  EXPECT_THAT(Lines({400, 500}), Contains("ab(1)c"));
}

// The text must remain hidden even if the other formats of fields and highlighters aren't printed.
TEST_F(Printing, OmitsTextHiddenByFieldsAndHighlighters) {
  Sample().AddField("Old", "hidden=1");
  Sample().AddHighlighter("Void", "hidden=1 bold=1");
  ShowRecords({"a{field Old}b{/field Old}c{highlighter Void}d{/highlighter Void}e"});
  for (const uint32_t shown : {0u, 1u}) {
    SetOptions({.highlighters = shown, .fields = shown});
    EXPECT_THAT(Lines({400, 500}), ElementsAre("page", "ace"));
  }
}

TEST_F(Printing, ListsContentsOfPopups) {
  const tagTAVID id = AddObject("Named Popup", "Gloss", "kept{p}apart");
  const auto data = *common::WriteLinkData({.type = common::LinkType::kNamedPopup, .id = id});
  // Three popups whose contents come from different places: a stored object found by its ID, the
  // link itself, and a link whose data is missing. The last one still gets a number, but no title
  // or contents.
  const Link named{"Named Popup", {data.begin(), data.end()}};
  const Link own{"Popup", std::string(4, 0) + "Caption", MakeStoredText("inside")}, cut{"Named Popup", ""};
  Paragraph paragraph;
  for (const Link& link : {named, own, cut}) paragraph.Append("x", {.link = std::make_shared<Link>(link)});
  // A paragraph has to end with its end mark, which the markup would otherwise provide.
  paragraph.Append({&kEndMark, 1}, {});
  Record record;
  record.blocks.Append({std::make_shared<Paragraph>(paragraph)});
  // The text is shown without a page, so the window needs the infobase to look up the named popup.
  Document_SetInfobase(window_, Sample().infobase);
  SetStoredText(window_, MakeStoredText(record));
  SetOptions({.popups = 1});
  EXPECT_THAT(Lines({400, 500}),
              ElementsAre("page", "x(1)x(2)x(3)", "page", "Notes and Popups", "1 (Popup - Gloss)", "kept",
                          "apart", "2 (Popup - Caption)", "inside", "3 (Popup - )"));
}

TEST_F(Printing, StopsIfCanceledOrTextChanges) {
  ShowRecords(MakeNumberedRecords(4));
  DrawingRecorder paper({400, 500}), strip({400, 47});
  // A height of 47 pixels is too small to print on at all, which is an error. Canceling isn't one
  // and returns 0. Neither may draw anything.
  EXPECT_EQ(PrintOn(strip.GetSurface()), ZRCTRL_FAILED);
  onProgress_ = [](uint32_t) { return false; };
  EXPECT_EQ(PrintOn(paper.GetSurface()), 0);
  EXPECT_THAT(strip.Lines(), IsEmpty());
  EXPECT_THAT(paper.Lines(), IsEmpty());

  // They run in this order on the same window. Destroying it has to come last, as the others still
  // need it.
  const std::function<void()> disturbances[] = {
      [&] { Document_InsertBreak(window_, DOCUMENT_BREAK_RECORD); }, [&] { Sample().Remove(3); },
      [&] { Document_SetViewRecords(window_, DOCUMENT_VIEW_TAGGED); }, [&] { Wnd_Destroy(window_); }};
  for (const auto& disturb : disturbances) {
    // Disturbs first and then returns true, so that printing fails because of the change and not
    // because it was canceled.
    onProgress_ = [&](uint32_t) { return disturb(), true; };
    EXPECT_EQ(PrintOn(paper.GetSurface()), ZRCTRL_FAILED);
    EXPECT_THAT(ZrCtrl_GetErrorA(), HasMessage(msg::kRecordsHaveChanged, "zrcenu4"));
  }
}

TEST_F(Printing, RepeatsHeadersAndSplitsTallRows) {
  Sample().AddPicture("Tall", 150, 3000);  // is reduced instead of split
  // The "I" is 200 pixels high on pages of 120, so its line is cut and drawn on three pages. The
  // picture is as high, but shrinks to the space below the repeated header.
  ShowRecords(
      {"{table}{cell header=1}head{r}{cell}{char size=3000}I{r}{cell}{char}{picture Tall 150 3000}{r}"
       "{cell}foot{r}{/table}"});
  EXPECT_THAT(Lines({400, 120}), ElementsAre("page", "head", "I", "page", "head", "I", "page", "head", "I",
                                             "page", "head", "page", "head", "foot"));
}

TEST_F(Printing, ShrinksPicturesThatAreLargerThanThePage) {
  Sample().AddPicture("Wide", 12000, 3000);
  Sample().AddPicture("High", 3000, 12000);
  AddObject("Page Layout", "Footer", "-");
  ShowRecords({"{picture Wide 12000 3000}", "{picture High 3000 12000}",
               "{table}{cell}{para before=300 after=150}{picture High 3000 12000}{r}{/table}",
               "{table}{cell}{para spacing=3}{picture High 3000 12000}{r}{/table}"});
  DrawingRecorder paper({400, 400});
  EXPECT_EQ(PrintOn(paper.GetSurface()), 0);
  // The wide picture is 800 by 200 pixels and is halved to fit the width of 400.
  EXPECT_THAT(paper.Lines(), Contains("fill 0,0,400,100 #88ccff"));
  // The footer line takes 16 of the 400 pixels. The high picture, 200 by 800, shrinks to the
  // remaining 384 and keeps its proportions: 384 / 4 = 96.
  EXPECT_THAT(paper.Lines(), Contains("fill 0,0,96,384 #88ccff"));
  // The paragraph's spacing of 20 pixels above and 10 below and the cell's padding also have to
  // fit, which leaves 348 pixels of height and 87 of width.
  EXPECT_THAT(paper.Lines(), Contains("fill 0,23,87,371 #88ccff"));
  EXPECT_THAT(paper.Lines(), Contains("fill 0,3,87,349 #88ccff"));
}

TEST_F(Printing, ShrinksWideTablesWithTheirText) {
  // The columns add up to 800 pixels, twice the width of the paper, so the table is printed at
  // half size. The "e" below it keeps its normal size.
  ShowRecords({"{table cols=3000,3000,3000,3000 gap=0}{cell}a{c}{cell}b{c}{cell}c{c}{cell}d{r}{/table}e"});
  EXPECT_THAT(Printed({400, 400}),
              ElementsAre("page", "0,10 a", "100,10 b", "200,10 c", "300,10 d", "0,40 e"));
}

TEST_F(Printing, TablesInFootersExtendIntoMargins) {
  const tagPAGEMARGINS wide{.left = 1500, .right = 1500};
  Document_SetPageMargins(window_, &wide);
  AddObject("Page Layout", "Footer", "{table cols=3600,1500 gap=0}{cell}a{c}{cell}b{r}{/table}");
  ShowRecords({"text"});
  // The table is 340 pixels wide. Starting at the margin of 100 it would end at 440, so it begins
  // 40 pixels further left to end at the edge of the paper.
  EXPECT_THAT(Printed({400, 400}), ElementsAre("page", "60,368 a", "300,368 b", "100,12 text"));
}

TEST_F(Printing, FitsParagraphsIntoColumns) {
  ShowRecords(
      {"{para width=9000}one two three four five six seven eight nine{p}{para left=3000 right=500}one two"});
  // The paragraph asks for 600 pixels but wraps at the paper's 400. The first line has 39
  // characters of 10 pixels, and "nine" no longer fits.
  EXPECT_THAT(Printed({400, 400}), ElementsAre("page", "0,12 one two three four five six seven eight",
                                               "0,28 nine", "200,44 one two"));
  SetOptions({.columns = 2});
  // Two columns are 176 pixels wide each, with 48 between them. The indent of 200 would exceed
  // that, so it is reduced to leave room for the text.
  EXPECT_THAT(Printed({400, 400}), ElementsAre("page", "0,12 one two three", "0,28 four five six",
                                               "0,44 seven eight nine", "75.43,60 one two"));
}

// Table column "a" is as wide as the whole text column, but the table columns "b" and "c" still need some
// width.
TEST_F(Printing, GivesAllTableColumnsSomeWidthInNarrowText) {
  ShowRecords({"{table cols=3000,-5000,-5000 gap=0}{cell}a{c}{cell}b{c}{cell}c{r}{/table}"});
  SetOptions({.columns = 2});
  // Column "a" asks for 200 pixels, more than the 176 available. It gets 88, and "b" and "c" share
  // the rest.
  EXPECT_THAT(Printed({400, 400}), ElementsAre("page", "0,18 a", "88,18 b", "132,18 c"));
}

// Builds random tables with text around them and checks that no line gets lost or is printed twice
// when rows, cells and columns are split.
TEST_F(Printing, PrintsEachLineOfRandomTablesOnce) {
  for (uint32_t seed = 0; seed < 300; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto pick = [&](uint32_t least, uint32_t most) { return least + random() % (most - least + 1); };
    const auto number = [&](uint32_t least, uint32_t most) { return std::to_string(pick(least, most)); };
    std::map<std::string, int> counts;
    std::string markup;
    const auto addLines = [&] {
      // Most cells get up to three lines. About one in six may get up to 25, which is more than
      // fits on the lowest pages.
      for (uint32_t lines = pick(0, 5) ? pick(1, 3) : pick(1, 25); lines > 0; --lines) {
        // The number of words so far makes each word unique. It must be read before the word is
        // added to the map, and the entry of 0 makes lines that were never printed show up at the
        // end.
        const std::string word = std::to_string(counts.size());
        counts[word] = 0;
        markup += "{char size=" + number(100, 400) + "}" + word +
                  (lines == 1   ? ""
                   : pick(0, 1) ? "{n}"
                                : "{p}");
      }
    };
    addLines();
    const auto width = [&] { return pick(0, 1) ? number(1500, 60000) : "-" + number(2000, 5000); };
    markup += "{p}{table" + (pick(0, 1) ? " cols=" + width() + ',' + width() + ',' + width() : "") + "}";
    const bool hasHeader = pick(0, 1);
    if (hasHeader) markup += "{cell header=1}head{r}";
    for (uint32_t rows = pick(1, 8); rows > 0; --rows) {
      for (uint32_t cells = pick(1, 3); cells > 0; --cells) {
        markup += "{cell rows=" + std::to_string(pick(0, 4) ? 1 : 2) + " align=" + number(0, 2) + "}";
        if (pick(0, 5) == 0) markup += "{para together=1}";
        if (pick(0, 15) == 0) markup += "{picture 1 100 " + number(100, 6000) + "}{p}";
        addLines();
        markup += cells == 1 ? "{r}" : "{c}";
      }
    }
    markup += "{/table}";
    addLines();
    ShowText(markup);
    SetOptions({.columns = static_cast<uint32_t>(pick(1, 3))});

    const auto height = static_cast<int32_t>(pick(110, 400));
    for (const std::string& text : Printed({4000, height})) {
      // The header is repeated on pages, so it isn't counted. The other words are numbers and
      // can't be mistaken for it.
      if (text == "page" || text.ends_with("head")) continue;
      ++counts[text.substr(text.find(' ') + 1)];
      // The text starts like "60,368 a", and the conversion stops at the comma or blank after the
      // number.
      const double x = std::stod(text), baseline = std::stod(text.substr(text.find(',') + 1));
      ASSERT_TRUE(x >= 0 && x < 4000 && baseline > 0 && baseline <= height) << text;
    }
    for (const auto& [word, count] : counts) ASSERT_EQ(count, 1) << word;
  }
}

TEST_F(Printing, WritesTextToPdfFile) {
  // The file has to contain text in real fonts, so that another program can extract it.
  UseRealFonts();
  std::string table = "{table box=10}{cell header=1 shade=0xDDDDDD}Name{c}{cell header=1}Remark{r}";
  for (int row = 0; row < 90; ++row)
    table +=
        "{cell}row" + std::to_string(row) + "{c}{cell}Some words that need more than one line in a cell.{r}";
  ShowRecords({"{note}The quick brown fox.", table + "{/table}The end."});
  // Margins are in twips, of which 1440 make an inch.
  const tagPAGEMARGINS inch{1440, 1440, 1440, 1440};
  Document_SetPageMargins(window_, &inch);
  SetOptions({.notes = 1, .columns = 2});
  const ZDC printer = Print_BeginDocument({.file = "out.pdf", .paper = "A4"}, "Test");
  ASSERT_EQ(PrintOn(printer), 0);
  // The document has to be finished before the file is read. The next step needs the pdftotext
  // program on the machine that runs the tests.
  ASSERT_TRUE(Print_FinishDocument(printer));

  ASSERT_EQ(system("pdftotext out.pdf out.txt"), 0);
  std::ifstream file("out.txt");
  // Splits the extracted text at white space, so line and column breaks in it don't matter.
  const Texts words(std::istream_iterator<std::string>(file), {});
  for (int row = 0; row < 90; ++row) EXPECT_EQ(std::ranges::count(words, "row" + std::to_string(row)), 1);
  // "cell." ends the remark of each of the 90 rows, so a remark that was cut off or printed twice
  // changes the count.
  EXPECT_EQ(std::ranges::count(words, "cell."), 90);
  EXPECT_EQ(words.front(), "The");
}

}  // namespace
}  // namespace document
