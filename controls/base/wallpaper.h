// The wallpaper of a window: a picture that is repeated behind its text. It is either an object in the
// infobase, or a picture from the host.
//
// An infobase can have a wallpaper for each kind of window. It is stored as a property of 20 bytes: the ID of
// the object, followed by the options.
#pragma once

#include "controls/controls_library_startup.h"
#include "platform/desk/picture.h"

namespace controls {

inline constexpr char kDocumentWallpaper[] = "WPD";
inline constexpr char kContentsWallpaper[] = "WPT";
inline constexpr char kHitListWallpaper[] = "WPH";
inline constexpr char kReferenceWallpaper[] = "WPR";

struct Wallpaper {
  explicit operator bool() const { return static_cast<bool>(picture); }
  // Returns whether the wallpaper stays in place when the window scrolls. The window must then be repainted,
  // because its pixels can't simply be moved.
  bool IsFixed() const { return picture && (options & WALLPAPER_FIXED); }

  desk::Picture picture;
  ZSIZE tile;
  tagTAVID object = {};                   // empty if the picture is from the host
  const desk::Picture* bitmap = nullptr;  // the host's pointer, kept only to return it
  uint32_t options = 0;
};

// These two functions use an object in the infobase as the wallpaper. `Wallpaper_LoadFromProperty` gets the
// object's ID and the options from a property of the infobase. If the property or the object doesn't exist,
// or if the picture is empty or has more than 32 million pixels, both functions return false and keep the
// current wallpaper. They don't set the error text.
bool Wallpaper_LoadFromProperty(tagTAV* infobase, const char* property, Wallpaper* wallpaper);
bool Wallpaper_RenderObject(tagTAV* infobase, const tagTAVID& object, Wallpaper* wallpaper);
// Removes the wallpaper but keeps the options.
void Wallpaper_Free(Wallpaper* wallpaper);

// These functions implement exported functions, such as Document_SetWallpaperBitmap. The header files of the
// windows, such as controls/document.h, describe them. `infobase` can be null.
const desk::Picture* Wallpaper_SetBitmap(const desk::Picture* bitmap, ZSIZE tile, Wallpaper* wallpaper);
int32_t Wallpaper_SetObjectName(tagTAV* infobase, const char* name, Wallpaper* wallpaper);
int32_t Wallpaper_GetObjectName(tagTAV* infobase, const Wallpaper& wallpaper, char* name);

// Paints the wallpaper in an area of the window. The last two parameters are the distances by which the
// window is scrolled. Does nothing if there is no wallpaper.
void Wallpaper_Paint(const Wallpaper& wallpaper, ZDC surface, const ZRECT& area, int64_t scrollX,
                     int64_t scrollY);

}  // namespace controls
