// The drawing state that both kinds of metafile drive. Their records give logical places; the world
// transform, then window and viewport make the places of the metafile's device of them, and that device is
// stretched over the picture's area on the surface.
#pragma once

#include <QList>
#include <QTransform>
#include <map>
#include <optional>
#include <set>
#include <variant>

#include "platform/bitmap.h"
#include "platform/clock.h"
#include "platform/cursor.h"
#include "platform/desk/drawing.h"

namespace desk::metafile {

struct LogicalPen {
  static LogicalPen FromStyle(uint32_t style, double width, uint32_t color);
  Pen pen{kBlack, 0};
};

struct LogicalBrush {
  static LogicalBrush FromStyle(uint32_t style, uint32_t color, uint32_t hatch);
  Brush brush{kWhite};
  Picture stencil;  // black takes the text's colour, white the background's
};

struct LogicalFont {
  // The eight bytes from "italic" to "pitch and family", which both kinds of metafile share.
  void ReadStyle(platform::Cursor& in);
  bool IsSymbol() const;
  uint32_t CodePage() const;

  double height = 0;  // negative: of the em; positive: of the line
  double width = 0;
  double escapement = 0;  // in tenths of a degree
  uint8_t characterSet = 0;
  FontSpec spec;
};

struct Region {
  Path shape;
};

// The first stands for the kinds that take a place in the table and draw nothing.
using Object = std::variant<std::monostate, LogicalPen, LogicalBrush, LogicalFont, Region>;

enum MapMode : uint32_t { kPixels = 1, kTwips = 6, kIsotropic, kAnisotropic };
enum class Combine : uint32_t { kAnd = 1, kOr, kXor, kSubtract, kReplace };
enum class ArcKind { kOpen, kChord, kPie };

// All of these, in the surface's places.
struct Clip {
  std::optional<RectF> box;
  QList<Path> shapes;
};

// What a save keeps.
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
  uint32_t mixMode = 13;  // of pens and brushes with the ground; this one covers it
  uint32_t textAlign = 0;
  double characterExtra = 0;
  PointF position;
  Clip clip;
  Clip permanentClip;  // which no record widens
};

struct Device {
  RectF frame;  // what the picture shows of it
  QPointF unitsPerInch;
};

struct TextRun {
  static constexpr uint32_t kFillsBox = 2, kClipsToBox = 4;

  PointF origin;
  std::u32string text;
  std::vector<double> advances;  // one for each character, or none
  uint32_t options = 0;
  RectF box;
};

struct Blit {
  static constexpr uint32_t kCopy = 0x00CC0020;

  // For the records whose source counts rows in the order in which the bitmap stores them.
  void AdjustSourceToRowOrder(std::string_view bitmapHeader);

  RectF target;  // mirrored where it runs backwards
  RectF source;  // in pixels from the top left corner; empty for all
  uint32_t operation = kCopy;
  QTransform placement;  // of the target, before all other mapping
};

// Colours that name a palette's entry or ask for the nearest one have a mark in the high byte.
constexpr ZCOLOR DecodeColor(uint32_t stored) {
  return stored & 0xFFFFFF;
}

// Ends after so many milliseconds, or never for 0.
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
  void Restore(int32_t which);  // negative: counted from the last save
  size_t SaveCount() const { return saved_.size(); }
  void SetFrame(const RectF& frame);
  void SetMapMode(uint32_t mode);
  // These hold in the two modes that have free extents, and when no side is 0.
  void SetWindowExtent(QPointF extent);
  void SetViewportExtent(QPointF extent);
  void Select(const Object& object);

  void IntersectClip(const RectF& rect);
  void ExcludeClip(const RectF& rect);
  void OffsetClip(PointF distance);
  void CombineClip(const Path& logical, Combine operation);
  void CombineDeviceClip(const Path& onDevice, Combine operation);
  void ClipToPath(Combine operation);
  void ResetClip();
  void MakeClipPermanent();

  // --- Shapes (figures.cpp). While a path is open they are added to it. ---
  void MoveTo(PointF point);
  void LinesTo(std::span<const PointF> points);
  void CurvesTo(std::span<const PointF> points);
  void DrawLines(std::span<const PointF> points);
  void DrawCurves(std::span<const PointF> points);
  void DrawShape(Path logical);
  void DrawRectangle(const RectF& box, PointF cornerEllipse = {});
  void DrawEllipse(const RectF& box);
  void DrawArc(ArcKind kind, const RectF& box, PointF from, PointF to);
  void ArcTo(const RectF& box, PointF from, PointF to);
  void AngleArcTo(PointF center, double radius, double startDegrees, double sweepDegrees);
  void DrawPixel(PointF point, ZCOLOR color);
  void Fill(const Path& logical, const LogicalBrush& brush);
  void DrawFrame(const Path& logical, const LogicalBrush& brush, double thickness);

  void BeginPath();
  void EndPath() { inPath_ = false; }
  void CloseFigure();
  void DiscardPath();
  void StrokePath();
  void FillPath();
  void StrokeAndFillPath();

  // --- Text (text.cpp) ---
  void Text(const TextRun& run);
  // Of bytes in the font's character set, with an advance for each byte or none.
  void Text(TextRun run, std::string_view bytes, std::span<const double> byteAdvances);

  // --- Bitmaps (blits.cpp) ---
  // None as well when the metafile has used up its share of pixels.
  std::optional<platform::Raster> Decode(std::string_view headerAndTable, std::string_view bits);
  std::optional<platform::Raster> Decode(std::string_view packed);
  // Grey without a pattern, or with one too large to be one.
  static LogicalBrush MakePatternBrush(std::optional<platform::Raster> pattern, bool isStencil);
  void Draw(const Blit& blit, std::optional<platform::Raster> raster);
  void DrawWithoutSource(const Blit& blit);

 private:
  struct Layer {
    uint32_t operation;
    QTransform toSurface;  // from the unit square
    platform::Raster raster;
  };

  QTransform ToDevice() const;
  QTransform ToSurface() const { return ToDevice() * deviceToSurface_; }
  static Path TransformPath(Path path, const QTransform& transform);
  void CombineSurfaceClip(Path shape, Combine operation);
  void OnClipChanged();
  // Before anything is drawn: what was held back is drawn first, and the surface gets the clip. False when
  // there is no time left to draw more.
  bool PrepareDrawing();

  void ContinueFigure(const Path& logical);
  void DrawOutline(const Path& logical);
  void PaintPath(Path onSurface, const Pen& pen, const LogicalBrush* brush);
  Pen SurfacePen() const;
  ZCOLOR ApplyMixMode(ZCOLOR color) const;

  Font FontOfSize(double size);
  void DrawPendingLayer();
  void DrawLayer(const Layer& layer);

  const ZDC surface_;
  const RectF area_;
  const QPointF unitsPerInch_;
  const TimeLimit& timeLimit_;
  QTransform deviceToSurface_;
  std::vector<State> saved_;
  bool clipChanged_ = false;
  Path path_;  // in the surface's places
  bool inPath_ = false;
  bool figureOpen_ = false;  // the path ends at the position
  std::set<std::string> faces_;
  std::optional<Layer> pendingLayer_;  // a mask that may belong to the next bitmap
  int64_t pixelsLeft_ = 2 * platform::kMaxPixels;
};

// `bytes` begin with the metafile's own header. False when they are damaged.
bool PlayWindowsMetafile(ZDC surface, const RectF& area, std::string_view bytes, const Device& device,
                         const TimeLimit& timeLimit);
bool PlayEnhancedMetafile(ZDC surface, const RectF& area, std::string_view bytes, const TimeLimit& timeLimit);

}  // namespace desk::metafile
