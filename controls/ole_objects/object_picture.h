// What users see of an embedded object: the picture that was stored with it, or a box with its name.
#pragma once

#include <memory>

#include "controls/ole_objects/stored_object.h"
#include "platform/desk/picture.h"

namespace controls {

// The picture doesn't need the infobase or this library after its creation. So the clipboard can keep it even
// after the library has stopped.
class ObjectPicture {
 public:
  explicit ObjectPicture(const StoredObject& stored);

  ZSIZE NaturalSize() const { return size_; }  // twips
  // Paints the object on a white background, for which the stored pictures were made.
  void Paint(ZDC surface, const ZRECT& rect) const;
  static void CopyToClipboard(const std::shared_ptr<const ObjectPicture>& picture);

 private:
  // Draws the picture into `rect`. If `timeLimit` milliseconds have passed, the rest of a metafile isn't
  // drawn. 0 means that there is no limit.
  void Draw(ZDC surface, const ZRECT& rect, uint32_t timeLimit) const;
  void PaintBox(ZDC surface, const ZRECT& rect) const;
  // Returns a picture of `size` pixels. If a side would be too long, the picture is smaller, with the same
  // proportions.
  desk::Picture DrawToPicture(desk::PointF size, uint32_t timeLimit) const;
  desk::Picture ToPixels() const;

  ZSIZE size_;
  std::optional<ole::ObjectPicture> metafile_;
  desk::Picture bitmap_;
  desk::Picture icon_;
  // If a picture takes a long time to draw, the result is kept and used again as long as the size stays the
  // same. It may be incomplete. The size is in device pixels.
  mutable desk::Picture slowDrawing_;
  mutable ZSIZE slowDrawingSize_;
  std::string label_;
};

}  // namespace controls
