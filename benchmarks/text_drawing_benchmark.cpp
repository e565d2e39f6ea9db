// Measures how long the window layer takes to draw a page of text. Compares it with Qt's painter, which draws
// glyph runs that were prepared from the same text. The argument is the number of characters in a run.
#include <benchmark/benchmark.h>

#include <QGlyphRun>
#include <QPainter>
#include <QRawFont>

#include "platform/desk/drawing.h"
#include "platform/desk/qt_interop.h"

namespace {

// The line has 102 characters. Runs of 10 therefore split it into 11 pieces, the last with 2
// characters, while a run length of 200 keeps it whole.
constexpr std::string_view kLine =
    "In the beginning of the year, every office was to file its accounts with the treasurer, who kept them.";
constexpr int kLines = 60;
constexpr ZSIZE kPage{800, 1000};

// `text` points into `kLine`, which lives as long as the program, so runs can be copied and
// returned.
struct Run {
  desk::PointF origin;
  std::string_view text;
  std::vector<double> widths;
};

desk::Font PageFont() {
  return desk::Font({"Times New Roman", desk::PointsToPixels(10)});
}

std::vector<Run> LayOut(size_t length) {
  const desk::Font font = PageFont();
  std::vector<Run> runs;
  for (int line = 1; line <= kLines; ++line)
    for (size_t start = 0; start < kLine.size(); start += length) {
      Run& run = runs.emplace_back(
          Run{{font.Width(kLine.substr(0, start)), 16.0 * line}, kLine.substr(start, length)});
      // Each character is measured on its own, and both benchmarks place the characters by these
      // widths.
      for (const char character : run.text) run.widths.push_back(font.Width(character));
    }
  return runs;
}

void ThroughDesk(benchmark::State& state) {
  const desk::Font font = PageFont();
  const std::vector<Run> runs = LayOut(state.range(0));
  // The canvas is not cleared between iterations, so the same text is drawn over itself and only
  // the drawing is timed.
  const desk::Canvas canvas(kPage, desk::kWhite);
  for (auto _ : state)
    for (const Run& run : runs)
      Draw_Text(canvas.GetSurface(), font, run.origin, run.text, desk::kBlack, run.widths);
}

void WithPainter(benchmark::State& state) {
  QFont font = ToQt(PageFont());
  font.setHintingPreference(QFont::PreferVerticalHinting);
  QRawFont raw = QRawFont::fromFont(font);
  raw.setPixelSize(PageFont().Size());
  std::vector<std::pair<QPointF, QGlyphRun>> glyphRuns;
  for (const Run& run : LayOut(state.range(0))) {
    // Sums the widths to get the start of each glyph. Widths of 5 and 7 give 0, 5 and 12. The last
    // place is the end of the run and is removed, which leaves one position for each glyph.
    QList<QPointF> places{{0, 0}};
    for (const double width : run.widths) places << places.last() + QPointF(width, 0);
    places.removeLast();
    QGlyphRun& glyphs = glyphRuns.emplace_back(ToQt(run.origin), QGlyphRun()).second;
    glyphs.setRawFont(raw);
    glyphs.setGlyphIndexes(raw.glyphIndexesForString(desk::ToQt(run.text)));
    glyphs.setPositions(places);
  }
  const desk::Canvas canvas(kPage, desk::kWhite);
  QPainter& painter = *Draw_Painter(canvas.GetSurface());
  for (auto _ : state)
    for (const auto& [origin, glyphs] : glyphRuns) painter.drawGlyphRun(origin, glyphs);
}

// For a page, 10 means 660 runs and 200 means 60 runs of the same text.
BENCHMARK(ThroughDesk)->Arg(10)->Arg(200)->Unit(benchmark::kMicrosecond);
BENCHMARK(WithPainter)->Arg(10)->Arg(200)->Unit(benchmark::kMicrosecond);

}  // namespace
