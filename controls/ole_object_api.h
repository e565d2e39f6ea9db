// The handler for embedded objects (class "Ole"), which is part of this library. No program on this system
// can edit such objects, so they are displayed as the pictures that were stored with them. Only packages,
// which are wrapped files, can be created and opened. Displaying an object never starts a program, opens a
// file or changes any data.
//
// The functions work like those with corresponding names in uikit/base/obj.h, but have their own error text.
#pragma once

#include "controls/controls_library_startup.h"
#include "controls/ole_object_insertion_options.h"
#include "uikit/base/obj.h"

// Stores a file as a package and loads it. The name of the package is "OLE" followed by a free number. If the
// call fails, nothing is stored. Requests for new or linked objects always fail.
ZRCTRL_EXPORT int32_t Ole_Create(ZWND parent, tagCLIENT* client, tagTAV* infobase,
                                 const tagOLEREQUEST* request, tagTAVID* id, tagOBJECT** object);
// Links can't be updated on this system, so this always returns 0 and sets the error text.
ZRCTRL_EXPORT int32_t Ole_UpdateLinks(ZWND parent, tagTAV* infobase, const tagTAVID* selected);

// Deletes the temporary copies of files that were opened from the infobase. Call this before closing the
// infobase.
ZRCTRL_EXPORT void Ole_DeleteTemporaryCopies(tagTAV* infobase);

ZRCTRL_EXPORT Obj_Start_Func Ole_Start;
ZRCTRL_EXPORT Obj_Stop_Func Ole_Stop;
ZRCTRL_EXPORT Obj_GetErrorA_Func Ole_GetError;
ZRCTRL_EXPORT Obj_Load_Func Ole_Load;
ZRCTRL_EXPORT Obj_Save_Func Ole_Save;
ZRCTRL_EXPORT Obj_Destroy_Func Ole_Destroy;
// Objects can't be created from the clipboard. Copying an object copies only its picture.
ZRCTRL_EXPORT Obj_CreateFromClipboard_Func Ole_CreateFromClipboard;
ZRCTRL_EXPORT Obj_IsClipboardFormatSupported_Func Ole_IsClipboardFormatSupported;
ZRCTRL_EXPORT Obj_CopyToClipboard_Func Ole_CopyToClipboard;
ZRCTRL_EXPORT Obj_GetSize_Func Ole_GetSize;
ZRCTRL_EXPORT Obj_SetSize_Func Ole_SetSize;
ZRCTRL_EXPORT Obj_Paint_Func Ole_Paint;
ZRCTRL_EXPORT Obj_EventHandler_Func Ole_EventHandler;
// A package has one verb, which lets the user open its file or save a copy (ZrCtrl_OpenStoredFile).
ZRCTRL_EXPORT Obj_ExecuteVerb_Func Ole_ExecuteVerb;
ZRCTRL_EXPORT Obj_EnumVerbsA_Func Ole_EnumVerbsA;
ZRCTRL_EXPORT Obj_AddPages_Func Ole_AddPages;
