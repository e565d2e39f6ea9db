// Drawing on a surface. Each call brings its own font, pen or brush; a surface keeps only clip and transform.
// Places lie between the pixels: the rectangle (0, 0, 1, 1) is the first pixel. A null surface draws nothing.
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

DESK_EXPORT int32_t Draw_Resolution(ZDC surface);  // units to the inch, before any transform
DESK_EXPORT bool Draw_IsPrinter(ZDC surface);
// The nearest place on the grid of the device's own pixels.
DESK_EXPORT PointF Draw_SnapToPixel(ZDC surface, PointF point);

// Of clip and transform. A restore without its save does nothing.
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

// x' = xx * x + yx * y + dx, y' = xy * x + yy * y + dy
struct Transform {
  double xx = 1, xy = 0, yx = 0, yy = 1, dx = 0, dy = 0;
};

// Each applies to what is drawn, before the transforms that are there already.
DESK_EXPORT void Draw_Translate(ZDC surface, double dx, double dy);
DESK_EXPORT void Draw_Scale(ZDC surface, double x, double y);
DESK_EXPORT void Draw_Rotate(ZDC surface, double degrees);  // clockwise
DESK_EXPORT void Draw_Transform(ZDC surface, const Transform& transform);

// Lines and curves; a figure begins with `MoveTo`.
struct Path {
  enum class Step : uint8_t { kMove, kLine, kCurve, kClose };  // with 1, 1, 3 and 0 points

  std::vector<Step> steps;
  std::vector<PointF> points;
  bool winding = false;  // the fill rule; else even and odd

  DESK_EXPORT Path& MoveTo(PointF point);
  DESK_EXPORT Path& LineTo(PointF point);
  DESK_EXPORT Path& CurveTo(PointF firstControl, PointF secondControl, PointF end);
  DESK_EXPORT Path& Close();
  // A piece of the ellipse in `box`, joined to an open figure by a line. Degrees count from three o'clock,
  // against the clock.
  DESK_EXPORT Path& ArcTo(const RectF& box, double startDegrees, double sweepDegrees);
  // Closed figures of their own.
  DESK_EXPORT Path& AddRect(const RectF& rect, double xRadius = 0, double yRadius = 0);
  DESK_EXPORT Path& AddEllipse(const RectF& box);
  DESK_EXPORT Path& AddPolygon(std::span<const PointF> corners);
};

// Each narrows the clip; only a restore widens it again.
DESK_EXPORT void Draw_Clip(ZDC surface, const RectF& rect);
DESK_EXPORT void Draw_Clip(ZDC surface, const Path& path);
DESK_EXPORT void Draw_ExcludeClip(ZDC surface, const RectF& rect);
// Bounds of what can be drawn on, in the present coordinates.
DESK_EXPORT ZRECT Draw_ClipBounds(ZDC surface);

// --- Lines and areas ---

enum class Dashes : uint8_t { kSolid, kDash, kDot, kDashDot, kDashDotDot };
enum class LineCap : uint8_t { kFlat, kSquare, kRound };
enum class LineJoin : uint8_t { kMiter, kBevel, kRound };

struct Pen {
  ZCOLOR color = kNoColor;
  double width = 1;  // 0: one pixel of a screen, whatever the transform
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
  Hatch hatch = Hatch::kNone;  // between its lines the ground shows
  Picture pattern;             // in the place of both, repeated from the origin
};

// These three have sharp edges on the device's pixels, so that neighbours meet without a seam and a thin bar
// never vanishes. The colour may be translucent.
DESK_EXPORT void Draw_Fill(ZDC surface, const RectF& rect, ZCOLOR color);
DESK_EXPORT void Draw_Fill(ZDC surface, const RectF& rect, const Brush& brush);
DESK_EXPORT void Draw_Frame(ZDC surface, const RectF& rect, ZCOLOR color, double thickness = 1);  // inside it

// These are smooth, with the pen centred on the line; a level or upright `Draw_Line` is moved onto whole
// pixels.
DESK_EXPORT void Draw_Line(ZDC surface, PointF from, PointF to, const Pen& pen);
DESK_EXPORT void Draw_Path(ZDC surface, const Path& path, const Pen& pen, const Brush& brush = {});

// --- Text ---

// From `origin` on the baseline, by the font's character set. `widths` has one advance for each character, or
// is empty for the font's own with kerning.
DESK_EXPORT void Draw_Text(ZDC surface, const Font& font, PointF origin, std::string_view text, ZCOLOR color,
                           std::span<const double> widths = {});

constexpr uint32_t kAlignCenter = 0x01;
constexpr uint32_t kAlignRight = 0x02;
constexpr uint32_t kAlignTop = 0x04;  // else it stands in the middle of the height
constexpr uint32_t kEllipsis = 0x08;  // a line that is too long ends in "..."
constexpr uint32_t kWrap = 0x10;      // lines break at blanks and line feeds

// A text in a box, and clipped to it. "&" is a character like any other.
DESK_EXPORT void Draw_Label(ZDC surface, const Font& font, const RectF& box, std::string_view text,
                            ZCOLOR color, uint32_t flags = 0);
// The lines into which `kWrap` breaks a text.
DESK_EXPORT std::vector<std::string_view> Draw_WrapText(const Font& font, std::string_view text,
                                                        double width);

// --- Pictures ---

struct PictureLook {
  bool disabled = false;
  ZCOLOR textColor =
      kNoColor;  // for an SVG's text colour, in the place of the palette's: on paper, on a selection
  RectF source;  // the part to draw; empty for all
};

// Scaled smoothly to fill `rect`.
DESK_EXPORT void Draw_Picture(ZDC surface, const Picture& picture, const RectF& rect,
                              const PictureLook& look = {});
// Fills `rect` with copies, one of which has its corner at `origin`.
DESK_EXPORT void Draw_Tiles(ZDC surface, const Picture& picture, const RectF& rect, PointF origin);

// --- Surfaces of one's own ---

// Pixels in memory.
class DESK_EXPORT Canvas {
 public:
  explicit Canvas(ZSIZE size, ZCOLOR backgroundColor = kNoColor, int32_t resolution = 96);
  ~Canvas();

  ZDC GetSurface() const;  // null when the size is empty or too large
  Picture ToPicture() const;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

// Keeps what is drawn as lines of text, for tests. Places are transformed and rounded to hundredths, colours
// are #rrggbb with the opacity behind when there is one, and what lies wholly outside the clip is left out:
//
//   text 24,12 one two three         also with " [bold italic underline strikeout #ff0000]", as far as that
//   holds fill 0,0,100,20 #ffffff          cut to the clip; "hatch" and "pattern" for those brushes frame
//   0,0,100,20 #000000 line 0,0,100,0 #000000 path 0,0,100,20                  its bounds, as for "picture"
//   and "tiles" check 2,2,16,16 on               and so on for what the style draws
class DESK_EXPORT Recording {
 public:
  explicit Recording(ZSIZE size = {10000, 10000}, int32_t resolution = 96);
  ~Recording();

  ZDC GetSurface() const;
  const std::vector<std::string>& Lines() const;
  // The lines of one kind, without that word.
  std::vector<std::string> GetLinesOfKind(std::string_view kind) const;
  // The texts without their looks: "24,12 one two three".
  std::vector<std::string> GetTexts() const;
  void Clear();

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace desk
