// The exported function of ZrObjUi4, and access to the clipboard.
#include "handlers/clickable_pictures/editor/picture_link_editor_window.h"
#include "handlers/painting/caching_picture_painter.h"
#include "handlers/qt_image_conversion.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace handlers {
namespace {

// This library adds this format to the clipboard when it copies a metafile. If the clipboard contains this
// format, the bitmap in the clipboard is only a copy of the metafile for other programs.
uint32_t OwnMetafileFormat() {
  // Copying and testing must get the same number for this name, or our own metafiles would be
  // taken for bitmaps.
  return desk::Clip_RegisterFormat("Brixa Metafile");
}

// Uses `size` only if the image is a metafile. An empty size would then give a single pixel, so
// `CopyBitmap` relies on getting an image that has pixels.
desk::Picture PictureOf(const Image& image, TwipSize size) {
  constexpr int kMaxSide = 4096;
  if (image.pixels) return desk::FromQt(ToQImage(image));
  QSizeF pixels(ToPixels(size.width), ToPixels(size.height));
  // Limits the longer side and keeps the proportions: 8192 by 2048 pixels become 4096 by 1024. In
  // a very narrow drawing, the shorter side can round to 0, which is why it is raised to 1 below.
  if (std::max(pixels.width(), pixels.height()) > kMaxSide)
    pixels.scale(kMaxSide, kMaxSide, Qt::KeepAspectRatio);
  return DrawMetafile(image.metafile, desk::FromQt(pixels.toSize().expandedTo({1, 1})));
}

class DeskPainting final : public Painting {
 public:
  std::unique_ptr<View> MakeView() const override { return MakeCachedView(); }

  Image Rasterize(std::string_view metafile, ZSIZE size) const override {
    // Passes no time limit, so that a slow metafile is drawn to its end.
    return FromQImage(desk::ToImage(DrawMetafile(metafile, size)));
  }

  bool ClipboardHasBitmap() const override {
    return desk::Clip_HasFormat(desk::CF_DIB) && !desk::Clip_HasFormat(OwnMetafileFormat());
  }
  bool ClipboardHasMetafile() const override { return desk::Clip_HasFormat(desk::CF_METAFILEPICT); }

  platform::Raster PasteBitmap() const override {
    const desk::Picture picture = desk::Clip_GetPicture();
    return {picture.Size().width, picture.Size().height, picture.Pixels()};
  }
  std::string PasteMetafile() const override {
    return desk::Clip_GetData(desk::CF_METAFILEPICT).value_or("");
  }

  void CopyBitmap(const Image& image) const override {
    desk::ClipOffer offer;
    // The function holds its own copy of the image, so it doesn't depend on the caller's object if
    // it is called later.
    offer.AddPicture([image] { return PictureOf(image, {}); });
    offer.Commit();
  }

  void CopyMetafile(std::string placeable, const Image& image, TwipSize size) const override {
    desk::ClipOffer offer;
    offer.Add(desk::CF_METAFILEPICT, std::move(placeable));
    // Only the presence of this format is tested, not its content.
    offer.Add(OwnMetafileFormat(), std::string("1"));
    offer.AddPicture([image, size] { return PictureOf(image, size); });
    offer.Commit();
  }

  void ShowLinkCursor(ZWND window) const override { desk::Wnd_SetCursor(window, desk::Cursor::kHand); }
  bool EditLinks(const hgx::LinkEditorParameters& picture, ZWND container, ZPOINT corner) const override {
    return hgx::Hgx_Main(picture, container, corner);
  }
};

}  // namespace
}  // namespace handlers

const handlers::Painting* ObjUi_GetPainting() {
  // Must be static, because `LoadPainting` keeps the pointer for all later calls. The object has
  // no data of its own, so sharing one constant instance is enough.
  static constexpr handlers::DeskPainting kPainting;
  return &kPainting;
}
