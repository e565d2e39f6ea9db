/*
 * Checks drawing in two ways: by the text lines that a `DrawingRecorder` keeps, and by the pixels
 * that `Drawn` reads back from a `Canvas`. The recorder tests expect the fixed test measures,
 * where a character at size 16 is 10 wide and a line is 16 high, so positions can be worked out by
 * hand. Tests of real widths, kerning and glyphs call `UseRealFonts` first, because the test font
 * has no kerning and gives every byte the same width.
 */
#include "platform/desk/drawing.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QStyleOption>
#include <clocale>
#include <numeric>

#include "platform/desk/font_character_set.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/desk/window_system/qt_widget_style.h"

namespace desk::test {
namespace {

using testing::ElementsAre;

class DrawingTest : public DeskTest {};

constexpr char kSquare[] =
    R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 22 22"><path fill="#232629" d="M0 0h22v22H0z"/></svg>)";

// The canvas starts out transparent, so a pixel that `draw` doesn't touch is 0. Other pixels have
// their opacity in the top byte, followed by red, green and blue.
std::vector<uint32_t> Drawn(ZSIZE size, const std::function<void(ZDC)>& draw) {
  const Canvas canvas(size);
  draw(canvas.GetSurface());
  return canvas.ToPicture().Pixels();
}

TEST_F(DrawingTest, RecordsTransformedCoordinatesWithoutClippedParts) {
  const DrawingRecorder recording({200, 100});
  const ZDC dc = recording.GetSurface();
  const Font font({.face = "Any"});
  Draw_Text(dc, font, {24, 12}, "one two three", kBlack);
  {
    const SavedState saved(dc);
    Draw_Translate(dc, 10.5, 20);
    // On the device, this clip reaches from 10.5 to 60.5 and from 20 to 36. "cut" runs from -25 to
    // 5 and is partly visible. "out" ends exactly at 0, and "below" has its top at 28 - 12 = 16,
    // so both only touch the clip and aren't recorded.
    Draw_Clip(dc, {0, 0, 50, 16});
    EXPECT_EQ(Draw_ClipBounds(dc), (ZRECT{0, 0, 50, 16}));
    Draw_Text(dc, font.WithBold(true), {-25, 12}, "cut", Rgb(255, 0, 0));
    Draw_Text(dc, font, {-30, 12}, "out", kBlack);
    Draw_Text(dc, font, {0, 28}, "below", kBlack);
    Draw_Fill(dc, {40, 8, 90, 90}, WithOpacity(kWhite, 128));
    // This doesn't overlap the earlier clip, so nothing stays visible and the line after it isn't
    // recorded.
    Draw_Clip(dc, {60, 0, 70, 16});
    Draw_Line(dc, {0, 1}, {100, 1}, {kBlack});
  }
  // `saved` has already restored the state. This extra call must have no effect.
  Draw_Restore(dc);
  Draw_Line(dc, {0, 1}, {100, 1}, {kBlack});
  EXPECT_THAT(recording.Lines(), ElementsAre("text 24,12 one two three", "text -14.5,32 cut [bold #ff0000]",
                                             "fill 50.5,28,60.5,36 #ffffff80", "line 0,1,100,1 #000000"));
  EXPECT_THAT(recording.GetTexts(), ElementsAre("24,12 one two three", "-14.5,32 cut"));
}

TEST_F(DrawingTest, AlignsShortensAndWrapsLabels) {
  const struct {
    uint32_t flags;
    std::string_view text;
    std::vector<std::string> expected;
  } cases[] = {
      {0, "a&b", {"0,36 a&b"}},
      {kAlignRight | kAlignTop, "ab", {"50,12 ab"}},
      {kAlignCenter | kEllipsis, "exactly", {"0,36 exactly"}},
      {kEllipsis, "one more", {"0,36 one ..."}},
      {kWrap | kAlignTop, "one two  threefold\nx", {"0,12 one two", "0,28 threefo", "0,44 ld", "0,60 x"}}};
  // A centered line has its top at (64 - 16) / 2 = 24 and its baseline at 36. "exactly" is 70 wide
  // and just fits; "one more" needs 80, so four characters remain before the dots. Wrapping drops
  // the spaces at a break and splits a word of 90 after seven characters.
  for (const auto& [flags, text, expected] : cases) {
    const DrawingRecorder recording;
    Draw_Label(recording.GetSurface(), Font(), {0, 0, 70, 64}, text, kBlack, flags);
    EXPECT_EQ(recording.GetTexts(), expected);
  }
}

TEST_F(DrawingTest, KeepsTheProportionsOfAFontAtEverySize) {
  UseRealFonts();
  for (const double size : {PointsToPixels(10), 200.0, 5000.0}) {
    const Font arial({"ARIAL", size});
    EXPECT_NEAR(arial.Width('a') / size, 1139.0 / 2048, 1e-4);
    EXPECT_NEAR(arial.Kerning('A', 'V') / size, -152.0 / 2048, 1e-3);
    // A ligature can be narrower than its two letters, which must not be taken for kerning.
    EXPECT_EQ(arial.Kerning('f', 'i'), 0);
    EXPECT_NEAR(arial.Ascent() / size, 0.905, 1e-3);
  }
  EXPECT_EQ(Font_DialogBaseUnits(Font({"Helv", PointsToPixels(8)})), (ZSIZE{6, 12}));

  const auto width = [](FontSpec spec) { return Font(spec).Width("Wide illness"); };
  EXPECT_EQ(width({"MS Sans Serif"}), width({"Arial"}));
  EXPECT_EQ(width({"Tms Rmn"}), width({"Times New Roman Cyr"}));
  EXPECT_EQ(width({.face = "Forgotten", .family = FontFamily::kModern}), width({"Courier New"}));
  // A word in the name outranks `kRoman`, but not `kModern`. "Typewriter" wins over "Sans". "Mono"
  // in "Monotype" and "Sans" in "Sanskrit" don't count, because a lowercase letter follows.
  const std::pair<FontSpec, const char*> kMissing[] = {
      {{.face = "Aptos Display", .family = FontFamily::kRoman}, "Arial"},
      {{.face = "Lucida Sans Typewriter", .family = FontFamily::kRoman}, "Courier New"},
      {{.face = "Monotype Corsiva", .family = FontFamily::kRoman}, "Times New Roman"},
      {{.face = "Sanskrit Text", .family = FontFamily::kRoman}, "Times New Roman"},
      {{.face = "Forgotten Sans", .family = FontFamily::kModern}, "Courier New"}};
  for (const auto& [font, replacement] : kMissing) EXPECT_EQ(width(font), width({replacement})) << font.face;
  EXPECT_EQ(Font({"Arial"}).Width("Fern\xADleihe"), Font({"Arial"}).Width("Fernleihe"));
  EXPECT_THAT(Font_Faces(), testing::Contains(testing::Field(&FaceInfo::name, "Liberation Serif")).Times(1));
  // Null only queries the locale. With a decimal comma, C functions would read and write fractions
  // differently.
  EXPECT_STREQ(std::setlocale(LC_NUMERIC, nullptr), "C");
}

TEST_F(DrawingTest, ChoosesGlyphsByCharacterSetAndPlacesThemAtFractions) {
  UseRealFonts();
  const auto drawn = [](uint8_t set, std::string_view text, double x = 2, std::vector<double> widths = {}) {
    const Font font({.face = "Times New Roman", .characterSet = set});
    return Drawn({40, 20}, [&](ZDC dc) { Draw_Text(dc, font, {x, 15}, text, kBlack, widths); });
  };
  EXPECT_EQ(drawn(kSymbolSet, "a"), drawn(161, "\xE1"));
  const Font formula({.face = "MT Extra", .characterSet = kSymbolSet});
  EXPECT_EQ(Font_CharacterSet(formula.GetSpec()).codes['K'], U'…');
  EXPECT_EQ(Font_CharacterSet(formula.GetSpec()).codes['a'], U'α');
  EXPECT_EQ(drawn(kOemSet, "\x81"), drawn(kAnsiSet, "\xFC"));
  // Set 77 has no code page of its own, so it is read like set 0.
  EXPECT_EQ(drawn(77, "\xFC"), drawn(0, "\xFC"));
  EXPECT_NE(drawn(204, "\xFC"), drawn(kAnsiSet, "\xFC"));
  EXPECT_NE(drawn(kAnsiSet, "l", 2.5), drawn(kAnsiSet, "l", 2));
  // The given width of the space puts the "l" at 2 + 10.5 = 12.5.
  EXPECT_EQ(drawn(kAnsiSet, " l", 2, {10.5, 1}), drawn(kAnsiSet, "l", 12.5));
}

TEST_F(DrawingTest, DrawsAdjacentRectanglesWithoutGapsAndClipsExactly) {
  const ZCOLOR half = WithOpacity(kBlack, 128);
  // The scaled edges are at 0, 1.5, 3 and so on. Neighbors must round a shared edge in the same
  // way: a gap would leave 0, and an overlap would be more opaque than 0x80.
  const std::vector<uint32_t> row = Drawn({15, 1}, [&](ZDC dc) {
    Draw_Scale(dc, 1.5, 1);
    for (double x = 0; x < 10; ++x) Draw_Fill(dc, {x, 0, x + 1, 1}, half);
  });
  EXPECT_THAT(row, testing::Each(0x80000000));

  const auto clipped = Drawn({6, 1}, [](ZDC dc) {
    Draw_Clip(dc, {1, 0, 5, 1});
    Draw_ExcludeFromClip(dc, {2, 0, 3, 1});
    Draw_Fill(dc, {-1e12, -1e12, 1e12, 1e12}, kWhite);
    Draw_Fill(dc, {4, 0, 4.01, 1}, kBlack);
  });
  EXPECT_THAT(clipped, ElementsAre(0, 0xFFFFFFFF, 0, 0xFFFFFFFF, 0xFF000000, 0));
}

TEST_F(DrawingTest, ScalesPicturesAndAppliesPaletteColors) {
  const std::vector<uint32_t> pixels = {0xFFFF0000, 0x00000000, 0x800000FF, 0xFF00FF00};
  EXPECT_EQ(Picture::FromBytes(Picture::FromPixels({2, 2}, pixels).ToPng()).Pixels(), pixels);
  EXPECT_FALSE(Picture::FromPixels({2, 3}, pixels) || Picture::FromBytes("<svg") ||
               Picture::FromTheme("edit-copy-none"));
  EXPECT_EQ(Picture::FromTheme("edit-copy").Size(), (ZSIZE{22, 22}));

  const auto asOnePixel = [](const Picture& picture, PictureLook look = {}) {
    return Drawn({1, 1}, [&](ZDC dc) { Draw_Picture(dc, picture, {0, 0, 1, 1}, look); })[0];
  };
  std::vector<uint32_t> stripe(16, 0xFFFFFFFF);
  stripe[0] = stripe[1] = stripe[2] = stripe[3] = 0xFF000000;
  // Four of the 16 pixels are black, so the average is 255 * 12 / 16, or about 0xBF. Sampling only
  // a few pixels would miss this.
  EXPECT_NEAR(asOnePixel(Picture::FromPixels({16, 1}, stripe)) & 0xFF, 0xBF, 2);
  EXPECT_EQ(asOnePixel(Picture::FromPixels({2, 2}, pixels), {.source = {1, 1, 2, 2}}), 0xFF00FF00);

  const Picture square = Picture::FromBytes(kSquare);
  // The file itself says #232629, but the palette's text color replaces it.
  EXPECT_EQ(asOnePixel(square), 0xFF000000);
  UseDarkPalette();
  EXPECT_EQ(asOnePixel(square), 0xFFFCFCFC);
  EXPECT_EQ(asOnePixel(square, {.disabled = true}), 0xFF75787B);
  EXPECT_EQ(asOnePixel(square, {.textColor = Rgb(1, 2, 3)}), 0xFF010203);
}

TEST_F(DrawingTest, DrawsThePictureOfASelectedMenuItemInItsTextColor) {
  UseThemedStyle();
  QStyleOptionMenuItem entry;
  entry.rect = {0, 0, 200, 24};
  entry.state = QStyle::State_Enabled | QStyle::State_Selected;
  entry.icon = ToIcon(Picture::FromBytes(kSquare));
  const std::vector<uint32_t> pixels = Drawn({200, 24}, [&](ZDC dc) {
    QApplication::style()->drawControl(QStyle::CE_MenuItem, &entry, Draw_Painter(dc));
  });
  EXPECT_EQ(std::ranges::count(pixels, 0xFFFFFFFF), 16 * 16);
  // The style belongs to the whole application, so it would otherwise stay in place for later
  // tests.
  QApplication::setStyle("Fusion");
}

}  // namespace
}  // namespace desk::test
