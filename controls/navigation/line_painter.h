// Draws the texts of one line of the contents or the hit list, on the screen or on paper.
#pragma once

#include <algorithm>
#include <string_view>

#include "controls/rows/line.h"
#include "platform/desk/drawing.h"
#include "platform/desk/style.h"

namespace controls {

// The sizes of lines at one zoom.
struct LineMeasures {
  LineMeasures(const desk::Font& font, int32_t zoom);
  int32_t ApplyZoom(int32_t pixels) const { return std::max((pixels * zoom + 50) / 100, 1); }

  desk::Font font;
  int32_t zoom;
  int32_t height;  // what the font or the style's item needs
  int32_t margin;  // beside a text
};

inline constexpr std::string_view kDots = "...";

// Without the first words when the first hit would else end further away than `room`.
MarkedText TrimBeforeHit(const MarkedText& marked, const desk::Font& font, double maxWidth);

struct LinePainter {
  enum class Hits { kPlain, kMarked, kBold };

  double Baseline() const {
    return rect.top + (rect.Height() - measures.font.Height()) / 2 + measures.font.Ascent();
  }
  bool IsOnHighlight() const { return (state & desk::kStateSelected) && (state & desk::kStateFocused); }
  // Each begins at x and answers where it ends.
  double Text(double x, std::string_view text, ZCOLOR color) const;
  // Only its first `length` characters.
  double PaintMarkedText(double x, const MarkedText& marked, ZCOLOR color,
                         size_t length = std::string::npos) const;
  // When it does not end before `right`, dots take the place of its last characters.
  double PaintHeading(double x, const MarkedText& marked, double right) const;
  // Between dots, dimmed, and cut so that the last dots end before `right`.
  double PaintContext(double x, const MarkedText& marked, double right) const;

  ZDC surface;
  const LineMeasures& measures;
  ZRECT rect;
  uint32_t state = 0;  // desk::kStateSelected and so on
  ZCOLOR textColor = desk::kBlack, dimmedColor = desk::kBlack;
  Hits hits = Hits::kMarked;
  bool isOnPaper = false;
};

}  // namespace controls
