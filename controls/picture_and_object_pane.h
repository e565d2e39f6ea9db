// The object pane (class "Brixa Object") shows a single object from an infobase, such as a picture. The
// object is zoomed, or fitted to the window. The window can have its own scroll bars (WS_HSCROLL, WS_VSCROLL)
// or use those of the host. controls/controls_library_startup.h describes rules that apply to all functions.
#pragma once

#include "controls/controls_library_startup.h"
#include "uikit/base/obj.h"

inline constexpr char kObjectClass[] = "Brixa Object";

// Notifications for the event handler (CONTROLEVENTPROC). The comments describe its parameters `first` and
// `second`.
enum : uint32_t {
  OBJECT_EVENT_SETFOCUS = 1,
  OBJECT_EVENT_KILLFOCUS = 2,
  // 0, MK_ flags; sent when the mouse button is released. For a click on a link: const tagOBJLINK* with the
  // link's position in the window, MK_ flags; sent when the button is pressed.
  OBJECT_EVENT_CLICK = 3,
  OBJECT_EVENT_ACTIVATE = 4,  // double click: as for a click; Enter: 0, high word of the key's `lparam`
  // Scroll range: 0, width of the object in pixels minus 1. The range includes the page size, so the object
  // can't be scrolled to the end of the range.
  OBJECT_EVENT_HRANGE = 5,
  OBJECT_EVENT_HPAGE = 6,      // width of the window
  OBJECT_EVENT_HPOSITION = 7,  // position of the scroll bar
  OBJECT_EVENT_VRANGE = 8,
  OBJECT_EVENT_VPAGE = 9,
  OBJECT_EVENT_VPOSITION = 10,
};

// `proc` can be null. A new handler is immediately notified of all ranges, page sizes and positions.
ZRCTRL_EXPORT void Object_SetEventHandler(ZWND window, CONTROLEVENTPROC proc, void* user);
ZRCTRL_EXPORT void Object_GetEventHandler(ZWND window, CONTROLEVENTPROC* proc, void** user);
// Returns 1 if `window` is an existing object pane, otherwise 0.
ZRCTRL_EXPORT int32_t Object_Validate(ZWND window);
// Does nothing.
ZRCTRL_EXPORT void Object_Dump(ZWND window);

// Shows an object from the infobase. If one of the pointers is null, or if the object can't be loaded, the
// window becomes empty.
ZRCTRL_EXPORT int32_t Object_SetInfobase(ZWND window, tagTAV* infobase, const tagTAVID* object);
ZRCTRL_EXPORT tagTAV* Object_GetInfobase(ZWND window);
ZRCTRL_EXPORT int32_t Object_SetObjectID(ZWND window, const tagTAVID* object);
ZRCTRL_EXPORT void Object_GetObjectID(ZWND window, tagTAVID* object);
// Returns the natural size of the object in pixels.
ZRCTRL_EXPORT void Object_GetObjectSize(ZWND window, int32_t* width, int32_t* height);

// Sets whether the object is fitted to the window. The zoom has no effect until this is turned off. The
// getter returns -1 if it is turned on, otherwise 0.
ZRCTRL_EXPORT void Object_SetFitWindow(ZWND window, int32_t on);
ZRCTRL_EXPORT int32_t Object_GetFitWindow(ZWND window);
// Sets the zoom in percent. The default is 100.
ZRCTRL_EXPORT void Object_SetZoom(ZWND window, int32_t percent);
ZRCTRL_EXPORT int32_t Object_GetZoom(ZWND window);
// A host that has its own scroll bars calls these functions when the user scrolls. The parameters are a
// desk::SB_ code and the position of the thumb.
ZRCTRL_EXPORT void Object_HScroll(ZWND window, uint32_t scrollCode, int32_t position);
ZRCTRL_EXPORT void Object_VScroll(ZWND window, uint32_t scrollCode, int32_t position);
ZRCTRL_EXPORT void Object_SetPalette(ZWND window, void* palette);

// These functions call the object's handler. Without an object, they return 0. Verbs are actions that the
// object offers, such as opening a file. They are numbered in the order in which they are listed.
ZRCTRL_EXPORT int32_t Object_ExecuteVerb(ZWND window, int32_t verb);
ZRCTRL_EXPORT int32_t Object_EnumVerbsA(ZWND window, ObjVerbProc proc, void* user);
ZRCTRL_EXPORT int32_t Object_AddPages(ZWND window, ObjPageProc proc, void* user);

ZRCTRL_EXPORT void Object_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins);
ZRCTRL_EXPORT void Object_GetPageMargins(ZWND window, tagPAGEMARGINS* margins);
// Prints the object on one page, with the header and footer of the infobase. The object is printed in its
// natural size. If it is larger than the page, or if `Object_SetFitWindow` is turned on, it is fitted to the
// page instead. If `progress`, which can be null, returns 0, the page isn't finished, and the host can abort
// the print job.
ZRCTRL_EXPORT int32_t Object_Print(ZWND window, ZDC printer, uint32_t pageNumber, PRINTPROGRESSPROC progress,
                                   void* user);
