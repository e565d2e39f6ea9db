// Converts an `Image` with pixels to a QImage and back, without copying the pixels.
#pragma once

#include <QImage>

#include "handlers/decoded_image.h"

namespace handlers {

// The QImage uses the pixel memory in place. Its cleanup function deletes a heap copy of the
// shared pointer, which keeps the pixels alive until the last QImage that shares them is gone.
inline QImage ToQImage(const Image& image) {
  if (!image.pixels) return {};
  using Owner = std::shared_ptr<const uint32_t>;
  return QImage(
      reinterpret_cast<const uchar*>(image.pixels.get()), image.width, image.height,
      image.opaque ? QImage::Format_RGB32 : QImage::Format_ARGB32,
      [](void* owner) { delete static_cast<Owner*>(owner); }, new Owner(image.pixels));
}

// Both target formats use 4 bytes per pixel, so the rows have no padding. The returned pointer
// shares ownership of the QImage, not of the pixels themselves. The null test follows the
// conversion and so also covers a failed one.
inline Image FromQImage(QImage image) {
  const bool opaque = !image.hasAlphaChannel();
  image.convertTo(opaque ? QImage::Format_RGB32 : QImage::Format_ARGB32);
  if (image.isNull()) return {};
  const auto owner = std::make_shared<const QImage>(std::move(image));
  return {.width = owner->width(),
          .height = owner->height(),
          .opaque = opaque,
          .pixels = {owner, reinterpret_cast<const uint32_t*>(owner->constBits())}};
}

}  // namespace handlers
