// The reference strip (class "Brixa Reference") shows the headings above one record, starting with the top
// level. If the window isn't tall enough, the upper headings are cut off. controls/controls_library_startup.h
// describes rules that apply to all functions.
#pragma once

#include "controls/controls_library_startup.h"

inline constexpr char kReferenceClass[] = "Brixa Reference";

// The two values of each notification are the heading (const tagTAVID*) and MK_ flags.
enum : uint32_t {
  REFERENCE_EVENT_CLICK = 1,  // mouse button released
  REFERENCE_EVENT_DOUBLECLICK = 2,
};

// `proc` can be null. The getter copies the handler to `proc` and its user value to `user`, and also returns
// the user value.
ZRCTRL_EXPORT void Reference_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
ZRCTRL_EXPORT void* Reference_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// Always returns 1.
ZRCTRL_EXPORT int32_t Reference_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void Reference_Dump(ZWND window);

// Sets the page from which the headings are read. This can be any page of the infobase, or null. The strip
// remains empty until a record is set.
ZRCTRL_EXPORT int32_t Reference_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* Reference_GetBinderPage(ZWND window);
// Only stores the ID. The next `Reference_Idle` looks up the headings.
ZRCTRL_EXPORT void Reference_SetRecordID(ZWND window, const tagTAVID* record);
// Call this when the host is idle. It updates the headings. If the record no longer exists, the strip becomes
// empty. Always returns 0, which means that no work remains.
ZRCTRL_EXPORT int32_t Reference_Idle(ZWND window, int32_t unused);

// The zoom ranges from 10 to 500 percent. 0 selects the default, which is 120. The setter returns the new
// zoom.
ZRCTRL_EXPORT int32_t Reference_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t Reference_GetZoom(ZWND window);
// Sets the space to the left of the top heading, in pixels.
ZRCTRL_EXPORT void Reference_SetMargin(ZWND window, int32_t margin);
ZRCTRL_EXPORT int32_t Reference_GetMargin(ZWND window);

// These functions work like those with corresponding names in controls/contents.h.
ZRCTRL_EXPORT void Reference_SetPalette(ZWND window, void* palette);
ZRCTRL_EXPORT int32_t Reference_SetWallpaperObjectNameA(ZWND window, const char* name);
ZRCTRL_EXPORT int32_t Reference_GetWallpaperObjectNameA(ZWND window, char* name);
ZRCTRL_EXPORT const desk::Picture* Reference_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap,
                                                                int32_t width, int32_t height);
ZRCTRL_EXPORT const desk::Picture* Reference_GetWallpaperBitmap(ZWND window);
