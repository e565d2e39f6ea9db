// The object pane, class "Brixa Object": one object of an infobase by itself, zoomed or fitted to the window.
// It scrolls with bars of its own (WS_HSCROLL, WS_VSCROLL) or the host's. See controls/zrctrl.h for what all
// functions have in common.
#pragma once

#include "controls/zrctrl.h"
#include "uikit/base/obj.h"

inline constexpr char kObjectClass[] = "Brixa Object";

enum : uint32_t {
  OBJECT_EVENT_SETFOCUS = 1,
  OBJECT_EVENT_KILLFOCUS = 2,
  // The button went up: 0, the mouse's key flags. Where the object has a link it is told when the button goes
  // down: const tagOBJLINK* in the window, the key flags.
  OBJECT_EVENT_CLICK = 3,
  OBJECT_EVENT_ACTIVATE = 4,   // a double click, as above; or Enter: 0, the high word of the key's lparam
  OBJECT_EVENT_HRANGE = 5,     // 0, the object's width in pixels less 1: the range includes the page
  OBJECT_EVENT_HPAGE = 6,      // the window's width
  OBJECT_EVENT_HPOSITION = 7,  // the position
  OBJECT_EVENT_VRANGE = 8,
  OBJECT_EVENT_VPAGE = 9,
  OBJECT_EVENT_VPOSITION = 10,
};

// Null: none. A new handler hears ranges, pages and positions at once.
ZRCTRL_EXPORT void Object_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
ZRCTRL_EXPORT void Object_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// 1 for a live window of this class.
ZRCTRL_EXPORT int32_t Object_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void Object_Dump(ZWND window);

// Either may be null: the window is then empty, as it is when the object cannot be loaded.
ZRCTRL_EXPORT int32_t Object_SetInfobase(ZWND window, tagTAV* infobase, const tagTAVID* object);
ZRCTRL_EXPORT tagTAV* Object_GetInfobase(ZWND window);
ZRCTRL_EXPORT int32_t Object_SetObjectID(ZWND window, const tagTAVID* object);
ZRCTRL_EXPORT void Object_GetObjectID(ZWND window, tagTAVID* object);
// Its natural size, in pixels.
ZRCTRL_EXPORT void Object_GetObjectSize(ZWND window, int32_t* width, int32_t* height);

// While it is on, the zoom only waits. Getting answers -1 or 0.
ZRCTRL_EXPORT void Object_SetFitWindow(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Object_GetFitWindow(ZWND window);
// Percent, at first 100.
ZRCTRL_EXPORT void Object_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t Object_GetZoom(ZWND window);
// For a host with scroll bars of its own: a desk::SB_ code and the thumb's position.
ZRCTRL_EXPORT void Object_HScroll(ZWND window, uint32_t code, int32_t position);
ZRCTRL_EXPORT void Object_VScroll(ZWND window, uint32_t code, int32_t position);
ZRCTRL_EXPORT void Object_SetPalette(ZWND window, void* palette);

// These ask the object's handler; without an object they answer 0. Verbs are numbered as they are listed.
ZRCTRL_EXPORT int32_t Object_ExecuteVerb(ZWND window, int32_t verb);
ZRCTRL_EXPORT int32_t Object_EnumVerbsA(ZWND window, ObjVerbProc proc, void* user);
ZRCTRL_EXPORT int32_t Object_AddPages(ZWND window, ObjPageProc proc, void* user);

ZRCTRL_EXPORT void Object_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins);
ZRCTRL_EXPORT void Object_GetPageMargins(ZWND window, tagPAGEMARGINS* margins);
// One page, with the infobase's header and footer. The object has its natural size unless it is too large or
// fits the window. When `progress`, which may be null, answers 0, the page stays open for the host to abort.
ZRCTRL_EXPORT int32_t Object_Print(ZWND window, ZDC printer, uint32_t pageNumber, PRINTPROGRESSPROC progress,
                                   void* user);
