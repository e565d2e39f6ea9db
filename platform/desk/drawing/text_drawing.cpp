// Draws text glyph by glyph. The positions are calculated from the widths of the characters, not by Qt.
#include <QGlyphRun>
#include <QVarLengthArray>

#include "platform/desk/drawing.h"
#include "platform/desk/drawing/font_face.h"
#include "platform/desk/drawing/surface.h"
#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

// Qt can only draw glyphs between these font sizes. For smaller and larger text, the coordinates are scaled.
constexpr double kMinSize = 4;
constexpr double kMaxSize = 1024;
constexpr double kStrikeoutHeight = 0.28;  // above the baseline, in ems
constexpr std::string_view kDots = "...";
constexpr int kTypicalLength = 256;

// The left edge of each character, and the right edge of the last one.
using Offsets = QVarLengthArray<double, kTypicalLength>;

// The given widths apply to the first characters and are used without kerning. The remaining ones
// get the font's width plus the kerning with their successor. With widths of 5 and 5 for three
// characters, the offsets are 0, 5, 10, and 10 plus the width of the third.
Offsets CalculateOffsets(const Font& font, std::string_view text, std::span<const double> widths) {
  Offsets offsets(static_cast<qsizetype>(text.size()) + 1);
  offsets[0] = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const double kerning = i >= widths.size() && i + 1 < text.size() ? font.Kerning(text[i], text[i + 1]) : 0;
    offsets[i + 1] = offsets[i] + (i < widths.size() ? widths[i] : font.Width(text[i]) + kerning);
  }
  return offsets;
}

// Returns an empty string for plain black text, and otherwise a suffix such as " [bold #ff0000]".
// The pattern in `DrawingRecorder::GetTexts` has to match this format.
std::string DescribeStyle(const Font& font, ZCOLOR color) {
  const FontSpec spec = font.GetSpec();
  std::string looks;
  if (spec.bold) looks += " bold";
  if (spec.italic) looks += " italic";
  if (spec.underline) looks += " underline";
  if (spec.strikeout) looks += " strikeout";
  if (color != kBlack) looks += " " + ColorName(color);
  return looks.empty() ? looks : " [" + looks.substr(1) + "]";
}

// A glyph run can only use one raw font, but the characters of a face may come from several. So
// the text is searched once for each font, and every run contains just the glyphs of its own font.
// Characters with the code 0 are left out, but still take up their space, because the offsets
// cover the whole text.
void DrawGlyphs(QPainter& painter, const FontFace& face, double size, QPointF origin, std::string_view text,
                const Offsets& offsets) {
  const std::vector<QRawFont>& sources = face.GetRawFonts(size);
  for (size_t source = 0; source < sources.size(); ++source) {
    QVarLengthArray<quint32, kTypicalLength> indexes;
    QVarLengthArray<QPointF, kTypicalLength> positions;
    for (size_t i = 0; i < text.size(); ++i) {
      const FontFace::Glyph& glyph = face.GetGlyph(text[i]);
      if (glyph.source != source || glyph.code == 0) continue;
      indexes.append(glyph.index);
      positions.append({offsets[i], 0});
    }
    if (indexes.isEmpty()) continue;
    QGlyphRun run;
    run.setRawFont(sources[source]);
    // The run refers to these arrays without copying them, so they must exist until it has been
    // drawn.
    run.setRawData(indexes.data(), positions.data(), static_cast<int>(indexes.size()));
    painter.drawGlyphRun(origin, run);
  }
}

void DrawLines(ZDC surface, const Font& font, PointF origin, double width, ZCOLOR color) {
  const FontFace::Measures& measures = font.GetFace().GetMeasures();
  const double pixel = 1 / surface->DeviceScale();
  // Rounds to whole device pixels, but at least one. At a scale of 2, a thickness of 0.8 units is
  // 1.6 pixels, which becomes 2 pixels or 1 unit.
  const double thickness = std::max(std::round(measures.lineThickness * font.Size() / pixel), 1.0) * pixel;
  const auto bar = [&](double offset) {
    const double top = Draw_SnapToPixel(surface, origin).y + offset;
    Draw_Fill(surface, {origin.x, top, origin.x + width, top + thickness}, color);
  };
  // Positive offsets are below the baseline. The underline keeps a distance of at least one pixel
  // from it.
  if (font.IsUnderlined()) bar(std::max(measures.underlineOffset * font.Size(), pixel));
  if (font.IsStruckOut()) bar(-kStrikeoutHeight * font.Size() - thickness / 2);
}

// Returns how many characters of the text fit into this width.
size_t CountFittingCharacters(const Font& font, std::string_view text, double width) {
  // Allows for rounding errors, so that a text fits into exactly its own width.
  constexpr double kNoise = 1e-6;
  size_t count = 0;
  for (; count < text.size(); ++count) {
    width -= font.Width(text[count]) + (count > 0 ? font.Kerning(text[count - 1], text[count]) : 0);
    if (width < -kNoise) break;
  }
  return count;
}

// The dots take up part of the width. If there is no room for any character besides them, the
// result is just the dots.
std::string ShortenText(const Font& font, std::string_view text, double width) {
  if (CountFittingCharacters(font, text, width) == text.size()) return std::string(text);
  return std::string(text.substr(0, CountFittingCharacters(font, text, width - font.Width(kDots)))) +
         std::string(kDots);
}

}  // namespace

void Draw_Text(ZDC surface, const Font& font, PointF origin, std::string_view text, ZCOLOR color,
               std::span<const double> widths) {
  // The negated comparison also rejects a size that is NaN.
  if (!surface || text.empty() || !(font.Size() > 0) || !std::isfinite(font.Size())) return;
  Offsets offsets = CalculateOffsets(font, text, widths);
  const double width = offsets.back();
  if (surface->lines) {
    const QRectF bounds(origin.x, origin.y - font.Ascent(), width, font.Height());
    surface->RecordOperationAt("text", bounds, {ToQt(origin)},
                               std::string(text) + DescribeStyle(font, color));
    return;
  }

  QPainter& painter = surface->painter;
  // The pen stays set after the call, so further texts of the same color don't have to change it.
  if (const QPen& pen = painter.pen(); pen.style() != Qt::SolidLine || pen.color() != ToQColor(color))
    painter.setPen(ToQColor(color));
  const double size = std::clamp(font.Size(), kMinSize, kMaxSize);
  if (size == font.Size()) {
    DrawGlyphs(painter, font.GetFace(), size, ToQt(origin), text, offsets);
  } else {
    const PainterState state(painter);
    // For a font size of 2, the glyphs are drawn at 4 with a scale of 0.5. An offset of 6 is first
    // divided to 12, and the painter's scale brings it back to 6.
    const double scale = font.Size() / size;
    painter.translate(ToQt(origin));
    painter.scale(scale, scale);
    for (double& offset : offsets) offset /= scale;
    DrawGlyphs(painter, font.GetFace(), size, {}, text, offsets);
  }
  // The painter's scale has been undone by now, as the lines are calculated in the caller's
  // coordinates.
  if (font.IsUnderlined() || font.IsStruckOut()) DrawLines(surface, font, origin, width, color);
}

// The lines are views into `text`, so the caller must keep it alive. A line break at the very end
// doesn't add an empty line.
std::vector<std::string_view> Draw_WrapText(const Font& font, std::string_view text, double width) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    const std::string_view paragraph = text.substr(0, text.find('\n'));
    // Takes at least one character even if the width is too small for it, or the loop would never
    // end. An empty paragraph still has a length of 0 and gives an empty line.
    size_t length =
        std::min(std::max<size_t>(CountFittingCharacters(font, paragraph, width), 1), paragraph.size());
    // The search includes the character after the last one that fits. If two characters of "ab cd"
    // fit, the blank at index 2 is found, and the line is "ab". A blank at index 0 is no place to
    // break, because the line would be empty.
    if (const size_t blank = paragraph.rfind(' ', length);
        length < paragraph.size() && blank != paragraph.npos && blank > 0)
      length = blank;
    lines.push_back(paragraph.substr(0, length));
    const size_t next = paragraph.find_first_not_of(' ', length);
    // Skips the blanks at the break. If nothing else is left of the paragraph, its line break is
    // removed too, unless the text ends there.
    text.remove_prefix(next != paragraph.npos ? next : std::min(paragraph.size() + 1, text.size()));
  }
  return lines;
}

void Draw_Label(ZDC surface, const Font& font, const RectF& box, std::string_view text, ZCOLOR color,
                uint32_t flags) {
  const std::vector<std::string_view> lines =
      flags & kWrap ? Draw_WrapText(font, text, box.Width()) : std::vector{text};
  // A whole number gives all baselines the same fraction, so the lines are evenly spaced.
  const double step = std::ceil(font.Height() + font.Leading());
  const double height = font.Height() + step * (static_cast<double>(lines.size()) - 1);
  // If the lines are higher than the box, the difference is negative. Centered text then extends
  // equally beyond the top and bottom, where the clip cuts it off.
  double baseline = box.top + font.Ascent() + (flags & kAlignTop ? 0 : (box.Height() - height) / 2);

  const SavedState saved(surface);
  Draw_Clip(surface, box);
  for (const std::string_view line : lines) {
    const std::string shown = flags & kEllipsis ? ShortenText(font, line, box.Width()) : std::string(line);
    const double room = box.Width() - font.Width(shown);
    const double left = box.left + (flags & kAlignRight ? room : flags & kAlignCenter ? room / 2 : 0);
    Draw_Text(surface, font, {left, baseline}, shown, color);
    baseline += step;
  }
}

}  // namespace desk
