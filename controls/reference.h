// The reference strip, class "Brixa Reference": the headings above one record, from the top level down. When
// the window is too low, the upper ones are cut off. See controls/zrctrl.h for what all functions have in
// common.
#pragma once

#include "controls/zrctrl.h"

inline constexpr char kReferenceClass[] = "Brixa Reference";

// Both bring the const tagTAVID* of the heading and the mouse's key flags.
enum : uint32_t {
  REFERENCE_EVENT_CLICK = 1,  // the button went up
  REFERENCE_EVENT_DOUBLECLICK = 2,
};

// Null: none. Getting returns the user's value too.
ZRCTRL_EXPORT void Reference_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
ZRCTRL_EXPORT void* Reference_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// Always 1.
ZRCTRL_EXPORT int32_t Reference_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void Reference_Dump(ZWND window);

// Any page of the infobase, or null. The strip is empty until it is told a record.
ZRCTRL_EXPORT int32_t Reference_SetBinderPage(ZWND window, tagTAVPAGE* page);
ZRCTRL_EXPORT tagTAVPAGE* Reference_GetBinderPage(ZWND window);
// Only notes the record: its headings are looked up by the next Reference_Idle.
ZRCTRL_EXPORT void Reference_SetRecordID(ZWND window, const tagTAVID* record);
// Answers 0: no work remains. A record that is gone empties the strip.
ZRCTRL_EXPORT int32_t Reference_Idle(ZWND window, int32_t unused);

// 10 to 500 percent; 0 means 120. Both return the zoom.
ZRCTRL_EXPORT int32_t Reference_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t Reference_GetZoom(ZWND window);
// Pixels before the first heading.
ZRCTRL_EXPORT void Reference_SetMargin(ZWND window, int32_t margin);
ZRCTRL_EXPORT int32_t Reference_GetMargin(ZWND window);

// These are as their namesakes in controls/contents.h.
ZRCTRL_EXPORT void Reference_SetPalette(ZWND window, void* palette);
ZRCTRL_EXPORT int32_t Reference_SetWallpaperObjectNameA(ZWND window, const char* name);
ZRCTRL_EXPORT int32_t Reference_GetWallpaperObjectNameA(ZWND window, char* name);
ZRCTRL_EXPORT const desk::Picture* Reference_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap,
                                                                int32_t width, int32_t height);
ZRCTRL_EXPORT const desk::Picture* Reference_GetWallpaperBitmap(ZWND window);
