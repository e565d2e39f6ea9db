// What is seen of an embedded object: its stored picture, or else a box that names it.
#pragma once

#include <memory>

#include "controls/embedded/stored_object.h"
#include "platform/desk/picture.h"

namespace controls {

// It needs neither infobase nor library once it is made, so that the clipboard may keep it.
class ObjectPicture {
 public:
  explicit ObjectPicture(const StoredObject& stored);

  ZSIZE NaturalSize() const { return size_; }  // twips
  // On white, for which stored pictures were drawn.
  void Paint(ZDC surface, const ZRECT& rect) const;
  static void CopyToClipboard(const std::shared_ptr<const ObjectPicture>& picture);

 private:
  // `patience` is that of `Draw_Metafile`.
  void Draw(ZDC surface, const ZRECT& rect, uint32_t timeLimit) const;
  void PaintBox(ZDC surface, const ZRECT& rect) const;
  // In `size` pixels, or in fewer of the same shape when a side would be too long.
  desk::Picture DrawToPicture(desk::PointF size, uint32_t timeLimit) const;
  desk::Picture ToPixels() const;

  ZSIZE size_;
  std::optional<ole::Presentation> metafile_;
  desk::Picture bitmap_;
  desk::Picture icon_;
  mutable desk::Picture slowDrawing_;  // a metafile that takes long, as far as it was drawn
  mutable ZSIZE slowDrawingSize_;      // the size for which that was drawn, in pixels of the device
  std::string label_;
};

}  // namespace controls
