// The object behind a `ZDC` handle: a window, picture, printed page or recording that the program draws on.
#pragma once

#include <QPainter>
#include <functional>
#include <string>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

struct Brush;
struct Path;
struct Pen;

class Surface {
 public:
  Surface(QPainter& painter, int32_t resolution) : painter(painter), resolution(resolution) {}
  virtual ~Surface() = default;

  // Moves the edges of a rectangle to the nearest pixel boundaries of the device. The result is at least one
  // pixel wide and high.
  QRectF SnapToPixels(const QRectF& rect) const;
  // Returns how many device pixels correspond to one drawing unit.
  double DeviceScale() const;

  // If this surface is a recording, adds a line of text that describes the drawing operation, and returns
  // true. The caller then doesn't need to draw anything. The line consists of `operationKind`, the corners of
  // `bounds` and `detail`.
  bool RecordOperation(std::string_view operationKind, const QRectF& bounds, std::string_view detail = {});
  // Returns an image with the same pixels. Print jobs return the same object for equal images, because Qt
  // then stores them only once in the document.
  virtual QImage GetSharedImage(const QImage& image) { return image; }
  // Like `RecordOperation`, but writes `positions` to the line instead of the corners of `bounds`.
  bool RecordOperationAt(std::string_view operationKind, const QRectF& bounds,
                         std::initializer_list<QPointF> positions, std::string_view detail);

  QPainter& painter;
  const int32_t resolution;
  bool isPrinter = false;
  int saveCount = 0;
  std::vector<std::string>* lines = nullptr;  // the lines of a recording; null for other surfaces
  ZSIZE recordedSize;
};

// Returns a color as "#rrggbb". If it isn't opaque, two more hexadecimal digits for its opacity follow.
std::string ColorName(ZCOLOR color);

// Draws a path like `Draw_Path`. If this would take Qt a long time, draws the path piece by piece, and stops
// as soon as `shouldContinue` returns false.
void DrawPathInPieces(ZDC surface, const Path& path, const Pen& pen, const Brush& brush,
                      const std::function<bool()>& shouldContinue);
// Reports whether Qt may need several seconds to draw this path.
bool IsSlowToDraw(ZDC surface, const Path& path);

// Saves the complete state of a painter and restores it in the destructor.
class PainterState {
 public:
  explicit PainterState(QPainter& painter) : painter_(painter) { painter_.save(); }
  ~PainterState() { painter_.restore(); }
  PainterState(const PainterState&) = delete;
  PainterState& operator=(const PainterState&) = delete;

 private:
  QPainter& painter_;
};

}  // namespace desk
