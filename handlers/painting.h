// All of the handlers that needs the window layer lies in the library ZrObjUi4, which is loaded at the first
// call that paints or uses the clipboard: builds on a server never do.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "handlers/image.h"
#include "platform/module.h"
#include "uikit/base/obj.h"

namespace handlers {

namespace hgx {
struct EditedPicture;
}

// Paints one object, and keeps what makes that quick the next time.
class View {
 public:
  struct Placement {
    ZPOINT corner;
    TwipSize size;
    const ZRECT* clip;  // may be null
  };
  // It is told how many pixels are enough; an empty size asks for all.
  using Loader = std::function<std::optional<Image>(ZSIZE enough)>;

  virtual ~View() = default;
  // `load` is called when what is kept will not do. False when it gives none.
  virtual bool Paint(ZDC surface, const Placement& placement, const Loader& loadImage) = 0;
  // With all the picture's sharpness. Nothing is kept.
  virtual bool Print(ZDC surface, const Placement& placement, const Loader& loadImage) = 0;
};

class Painting {
 public:
  virtual std::unique_ptr<View> MakeView() const = 0;
  // The pixels of a metafile, on a transparent ground; none when there is no room for them.
  virtual Image Rasterize(std::string_view metafile, ZSIZE size) const = 0;

  // The picture that goes with a metafile of our own is no bitmap, so that a drawing stays a drawing.
  virtual bool ClipboardHasBitmap() const = 0;
  virtual bool ClipboardHasMetafile() const = 0;
  // Empty when there is none.
  virtual platform::Raster PasteBitmap() const = 0;
  virtual std::string PasteMetafile() const = 0;
  virtual void CopyBitmap(const Image& image) const = 0;
  // Other programs get `image` too; if that is a metafile, as pixels of this size.
  virtual void CopyMetafile(std::string placeable, const Image& image, TwipSize size) const = 0;

  virtual void ShowLinkCursor(ZWND window) const = 0;
  // Runs the editor of a hypergraphic over the picture in this window. False when it cannot be opened.
  virtual bool EditLinks(const hgx::EditedPicture& picture, ZWND container, ZPOINT corner) const = 0;

 protected:
  ~Painting() = default;
};

}  // namespace handlers

extern "C" OBJ_API const handlers::Painting* ObjUi_GetPainting();

namespace handlers {

constexpr char kPaintingLibrary[] = "ZrObjUi4";

// Null when the library cannot be loaded. It is never unloaded.
inline const Painting* LoadPainting() {
  static const Painting* painting = nullptr;
  if (painting) return painting;
  void* module = platform::LoadModule(kPaintingLibrary);
  void* entry = module ? platform::FindModuleProcedure(module, "ObjUi_GetPainting") : nullptr;
  return painting = entry ? reinterpret_cast<decltype(&ObjUi_GetPainting)>(entry)() : nullptr;
}

}  // namespace handlers
