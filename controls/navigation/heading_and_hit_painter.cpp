/*
 * Paints headings and the words around hits, fits them into the available width and marks the
 * hits. Each text function returns the x-coordinate where its text ends, and the next piece starts
 * there. TrimBeforeHit shortens a text at the front before it is painted, while PaintHeading and
 * PaintContext shorten it at the end. The hits of a text must be in ascending order and must not
 * overlap.
 */
#include "controls/navigation/heading_and_hit_painter.h"

#include <cmath>

namespace controls {
namespace {

// Returns how many characters of the text fit into a width of `availableWidth` pixels.
size_t CountFittingCharacters(const desk::Font& font, std::string_view text, double availableWidth) {
  // With 20 pixels and characters 8 wide, the remaining width goes 12, 4, -4, so 2 fit. A negative
  // width gives 0, and an infinite one gives the whole text.
  size_t length = 0;
  while (length < text.size() && (availableWidth -= font.Width(static_cast<uint8_t>(text[length]))) >= 0)
    ++length;
  return length;
}

double DrawHit(const HeadingAndHitPainter& line, double x, std::string_view word, ZCOLOR color) {
  using desk::SystemColor;
  if (line.hits == HeadingAndHitPainter::Hits::kPlain) return line.Text(x, word, color);
  if (line.hits == HeadingAndHitPainter::Hits::kBold) {
    desk::FontSpec spec = line.measures.font.GetSpec();
    spec.size = line.measures.font.Size();
    spec.bold = spec.underline = true;
    const desk::Font bold(spec);
    desk::Draw_Text(line.surface, bold, {x, line.Baseline()}, word, color);
    return x + bold.Width(word);
  }
  // The selected line already has the highlight color as its background. A hit in it is painted in the normal
  // colors, so that it stands out.
  const bool selected = line.IsOnHighlight();
  const double top = line.Baseline() - line.measures.font.Ascent();
  desk::Draw_Fill(line.surface,
                  {x, top, x + line.measures.font.Width(word), top + line.measures.font.Height()},
                  desk::Style_Color(selected ? SystemColor::kWindow : SystemColor::kHighlight));
  return line.Text(x, word,
                   desk::Style_Color(selected ? SystemColor::kWindowText : SystemColor::kHighlightText));
}

}  // namespace

// Members are initialized in the order of their declaration, so `zoom` must be declared before
// `height` and `margin`, which need it for ApplyZoom.
LineMeasures::LineMeasures(const desk::Font& font, int32_t zoom)
    : font(font),
      zoom(zoom),
      height(std::max(static_cast<int32_t>(std::ceil(font.Height())),
                      ApplyZoom(desk::Style_Metric(desk::Metric::kItemHeight)))),
      margin(ApplyZoom(desk::Style_Metric(desk::Metric::kItemMargin))) {}

MarkedText TrimBeforeHit(const MarkedText& marked, const desk::Font& font, double maxWidth) {
  if (marked.hits.empty()) return marked;
  const MarkedText::Hit first = marked.hits.front();
  size_t start = 0;
  while (start < first.start &&
         font.Width(std::string_view(marked.text).substr(start, first.end - start)) > maxWidth) {
    // Moves to the next word but not past the first hit, even if no space is found. In "the old
    // red house" with a hit from 12 to 17, `start` can go to 4, 8 and 12. A hit that is too wide
    // by itself stays whole.
    start = std::min(marked.text.find(' ', start), first.start - 1) + 1;
  }
  MarkedText rest = marked;
  rest.text.erase(0, start);
  for (MarkedText::Hit& hit : rest.hits) hit.start -= start, hit.end -= start;
  return rest;
}

double HeadingAndHitPainter::Text(double x, std::string_view text, ZCOLOR color) const {
  if (!text.empty()) desk::Draw_Text(surface, measures.font, {x, Baseline()}, text, color);
  return x + measures.font.Width(text);
}

double HeadingAndHitPainter::PaintMarkedText(double x, const MarkedText& marked, ZCOLOR color,
                                             size_t length) const {
  const std::string_view text = std::string_view(marked.text).substr(0, length);
  size_t done = 0;
  for (const MarkedText::Hit& hit : marked.hits) {
    if (hit.start >= text.size()) break;
    x = Text(x, text.substr(done, hit.start - done), color);
    x = DrawHit(*this, x, text.substr(hit.start, hit.end - hit.start), color);
    // If the text is cut at 10, a hit from 8 to 14 paints 2 characters and `done` becomes 10.
    // Without the limit it would be 14, and the last `substr` would throw.
    done = std::min(hit.end, text.size());
  }
  return Text(x, text.substr(done), color);
}

double HeadingAndHitPainter::PaintHeading(double x, const MarkedText& marked, double right) const {
  if (x + measures.font.Width(marked.text) <= right) return PaintMarkedText(x, marked, textColor);
  const size_t length =
      CountFittingCharacters(measures.font, marked.text, right - x - measures.font.Width(kDots));
  return Text(PaintMarkedText(x, marked, textColor, length), kDots, textColor);
}

double HeadingAndHitPainter::PaintContext(double x, const MarkedText& marked, double right) const {
  if (marked.text.empty()) return Text(x, kDots, dimmedColor);
  // Room for the dots is set aside twice, because they are drawn at both ends even if all the
  // words fit.
  const size_t length =
      CountFittingCharacters(measures.font, marked.text, right - x - 2 * measures.font.Width(kDots));
  return Text(PaintMarkedText(Text(x, kDots, dimmedColor), marked, dimmedColor, length), kDots, dimmedColor);
}

}  // namespace controls
