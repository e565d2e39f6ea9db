// The interface between windows that show an infobase and object handlers. An object handler is a library
// that displays, imports and exports one class of objects, such as pictures. It exports only those of the
// functions below that it supports. For each function Obj_X, there is a type Obj_X_Func, which is needed to
// look up the function in the loaded library.
//
// To install a handler, copy it to the folder that contains tavmgr4.so. The name of its file must be in
// lowercase. Then add a line with its class and its file to settings/machine.txt in this folder, with "_" for
// each blank in the name of the class:
//
//   Software/Brixa/4/Object_Handlers/Star_Map = starmap.so
//
// If users should be able to load files as objects of this class, add another line with the name of the file
// type and its extensions:
//
//   Software/Brixa/4/Object_Handlers/Star_Map/Import/STAR/*Extensions = STR STAR
//
// Link the handler with tavmgr4.so, and with desk.so if it displays objects.
//
// Unless noted otherwise, functions return 0 or an error code; Obj_GetErrorA then returns the message. Sizes
// are in twips (1/1440 inch). A handler may be used from only one thread.
#pragma once

#include <cstdint>

#include "manager/tav.h"
#include "platform/desk/types.h"

#define OBJ_API __attribute__((visibility("default")))

constexpr char kObjectHandlersKey[] = "Software\\Brixa\\4\\Object Handlers";
constexpr char kHandlerObjectsClass[] =
    "Brixa Objects";                        // class under which handlers store their objects in the infobase
constexpr char kHandlerProperty[] = "HND";  // property of an object: class of its handler, zero-terminated
constexpr char kSizeProperty[] = "SZE";     // natural width and height, 16 bits each
constexpr char kOriginalFileProperty[] = "OFN";  // name of the file from which the object was imported
constexpr uint32_t kObjInterfaceVersion = 1024;
// Returned by Obj_StoreToFileA if the file can't be written, for example because the disk is full.
constexpr int32_t kObjFileNotWritten = 100;
// Returned if a picture can't be displayed because it has too many pixels.
constexpr int32_t kObjTooManyPixels = 101;

struct tagOBJECT;  // a loaded object; its contents are known only to its handler

// Notifications from an object to the window that shows it. `first` and `second` are the parameters of
// `tagCLIENT::proc` below.
enum {
  OBJ_CLIENT_ACTIVE = 1,  // `first` is nonzero if the object became active, and 0 if it became inactive
  OBJ_CLIENT_CHANGED = 2,
  OBJ_CLIENT_REPAINT = 3,
  // `first` is a const tagOBJLINK* or null, and `second` is the state of the mouse buttons and modifier keys
  OBJ_CLIENT_LINK_CLICKED = 5,
  OBJ_CLIENT_LINK_DOUBLE_CLICKED = 6,
};

// A linked region of a hypergraphic (a picture with regions that are links).
struct tagOBJLINK {
  const tagTAVLINKA* link;
  ZRECT rect;  // relative to the object's top left corner
};

// Receives an object's notifications. The caller owns this structure, and must keep it until all objects that
// were loaded with it have been destroyed. By default, `proc` ignores notifications and returns 0.
struct tagCLIENT {
  intptr_t (*proc)(tagCLIENT* client, uint32_t code, uintptr_t first, uintptr_t second) =
      [](tagCLIENT*, uint32_t, uintptr_t, uintptr_t) -> intptr_t { return 0; };
  void* user = nullptr;
};

extern "C" {

using ObjVerbProc = void (*)(void* user, const char* verb);
using ObjPageProc = int32_t (*)(void* page, void* user);
using ObjProgressProc = int32_t (*)(void* user, uint32_t percent);  // returns 0 to cancel

// Calls are counted: each successful Obj_Start needs an Obj_Stop. Obj_Start fails if `version` is lower than
// kObjInterfaceVersion.
using Obj_Start_Func = int32_t(uint32_t version);
using Obj_Stop_Func = void();
// The returned message is valid until the next error.
using Obj_GetErrorA_Func = const char*();

// ---- Displaying objects. The `surface` parameters may be null, except in Obj_Paint. ----

using Obj_Load_Func = int32_t(tagCLIENT* client, tagTAV* infobase, const tagTAVID* id, ZDC surface,
                              tagOBJECT** object);
using Obj_Save_Func = int32_t(tagOBJECT* object);
using Obj_Destroy_Func = void(tagOBJECT* object);
// Creates an object from the clipboard. If `format` is 0, the handler chooses a format that it supports. If
// `embed` is nonzero, the object contains a copy of the data, otherwise a link to it.
using Obj_CreateFromClipboard_Func = int32_t(tagCLIENT* client, tagTAV* infobase, tagTAVID* id,
                                             uint32_t format, int32_t embed, ZDC surface, tagOBJECT** object);
using Obj_CopyToClipboard_Func = int32_t(tagOBJECT* object);
// Returns nonzero if the handler can create an object from data in this clipboard format.
using Obj_IsClipboardFormatSupported_Func = int32_t(uint32_t format, int32_t embed);
// Obj_GetSize returns the object's natural size. Obj_SetSize sets the size at which it is displayed.
using Obj_GetSize_Func = int32_t(tagOBJECT* object, int32_t* width, int32_t* height);
using Obj_SetSize_Func = int32_t(tagOBJECT* object, int32_t width, int32_t height);
// Paints the object with its top left corner at (x, y). `area` is the rectangle that the object covers on the
// surface. `printer` is null when painting on the screen. The caller has already painted the background,
// which remains visible through transparent parts of the object. To paint, link the handler with desk.so, and
// use the functions in platform/desk/drawing.h.
using Obj_Paint_Func = int32_t(tagOBJECT* object, ZDC surface, int32_t x, int32_t y, const ZRECT* area,
                               ZDC printer);
// Objects don't use palettes: Obj_GetPalette returns a null handle, and Obj_SetPalette does nothing.
using Obj_GetPalette_Func = int32_t(tagOBJECT* object, void** palette);
using Obj_SetPalette_Func = void(tagOBJECT* object, void* palette);
// Passes a mouse message to the object. `window` shows the object at (x, y). Returns nonzero if the object
// has handled the message.
using Obj_EventHandler_Func = intptr_t(tagOBJECT* object, ZWND window, int32_t x, int32_t y, uint32_t message,
                                       uintptr_t wparam, intptr_t lparam);
using Obj_ExecuteVerb_Func = int32_t(tagOBJECT* object, ZWND window, int32_t x, int32_t y, int32_t verb);
using Obj_EnumVerbsA_Func = int32_t(tagOBJECT* object, ObjVerbProc proc, void* user);
using Obj_AddPages_Func = int32_t(tagOBJECT* object, ObjPageProc proc, void* user);

// ---- Files and data. A handler doesn't export functions that it doesn't support. ----

// Imports a file as a new object of the class kHandlerObjectsClass. The handler must also write the property
// kHandlerProperty of this object; otherwise, the object isn't displayed. If the import fails, no object is
// created. If `name` is null, the path becomes the name of the object. `wanted` is the ID that the new object
// should get; it and `progress` may be null.
using Obj_LoadFromFileA_Func = int32_t(tagTAV* infobase, const char* name, const tagTAVID* wanted,
                                       const char* reserved, const char* path, ObjProgressProc progress,
                                       void* user);
// Exports an object to a file. If `type` is null, the file has the class's own format; otherwise `type` names
// a graphics filter, such as "GIF".
using Obj_StoreToFileA_Func = int32_t(tagTAV* infobase, const tagTAVID* id, const char* type,
                                      const char* path, ObjProgressProc progress, void* user);
// Exports an object to a file that will be part of a word processor document. The handler chooses the format:
// JPEG, PNG, WMF or EMF. Many cameras store the pixels of a photo sideways, together with a note (Exif) that
// it must be rotated. Word processors ignore this note, so the exported photo must be upright.
using Obj_StoreForDocumentA_Func = int32_t(tagTAV* infobase, const tagTAVID* id, const char* path);
// Looks for the object's MIME type in `types`, a list of strings that ends with an empty string. `found`
// receives a pointer to the matching string, or to the empty one at the end if none matches.
using Obj_QueryMimeType_Func = int32_t(tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT* stream,
                                       const char* types, const char** found);
using Obj_GetImageDataSize_Func = int32_t(tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT* stream,
                                          const char* reserved, uint32_t* size);
using Obj_GetImageData_Func = int32_t(tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT* stream,
                                      const char* reserved, void* buffer, uint32_t size);

OBJ_API Obj_Start_Func Obj_Start;
OBJ_API Obj_Stop_Func Obj_Stop;
OBJ_API Obj_GetErrorA_Func Obj_GetErrorA;
OBJ_API Obj_Load_Func Obj_Load;
OBJ_API Obj_Save_Func Obj_Save;
OBJ_API Obj_Destroy_Func Obj_Destroy;
OBJ_API Obj_CreateFromClipboard_Func Obj_CreateFromClipboard;
OBJ_API Obj_CopyToClipboard_Func Obj_CopyToClipboard;
OBJ_API Obj_IsClipboardFormatSupported_Func Obj_IsClipboardFormatSupported;
OBJ_API Obj_GetSize_Func Obj_GetSize;
OBJ_API Obj_SetSize_Func Obj_SetSize;
OBJ_API Obj_Paint_Func Obj_Paint;
OBJ_API Obj_GetPalette_Func Obj_GetPalette;
OBJ_API Obj_SetPalette_Func Obj_SetPalette;
OBJ_API Obj_EventHandler_Func Obj_EventHandler;
OBJ_API Obj_ExecuteVerb_Func Obj_ExecuteVerb;
OBJ_API Obj_EnumVerbsA_Func Obj_EnumVerbsA;
OBJ_API Obj_AddPages_Func Obj_AddPages;
OBJ_API Obj_LoadFromFileA_Func Obj_LoadFromFileA;
OBJ_API Obj_StoreToFileA_Func Obj_StoreToFileA;
OBJ_API Obj_StoreForDocumentA_Func Obj_StoreForDocumentA;
OBJ_API Obj_QueryMimeType_Func Obj_QueryMimeType;
OBJ_API Obj_GetImageDataSize_Func Obj_GetImageDataSize;
OBJ_API Obj_GetImageData_Func Obj_GetImageData;

}  // extern "C"
