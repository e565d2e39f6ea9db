/*
 * Keeps the font, zoom and wallpaper of a window and follows each change with a repaint. Changes
 * to the font, zoom or system colors go through UpdateMeasures, which lets the derived class
 * adjust its layout before the window is invalidated; wallpaper changes only invalidate.
 */
#include "controls/navigation/navigation_window_base.h"

#include <algorithm>
#include <utility>

#include "platform/desk/drawing.h"

namespace controls {
namespace {

constexpr int32_t kPercentPerNotch = 10;

}  // namespace

intptr_t NavigationWindowBase::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  if (message == desk::WM_SETFONT) {
    // The font is copied out of the message; a zero wparam drops the copy, and GetFont falls back
    // to the default.
    font_ = wparam ? std::optional(*reinterpret_cast<const desk::Font*>(wparam)) : std::nullopt;
  }
  if (message == desk::WM_SETFONT || message == desk::WM_SYSCOLORCHANGE) {
    const intptr_t result = desk::Wnd_CallDefault(Window(), message, wparam, lparam);
    UpdateMeasures();  // must follow Wnd_CallDefault, which passes the font to the header of the hit list
    return result;
  }
  if (message == desk::WM_MOUSEWHEEL && (wparam & desk::MK_CONTROL)) {
    // The lower limit of 1 matters for fast turns: at 5 percent, a change of -10 would otherwise
    // request -5.
    SetZoom(std::max(zoom_ + zoomWheel_.CountSteps(wparam, kPercentPerNotch), 1));
    return 0;
  }
  return desk::Wnd_CallDefault(Window(), message, wparam, lparam);
}

void NavigationWindowBase::SetZoom(int32_t percent) {
  // Compares normalized values, so a request that normalizes to the current zoom costs no new
  // layout.
  if (std::exchange(zoom_, NormalizeZoom(percent)) != NormalizeZoom(percent)) UpdateMeasures();
}

void NavigationWindowBase::UpdateMeasures() {
  OnMeasuresChanged();
  desk::Wnd_Invalidate(Window());
}

desk::Font NavigationWindowBase::GetFont(int32_t zoom) const {
  const desk::Font font = font_ ? *font_ : desk::Font();
  // Scaling starts from the unzoomed size every time, so repeated zooming accumulates no rounding
  // errors.
  return font.WithSize(font.Size() * zoom / 100);
}

ZCOLOR NavigationWindowBase::GetTextColor(ZDC surface, desk::SystemColor color) const {
  return wallpaper_ || desk::Draw_IsPrinter(surface) ? desk::kBlack : desk::Style_Color(surface, color);
}

void NavigationWindowBase::LoadWallpaper(const char* property) {
  // Freed before the check for an infobase, so that the previous picture does not outlive its
  // page.
  Wallpaper_Free(&wallpaper_);
  if (Infobase()) Wallpaper_LoadFromProperty(Infobase(), property, &wallpaper_);
  desk::Wnd_Invalidate(Window());
}

uint32_t NavigationWindowBase::SetWallpaperOptions(uint32_t options) {
  desk::Wnd_Invalidate(Window());
  return std::exchange(wallpaper_.options, options);
}

int32_t NavigationWindowBase::GetWallpaperObjectName(char* name) const {
  return Wallpaper_GetObjectName(Infobase(), wallpaper_, name);
}

int32_t NavigationWindowBase::SetWallpaperObjectName(const char* name) {
  desk::Wnd_Invalidate(Window());
  return Wallpaper_SetObjectName(Infobase(), name, &wallpaper_);
}

const desk::Picture* NavigationWindowBase::SetWallpaperBitmap(const desk::Picture* bitmap, ZSIZE tile) {
  desk::Wnd_Invalidate(Window());
  return Wallpaper_SetBitmap(bitmap, tile, &wallpaper_);
}

}  // namespace controls
