// What contents, hit list and reference strip share: a font at a zoom, and a wallpaper from their page's
// infobase.
#pragma once

#include "controls/frame/control.h"
#include "controls/frame/wallpaper.h"
#include "platform/desk/font.h"

namespace controls {

class PageWindow : public Control {
 public:
  using Control::Control;

  // Deals with the font, and with the wheel when Ctrl is held.
  intptr_t Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  int32_t Zoom() const { return zoom_; }
  void SetZoom(int32_t percent);

  // As the exported functions of these names.
  uint32_t GetWallpaperOptions() const { return wallpaper_.options; }
  uint32_t SetWallpaperOptions(uint32_t options);
  int32_t GetWallpaperObjectName(char* name) const;
  int32_t SetWallpaperObjectName(const char* name);
  const desk::Picture* GetWallpaperBitmap() const { return wallpaper_.bitmap; }
  const desk::Picture* SetWallpaperBitmap(const desk::Picture* bitmap, ZSIZE tile);

 protected:
  virtual tagTAV* Infobase() const = 0;  // null without a page
  // Font, zoom or style are others now. All is repainted afterwards.
  virtual void OnMeasuresChanged() {}

  // The host's font, or else the desktop's, at a zoom.
  desk::Font GetFont(int32_t zoom) const;
  const Wallpaper& GetWallpaper() const { return wallpaper_; }
  // Drops the wallpaper, and takes the one that the infobase names in a property.
  void LoadWallpaper(const char* property);
  // Black on wallpaper and on paper, whatever the palette.
  ZCOLOR GetTextColor(ZDC surface, desk::SystemColor color) const;

 private:
  void UpdateMeasures();

  std::optional<desk::Font> font_;
  int32_t zoom_ = 100;
  WheelCounter zoomWheel_;
  Wallpaper wallpaper_;
};

}  // namespace controls
