/*
 * Turns an object or a host's picture into a tile and paints it repeatedly. An object is found
 * through a property or its name, and is then loaded, measured and painted on a canvas in memory.
 * The wallpaper is replaced only when a new picture is complete, so a failure leaves the old one
 * intact. The options are carried over each time.
 */
#include "controls/base/wallpaper.h"

#include <utility>

#include "common/byte_reader_and_writer.h"
#include "common/mul_div.h"
#include "controls/base/embedded_object_handlers.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"

namespace controls {
namespace {

constexpr int64_t kMaxPixels = 32'000'000;
constexpr int32_t kTwipsPerInch = 1440;

// The product is calculated with 64 bits, because 100,000 * 100,000 doesn't fit into 32. A picture
// of 8000 by 4000 pixels is just small enough.
bool IsUsable(ZSIZE size) {
  return size.width > 0 && size.height > 0 && int64_t{size.width} * size.height <= kMaxPixels;
}

desk::Picture Render(tagTAV* infobase, const tagTAVID& id) {
  // Declared before the object, and so destroyed after it, because the client must outlive the
  // object.
  tagCLIENT client;
  std::unique_ptr<CHandlerObject> object;
  ZSIZE twips;
  if (ObjMgr_LoadObject(&client, infobase, id, nullptr, &object) != ZRCTRL_OK) return {};
  if (object->GetSize(&twips.width, &twips.height) != 0) return {};
  const ZSIZE size = {common::MulDiv(twips.width, desk::kPixelsPerInch, kTwipsPerInch),
                      common::MulDiv(twips.height, desk::kPixelsPerInch, kTwipsPerInch)};
  // Checked before the canvas is created, so that a huge or negative size never leads to an
  // allocation.
  if (!IsUsable(size)) return {};
  const desk::Canvas canvas(size, desk::kWhite);
  if (!canvas.GetSurface() ||
      object->Paint(canvas.GetSurface(), 0, 0, ZRECT::FromPositionAndSize({}, size), nullptr) != 0)
    return {};
  return canvas.ToPicture();
}

}  // namespace

bool Wallpaper_LoadFromProperty(tagTAV* infobase, const char* property, Wallpaper* wallpaper) {
  uint8_t bytes[20] = {};
  if (Tav_ReadPropertyA(infobase, nullptr, 0, property, bytes, sizeof bytes, nullptr) != TAV_OK) return false;
  const auto word = [&](size_t index) { return common::LoadLittleEndian<uint32_t>(bytes + 4 * index); };
  if (!Wallpaper_RenderObject(infobase, {word(0), word(1), word(2), word(3)}, wallpaper)) return false;
  // Set only after rendering has succeeded, so a failure keeps the old options together with the
  // old picture.
  wallpaper->options = word(4);
  return true;
}

bool Wallpaper_RenderObject(tagTAV* infobase, const tagTAVID& object, Wallpaper* wallpaper) {
  // Loading an object can set the error text. It is put back after a failure, because a missing
  // wallpaper isn't reported as an error.
  const std::string errorBefore = Ctl_ErrorText();
  const desk::Picture picture = Render(infobase, object);
  if (!picture) {
    Ctl_SetErrorText(ZRCTRL_FAILED, errorBefore);
    return false;
  }
  *wallpaper = {picture, picture.Size(), object, nullptr, wallpaper->options};
  return true;
}

void Wallpaper_Free(Wallpaper* wallpaper) {
  *wallpaper = {.options = wallpaper->options};
}

// Passing the current pointer again changes nothing, not even the tile size. The old pointer is
// only compared and returned, never dereferenced, so the host may already have deleted that
// picture.
const desk::Picture* Wallpaper_SetBitmap(const desk::Picture* bitmap, ZSIZE tile, Wallpaper* wallpaper) {
  const desk::Picture* previous = wallpaper->bitmap;
  if (!bitmap) {
    Wallpaper_Free(wallpaper);
  } else if (bitmap != previous && *bitmap && IsUsable(tile)) {
    *wallpaper = {*bitmap, tile, {}, bitmap, wallpaper->options};
  }
  return previous;
}

int32_t Wallpaper_SetObjectName(tagTAV* infobase, const char* name, Wallpaper* wallpaper) {
  tagTAVID object;
  if (!infobase || Tav_GetObjectIDA(infobase, kHandlerObjectsClass, name, &object) != TAV_OK)
    return ZRCTRL_FAILED;
  // If the object is already the wallpaper, it isn't rendered again.
  return object == wallpaper->object || Wallpaper_RenderObject(infobase, object, wallpaper) ? ZRCTRL_OK
                                                                                            : ZRCTRL_FAILED;
}

int32_t Wallpaper_GetObjectName(tagTAV* infobase, const Wallpaper& wallpaper, char* name) {
  // A picture from the host has an empty object ID, and therefore no name.
  const bool named = infobase && !IsNone(wallpaper.object) &&
                     Tav_GetObjectNameA(infobase, &wallpaper.object, name) == TAV_OK;
  return named ? ZRCTRL_OK : ZRCTRL_FAILED;
}

void Wallpaper_Paint(const Wallpaper& wallpaper, ZDC surface, const ZRECT& area, int64_t scrollX,
                     int64_t scrollY) {
  if (!wallpaper) return;
  if (wallpaper.IsFixed()) scrollX = scrollY = 0;
  const ZSIZE tile = wallpaper.tile, own = wallpaper.picture.Size();
  // The host can set a tile size that differs from the size of the picture. The picture is then stretched to
  // this size.
  const double wider = static_cast<double>(tile.width) / own.width;
  const double higher = static_cast<double>(tile.height) / own.height;
  const desk::SavedState saved(surface);
  desk::Draw_Scale(surface, wider, higher);
  // The surface is scaled, so all coordinates are divided by the same factors. If a picture 10
  // pixels wide has tiles 20 wide, `wider` is 2. After scrolling by 50, the remainder is 10, and
  // the tiles start at -5. Taking the remainder first keeps the offset smaller than one tile,
  // however far the window is scrolled.
  desk::Draw_Tiles(surface, wallpaper.picture,
                   {area.left / wider, area.top / higher, area.right / wider, area.bottom / higher},
                   {-(scrollX % tile.width) / wider, -(scrollY % tile.height) / higher});
}

}  // namespace controls
