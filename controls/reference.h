// The reference strip (class "Brixa Reference") shows the headings above one record, starting with the top
// level. If the window isn't high enough, the upper headings are cut off. controls/zrctrl.h describes what
// applies to all functions.
#pragma once

#include "controls/zrctrl.h"

inline constexpr char kReferenceClass[] = "Brixa Reference";

// The values of both notifications are the heading (const tagTAVID*) and the key flags of the mouse.
enum : uint32_t {
  REFERENCE_EVENT_CLICK = 1,  // mouse button released
  REFERENCE_EVENT_DOUBLECLICK = 2,
};

// `proc` can be null. The getter returns the user value, and also stores it in `user`.
ZRCTRL_EXPORT void Reference_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
ZRCTRL_EXPORT void* Reference_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// Always returns 1.
ZRCTRL_EXPORT int32_t Reference_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void Reference_Dump(ZWND window);

// Sets any page of the infobase, or null. The strip remains empty until a record is set.
ZRCTRL_EXPORT int32_t Reference_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* Reference_GetBinderPage(ZWND window);
// Only stores the ID. The next `Reference_Idle` looks up the headings.
ZRCTRL_EXPORT void Reference_SetRecordID(ZWND window, const tagTAVID* record);
// Updates the headings. If the record no longer exists, the strip becomes empty. Always returns 0, because no
// work remains.
ZRCTRL_EXPORT int32_t Reference_Idle(ZWND window, int32_t unused);

// The zoom ranges from 10 to 500 percent. 0 selects the default, which is 120. Both functions return the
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
