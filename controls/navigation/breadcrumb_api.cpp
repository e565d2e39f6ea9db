/*
 * Offers the reference strip as plain functions that take a window handle. Most of them wrap a
 * single method call in a lambda and let CallControl or GetFromControl run it on the window's
 * BreadcrumbWindow.
 */
#include "controls/navigation/breadcrumb_window.h"

using controls::CallControl;
using controls::GetFromControl;
using Reference = controls::BreadcrumbWindow;

void Reference_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user) {
  CallControl<Reference>(window, [&](Reference& r) { r.SetEventHandler(proc, user); });
}

void* Reference_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user) {
  return GetFromControl<Reference>(window, [&](Reference& r) { return r.GetEventHandler(proc, user); });
}

// Reports success for every window without looking at it.
int32_t Reference_Validate(ZWND) {
  return 1;
}

void Reference_Dump(ZWND) {}

// A null page detaches the strip from its current one. The method itself returns nothing, so the
// result comes from CallControl.
int32_t Reference_SetBinderPage(ZWND window, tagTAVPAGE* page) {
  return CallControl<Reference>(window, [&](Reference& r) { r.SetBinderPage(page); });
}

tagTAVPAGE* Reference_GetBinderPage(ZWND window) {
  return GetFromControl<Reference>(window, [&](Reference& r) { return r.GetBinderPage(); });
}

// The record must not be null, because it is dereferenced. The control keeps a copy, and the
// headings follow at the next call of Reference_Idle.
void Reference_SetRecordID(ZWND window, const tagTAVID* record) {
  CallControl<Reference>(window, [&](Reference& r) { r.SetRecordID(*record); });
}

// Has to be called repeatedly, because the control looks up its headings only here. The second
// argument is ignored, and the result is 0 even if the call fails.
int32_t Reference_Idle(ZWND window, int32_t) {
  CallControl<Reference>(window, [](Reference& r) { r.Idle(); });
  return 0;
}

// Returns the zoom that is read back from the control, rather than repeating the argument.
int32_t Reference_SetZoom(ZWND window, int32_t percent) {
  CallControl<Reference>(window, [&](Reference& r) { r.SetZoom(percent); });
  return Reference_GetZoom(window);
}

void Reference_SetMargin(ZWND window, int32_t margin) {
  CallControl<Reference>(window, [&](Reference& r) { r.SetMargin(margin); });
}

int32_t Reference_GetMargin(ZWND window) {
  return GetFromControl<Reference>(window, [&](Reference& r) { return r.GetMargin(); });
}

int32_t Reference_GetZoom(ZWND window) {
  return GetFromControl<Reference>(window, [&](Reference& r) { return r.Zoom(); });
}

// The palette itself is ignored; the call only causes a repaint.
void Reference_SetPalette(ZWND window, void*) {
  desk::Wnd_Invalidate(window);
}

int32_t Reference_SetWallpaperObjectNameA(ZWND window, const char* name) {
  return CallControl<Reference>(window, [&](Reference& r) { return r.SetWallpaperObjectName(name); });
}

int32_t Reference_GetWallpaperObjectNameA(ZWND window, char* name) {
  return CallControl<Reference>(window, [&](Reference& r) { return r.GetWallpaperObjectName(name); });
}

const desk::Picture* Reference_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap, int32_t width,
                                                  int32_t height) {
  return GetFromControl<Reference>(window, [&](Reference& r) {
    return r.SetWallpaperBitmap(bitmap, {width, height});
  });
}

const desk::Picture* Reference_GetWallpaperBitmap(ZWND window) {
  return GetFromControl<Reference>(window, [&](Reference& r) { return r.GetWallpaperBitmap(); });
}
