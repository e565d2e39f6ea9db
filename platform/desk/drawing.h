// Functions for drawing on a surface. Font, pen and brush are specified in each call; a surface only stores a
// clip and a transform. Coordinates refer to the boundaries between pixels: the rectangle (0, 0, 1, 1) is the
// first pixel. If a surface is null, nothing is drawn.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/font.h"
#include "platform/desk/picture.h"
#include "platform/desk/types.h"

namespace desk {

// --- The surface ---

DESK_EXPORT int32_t Draw_Resolution(ZDC surface);  // units per inch, before any transform
DESK_EXPORT bool Draw_IsPrinter(ZDC surface);
// Returns the corner of a device pixel that is nearest to this point.
DESK_EXPORT PointF Draw_SnapToPixel(ZDC surface, PointF point);

// These functions save and restore the clip and the transform. `Draw_Restore` has no effect without an
// earlier `Draw_Save`.
DESK_EXPORT void Draw_Save(ZDC surface);
DESK_EXPORT void Draw_Restore(ZDC surface);

class SavedState {
 public:
  explicit SavedState(ZDC surface) : surface_(surface) { Draw_Save(surface_); }
  ~SavedState() { Draw_Restore(surface_); }
  SavedState(const SavedState&) = delete;
  SavedState& operator=(const SavedState&) = delete;

 private:
  ZDC surface_;
};

// Moves the point (x, y) to (xx * x + yx * y + dx, xy * x + yy * y + dy).
struct Transform {
  double xx = 1, xy = 0, yx = 0, yy = 1, dx = 0, dy = 0;
};

// Each of these functions adds a transform. It is applied to coordinates before all transforms that were
// added earlier.
DESK_EXPORT void Draw_Translate(ZDC surface, double dx, double dy);
DESK_EXPORT void Draw_Scale(ZDC surface, double x, double y);
DESK_EXPORT void Draw_Rotate(ZDC surface, double degrees);  // clockwise
DESK_EXPORT void Draw_Transform(ZDC surface, const Transform& transform);

// A shape that consists of lines and curves. Each of its figures starts with `MoveTo`.
struct Path {
  enum class Step : uint8_t { kMove, kLine, kCurve, kClose };  // with 1, 1, 3 and 0 points

  std::vector<Step> steps;
  std::vector<PointF> points;
  bool winding = false;  // the fill rule: nonzero winding if true, even-odd if false

  DESK_EXPORT Path& MoveTo(PointF point);
  DESK_EXPORT Path& LineTo(PointF point);
  DESK_EXPORT Path& CurveTo(PointF firstControl, PointF secondControl, PointF end);
  DESK_EXPORT Path& Close();
  // Adds an arc, which is part of the ellipse in `box`. If a figure has been started, a line connects it to
  // the arc. Angles start at three o'clock and increase counterclockwise.
  DESK_EXPORT Path& ArcTo(const RectF& box, double startDegrees, double sweepDegrees);
  // These functions add separate, closed figures.
  DESK_EXPORT Path& AddRect(const RectF& rect, double xRadius = 0, double yRadius = 0);
  DESK_EXPORT Path& AddEllipse(const RectF& box);
  DESK_EXPORT Path& AddPolygon(std::span<const PointF> corners);
};

// These functions can only make the clip smaller. To make it larger again, restore an earlier one with
// `Draw_Restore`.
DESK_EXPORT void Draw_Clip(ZDC surface, const RectF& rect);
DESK_EXPORT void Draw_Clip(ZDC surface, const Path& path);
DESK_EXPORT void Draw_ExcludeFromClip(ZDC surface, const RectF& rect);
// Returns the bounds of the area that the clip leaves visible, in current coordinates.
DESK_EXPORT ZRECT Draw_ClipBounds(ZDC surface);

// --- Lines and areas ---

enum class Dashes : uint8_t { kSolid, kDash, kDot, kDashDot, kDashDotDot };
enum class LineCap : uint8_t { kFlat, kSquare, kRound };
enum class LineJoin : uint8_t { kMiter, kBevel, kRound };

struct Pen {
  ZCOLOR color = kNoColor;
  double width = 1;  // 0 for the width of one screen pixel, regardless of the transform
  Dashes dashes = Dashes::kSolid;
  LineCap cap = LineCap::kFlat;
  LineJoin join = LineJoin::kMiter;
};

enum class Hatch : uint8_t {
  kNone,
  kHorizontal,
  kVertical,
  kDownward,
  kUpward,
  kCross,
  kDiagonalCross,
  kDots
};

struct Brush {
  ZCOLOR color = kNoColor;
  Hatch hatch = Hatch::kNone;  // if set, only lines are drawn, and the background is visible between them
  Picture pattern;             // replaces color and hatch, and is repeated from the origin
};

// These functions align the edges of the rectangle with the device's pixels. There is therefore no gap
// between adjacent rectangles, and a thin rectangle never disappears. The color can be translucent.
DESK_EXPORT void Draw_Fill(ZDC surface, const RectF& rect, ZCOLOR color);
DESK_EXPORT void Draw_Fill(ZDC surface, const RectF& rect, const Brush& brush);
// Draws a frame along the inside of the rectangle.
DESK_EXPORT void Draw_Frame(ZDC surface, const RectF& rect, ZCOLOR color, double thickness = 1);

// These functions draw smooth lines, with the pen centered on the line. `Draw_Line` aligns horizontal and
// vertical lines with whole pixels.
DESK_EXPORT void Draw_Line(ZDC surface, PointF from, PointF to, const Pen& pen);
DESK_EXPORT void Draw_Path(ZDC surface, const Path& path, const Pen& pen, const Brush& brush = {});

// --- Text ---

// Draws text that starts at `origin` on the baseline. Each byte is a character in the font's character set.
// `widths` contains the width of each character. If it is empty, the font's own widths and kerning are used.
DESK_EXPORT void Draw_Text(ZDC surface, const Font& font, PointF origin, std::string_view text, ZCOLOR color,
                           std::span<const double> widths = {});

constexpr uint32_t kAlignCenter = 0x01;
constexpr uint32_t kAlignRight = 0x02;
constexpr uint32_t kAlignTop = 0x04;  // otherwise, the text is centered vertically
constexpr uint32_t kEllipsis = 0x08;  // if a line is too long, it ends in "..."
constexpr uint32_t kWrap = 0x10;      // wraps long lines at spaces; line feeds also start a new line

// Draws text inside a box, and cuts off anything outside. "&" is an ordinary character.
DESK_EXPORT void Draw_Label(ZDC surface, const Font& font, const RectF& box, std::string_view text,
                            ZCOLOR color, uint32_t flags = 0);
// Returns the lines into which `kWrap` breaks a text.
DESK_EXPORT std::vector<std::string_view> Draw_WrapText(const Font& font, std::string_view text,
                                                        double width);

// --- Pictures ---

struct PictureLook {
  bool disabled = false;
  // The color that SVG pictures use instead of the palette's text color, for example on paper or in a
  // selection.
  ZCOLOR textColor = kNoColor;
  RectF source;  // the part to draw, in pixels of the original picture; empty for the whole picture
};

// Draws a picture and scales it smoothly to the size of `rect`.
DESK_EXPORT void Draw_Picture(ZDC surface, const Picture& picture, const RectF& rect,
                              const PictureLook& look = {});
// Fills `rect` with copies of a picture. The top left corner of one of them is at `origin`.
DESK_EXPORT void Draw_Tiles(ZDC surface, const Picture& picture, const RectF& rect, PointF origin);

// --- Surfaces that are not windows ---

// A surface that consists of pixels in memory.
class DESK_EXPORT Canvas {
 public:
  explicit Canvas(ZSIZE size, ZCOLOR backgroundColor = kNoColor, int32_t resolution = 96);
  ~Canvas();

  ZDC GetSurface() const;  // null if the size is empty or too large
  Picture ToPicture() const;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

// A surface for tests. Each drawing operation is recorded as a line of text. Coordinates are transformed and
// rounded to hundredths. A color is written as #rrggbb, and its opacity is added if it isn't opaque. Anything
// that is completely outside the clip isn't recorded.
//
//   text 24,12 one two three     if necessary, with " [bold italic underline strikeout #ff0000]"
//   fill 0,0,100,20 #ffffff      only the part inside the clip
//   hatch 0,0,100,20 #ffffff     a hatched fill; if the brush is a picture, "pattern" without a color
//   frame 0,0,100,20 #000000
//   line 0,0,100,0 #000000
//   path 0,0,100,20              the bounds; the same for "picture" and "tiles"
//   check 2,2,16,16 on           there are similar lines for all parts that style.h draws
class DESK_EXPORT DrawingRecorder {
 public:
  explicit DrawingRecorder(ZSIZE size = {10000, 10000}, int32_t resolution = 96);
  ~DrawingRecorder();

  ZDC GetSurface() const;
  const std::vector<std::string>& Lines() const;
  // Returns all lines of one kind, such as "fill", without the kind at the start of each line.
  std::vector<std::string> GetLinesOfKind(std::string_view kind) const;
  // Returns the position and characters of each text, such as "24,12 one two three".
  std::vector<std::string> GetTexts() const;
  void Clear();

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace desk
