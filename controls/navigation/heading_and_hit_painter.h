// Paints the text of one line of the table of contents or the hit list, on the screen or on paper.
#pragma once

#include <algorithm>
#include <string_view>

#include "controls/rows/contents_or_hit_line.h"
#include "platform/desk/drawing.h"
#include "platform/desk/style.h"

namespace controls {

// The dimensions of a line at a certain zoom, in pixels.
struct LineMeasures {
  LineMeasures(const desk::Font& font, int32_t zoom);
  int32_t ApplyZoom(int32_t pixels) const { return std::max((pixels * zoom + 50) / 100, 1); }

  desk::Font font;
  int32_t zoom;
  int32_t height;  // height of the font or of a list item in the desktop's style, whichever is larger
  int32_t margin;  // space to the left and right of a text
};

inline constexpr std::string_view kDots = "...";

// Returns the text without its first words if the first hit would otherwise end more than `maxWidth` pixels
// from the start.
MarkedText TrimBeforeHit(const MarkedText& marked, const desk::Font& font, double maxWidth);

struct HeadingAndHitPainter {
  enum class Hits { kPlain, kMarked, kBold };

  double Baseline() const {
    return rect.top + (rect.Height() - measures.font.Height()) / 2 + measures.font.Ascent();
  }
  bool IsOnHighlight() const { return (state & desk::kStateSelected) && (state & desk::kStateFocused); }
  // These functions paint a text that begins at `x`, and return the x-coordinate where it ends.
  double Text(double x, std::string_view text, ZCOLOR color) const;
  // Paints only the first `length` characters, and highlights the hits in them.
  double PaintMarkedText(double x, const MarkedText& marked, ZCOLOR color,
                         size_t length = std::string::npos) const;
  // Paints a heading. If it doesn't end before `right`, its last characters are replaced with dots.
  double PaintHeading(double x, const MarkedText& marked, double right) const;
  // Paints the words around a hit in a dimmed color and between dots. If the text is too long, its end is cut
  // off so that the dots after it still end before `right`.
  double PaintContext(double x, const MarkedText& marked, double right) const;

  ZDC surface;
  const LineMeasures& measures;
  ZRECT rect;
  uint32_t state = 0;  // a combination of flags such as desk::kStateSelected
  ZCOLOR textColor = desk::kBlack, dimmedColor = desk::kBlack;
  Hits hits = Hits::kMarked;
  bool isOnPaper = false;
};

}  // namespace controls
