// An object handler for tests, which paints a sun in the sky.
//
// Verb 0 changes the object, and any other verb fails. When the changed object is saved, all waiting messages
// are processed first, and its width is doubled. The 10 x 10 pixels in the top left corner are a link.
// Painting an object fails if its height is 0.
#include <cstdio>
#include <string>

#include "platform/desk/drawing.h"
#include "platform/desk/loop.h"
#include "platform/desk/messages.h"
#include "uikit/base/obj.h"

struct tagOBJECT {
  tagCLIENT* client;
  tagTAV* infobase;
  tagTAVID id;
  int32_t width = 0;
  int32_t height = 0;
};

const char* Obj_GetErrorA() {
  return "100%s refused";
}

int32_t Obj_Load(tagCLIENT* client, tagTAV* infobase, const tagTAVID* id, ZDC, tagOBJECT** object) {
  tagTAVOBJECT* stream = nullptr;
  char text[32] = {};
  if (Tav_OpenObject(infobase, id, TAVOBJECT_READ, &stream) != TAV_OK) return 1;
  Tav_ReadObject(stream, text, sizeof text - 1, nullptr);
  Tav_CloseObject(stream);
  *object = new tagOBJECT{client, infobase, *id};
  return std::sscanf(text, "%d %d", &(*object)->width, &(*object)->height) != 2;
}

int32_t Obj_Save(tagOBJECT* object) {
  desk::Loop_ProcessEvents();
  const std::string text = std::to_string(2 * object->width) + " " + std::to_string(object->height);
  tagTAVOBJECT* stream = nullptr;
  if (Tav_OpenObject(object->infobase, &object->id, TAVOBJECT_WRITE, &stream) != TAV_OK) return 1;
  Tav_WriteObject(stream, text.data(), static_cast<uint32_t>(text.size()));
  return Tav_CloseObject(stream);
}

void Obj_Destroy(tagOBJECT* object) {
  delete object;
}

int32_t Obj_GetSize(tagOBJECT* object, int32_t* width, int32_t* height) {
  *width = object->width;
  *height = object->height;
  return 0;
}

int32_t Obj_Paint(tagOBJECT* object, ZDC surface, int32_t, int32_t, const ZRECT* area, ZDC) {
  if (object->height == 0) return 1;
  desk::Draw_Fill(surface, *area, desk::Rgb(0x88, 0xCC, 0xFF));
  desk::Draw_Path(surface, desk::Path().AddEllipse(area->Inflated(-area->Width() / 4, -area->Height() / 4)),
                  {}, {desk::Rgb(0xFF, 0xCC, 0)});
  return 0;
}

intptr_t Obj_EventHandler(tagOBJECT* object, ZWND, int32_t x, int32_t y, uint32_t message, uintptr_t wparam,
                          intptr_t lparam) {
  const ZRECT region = ZRECT::FromPositionAndSize({x, y}, {10, 10});
  if (!region.Contains(desk::GetPointParam(lparam))) return 0;
  const tagTAVLINKA link{sizeof link, "Jump"};
  const tagOBJLINK clicked{&link, region.Moved(-x, -y)};
  if (message == desk::WM_LBUTTONUP)
    object->client->proc(object->client, OBJ_CLIENT_LINK_CLICKED, reinterpret_cast<uintptr_t>(&clicked),
                         wparam);
  return 1;
}

int32_t Obj_ExecuteVerb(tagOBJECT* object, ZWND, int32_t, int32_t, int32_t verb) {
  if (verb != 0) return 7;
  object->client->proc(object->client, OBJ_CLIENT_CHANGED, 0, 0);
  object->client->proc(object->client, OBJ_CLIENT_REPAINT, 0, 0);
  return 0;
}

int32_t Obj_EnumVerbsA(tagOBJECT*, ObjVerbProc proc, void* user) {
  proc(user, "Edit");
  return 0;
}
