// The picture that is tiled behind a window's text: an object of the infobase, or a picture of the host.
//
// An infobase names one for each kind of window in a property of 20 bytes: the object's ID, then the options.
#pragma once

#include "controls/zrctrl.h"
#include "platform/desk/picture.h"

namespace controls {

inline constexpr char kDocumentWallpaper[] = "WPD";
inline constexpr char kContentsWallpaper[] = "WPT";
inline constexpr char kHitListWallpaper[] = "WPH";
inline constexpr char kReferenceWallpaper[] = "WPR";

struct Wallpaper {
  explicit operator bool() const { return static_cast<bool>(picture); }
  // Whether scrolling must repaint instead of moving pixels.
  bool IsFixed() const { return picture && (options & WALLPAPER_FIXED); }

  desk::Picture picture;
  ZSIZE tile;
  tagTAVID object = {};                   // none unless it comes from one
  const desk::Picture* bitmap = nullptr;  // the host's, only to give it back
  uint32_t options = 0;
};

// These answer false and keep what there was when property or object are missing, or the picture has no area
// or more than 32 million pixels. They set no error text.
bool Wallpaper_LoadFromProperty(tagTAV* infobase, const char* property, Wallpaper* wallpaper);
bool Wallpaper_RenderObject(tagTAV* infobase, const tagTAVID& object, Wallpaper* wallpaper);
// Keeps the options.
void Wallpaper_Free(Wallpaper* wallpaper);

// What the windows' exported functions of these names do and answer. The infobase may be null.
const desk::Picture* Wallpaper_SetBitmap(const desk::Picture* bitmap, ZSIZE tile, Wallpaper* wallpaper);
int32_t Wallpaper_SetObjectName(tagTAV* infobase, const char* name, Wallpaper* wallpaper);
int32_t Wallpaper_GetObjectName(tagTAV* infobase, const Wallpaper& wallpaper, char* name);

// Fills an area of a window whose contents are scrolled by so much. Without a wallpaper it draws nothing.
void Wallpaper_Paint(const Wallpaper& wallpaper, ZDC surface, const ZRECT& area, int64_t scrollX,
                     int64_t scrolledY);

}  // namespace controls
