// What stands behind a `ZDC`.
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

  // The rectangle with its edges on the device's pixels, and at least one of them wide and high.
  QRectF SnapToPixels(const QRectF& rect) const;
  // How many of the device's pixels one unit is.
  double DeviceScale() const;

  // On a recording these note the line and answer true: there is nothing more to do. `detail` follows the
  // place.
  bool RecordLine(std::string_view kind, const QRectF& bounds, std::string_view detail = {});
  // The same pixels as the same object each time, where that is how they are stored only once.
  virtual QImage GetSharedImage(const QImage& image) { return image; }
  bool RecordLineAt(std::string_view kind, const QRectF& bounds, std::initializer_list<QPointF> positions,
                    std::string_view detail);

  QPainter& painter;
  const int32_t resolution;
  bool isPrinter = false;
  int saveCount = 0;
  std::vector<std::string>* lines = nullptr;  // of a recording
  ZSIZE recordedSize;
};

// "#rrggbb", and the opacity behind it when there is one.
std::string ColorName(ZCOLOR color);

// As `Draw_Path`, but what would take the toolkit long is drawn piece by piece, as long as `goesOn` says so.
void DrawPathInPieces(ZDC surface, const Path& path, const Pen& pen, const Brush& brush,
                      const std::function<bool()>& shouldContinue);
// Whether the toolkit may take seconds for it.
bool IsSlowToDraw(ZDC surface, const Path& path);

// Puts the painter's whole state back.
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
