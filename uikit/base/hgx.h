// What the handler of hypergraphics exports beside the functions of obj.h: access to the linked regions of
// one.
#pragma once

#include "uikit/base/obj.h"

enum : uint8_t { HGX_RECTANGLE = 2, HGX_ROUNDED_RECTANGLE = 3, HGX_ELLIPSE = 4, HGX_POLYGON = 5 };
enum : uint8_t { HGX_PIXELS = 0, HGX_TWIPS = 1, HGX_RELATIVE = 2 };  // relative: 30000 spans the image

// One linked region, as it is shown to a callback. What it points to is valid during the call.
struct tagHGXLINK {
  uint8_t shape;
  uint8_t unit;
  ZRECT rectangle;  // of all shapes but the polygon
  uint32_t pointCount;
  const ZPOINT* points;
  char resourceName[TAV_NAME_SIZE];  // of the destination or object; empty when not known
  uint32_t fitsWindow;
  tagTAVLINKA link;
};

extern "C" {

using HgxLinkProc = int32_t (*)(tagTAV* infobase, const tagHGXLINK* link, void* user);  // 0 goes on

using Hgx_GetVersion_Func = void(tagTAV* infobase, const tagTAVID* id, uint32_t* version);
// 0, or the first result of a read or of `proc` that is not. Version 0 stands for the object's own.
using Hgx_ReadLinks_Func = int32_t(uint32_t version, tagTAV* infobase, const tagTAVID* id,
                                   tagTAVOBJECT* stream, HgxLinkProc proc, void* user);
// The sizes of the image file and of the stored regions. Every version but 2 is the older format.
using Hgx_GetSizeInfo_Func = int32_t(uint32_t version, tagTAV* infobase, const tagTAVID* id,
                                     tagTAVOBJECT* stream, uint32_t* imageSize, uint32_t* linksSize);
// The image file from its start. `read` may be null.
using Hgx_GetImageData_Func = int32_t(uint32_t version, tagTAVOBJECT* stream, void* buffer, uint32_t count,
                                      uint32_t* read);
// Fills an empty resource name from the link's data; 1 when its ID has no name.
using Hgx_FixResourceName_Func = int32_t(tagTAV* infobase, tagHGXLINK* link);
// Replaces the regions by those of a text file. The picture stays.
using Hgx_LoadLinks_Func = int32_t(tagTAV* infobase, const tagTAVID* id, const char* path);
// Stores the IDs of what the regions have only named so far, once that is there.
using Hgx_StoreTargets_Func = int32_t(tagTAV* infobase, const tagTAVID* id);

OBJ_API Hgx_GetVersion_Func Hgx_GetVersion;
OBJ_API Hgx_ReadLinks_Func Hgx_ReadLinks;
OBJ_API Hgx_GetSizeInfo_Func Hgx_GetSizeInfo;
OBJ_API Hgx_GetImageData_Func Hgx_GetImageData;
OBJ_API Hgx_FixResourceName_Func Hgx_FixResourceName;
OBJ_API Hgx_LoadLinks_Func Hgx_LoadLinks;
OBJ_API Hgx_StoreTargets_Func Hgx_StoreTargets;

}  // extern "C"
