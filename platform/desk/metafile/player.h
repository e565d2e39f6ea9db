// Draws metafiles, and keeps the drawing state that their records change. `Player` is used for both kinds of
// metafile.
//
// Records contain logical coordinates. First, the world transform, the window and the viewport convert these
// to coordinates of the device on which the metafile was created. Then the part of the device that the
// picture covers is stretched to fill the area on the surface.
#pragma once

#include <QList>
#include <QTransform>
#include <map>
#include <optional>
#include <set>
#include <variant>

#include "platform/bitmap.h"
#include "platform/clock.h"
#include "platform/desk/drawing.h"
#include "platform/little_endian_reader.h"

namespace desk::metafile {

struct LogicalPen {
  static LogicalPen FromStyle(uint32_t style, double width, uint32_t color);
  Pen pen{kBlack, 0};
};

struct LogicalBrush {
  static LogicalBrush FromStyle(uint32_t style, uint32_t color, uint32_t hatch);
  Brush brush{kWhite};
  // If set, this is a two-color pattern. Its black pixels are drawn in the text color, and its white pixels
  // in the background color.
  Picture stencil;
};

struct LogicalFont {
  // Reads the eight bytes from "italic" to "pitch and family", which are the same in both kinds of metafile.
  void ReadStyle(platform::LittleEndianReader& record);
  bool IsSymbol() const;
  uint32_t CodePage() const;

  double height = 0;  // line height; if negative, its absolute value is the font size
  double width = 0;
  double escapement = 0;  // the text angle, counterclockwise and in tenths of a degree
  uint8_t characterSet = 0;
  FontSpec spec;
};

struct Region {
  Path shape;
};

// `std::monostate` is for objects that occupy an entry in the table but aren't used for drawing.
using Object = std::variant<std::monostate, LogicalPen, LogicalBrush, LogicalFont, Region>;

enum MapMode : uint32_t { kPixels = 1, kTwips = 6, kIsotropic, kAnisotropic };
enum class Combine : uint32_t { kAnd = 1, kOr, kXor, kSubtract, kReplace };
enum class ArcKind { kOpen, kChord, kPie };

// The area in which the metafile can draw, in surface coordinates. This is the intersection of the box and
// all shapes.
struct Clip {
  std::optional<RectF> box;
  QList<Path> shapes;
};

// The drawing state that a metafile can save and restore.
struct State {
  QTransform world;
  uint32_t mapMode = kPixels;
  QPointF windowOrigin, viewportOrigin;
  QPointF windowExtent{1, 1}, viewportExtent{1, 1};

  LogicalPen pen;
  LogicalBrush brush;
  LogicalFont font;
  ZCOLOR textColor = kBlack;
  ZCOLOR background = kWhite;
  bool opaque = true;
  bool winding = false;
  bool clockwise = false;
  // How pens and brushes are combined with the background. 13 means that they replace it.
  uint32_t mixMode = 13;
  uint32_t textAlign = 0;
  double characterExtra = 0;
  PointF position;
  Clip clip;
  Clip permanentClip;  // an additional clip that later records can't enlarge
};

struct Device {
  RectF frame;  // the part of the device that the picture shows, in device coordinates
  QPointF unitsPerInch;
};

struct TextRun {
  static constexpr uint32_t kFillsBox = 2, kClipsToBox = 4;

  PointF origin;
  std::u32string text;
  std::vector<double> advances;  // the width of each character; empty for the font's own widths
  uint32_t options = 0;
  RectF box;
};

struct Blit {
  static constexpr uint32_t kCopy = 0x00CC0020;

  // Must be called for records in which row 0 of `source` is the row that the bitmap stores first, usually
  // the bottom row. Afterward, row 0 is the top row.
  void AdjustSourceToRowOrder(std::string_view bitmapHeader);

  RectF target;  // the bitmap is mirrored if the width or height is negative
  RectF source;  // in pixels from the top left corner; empty for the whole bitmap
  uint32_t operation = kCopy;
  QTransform placement;  // applied to `target` before all other transforms
};

// Removes the high byte of a stored color. This byte is a flag, which is set if the color refers to a
// palette, or if the most similar available color should be used.
constexpr ZCOLOR DecodeColor(uint32_t storedColor) {
  return storedColor & 0xFFFFFF;
}

// Limits the time for drawing a metafile. 0 means that there is no limit.
class TimeLimit {
 public:
  explicit TimeLimit(uint32_t milliseconds);
  ~TimeLimit();
  TimeLimit(const TimeLimit&) = delete;
  TimeLimit& operator=(const TimeLimit&) = delete;

  bool IsLimited() const { return end_ != UINT64_MAX; }
  bool IsExpired() const { return IsLimited() && platform::GetMonotonicMilliseconds() >= end_; }

 private:
  const uint64_t start_;
  uint64_t end_ = UINT64_MAX;
};

class Player {
 public:
  Player(ZDC surface, const RectF& area, const Device& device, const TimeLimit& timeLimit);
  ~Player();
  Player(const Player&) = delete;
  Player& operator=(const Player&) = delete;

  State state;

  // --- State (player.cpp) ---
  void Save();
  void Restore(int32_t stateIndex);  // 1 is the first saved state, -1 the last one
  size_t SavedStateCount() const { return saved_.size(); }
  void SetFrame(const RectF& frame);
  void SetMapMode(uint32_t mode);
  // These functions only have an effect in the modes kIsotropic and kAnisotropic, and if neither width nor
  // height is 0.
  void SetWindowExtent(QPointF extent);
  void SetViewportExtent(QPointF extent);
  void Select(const Object& object);

  void IntersectClip(const RectF& rect);
  void ExcludeClip(const RectF& rect);
  void OffsetClip(PointF distance);
  void CombineClip(const Path& logicalPath, Combine operation);
  void CombineDeviceClip(const Path& devicePath, Combine operation);
  void ClipToPath(Combine operation);
  void ResetClip();
  void MakeClipPermanent();

  // --- Shapes (shape_drawing.cpp). After `BeginPath`, they are added to the path and not drawn. ---
  void MoveTo(PointF point);
  void LinesTo(std::span<const PointF> points);
  void CurvesTo(std::span<const PointF> points);
  void DrawLines(std::span<const PointF> points);
  void DrawCurves(std::span<const PointF> points);
  void DrawShape(Path logicalPath);
  void DrawRectangle(const RectF& box, PointF cornerEllipse = {});
  void DrawEllipse(const RectF& box);
  void DrawArc(ArcKind kind, const RectF& box, PointF from, PointF to);
  void ArcTo(const RectF& box, PointF from, PointF to);
  void AngleArcTo(PointF center, double radius, double startDegrees, double sweepDegrees);
  void DrawPixel(PointF point, ZCOLOR color);
  void FillArea(const Path& logicalPath, const LogicalBrush& brush);
  void DrawFrame(const Path& logicalPath, const LogicalBrush& brush, double thickness);

  void BeginPath();
  void EndPath() { inPath_ = false; }
  void CloseFigure();
  void DiscardPath();
  void StrokePath();
  void FillPath();
  void StrokeAndFillPath();

  // --- Text (text_drawing.cpp) ---
  void Text(const TextRun& run);
  // Draws text that is encoded in the font's character set. `byteAdvances` contains the width for each byte,
  // or is empty.
  void Text(TextRun run, std::string_view bytes, std::span<const double> byteAdvances);

  // --- Bitmaps (bitmap_drawing.cpp) ---
  // Returns nothing if the bitmap can't be read, or if all bitmaps in the metafile together have too many
  // pixels.
  std::optional<platform::Raster> DecodeBitmap(std::string_view headerAndTable, std::string_view bits);
  std::optional<platform::Raster> DecodeBitmap(std::string_view packedBitmap);
  // Returns a gray brush if there is no pattern, or if the pattern is too large.
  static LogicalBrush MakePatternBrush(std::optional<platform::Raster> pattern, bool isStencil);
  void Draw(const Blit& blit, std::optional<platform::Raster> raster);
  void DrawWithoutSource(const Blit& blit);

 private:
  struct Layer {
    uint32_t operation;
    QTransform toSurface;  // maps the square from (0, 0) to (1, 1) to the area of the bitmap
    platform::Raster raster;
  };

  QTransform GetLogicalToDevice() const;
  QTransform GetLogicalToSurface() const { return GetLogicalToDevice() * deviceToSurface_; }
  static Path TransformPath(Path path, const QTransform& transform);
  void CombineSurfaceClip(Path shape, Combine operation);
  void OnClipChanged();
  // Must be called before anything is drawn. Draws the pending layer, and updates the clip of the surface if
  // it has changed. Returns false if the time limit has expired, and nothing else may be drawn.
  bool PrepareDrawing();

  void ContinueFigure(const Path& logicalPath);
  void DrawOutline(const Path& logicalPath);
  void PaintPath(Path surfacePath, const Pen& pen, const LogicalBrush* brush);
  Pen MakeSurfacePen() const;
  ZCOLOR ApplyMixMode(ZCOLOR color) const;

  Font MakeFontOfSize(double size);
  void DrawPendingLayer();
  void DrawLayer(const Layer& layer);

  const ZDC surface_;
  const RectF area_;
  const QPointF unitsPerInch_;
  const TimeLimit& timeLimit_;
  QTransform deviceToSurface_;
  std::vector<State> saved_;
  bool clipChanged_ = false;
  Path path_;  // in surface coordinates
  bool inPath_ = false;
  bool figureOpen_ = false;  // the next line continues the last figure of the path
  std::set<std::string> faces_;
  // A bitmap that hasn't been drawn yet, because it may be the mask for the next one.
  std::optional<Layer> pendingLayer_;
  int64_t pixelsLeft_ = 2 * platform::kMaxPixels;
};

// These functions draw a metafile. `bytes` must start with the metafile's own header, not with a placeable
// header. They return false if the data is damaged.
bool PlayWindowsMetafile(ZDC surface, const RectF& area, std::string_view bytes, const Device& device,
                         const TimeLimit& timeLimit);
bool PlayEnhancedMetafile(ZDC surface, const RectF& area, std::string_view bytes, const TimeLimit& timeLimit);

}  // namespace desk::metafile
