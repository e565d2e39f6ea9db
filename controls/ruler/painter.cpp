/*
 * Draws the ruler onto a surface from the state of a `RulerModel`, which it reads but doesn't
 * change. `PaintRuler` creates a `Painter` that takes the columns and marks from the model once
 * and then paints in layers, from the background to the buttons. Positions in twips are scaled to
 * pixels and shifted by the origin, so another origin moves the whole picture. That is how header
 * columns stay in place: a second painter with a fixed origin draws over the left part of the
 * first one's work.
 */
#include "controls/ruler/painter.h"

#include <cmath>
#include <map>
#include <string>

#include "controls/base/library_startup.h"
#include "platform/desk/drawing.h"
#include "platform/desk/resources.h"
#include "platform/desk/style.h"
#include "uikit/base/measurement_formatting.h"

namespace controls::ruler {
namespace {

using desk::SystemColor;

constexpr int32_t kStripTop = 3, kStripBottom = kBaseline + 1;
constexpr int32_t kTextBaseline = 12;
constexpr double kTextSize = 10;

// The IDs of the pictures in marks.forms. Each picture is as tall as the ruler, and the column of pixels in
// its middle is at the position of the mark.
constexpr int32_t kPictureWidth = 11;
// The pictures of tabs and leaders are found by adding a number to `kFirstTabImage` or
// `kFirstLeaderImage`, so they must follow each other without gaps, and a new tab type shifts the
// IDs of the leaders.
enum Image : uint32_t {
  kFirstLineImage = 320,
  kLeftIndentImage,
  kRightIndentImage,
  kEdgeImage,
  kBoundaryImage,
  kMergedBoundaryImage,
  kFixedWidthImage,
  kWindowWidthImage,
  kLeftArrowImage,
  kRightArrowImage,
  kFirstTabImage,
  kFirstLeaderImage = kFirstTabImage + uint32_t{kTabTypeCount},
};

// Keeps references to the model and its scale but computes the columns and marks in the
// constructor. An instance therefore has to be used while the model exists and is unchanged.
class Painter {
 public:
  Painter(ZDC surface, const RulerModel& model, int32_t origin)
      : surface_(surface),
        model_(model),
        scale_(model.settings.scale),
        origin_(origin),
        width_(model.settings.width),
        columns_(model.GetVisibleColumns()),
        marks_(model.GetMarks(model.Paragraph())),
        font_(desk::Font().WithSize(kTextSize)) {}

  // The order matters because later layers cover earlier ones. The gray original marks come before
  // the current ones, and the buttons come last because the area of the width button is filled
  // over whatever lies there.
  void Paint(bool showsDistances) const {
    PaintStrip();
    if (showsDistances)
      PaintDistances();
    else
      PaintScale();
    PaintBoundaries();
    PaintDefaultTabs();
    PaintOriginalMarks();
    PaintTabs();
    PaintIndents();
    PaintButtons();
  }

 private:
  int32_t X(int32_t twips) const { return origin_ + scale_.ToPixels(twips); }
  ZCOLOR Color(SystemColor color) const { return desk::Style_Color(surface_, color); }

  // Draws a picture with its middle column at `x`: for x = 100 it covers the pixels 95 to 105.
  // Pictures are loaded when first needed and shared by all painters. The map is never deleted, so
  // no destructor runs for it when the process exits.
  void Draw(uint32_t image, int32_t x, bool isGray = false) const {
    static auto& pictures = *new std::map<uint32_t, desk::Picture>;
    desk::Picture& picture = pictures[image];
    if (!picture) picture = desk::Res_Picture(GetResourceHandle(), image);
    desk::Draw_Picture(surface_, picture,
                       ZRECT::FromPositionAndSize({x - kPictureWidth / 2, 0}, {kPictureWidth, kHeight}),
                       {.disabled = isGray});
  }

  void DrawTick(int32_t x, int32_t top, int32_t length) const {
    desk::Draw_Fill(surface_, ZRECT::FromPositionAndSize({x, top}, {1, length}),
                    Color(SystemColor::kDimText));
  }

  void DrawCentered(const std::string& text, double x, SystemColor color) const {
    desk::Draw_Text(surface_, font_, {x - font_.Width(text) / 2, kTextBaseline}, text, Color(color));
  }

  // Paints the background. It is lighter above the text area or, in a table, above the text in each cell.
  void PaintStrip() const {
    // `right` is the last pixel that belongs to the area, hence the 1 that is added. The limits
    // let an area that continues outside the ruler extend just one pixel beyond it.
    const auto light = [&](int32_t left, int32_t right) {
      const ZRECT rect = {std::max(left, -1), kStripTop, std::min(right, width_) + 1, kStripBottom};
      desk::Draw_Fill(surface_, rect, Color(SystemColor::kWindow));
      desk::Draw_Frame(surface_, rect, desk::WithOpacity(Color(SystemColor::kFaceText), 48));
    };
    desk::Draw_Fill(surface_, ZRECT{0, 0, width_, kHeight}, Color(SystemColor::kFace));
    desk::Draw_Fill(surface_, ZRECT{0, kHeight - 1, width_, kHeight},
                    desk::WithOpacity(Color(SystemColor::kFaceText), 48));
    if (columns_.Count() == 0 && X(marks_.edge) >= 0) light(origin_, X(marks_.edge));
    // Merged columns get one common area. With three columns and merged = {0, 0, 1}, the first
    // area covers column 0. The second starts at column 1, the inner loop moves on to column 2,
    // and the right side is taken from there.
    for (int32_t i = 0; i < columns_.Count(); ++i) {
      const int32_t left = columns_.boundaries[i] + columns_.gap;
      while (i + 1 < columns_.Count() && model_.settings.merged[i + 1]) ++i;
      const int32_t right = columns_.boundaries[i + 1] - columns_.gap;
      if (origin_ + right >= 0 && origin_ + left < width_) light(origin_ + left, origin_ + right);
    }
  }

  // Paints the ticks and labels of the scale. At low zoom levels, some are left out because there isn't
  // enough space.
  void PaintScale() const {
    constexpr double kMinTickDistance = 3, kLabelPadding = 6;
    const Unit& unit = kUnits[scale_.unit];
    // The distance between two whole steps of the scale in pixels. It stays a fraction so that the
    // counts derived from it are right over the full width.
    const double interval = double{unit.interval} * scale_.PixelsPerInch() / Scale::kInch;
    // Steps start at the last one at or before the left edge of the surface, but not before the
    // zero point, so there is no scale to the left of the text.
    const auto first = static_cast<int64_t>(std::max(-origin_, 0) / interval);
    const auto last = static_cast<int64_t>((width_ - origin_) / interval) + 1;
    // The last label stands for the widest one. If it needs 14 + 6 pixels and the steps are 9.6
    // pixels apart, 2.08 is rounded up and every third step gets a label. The padding keeps the
    // result at 1 or more, so the remainder below is defined.
    const auto labelInterval = static_cast<int64_t>(
        std::ceil((font_.Width(std::to_string(last * unit.labelStep)) + kLabelPadding) / interval));
    // Ticks between the steps are either all painted or all left out. Steps of 96 pixels with 8
    // ticks give 12 pixels per tick, but steps of 19.2 pixels give 2.4, which is too close.
    const int32_t ticks = interval / unit.ticks < kMinTickDistance ? 1 : unit.ticks;
    for (int64_t k = first; k <= last; ++k) {
      for (int32_t tick = 0; tick < ticks; ++tick) {
        // Each position is calculated from `k` and `tick` instead of adding up distances, so
        // rounding errors can't accumulate. With an interval of 1440 twips and 8 ticks, k = 1 and
        // tick = 4 give 1.5 * 1440 = 2160 twips.
        const int32_t x =
            X(ClampLength(std::llround((static_cast<double>(k) + 1.0 * tick / ticks) * unit.interval)));
        const int32_t length = ticks == 8 && tick == 4 ? 4 : 2;
        DrawTick(x, kBaseline - length, length);
        if (tick == 0 && k > 0 && k % labelInterval == 0)
          DrawCentered(std::to_string(k * unit.labelStep), x + 0.5, SystemColor::kWindowText);
      }
    }
  }

  // Shows as much as fits. For left = 100, right = 160 and a text 24 pixels wide, the middle is
  // 130.5 and `half` is 14. The text starts after 110, so there is room for arrows at 105 and 155
  // and for lines from 105 to 116.5 and from 144.5 to 156. With less room only the text is drawn,
  // or nothing.
  void DrawDistance(int32_t left, int32_t right, int32_t twips) const {
    constexpr int32_t kInset = 5, kLineY = 9;
    const std::string text = uikit::TwipsToLocalString(twips, twips < 0 ? uikit::kUnitPercent : scale_.unit);
    const double middle = (left + right + 1) / 2.0, half = font_.Width(text) / 2 + 2;
    if (middle - half < left) return;
    DrawCentered(text, middle, SystemColor::kWindowText);
    if (middle - half < left + 2 * kInset) return;
    Draw(kLeftArrowImage, left + kInset);
    Draw(kRightArrowImage, right - kInset);
    const ZCOLOR color = Color(SystemColor::kWindowText);
    desk::Draw_Fill(surface_, {static_cast<double>(left + kInset), kLineY, middle - half, kLineY + 1}, color);
    desk::Draw_Fill(surface_, {middle + half, kLineY, static_cast<double>(right - kInset + 1), kLineY + 1},
                    color);
  }

  void PaintDistances() const {
    const std::optional<Drag>& drag = model_.CurrentDrag();
    // While a column boundary is dragged, the widths of the columns without their gaps matter, not
    // the marks of the paragraph. Merged columns are measured separately here.
    if (drag && drag->grip == Grip::kBoundary) {
      for (int32_t i = 0; i < columns_.Count(); ++i) {
        DrawDistance(origin_ + columns_.boundaries[i] + columns_.gap,
                     origin_ + columns_.boundaries[i + 1] - columns_.gap,
                     scale_.ToTwips(columns_.Width(i) - 2 * columns_.gap));
      }
      return;
    }
    std::vector<int32_t> positions = {marks_.textLeft, marks_.firstLine, marks_.left, marks_.right,
                                      marks_.edge};
    if (drag && drag->grip == Grip::kTab && drag->keepsTab)
      positions.push_back(marks_.GetTabPosition(drag->tab));
    // Marks can be in any order; a hanging first line is left of the left indent, for example.
    // Sorting makes the differences zero or positive. Marks at the same position leave no room for
    // a text, so nothing is drawn between them.
    std::ranges::sort(positions);
    for (size_t i = 1; i < positions.size(); ++i)
      DrawDistance(X(positions[i - 1]), X(positions[i]), positions[i] - positions[i - 1]);
  }

  void PaintBoundaries() const {
    for (size_t i = 0; i < columns_.boundaries.size(); ++i) {
      // Boundary `i` lies between the columns i - 1 and i, and `merged[i]` joins these two. The
      // outer boundaries have no column on one side and can't be merged.
      const bool isMerged = i > 0 && i + 1 < columns_.boundaries.size() && model_.settings.merged[i];
      Draw(isMerged ? kMergedBoundaryImage : kBoundaryImage, origin_ + columns_.boundaries[i]);
    }
  }

  void PaintDefaultTabs() const {
    constexpr int32_t kStep = Scale::kInch / 2;
    // Default tabs begin after the last tab that is set. Starting no further left than the visible
    // part avoids a long loop when the ruler is scrolled far.
    int32_t from = std::max(marks_.textLeft, scale_.ToTwips(-origin_));
    for (const Tab& tab : model_.Paragraph().tabs) from = std::max(from, marks_.GetTabPosition(tab));
    const int32_t end = std::min(marks_.edge, scale_.ToTwips(width_ - origin_));
    // Finds the next multiple of the step, counted from the left of the text. With a step of 720,
    // the text at 0 and from = 4335, the remainder is 15 and the first position is 5040.
    for (int32_t position = from + kStep - (from - marks_.textLeft) % kStep; position < end;
         position += kStep)
      DrawTick(X(position), kStripBottom + 1, 2);
  }

  // Shows in gray where the marks were before the drag. An indent or edge that hasn't moved is
  // skipped.
  void PaintOriginalMarks() const {
    const std::optional<Drag>& drag = model_.CurrentDrag();
    if (!drag) return;
    const Marks original = model_.GetMarks(drag->originalParagraph);
    if (original.firstLine != marks_.firstLine) Draw(kFirstLineImage, X(original.firstLine), true);
    if (original.left != marks_.left) Draw(kLeftIndentImage, X(original.left), true);
    if (original.right != marks_.right) Draw(kRightIndentImage, X(original.right), true);
    if (original.edge != marks_.edge) Draw(kEdgeImage, X(original.edge), true);
    if (drag->originalTab) DrawTab(*drag->originalTab, true);
  }

  void DrawTab(const Tab& tab, bool isGray) const {
    Draw(kFirstTabImage + tab.Type(), X(marks_.GetTabPosition(tab)), isGray);
  }

  void PaintTabs() const {
    for (const Tab& tab : model_.Paragraph().tabs) DrawTab(tab, model_.IsMixed(TAVPARA_TABS));
    const std::optional<Drag>& drag = model_.CurrentDrag();
    // The dragged tab is taken from the drag. It disappears while `keepsTab` is false, which shows
    // that releasing the button would remove it.
    if (drag && drag->grip == Grip::kTab && drag->keepsTab) DrawTab(drag->tab, false);
  }

  // Where marks overlap, the one drawn later is on top, so the left indent stays visible. In a
  // table there is no edge mark.
  void PaintIndents() const {
    Draw(kRightIndentImage, X(marks_.right), model_.IsMixed(TAVPARA_RIGHTINDENT));
    Draw(kFirstLineImage, X(marks_.firstLine), model_.IsMixed(TAVPARA_FIRSTINDENT));
    if (!model_.IsInTable()) Draw(kEdgeImage, X(marks_.edge), model_.IsMixed(TAVPARA_WIDTH));
    Draw(kLeftIndentImage, X(marks_.left), model_.IsMixed(TAVPARA_LEFTINDENT));
  }

  void PaintButtons() const {
    const auto paintButton = [&](const ZRECT& rect) {
      desk::Draw_Fill(surface_, rect, Color(SystemColor::kButton));
      desk::Draw_Frame(surface_, rect, desk::WithOpacity(Color(SystemColor::kFaceText), 72));
    };
    const Tab next = model_.NewTab();
    const ZRECT type = RulerModel::TabButton(origin_), leader = RulerModel::LeaderButton(origin_);
    paintButton(type);
    paintButton(leader.United(leader.Moved(0, 1)));
    // The picture of a tab isn't centered at the tab's position, but extends to the side where the text is.
    // This offset centers it on the button.
    const int32_t offset = next.Type() == kLeftTab ? -3 : next.Type() == kRightTab ? 2 : 0;
    {
      // Restores the surface at the end of the block, so that just the picture of the tab moves
      // up.
      const desk::SavedState saved(surface_);
      desk::Draw_Translate(surface_, 0, -2);
      Draw(kFirstTabImage + next.Type(), type.Center().x + offset);
    }
    if (next.Leader() >= 1 && next.Leader() <= kLeaderCount)
      Draw(kFirstLeaderImage + next.Leader() - 1, leader.Center().x);

    // An empty rectangle means that there is no width button. Otherwise the scale and marks around
    // it are covered first, except for the line at the bottom of the ruler.
    if (const ZRECT button = model_.WidthButton(); !button.IsEmpty()) {
      desk::Draw_Fill(surface_, ZRECT{button.left - 3, 0, width_, kHeight - 1}, Color(SystemColor::kFace));
      paintButton(button.United(button.Moved(1, 0)));
      Draw(model_.Paragraph().followsWindow ? kWindowWidthImage : kFixedWidthImage, button.Center().x);
    }
  }

  ZDC surface_;
  const RulerModel& model_;
  const Scale& scale_;
  int32_t origin_, width_;
  TableColumns columns_;
  Marks marks_;
  desk::Font font_;
};

}  // namespace

// Paints the ruler at its scrolled origin, then the header columns at the unscrolled one. The clip
// includes the pixel at `end` for the separating line and is removed when `saved` goes out of
// scope.
void PaintRuler(ZDC surface, const RulerModel& model, bool showsDistances) {
  Painter(surface, model, model.Origin()).Paint(showsDistances);
  const int32_t end = model.HeadersEnd();
  if (end <= 0) return;
  const desk::SavedState saved(surface);
  desk::Draw_Clip(surface, ZRECT{0, 0, end + 1, kHeight});
  Painter(surface, model, kMargin).Paint(showsDistances);
  desk::Draw_Fill(surface, ZRECT{end, 0, end + 1, kHeight},
                  desk::Style_Color(surface, SystemColor::kDimText));
}

}  // namespace controls::ruler
