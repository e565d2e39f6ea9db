// The interface of an object handler: the library that shows, imports and exports the objects of one class.
// It registers itself as the default value of the class's subkey of kObjectHandlersKey, and exports what it
// supports of the functions below. Every function Obj_X has a function type Obj_X_Func, to bind it with.
//
// Results are 0, or a code whose text Obj_GetErrorA has. Sizes are twips. One thread uses a handler.
#pragma once

#include <cstdint>

#include "manager/tav.h"
#include "platform/desk/types.h"

#define OBJ_API __attribute__((visibility("default")))

constexpr char kObjectHandlersKey[] = "Software\\Brixa\\4\\Object Handlers";
constexpr char kHandlerObjectsClass[] =
    "Brixa Objects";                             // the infobase's class of the objects that handlers make
constexpr char kHandlerProperty[] = "HND";       // of an object: its handler's class, with a NUL
constexpr char kSizeProperty[] = "SZE";          // its natural width and height, 16 bits each
constexpr char kOriginalFileProperty[] = "OFN";  // the name of the file that it was made from
constexpr uint32_t kObjInterfaceVersion = 1024;
// What Obj_StoreToFileA gives when its file cannot be written, as on a full disk.
constexpr int32_t kObjFileNotWritten = 100;

struct tagOBJECT;  // a loaded object; only its handler knows what it holds

// What an object tells the window that shows it.
enum {
  OBJ_CLIENT_ACTIVE = 1,  // first: nonzero when it became active, 0 when it ceased to be
  OBJ_CLIENT_CHANGED = 2,
  OBJ_CLIENT_REPAINT = 3,
  OBJ_CLIENT_LINK_CLICKED = 5,  // first: const tagOBJLINK* or null, second: the mouse's key flags
  OBJ_CLIENT_LINK_DOUBLE_CLICKED = 6,
};

// A linked region of a hypergraphic.
struct tagOBJLINK {
  const tagTAVLINKA* link;
  ZRECT rect;  // from the object's top left corner
};

// Belongs to the caller and outlives the objects loaded with it. As it is made, it answers 0 to everything.
struct tagCLIENT {
  intptr_t (*proc)(tagCLIENT* client, uint32_t code, uintptr_t first, uintptr_t second) =
      [](tagCLIENT*, uint32_t, uintptr_t, uintptr_t) -> intptr_t { return 0; };
  void* user = nullptr;
};

extern "C" {

using ObjVerbProc = void (*)(void* user, const char* verb);
using ObjPageProc = int32_t (*)(void* page, void* user);
using ObjProgressProc = int32_t (*)(void* user, uint32_t percent);  // 0 cancels

// Counted. Versions below kObjInterfaceVersion are refused.
using Obj_Start_Func = int32_t(uint32_t version);
using Obj_Stop_Func = void();
// Valid until the next failure.
using Obj_GetErrorA_Func = const char*();

// ---- Showing. The surface that these are given may be null, but for painting. ----

using Obj_Load_Func = int32_t(tagCLIENT* client, tagTAV* infobase, const tagTAVID* id, ZDC surface,
                              tagOBJECT** object);
using Obj_Save_Func = int32_t(tagOBJECT* object);
using Obj_Destroy_Func = void(tagOBJECT* object);
// Format 0 is any that the handler takes. `embed` asks for a copy; 0 asks for a link.
using Obj_CreateFromClipboard_Func = int32_t(tagCLIENT* client, tagTAV* infobase, tagTAVID* id,
                                             uint32_t format, int32_t embed, ZDC surface, tagOBJECT** object);
using Obj_CopyToClipboard_Func = int32_t(tagOBJECT* object);
// Nonzero when an object can be made from the clipboard now.
using Obj_IsClipboardFormatSupported_Func = int32_t(uint32_t format, int32_t embed);
// The natural size, and the size at which it is shown.
using Obj_GetSize_Func = int32_t(tagOBJECT* object, int32_t* width, int32_t* height);
using Obj_SetSize_Func = int32_t(tagOBJECT* object, int32_t width, int32_t height);
// With its top left corner at (x, y); `area` is what it covers there. `printer` is null for the screen. The
// caller has painted the background, which shows through transparent parts.
using Obj_Paint_Func = int32_t(tagOBJECT* object, ZDC surface, int32_t x, int32_t y, const ZRECT* area,
                               ZDC printer);
// Palettes are null handles.
using Obj_GetPalette_Func = int32_t(tagOBJECT* object, void** palette);
using Obj_SetPalette_Func = void(tagOBJECT* object, void* palette);
// A mouse message of the window in which the object's corner lies at (x, y). Nonzero when it was handled.
using Obj_EventHandler_Func = intptr_t(tagOBJECT* object, ZWND window, int32_t x, int32_t y, uint32_t message,
                                       uintptr_t wparam, intptr_t lparam);
using Obj_ExecuteVerb_Func = int32_t(tagOBJECT* object, ZWND window, int32_t x, int32_t y, int32_t verb);
using Obj_EnumVerbsA_Func = int32_t(tagOBJECT* object, ObjVerbProc proc, void* user);
using Obj_AddPages_Func = int32_t(tagOBJECT* object, ObjPageProc proc, void* user);

// ---- Files and data. A handler that lacks one of these does not offer it. ----

// Makes an object, whole or not at all. A null name is the path; `wanted` and `progress` may be null.
using Obj_LoadFromFileA_Func = int32_t(tagTAV* infobase, const char* name, const tagTAVID* wanted,
                                       const char* reserved, const char* path, ObjProgressProc progress,
                                       void* user);
// A null type is the class's own format; others name a graphics filter, such as "GIF".
using Obj_StoreToFileA_Func = int32_t(tagTAV* infobase, const tagTAVID* id, const char* type,
                                      const char* path, ObjProgressProc progress, void* user);
// `types` are texts one after another, ended by an empty one. `found` is the image's, or that empty text.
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
OBJ_API Obj_QueryMimeType_Func Obj_QueryMimeType;
OBJ_API Obj_GetImageDataSize_Func Obj_GetImageDataSize;
OBJ_API Obj_GetImageData_Func Obj_GetImageData;

}  // extern "C"
