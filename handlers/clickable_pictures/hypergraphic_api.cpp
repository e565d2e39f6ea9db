// Functions that only the handler for hypergraphics (pictures with areas that contain links) exports.
#include <cstdio>

#include "handlers/clickable_pictures/clickable_picture_display.h"
#include "handlers/clickable_pictures/storage/hypergraphic_file.h"
#include "handlers/clickable_pictures/storage/stored_hypergraphic.h"
#include "handlers/strings.enu.h"
#include "platform/desk/messages.h"

using namespace handlers;
using namespace handlers::hgx;

// `x` and `y` are subtracted to get the mouse position relative to the object. If the call fails,
// `handled` is still false and the message counts as not handled.
intptr_t Obj_EventHandler(tagOBJECT* object, ZWND window, int32_t x, int32_t y, uint32_t message,
                          uintptr_t wparam, intptr_t lparam) {
  bool handled = false;
  Guarded([&] {
    handled = static_cast<DisplayedHypergraphic*>(object)->OnMouse(
        window, message, wparam, desk::GetPointParam(lparam) - ZPOINT{x, y});
  });
  return handled;
}

// Reports the command for editing the links only if the user may edit them.
int32_t Obj_EnumVerbsA(tagOBJECT* object, ObjVerbProc proc, void* user) {
  return Guarded([&] {
    if (static_cast<DisplayedHypergraphic*>(object)->CanBeEdited()) proc(user, Text(msg::kEditVerb).c_str());
  });
}

// The number of the verb is ignored, because Obj_EnumVerbsA reports no more than one.
int32_t Obj_ExecuteVerb(tagOBJECT* object, ZWND window, int32_t x, int32_t y, int32_t) {
  return Guarded([&] { static_cast<DisplayedHypergraphic*>(object)->EditLinks(window, {x, y}); });
}

void Hgx_GetVersion(tagTAV* infobase, const tagTAVID* id, uint32_t* version) {
  *version = 1;
  // If the version can't be determined, the caller still gets the 1 from above.
  Guarded([&] { *version = GetVersion({infobase, *id}); });
}

// Calls `proc` for each link until it returns a value other than 0, which then becomes the result.
// A failure takes precedence over this value. If `version` is 0, it is read from the object.
int32_t Hgx_ReadLinks(uint32_t version, tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT* stream,
                      HgxLinkProc proc, void* user) {
  int32_t answer = 0;
  const int32_t failure = Guarded([&] {
    const StoredObject object{infobase, *id};
    const StoredLinks read = ReadLinks(version ? version : GetVersion(object), object, stream);
    for (const Link& link : read.links) {
      // Exists only during this call, so `proc` must copy what it wants to keep.
      const tagHGXLINK record = link.ToApiStruct();
      if ((answer = proc(infobase, &record, user)) != 0) return;
    }
    // Reported only now, so that `proc` gets the readable links first. If `proc` has stopped the
    // loop, the damage isn't reported.
    if (read.isTruncated) Obj_Error(msg::kDamagedLinks);
  });
  return failure ? failure : answer;
}

int32_t Hgx_GetSizeInfo(uint32_t version, tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT* stream,
                        uint32_t* imageSize, uint32_t* linksSize) {
  *imageSize = *linksSize = 0;
  // The sizes are set one after the other. If the second step fails, the image size is already set
  // and the size of the links is still 0.
  return Guarded([&] {
    *imageSize = FindImage(version, stream).size;
    *linksSize = GetLinksSize(version, {infobase, *id}, stream);
  });
}

int32_t Hgx_GetImageData(uint32_t version, tagTAVOBJECT* stream, void* buffer, uint32_t count,
                         uint32_t* read) {
  return Guarded([&] {
    const Extent image = FindImage(version, stream);
    // An image larger than the buffer is cut off: with 5000 bytes and a `count` of 4096, 4096 are
    // copied. `*read` gets the number of bytes that were really copied.
    const size_t copied = ReadStreamAt(stream, image.offset, std::min(image.size, count))
                              .copy(static_cast<char*>(buffer), count);
    if (read) *read = static_cast<uint32_t>(copied);
  });
}

int32_t Hgx_FixResourceName(tagTAV* infobase, tagHGXLINK* record) {
  // Starts as true, so that a record that already has a name, or whose link type needs none,
  // counts as a success.
  bool isNamed = true;
  const int32_t failure = Guarded([&] {
    const tagTAVLINKA& given = record->link;
    const Link link{
        .typeName = given.typeName,
        .data = given.data ? std::string(static_cast<const char*>(given.data), given.dataLength) : ""};
    const LinkKind* kind = FindLinkKind(link.Type());
    if (*record->resourceName || !kind || !kind->itemClass) return;
    const auto target = link.Target();
    const auto name = target ? FindItemName(infobase, *target) : std::nullopt;
    isNamed = name.has_value();
    // Cuts off a name that is too long for the field and always terminates it. If no name is
    // found, the field stays empty.
    snprintf(record->resourceName, sizeof record->resourceName, "%s", name.value_or("").c_str());
  });
  // The result is just 0 or 1. The error code itself isn't passed on.
  return failure || !isNamed;
}

int32_t Hgx_LoadLinks(tagTAV* infobase, const tagTAVID* id, const char* path) {
  return Guarded([&] {
    const StoredObject object{infobase, *id};
    // Both checks and the reading of the file come before StoreLinks, so a rejected file leaves
    // the object's links as they were.
    if (GetVersion(object) != kCurrentVersion) Obj_Error(msg::kTakesNoLinks, {path});
    const std::string file = ReadFile(path);
    if (!IsTextForm(file)) Obj_Error(msg::kCannotRead, {path});
    StoreLinks(object, ReadHypergraphicFile(infobase, file).links);
  });
}

int32_t Hgx_StoreTargets(tagTAV* infobase, const tagTAVID* id) {
  return Guarded([&] { SaveResolvedTargets({infobase, *id}); });
}
