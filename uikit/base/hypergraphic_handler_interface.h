// Functions that the object handler for hypergraphics exports in addition to those in obj.h. A hypergraphic
// is a picture with regions that are links.
#pragma once

#include "uikit/base/obj.h"

enum : uint8_t { HGX_RECTANGLE = 2, HGX_ROUNDED_RECTANGLE = 3, HGX_ELLIPSE = 4, HGX_POLYGON = 5 };
// The unit of coordinates. With HGX_RELATIVE, 30000 units are the full width or height of the image.
enum : uint8_t { HGX_PIXELS = 0, HGX_TWIPS = 1, HGX_RELATIVE = 2 };

// One linked region, as it is passed to a callback. Its pointers are valid only during the call.
struct tagHGXLINK {
  uint8_t shape;
  uint8_t unit;
  ZRECT rectangle;  // for all shapes except polygons
  uint32_t pointCount;
  const ZPOINT* points;
  char resourceName[TAV_NAME_SIZE];  // name of the link's destination or object; empty if unknown
  uint32_t fitsWindow;
  tagTAVLINKA link;
};

extern "C" {

// Called for each linked region. Returns 0 to continue.
using HgxLinkProc = int32_t (*)(tagTAV* infobase, const tagHGXLINK* link, void* user);

using Hgx_GetVersion_Func = void(tagTAV* infobase, const tagTAVID* id, uint32_t* version);
// Calls `proc` for each linked region. Returns 0, the first nonzero result of `proc`, or an error code if the
// regions can't be read. Version 0 means the version in which this object is stored.
using Hgx_ReadLinks_Func = int32_t(uint32_t version, tagTAV* infobase, const tagTAVID* id,
                                   tagTAVOBJECT* stream, HgxLinkProc proc, void* user);
// Returns the sizes of the image file and of the stored regions. Version 2 is the current format; any other
// number stands for the older one.
using Hgx_GetSizeInfo_Func = int32_t(uint32_t version, tagTAV* infobase, const tagTAVID* id,
                                     tagTAVOBJECT* stream, uint32_t* imageSize, uint32_t* linksSize);
// Copies the first `count` bytes of the image file to `buffer`. `read` receives the number of copied bytes,
// and may be null.
using Hgx_GetImageData_Func = int32_t(uint32_t version, tagTAVOBJECT* stream, void* buffer, uint32_t count,
                                      uint32_t* read);
// If `resourceName` is empty, sets it to the name of the link's target. Returns 1 if the target has no name.
using Hgx_FixResourceName_Func = int32_t(tagTAV* infobase, tagHGXLINK* link);
// Replaces the linked regions with those described in a text file. The picture doesn't change.
using Hgx_LoadLinks_Func = int32_t(tagTAV* infobase, const tagTAVID* id, const char* path);
// Regions can refer to targets by name before these targets exist. When the targets have been created, this
// function stores their IDs in the regions.
using Hgx_StoreTargets_Func = int32_t(tagTAV* infobase, const tagTAVID* id);

OBJ_API Hgx_GetVersion_Func Hgx_GetVersion;
OBJ_API Hgx_ReadLinks_Func Hgx_ReadLinks;
OBJ_API Hgx_GetSizeInfo_Func Hgx_GetSizeInfo;
OBJ_API Hgx_GetImageData_Func Hgx_GetImageData;
OBJ_API Hgx_FixResourceName_Func Hgx_FixResourceName;
OBJ_API Hgx_LoadLinks_Func Hgx_LoadLinks;
OBJ_API Hgx_StoreTargets_Func Hgx_StoreTargets;

}  // extern "C"
