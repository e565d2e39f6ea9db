// The handles and simple types of the window layer. They are not in the namespace `desk`, because other
// libraries use these names in the declarations of their exported functions. Lengths are in logical pixels.
// Text is encoded in Windows-1252, and paths are the bytes that the file system returns.
#pragma once

#include <cstdint>

#define DESK_EXPORT __attribute__((visibility("default")))

namespace desk {
// This type is never defined. A handle is not the address of an object, but a unique number that belongs to
// one window.
struct WindowHandle;
class Surface;
}  // namespace desk

// A window. If the window no longer exists, its handle is still safe to use: functions then do nothing and
// return 0.
using ZWND = desk::WindowHandle*;
// A surface to draw on: a window that is being painted, a printer, a picture in memory or a recording.
using ZDC = desk::Surface*;
// The procedure of a custom window, which handles the messages in messages.h. It passes all messages that it
// doesn't handle to `Wnd_CallDefault`.
using ZWNDPROC = intptr_t (*)(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

// A color, with red in the lowest byte, followed by green and blue. The highest byte is the transparency; 0
// is opaque.
using ZCOLOR = uint32_t;

struct ZPOINT {
  int32_t x = 0;
  int32_t y = 0;

  bool operator==(const ZPOINT&) const = default;
  constexpr ZPOINT operator+(ZPOINT other) const { return {x + other.x, y + other.y}; }
  constexpr ZPOINT operator-(ZPOINT other) const { return {x - other.x, y - other.y}; }
};

struct ZSIZE {
  int32_t width = 0;
  int32_t height = 0;

  bool operator==(const ZSIZE&) const = default;
};

// The right and bottom edges are not part of the rectangle.
struct ZRECT {
  int32_t left = 0;
  int32_t top = 0;
  int32_t right = 0;
  int32_t bottom = 0;

  static constexpr ZRECT FromPositionAndSize(ZPOINT corner, ZSIZE size) {
    return {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
  }

  bool operator==(const ZRECT&) const = default;
  constexpr int32_t Width() const { return right - left; }
  constexpr int32_t Height() const { return bottom - top; }
  constexpr ZSIZE Size() const { return {Width(), Height()}; }
  constexpr ZPOINT TopLeft() const { return {left, top}; }
  constexpr ZPOINT Center() const { return {left + Width() / 2, top + Height() / 2}; }
  constexpr bool IsEmpty() const { return right <= left || bottom <= top; }
  constexpr bool Contains(ZPOINT point) const {
    return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
  }
  constexpr ZRECT Moved(int32_t dx, int32_t dy) const {
    return {left + dx, top + dy, right + dx, bottom + dy};
  }
  constexpr ZRECT Inflated(int32_t dx, int32_t dy) const {
    return {left - dx, top - dy, right + dx, bottom + dy};
  }
  constexpr bool Intersects(const ZRECT& other) const { return !Intersected(other).IsEmpty(); }

  // Returns an empty rectangle at (0, 0) if the two rectangles don't overlap.
  constexpr ZRECT Intersected(const ZRECT& other) const {
    const ZRECT common{left > other.left ? left : other.left, top > other.top ? top : other.top,
                       right < other.right ? right : other.right,
                       bottom < other.bottom ? bottom : other.bottom};
    return common.IsEmpty() ? ZRECT{} : common;
  }

  // Returns the smallest rectangle that contains both. An empty rectangle is ignored.
  constexpr ZRECT United(const ZRECT& other) const {
    if (IsEmpty()) return other;
    if (other.IsEmpty()) return *this;
    return {left < other.left ? left : other.left, top < other.top ? top : other.top,
            right > other.right ? right : other.right, bottom > other.bottom ? bottom : other.bottom};
  }
};

namespace desk {

// A point with fractional coordinates, for drawing.
struct PointF {
  double x = 0;
  double y = 0;

  constexpr PointF() = default;
  constexpr PointF(double x, double y) : x(x), y(y) {}
  constexpr PointF(ZPOINT point) : x(point.x), y(point.y) {}
  bool operator==(const PointF&) const = default;
};

struct RectF {
  double left = 0;
  double top = 0;
  double right = 0;
  double bottom = 0;

  constexpr RectF() = default;
  constexpr RectF(double left, double top, double right, double bottom)
      : left(left), top(top), right(right), bottom(bottom) {}
  constexpr RectF(const ZRECT& rect)
      : left(rect.left), top(rect.top), right(rect.right), bottom(rect.bottom) {}
  bool operator==(const RectF&) const = default;
  constexpr double Width() const { return right - left; }
  constexpr double Height() const { return bottom - top; }
};

constexpr ZCOLOR Rgb(uint8_t red, uint8_t green, uint8_t blue) {
  return ZCOLOR{red} | ZCOLOR{green} << 8 | ZCOLOR{blue} << 16;
}
constexpr uint8_t GetRed(ZCOLOR color) {
  return static_cast<uint8_t>(color);
}
constexpr uint8_t GetGreen(ZCOLOR color) {
  return static_cast<uint8_t>(color >> 8);
}
constexpr uint8_t GetBlue(ZCOLOR color) {
  return static_cast<uint8_t>(color >> 16);
}
constexpr uint8_t GetOpacity(ZCOLOR color) {
  return static_cast<uint8_t>(255 - (color >> 24));
}
// Returns the same color with a different opacity. 255 is opaque, and 0 is invisible.
constexpr ZCOLOR WithOpacity(ZCOLOR color, uint8_t opacity) {
  return (color & 0xFFFFFF) | ZCOLOR{255u - opacity} << 24;
}

constexpr ZCOLOR kBlack = 0x000000;
constexpr ZCOLOR kWhite = 0xFFFFFF;
constexpr ZCOLOR kNoColor = 0xFFFFFFFF;  // invisible

}  // namespace desk
