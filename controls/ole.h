// The library's own object handler, for embedded objects (class "Ole"). No program that serves them exists
// here: an object shows the picture that was stored with it, and only a package, which is a wrapped file, can
// be made and opened. Showing an object runs nothing, opens no path and changes no byte.
//
// The functions are as their namesakes in uikit/base/obj.h, and have an error text of their own.
#pragma once

#include "controls/ole_request.h"
#include "controls/zrctrl.h"
#include "uikit/base/obj.h"

// Stores the file as a package named "OLE" and a free number, whole or not at all, and loads it.
// New and linked objects fail.
ZRCTRL_EXPORT int32_t Ole_Create(ZWND parent, tagCLIENT* client, tagTAV* infobase,
                                 const tagOLEREQUEST* request, tagTAVID* id, tagOBJECT** object);
// Links cannot be edited here: answers 0, with an error text.
ZRCTRL_EXPORT int32_t Ole_UpdateLinks(ZWND parent, tagTAV* infobase, const tagTAVID* selected);

// Deletes the copies of files that were opened out of the infobase. Who closes it calls this first.
ZRCTRL_EXPORT void Ole_DeleteOpenedFiles(tagTAV* infobase);

ZRCTRL_EXPORT Obj_Start_Func Ole_Start;
ZRCTRL_EXPORT Obj_Stop_Func Ole_Stop;
ZRCTRL_EXPORT Obj_GetErrorA_Func Ole_GetError;
ZRCTRL_EXPORT Obj_Load_Func Ole_Load;
ZRCTRL_EXPORT Obj_Save_Func Ole_Save;
ZRCTRL_EXPORT Obj_Destroy_Func Ole_Destroy;
// Nothing is made from the clipboard. A copy is the object's picture.
ZRCTRL_EXPORT Obj_CreateFromClipboard_Func Ole_CreateFromClipboard;
ZRCTRL_EXPORT Obj_IsClipboardFormatSupported_Func Ole_IsClipboardFormatSupported;
ZRCTRL_EXPORT Obj_CopyToClipboard_Func Ole_CopyToClipboard;
ZRCTRL_EXPORT Obj_GetSize_Func Ole_GetSize;
ZRCTRL_EXPORT Obj_SetSize_Func Ole_SetSize;
ZRCTRL_EXPORT Obj_Paint_Func Ole_Paint;
ZRCTRL_EXPORT Obj_EventHandler_Func Ole_EventHandler;
// A package has one verb, which lets the user open or save its file (ZrCtrl_OpenFile).
ZRCTRL_EXPORT Obj_ExecuteVerb_Func Ole_ExecuteVerb;
ZRCTRL_EXPORT Obj_EnumVerbsA_Func Ole_EnumVerbsA;
ZRCTRL_EXPORT Obj_AddPages_Func Ole_AddPages;
