// Tests what the document window paints.
#include "common/test_message_matching.h"
#include "controls/document/tests/document_test.h"
#include "controls/document/view/strings.enu.h"

namespace document {
namespace {

using common::HasMessage;

using Showing = DocumentTest;

// Gives each kind of definition its own color, so that the painted color tells which one won. The
// number's low byte is red: 0x01 is painted as #010000.
TEST_F(Showing, AppliesDefinitionsInOrderOfPrecedence) {
  Sample().AddLevel("Chapter", "italic=1", "left=300");
  Sample().AddParaStyle("Quote", "strike=1", "left=600");
  Sample().AddCharStyle("S", "color=0x01 bold=1");
  Sample().AddField("F", "color=0x02");
  Sample().AddField("G", "color=0x03");
  Sample().AddHighlighter("H", "color=0x04");
  Sample().AddLinkStyle("L", "color=0x05");
  ShowRecords({"{level Chapter}a{p}{parastyle Quote}b{p}{parastyle 99}c",
               "{style S}d{field F}{field G}e{highlighter H}f{link Jump x L}g{char color=0x06 bold=0}h"});
  // Joins the painted texts with their positions and formats, without the leading "text ".
  const auto looks = [this] {
    std::string all;
    for (const std::string& line : GetPaintedLines(window_))
      if (line.starts_with("text")) all += line.substr(5) + ";";
    return all;
  };
  EXPECT_EQ(
      looks(),
      "44,12 a [italic];64,28 b [strikeout];44,44 c [italic];24,60 d [bold #010000];34,60 e [bold #020000];"
      "44,60 f [bold #040000];54,60 g [bold #050000];64,60 h [#060000];");
  // The setters return the previous setting, where -1 means on. The "g" lies within the style,
  // both fields, the highlighter and the link, so switching these off one after another uncovers
  // colors 5, 4, 2 and 1. Of the two fields, the outer one wins.
  EXPECT_EQ(Document_SetShowLink(window_, 0), -1);
  EXPECT_THAT(looks(), HasSubstr("g [bold #040000]"));
  Document_SetShowHighlighter(window_, 0);
  EXPECT_THAT(looks(), HasSubstr("g [bold #020000]"));
  Document_SetShowField(window_, 0);
  EXPECT_THAT(looks(), HasSubstr("g [bold #010000]"));
  EXPECT_EQ(Document_SetShowField(window_, 1), 0);
}

TEST_F(Showing, PaintsFormats) {
  // A pixel is 15 twips and the text starts at x = 24. A tab at 1200 twips thus leads to 24 + 80 =
  // 104, and a left indent of 300 to 44. Colors are given with red in the low byte, so 0x800000 is
  // dark blue, on which default text turns white.
  const std::pair<const char*, Texts> cases[] = {
      {"5{_}mg  ", {"text 24,12 5 mg"}},
      {"{generate 2}{generate 99}", {"text 24,12 <Date>", "text 84,12 <>"}},
      {"a{char size=240 back=0xFF offset=-30}b", {"fill 34,0,44,17 #ff0000", "text 24,13 a", "text 34,12 b"}},
      {"{char size=240 underline=2}ab",
       {"text 24,12 ab", "fill 24,13,44,14 #000000", "fill 24,15,44,16 #000000"}},
      {"{char size=240 underline=1}a  {char size=240}  ",
       {"text 24,12 a [underline]", "text 34,12    [underline]"}},
      {"{para tab=1200:0x10}a{t}b", {"text 24,12 a", "text 44,12 . . . ", "text 104,12 b"}},
      {"{para shade=0xFF before=150 left=300 leftborder=30:45:0xFF00 topborder=15:0:0xFF0000}a{n}",
       {"fill 39,10,324,27 #ff0000", "fill 39,10,41,27 #00ff00", "fill 39,10,324,11 #0000ff",
        "fill 39,27,324,43 #ff0000", "fill 39,27,41,43 #00ff00", "text 44,23 a"}},
      {"{table cols=1500 gap=150 padding=15 before=30 shade=0xFF leftborder=30 bottomborder=900}a",
       {"fill 14,2,114,20 #ff0000", "text 24,15 a", "fill 13,2,15,21 #000000", "fill 13,19,114,21 #000000"}},
      {"{para shade=0x800000}a{char size=240 back=0xFFFFFF}b",
       {"fill 24,0,324,16 #000080", "fill 34,0,44,16 #ffffff", "text 24,12 a [#ffffff]", "text 34,12 b"}},
      {"{table cols=1500 gap=150 padding=15 before=30 shade=0x800000}a",
       {"fill 14,2,114,20 #000080", "text 24,15 a [#ffffff]"}},
      {"{picture 1}", {"fill 24,0,48,24 #ffffff", "frame 24,0,48,24 #000000"}},
      {"{tagged}{reconciled}{note n}{n}{n}",
       {"fill 18,0,21,48 #ff0000", "picture 6,0,18,12", "picture 6,12,18,24", "picture 6,24,18,36"}},
  };
  for (const auto& [markup, expected] : cases) {
    ShowText(markup);
    Texts painted = GetPaintedLines(window_);
    // Leaves out the background of the 348 by 160 window, which would otherwise have to be listed
    // in the cases.
    std::erase_if(painted, [](const std::string& line) { return line.starts_with("fill 0,0,348,160"); });
    EXPECT_EQ(painted, expected) << markup;
  }
}

TEST_F(Showing, PaintsFramesForDamagedPictures) {
  Sample().AddPicture("Damaged", 0, 0);
  ShowRecords({"{picture Damaged 300 300}"});
  // The picture has no size of its own here, so the frame takes the 300 by 300 twips from the
  // record, which are 20 by 20 pixels.
  EXPECT_THAT(GetPaintedLines(window_), Contains("frame 24,0,44,20 #000000"));
}

TEST_F(Showing, ShowsCodesAndHiddenTextOnRequest) {
  // The tab leads to x = 72. There "c" follows directly while "b" is hidden, and moves on by 10
  // pixels when "b" is shown. The code symbols are drawn without moving any text.
  ShowText("a{t}{char size=240 hidden=1}b{char size=240}c");
  EXPECT_THAT(GetPaintedTexts(window_), ElementsAre("24,12 a", "72,12 c"));
  Document_SetShowHidden(window_, 1);
  Document_SetShowCodes(window_, 1);
  EXPECT_THAT(GetPaintedTexts(window_), ElementsAre("24,12 a", "72,12 b", "82,12 c"));
  EXPECT_THAT(GetPaintedLines(window_), testing::IsSupersetOf({"picture 47,2,59,14", "picture 92,2,104,14"}));
}

TEST_F(Showing, PageStaysWhiteAndHighlightingMovesNoText) {
  UseRealFonts();
  UseDarkPalette();
  Document_SetZoom(window_, 120);
  // Has pairs of letters such as "AV" and "To" that real fonts often kern. Text drawn in separate
  // pieces could lose that spacing and shift.
  ShowRecords({"To AVOID a WAVY Tower"});
  EXPECT_THAT(GetPaintedLines(window_), Contains("fill 0,0,348,160 #ffffff"));
  const auto places = [this] {
    std::vector<int32_t> all;
    // The text has 21 characters, and its end mark is the 22nd place.
    for (uint32_t offset = 0; offset < 22; ++offset) {
      ZRECT rect;
      Document_GetRect(window_, 0, offset, 0, offset, &rect);
      all.push_back(rect.left);
    }
    return all;
  };
  const std::vector<int32_t> before = places();
  Sample().RunQuery("avoid");
  // The selection starts and ends outside the hit and so divides the text at other places than the
  // hit does.
  Select(2, 12);
  EXPECT_THAT(GetVisibleTexts(), ElementsAre("To ", "AVOID", " a WAVY Tower"));
  EXPECT_EQ(places(), before);
}

TEST_F(Showing, FreezesTableHeaders) {
  // Six columns of 100 pixels are wider than the window, so the table scrolls both ways. The
  // header cell in the corner keeps the first row and the first column in place.
  std::string table = "{table cols=1500,1500,1500,1500,1500,1500 gap=0 padding=0 before=0}";
  for (int row = 0; row < 30; ++row) {
    for (int column = 0; column < 6; ++column)
      table += std::string(row + column ? "" : "{cell header=3}") + char('a' + column) + std::to_string(row) +
               (column < 5 ? "{c}"
                : row < 29 ? "{r}"
                           : "");
  }
  // The ten empty lines of 16 pixels fill the window's height of 160, so the table can be scrolled
  // out completely.
  ShowText(table + "{/table}{n}{n}{n}{n}{n}{n}{n}{n}{n}{n}");
  // A step is 24 pixels. Four steps down move row 7 from 12 + 7 * 16 = 124 to 28, right below the
  // header row. Five steps to the right move column "d" from 324 to 204, while "b" vanishes behind
  // the frozen column.
  for (int i = 0; i < 4; ++i) Wnd_Send(window_, DOCUMENT_WM_VSCROLL, SB_LINEDOWN);
  for (int i = 0; i < 5; ++i) Wnd_Send(window_, DOCUMENT_WM_HSCROLL, SB_LINEDOWN);
  const Texts painted = GetPaintedTexts(window_);
  EXPECT_THAT(painted, testing::IsSupersetOf({"24,12 a0", "204,12 d0", "24,28 a7", "204,28 d7"}));
  EXPECT_THAT(painted, Not(Contains(HasSubstr("b7"))));

  // Clicking frozen headers has no effect, and they never cover the caret.
  Drag(window_, {30, 5}, {230, 60});
  EXPECT_EQ(DescribeCaret(), "0:0");
  // Hits row 7, the first one below the header. The key then moves the caret to row 6, which was
  // covered, so the window must scroll until that row stands at 16 to 32.
  Click(window_, {205, 24});
  PressAndReleaseKey(VK_UP);
  EXPECT_EQ(Document_GetCaretRow(window_), 6u);
  EXPECT_EQ(Wnd_GetCaret(window_), (ZRECT{204, 16, 205, 32}));

  // At the end of the table, its headers scroll out of view.
  ScrollToThumb(DOCUMENT_SCROLL_RANGE);
  EXPECT_THAT(GetVisibleTexts(), IsEmpty());
}

TEST_F(Showing, WideHeaderColumnDoesNotCoverCaret) {
  ShowText(
      "{table cols=3300,1500,1500 gap=0 padding=0 before=0}{cell "
      "header=3}a{c}b{c}here{r}c{c}d{c}there{/table}");
  const int32_t width = Wnd_GetClientRect(window_).right;
  // The first column is 220 pixels wide. These checks make sure that it fits in the window but
  // takes more than half of it, or the test would prove nothing.
  ASSERT_GT(2 * 220, width);
  ASSERT_LT(220, width);
  // Each cell's end mark takes one offset, so "there" begins at 13 and offset 16 lies inside it,
  // in the third column.
  ASSERT_EQ(Document_SetSelection(window_, 0, 16, 0, 16), 0);
  EXPECT_GE(Wnd_GetCaret(window_).left, 24 + 220);
}

TEST_F(Showing, ShowsErrorInsteadOfDamagedRecord) {
  // Asks for far more merged cells than a table may have. Only this record may be replaced by the
  // message.
  std::string spans = "{table}";
  for (int i = 0; i < 20; ++i) spans += "{cell cols=256 rows=256}{r}";
  ShowRecords({"before", spans, "after"});
  const Texts shown = GetVisibleTexts();
  EXPECT_EQ(shown.front(), "before");
  // The arguments look swapped because the window may show just the first line of a long message.
  // The full text has to start with that line.
  EXPECT_THAT(common::ReadEnglishText("zrcenu4", msg::kTooManyMergedCells), testing::StartsWith(shown[1]));
  EXPECT_EQ(shown.back(), "after");
}

TEST_F(Showing, SurvivesDamagedText) {
  // The environment variable allows longer runs. Each round is derived from its seed alone, so a
  // failure can be repeated by the traced number.
  const char* const rounds = getenv("DOCUMENT_FUZZ_ROUNDS");
  Document_SetShowCodes(window_, 1);
  for (int seed = 0; seed < (rounds ? atoi(rounds) : 150); ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    std::string stored = MakeStoredText(MakeRandomMarkup(random));
    // Cuts every fourth text at a random length, from nothing to the whole.
    if (seed % 4 == 0) stored.resize(random() % (stored.size() + 1));
    // Overwrites up to six bytes, none if the seed is a multiple of 7. One of four fixed values is
    // used as it is in about two of three cases, and otherwise mixed with a random one.
    for (int i = seed % 7; i > 0 && !stored.empty(); --i)
      stored[random() % stored.size()] = "\x00\x7F\x80\xFF"[random() % 4] ^ (random() % 3 ? 0 : random());
    ASSERT_EQ(SetStoredText(window_, stored), 0);
    Document_SetZoom(window_, 10 + random() % 300);
    // The result doesn't matter here. Painting makes the window lay out the damaged text.
    GetPaintedLines(window_);
    for (const auto move :
         {Document_EndOfView, Document_WordLeft, Document_PageUp, Document_CellRight, Document_EndOfLine})
      ASSERT_EQ(move(window_, random() % 2), 0) << ZrCtrl_GetErrorA();
    ASSERT_EQ(Document_LineUp(window_, 3, 1), 0);
    ASSERT_EQ(Document_LineDown(window_, 9, 1), 0);
    tagTAVCHARA format;
    Document_GetCharFormat(window_, &format);
    Click(window_, {static_cast<int32_t>(random() % 348), static_cast<int32_t>(random() % 160)},
          kShiftModifier);
    ASSERT_THAT(TakeEvents(DOCUMENT_EVENT_ERROR), IsEmpty());
  }
}

TEST_F(Showing, ReturnsStoredTextUnchanged) {
  // The callback receives just the base structure, so the bytes are kept in a derived one that it
  // can cast back to.
  struct Writer : tagTAVWRITE {
    std::string bytes;
  };
  const auto pass = [this](const std::string& stored, int32_t expected = 0) {
    Writer writer{{[](tagTAVWRITE* self, const void* bytes, uint32_t count) {
      static_cast<Writer*>(self)->bytes.append(static_cast<const char*>(bytes), count);
      return 1;
    }}};
    SetStoredText(window_, stored);
    EXPECT_EQ(Document_GetTxr(window_, &writer), expected);
    return writer.bytes;
  };
  for (uint32_t seed = 0; seed < 40; ++seed) {
    std::mt19937 random(seed);
    const std::string stored = MakeStoredText(MakeRandomMarkup(random)), written = pass(stored);
    // The first pass may write the same content in other bytes, so both texts are parsed and
    // stored again before comparing. From then on, a further pass must keep each byte.
    ASSERT_EQ(MakeStoredText(*ParseStoredText(written)), MakeStoredText(*ParseStoredText(stored)))
        << "seed " << seed;
    ASSERT_EQ(pass(written), written) << "seed " << seed;
  }
  // A callback that returns 0 refuses the bytes, which has to be reported as an error.
  tagTAVWRITE refusing{[](tagTAVWRITE*, const void*, uint32_t) { return 0; }};
  ShowText("a");
  EXPECT_EQ(Document_GetTxr(window_, &refusing), 1);
  // The last comment is cut off by two bytes. Nothing may be written then, rather than a part of
  // the text.
  const std::string whole = MakeStoredText("a{comment cut off}");
  EXPECT_EQ(pass(whole.substr(0, whole.size() - 2), 1), "");
}

TEST_F(Showing, WallpaperScrollsUnlessFixed) {
  Sample().AddPicture("Paper", 450, 450);
  struct {
    tagTAVID object;
    uint32_t options;
  } const property{Sample().names["Paper"], WALLPAPER_FIXED};
  RequireSuccess(Tav_WritePropertyA(Sample().infobase, nullptr, 0, "WPD", &property, sizeof property));
  ShowRecords(MakeNumberedRecords(50));
  char name[TAV_NAME_SIZE];
  ASSERT_EQ(Document_GetWallpaperObjectNameA(window_, name), 0);
  EXPECT_STREQ(name, "Paper");
  // A point near the right edge, at x = 315 and y = 15, where the short records leave the
  // wallpaper uncovered.
  const auto pixel = [this] { return CaptureWindow(window_).Pixels()[15 * 348 + 315]; };
  const uint32_t sun = pixel();
  // Scrolling must not change the pixel while the wallpaper is fixed. Once the option is cleared,
  // the same scroll position shows another part of the picture.
  TurnWheel(window_, {9, 9}, -kWheelNotch);
  EXPECT_EQ(pixel(), sun);
  Document_SetWallpaperOptions(window_, 0);
  EXPECT_NE(pixel(), sun);
  EXPECT_EQ(Document_SetWallpaperObjectNameA(window_, "None"), 1);
  // Without a page there is no wallpaper either, and the window is plain white.
  Document_SetBinderPage(window_, nullptr);
  EXPECT_EQ(pixel(), 0xFFFFFFFF);
}

TEST_F(Showing, LimitsSettings) {
  // Zero selects 120 percent, and other values are limited to 10 to 500. The setter returns the
  // zoom that was valid before.
  for (const auto& [asked, zoom] : {std::pair(0u, 120u), {5u, 10u}, {1000u, 500u}, {0xFFFFFFFFu, 500u}}) {
    const uint32_t before = Document_GetZoom(window_);
    EXPECT_EQ(Document_SetZoom(window_, asked), before);
    EXPECT_THAT(TakeEvents(DOCUMENT_EVENT_ZOOM), ElementsAre(std::to_string(zoom) + " 0"));
  }
  tagDOCUMENTPRINTOPTIONS options{.notes = 1, .columns = 3, .reserved = 9}, kept{};
  Document_SetPrintOptionsEx(window_, &options);
  Document_GetPrintOptions(window_, &kept);
  // The older getter reports no columns although three are set. The extended one returns them.
  EXPECT_EQ(std::tuple(kept.notes, kept.columns, kept.reserved), std::tuple(1, 0, 9));
  Document_GetPrintOptionsEx(window_, &kept);
  EXPECT_EQ(kept.columns, 3u);
  // Six columns are not accepted and become one, and below, a negative margin becomes 0.
  options.columns = 6;
  Document_SetPrintOptionsEx(window_, &options);
  Document_GetPrintOptionsEx(window_, &kept);
  EXPECT_EQ(kept.columns, 1u);
  tagPAGEMARGINS margins{-1, 2, 3, 4};
  Document_SetPageMargins(window_, &margins);
  Document_GetPageMargins(window_, &margins);
  EXPECT_EQ(std::pair(margins.left, margins.bottom), std::pair(0, 4));
  EXPECT_EQ(Document_SetUpdate(window_, 0), -1);
  EXPECT_EQ(Document_SetUpdate(window_, 1), 0);
}

}  // namespace
}  // namespace document
