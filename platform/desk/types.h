// The handles and small records of the window layer. They stand outside its namespace, since the exported
// functions of other libraries name them. Lengths are logical pixels, texts Windows-1252 bytes, paths the
// file system's bytes.
#pragma once

#include <cstdint>

#define DESK_EXPORT __attribute__((visibility("default")))

namespace desk {
struct WindowHandle;  // never defined: a window's handle is an entry number with a generation, no address
class Surface;
}  // namespace desk

// A window. A handle whose window is gone is harmless: functions do nothing with it and answer zero.
using ZWND = desk::WindowHandle*;
// Something to draw on: a window being painted, a printer, a picture in memory or a recording.
using ZDC = desk::Surface*;
// What an own window does with a message (messages.h). What it does not know it hands to `Wnd_Default`.
using ZWNDPROC = intptr_t (*)(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam);

// Red in the low byte, then green and blue. The high byte says how much shines through: 0 is opaque.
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

// The right and bottom edges lie outside.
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
  constexpr bool Contains(ZPOINT p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
  constexpr ZRECT Moved(int32_t dx, int32_t dy) const {
    return {left + dx, top + dy, right + dx, bottom + dy};
  }
  constexpr ZRECT Inflated(int32_t dx, int32_t dy) const {
    return {left - dx, top - dy, right + dx, bottom + dy};
  }
  constexpr bool Intersects(const ZRECT& other) const { return !Intersected(other).IsEmpty(); }

  // All zero when the two have nothing in common.
  constexpr ZRECT Intersected(const ZRECT& other) const {
    const ZRECT common{left > other.left ? left : other.left, top > other.top ? top : other.top,
                       right < other.right ? right : other.right,
                       bottom < other.bottom ? bottom : other.bottom};
    return common.IsEmpty() ? ZRECT{} : common;
  }

  // The bounds of both; an empty one adds nothing.
  constexpr ZRECT United(const ZRECT& other) const {
    if (IsEmpty()) return other;
    if (other.IsEmpty()) return *this;
    return {left < other.left ? left : other.left, top < other.top ? top : other.top,
            right > other.right ? right : other.right, bottom > other.bottom ? bottom : other.bottom};
  }
};

namespace desk {

// Places between the pixels, for drawing.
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
// 255 covers what lies below, 0 leaves it as it is.
constexpr ZCOLOR WithOpacity(ZCOLOR color, uint8_t opacity) {
  return (color & 0xFFFFFF) | ZCOLOR{255u - opacity} << 24;
}

constexpr ZCOLOR kBlack = 0x000000;
constexpr ZCOLOR kWhite = 0xFFFFFF;
constexpr ZCOLOR kNoColor = 0xFFFFFFFF;  // draws nothing

}  // namespace desk
