// The base class of the windows that display headings and hits: the table of contents, the hit list and the
// reference strip. It manages the font, the zoom and the wallpaper, a background picture that the infobase
// can define.
#pragma once

#include "controls/base/control.h"
#include "controls/base/wallpaper.h"
#include "platform/desk/font.h"

namespace controls {

class NavigationWindowBase : public Control {
 public:
  using Control::Control;

  // Updates the window after changes to the font or the system colors, and zooms if the mouse wheel is turned
  // while Ctrl is held.
  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  int32_t Zoom() const { return zoom_; }
  void SetZoom(int32_t percent);

  // Called by the exported functions of the same names, such as Contents_SetWallpaperOptions. See
  // controls/contents.h.
  uint32_t GetWallpaperOptions() const { return wallpaper_.options; }
  uint32_t SetWallpaperOptions(uint32_t options);
  int32_t GetWallpaperObjectName(char* name) const;
  int32_t SetWallpaperObjectName(const char* name);
  const desk::Picture* GetWallpaperBitmap() const { return wallpaper_.bitmap; }
  const desk::Picture* SetWallpaperBitmap(const desk::Picture* bitmap, ZSIZE tile);

 protected:
  virtual tagTAV* Infobase() const = 0;  // null if no page is shown
  // Called when the font, the zoom or the desktop's style has changed. The whole window is repainted
  // afterward.
  virtual void OnMeasuresChanged() {}

  // Returns the font that the host has set, or else the desktop's default font, scaled to this zoom.
  desk::Font GetFont(int32_t zoom) const;
  const Wallpaper& GetWallpaper() const { return wallpaper_; }
  // Replaces the wallpaper with the picture that this property of the infobase refers to. If there is no such
  // picture, the window has no wallpaper.
  void LoadWallpaper(const char* property);
  // Returns the color for text that normally has this system color. On wallpaper and on paper, text is always
  // black, regardless of the color scheme.
  ZCOLOR GetTextColor(ZDC surface, desk::SystemColor color) const;

 private:
  void UpdateMeasures();

  std::optional<desk::Font> font_;
  int32_t zoom_ = 100;
  WheelCounter zoomWheel_;
  Wallpaper wallpaper_;
};

}  // namespace controls
