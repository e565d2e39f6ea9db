// The part of the object handlers that needs the window layer (platform/desk/). It is in a library of its
// own, ZrObjUi4, which is loaded by the first call that paints, uses the clipboard or converts a metafile to
// pixels. Programs that build infobases on a server usually don't load it.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "handlers/decoded_image.h"
#include "platform/dynamic_library_loading.h"
#include "uikit/base/obj.h"

namespace handlers {

namespace hgx {
struct LinkEditorParameters;
}

// Paints one object. Caches its picture, so that it can be painted again quickly.
class View {
 public:
  struct Placement {
    ZPOINT corner;
    TwipSize size;
    const ZRECT* clip;  // may be null
  };
  // Loads the picture. `enough` is the minimum size in pixels, or empty if the picture is needed at full
  // resolution.
  using Loader = std::function<std::optional<Image>(ZSIZE enough)>;

  virtual ~View() = default;
  // Calls `loadImage` if the cached picture can't be used. Returns false if `loadImage` returns no picture.
  virtual bool Paint(ZDC surface, const Placement& placement, const Loader& loadImage) = 0;
  // Prints the picture at full resolution. Nothing is cached.
  virtual bool Print(ZDC surface, const Placement& placement, const Loader& loadImage) = 0;
};

class Painting {
 public:
  virtual std::unique_ptr<View> MakeView() const = 0;
  // Draws a metafile on a transparent background. The result has no pixels if `size` is too large.
  virtual Image Rasterize(std::string_view metafile, ZSIZE size) const = 0;

  // Ignores the bitmap that `CopyMetafile` adds for other programs, because such a picture should be pasted
  // as a metafile.
  virtual bool ClipboardHasBitmap() const = 0;
  virtual bool ClipboardHasMetafile() const = 0;
  // These two functions return an empty result if the clipboard doesn't contain a picture in this format.
  virtual platform::Raster PasteBitmap() const = 0;
  virtual std::string PasteMetafile() const = 0;
  virtual void CopyBitmap(const Image& image) const = 0;
  // Copies the metafile `placeable`, which must have a placeable header, to the clipboard. Also adds a bitmap
  // of `image` for other programs. If `image` is a metafile, the bitmap is drawn at this size.
  virtual void CopyMetafile(std::string placeable, const Image& image, TwipSize size) const = 0;

  virtual void ShowLinkCursor(ZWND window) const = 0;
  // Opens the link editor for hypergraphics (pictures with areas that contain links) over the picture in
  // `container`. Returns false if the editor can't be opened.
  virtual bool EditLinks(const hgx::LinkEditorParameters& picture, ZWND container, ZPOINT corner) const = 0;

 protected:
  ~Painting() = default;
};

}  // namespace handlers

extern "C" OBJ_API const handlers::Painting* ObjUi_GetPainting();

namespace handlers {

constexpr char kPaintingLibrary[] = "ZrObjUi4";

// Returns null if the library can't be loaded. The library is never unloaded.
inline const Painting* LoadPainting() {
  static const Painting* painting = nullptr;
  if (painting) return painting;
  void* module = platform::LoadModule(kPaintingLibrary);
  void* entry = module ? platform::FindModuleProcedure(module, "ObjUi_GetPainting") : nullptr;
  return painting = entry ? reinterpret_cast<decltype(&ObjUi_GetPainting)>(entry)() : nullptr;
}

}  // namespace handlers
