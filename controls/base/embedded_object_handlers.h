// Gives windows access to the objects in an infobase, such as pictures. Each class of objects has a handler,
// which is a library that loads and paints them. Handlers are loaded when this library starts, and stopped
// when it stops. All objects must have been destroyed by then. Functions that return an error code set the
// library's error text.
#pragma once

#include <memory>
#include <string_view>

#include "controls/ole_object_api.h"
#include "uikit/base/obj.h"

namespace controls {

// The functions of a handler. If a handler doesn't have one of them, the function from
// embedded_object_handler_defaults.cpp is used.
struct HandlerSlots {
  Obj_GetErrorA_Func* GetErrorA = Obj_GetErrorA;
  Obj_Load_Func* Load = Obj_Load;
  Obj_Save_Func* Save = Obj_Save;
  Obj_Destroy_Func* Destroy = Obj_Destroy;
  Obj_CreateFromClipboard_Func* CreateFromClipboard = Obj_CreateFromClipboard;
  Obj_CopyToClipboard_Func* CopyToClipboard = Obj_CopyToClipboard;
  Obj_IsClipboardFormatSupported_Func* IsClipboardFormatSupported = Obj_IsClipboardFormatSupported;
  Obj_GetSize_Func* GetSize = Obj_GetSize;
  Obj_SetSize_Func* SetSize = Obj_SetSize;
  Obj_Paint_Func* Paint = Obj_Paint;
  Obj_GetPalette_Func* GetPalette = Obj_GetPalette;
  Obj_SetPalette_Func* SetPalette = Obj_SetPalette;
  Obj_EventHandler_Func* EventHandler = Obj_EventHandler;
  Obj_ExecuteVerb_Func* ExecuteVerb = Obj_ExecuteVerb;
  Obj_EnumVerbsA_Func* EnumVerbsA = Obj_EnumVerbsA;
  Obj_AddPages_Func* AddPages = Obj_AddPages;
  // Only the handler for embedded objects has these functions.
  decltype(Ole_Create)* Create = nullptr;
  decltype(Ole_UpdateLinks)* UpdateLinks = nullptr;
};

// A loaded object. Its functions call those of the handler, which are described in uikit/base/obj.h. After a
// failure, `GetError` returns the handler's error text.
class CHandlerObject {
 public:
  // Takes ownership of an object that the handler has created.
  CHandlerObject(const HandlerSlots& handler, tagOBJECT* object, tagTAV* infobase, const tagTAVID& id)
      : handler_(handler), object_(object), infobase_(infobase), id_(id) {}
  ~CHandlerObject() {
    if (object_) handler_.Destroy(object_);
  }
  CHandlerObject(const CHandlerObject&) = delete;
  CHandlerObject& operator=(const CHandlerObject&) = delete;

  tagTAV* Infobase() const { return infobase_; }
  const tagTAVID& Id() const { return id_; }

  const char* GetError() const;
  int32_t Save() { return handler_.Save(object_); }
  int32_t CopyToClipboard() { return handler_.CopyToClipboard(object_); }
  int32_t GetSize(int32_t* width, int32_t* height) { return handler_.GetSize(object_, width, height); }
  int32_t SetSize(int32_t width, int32_t height) { return handler_.SetSize(object_, width, height); }
  int32_t Paint(ZDC surface, int32_t x, int32_t y, const ZRECT& area, ZDC printer) {
    return handler_.Paint(object_, surface, x, y, &area, printer);
  }
  int32_t GetPalette(void** palette) { return handler_.GetPalette(object_, palette); }
  void SetPalette(void* palette) { handler_.SetPalette(object_, palette); }
  intptr_t EventHandler(ZWND window, int32_t x, int32_t y, uint32_t message, uintptr_t wparam,
                        intptr_t lparam) {
    return handler_.EventHandler(object_, window, x, y, message, wparam, lparam);
  }
  int32_t ExecuteVerb(ZWND window, int32_t x, int32_t y, int32_t verb) {
    return handler_.ExecuteVerb(object_, window, x, y, verb);
  }
  int32_t EnumVerbs(ObjVerbProc proc, void* user) { return handler_.EnumVerbsA(object_, proc, user); }
  int32_t AddPages(ObjPageProc proc, void* user) { return handler_.AddPages(object_, proc, user); }

 private:
  HandlerSlots handler_;
  tagOBJECT* object_;
  tagTAV* infobase_;
  tagTAVID id_;
};

// Class of embedded objects. Its handler is also used for objects that don't name a class, or whose class has
// no handler.
inline constexpr std::string_view kOleClass = "Ole";

// Loads every registered handler, and skips those that fail.
void ObjMgr_LoadHandlerList();
void ObjMgr_Stop();
// Returns ZRCTRL_EXISTS if the handler of this class is already loaded.
int32_t ObjMgr_LoadHandler(std::string_view className);
// Adds the handler for embedded objects, which is part of this library, after all others.
void ObjMgr_RegisterOle(const HandlerSlots& handler);
// Finds the handler of a class, ignoring case. If there is none, returns the handler of kOleClass. If that is
// missing, too, sets the error text and returns null.
const HandlerSlots* ObjMgr_FindHandler(std::string_view className);

// Loads an object. `client` must outlive the object. `surface` can be null.
int32_t ObjMgr_LoadObject(tagCLIENT* client, tagTAV* infobase, const tagTAVID& id, ZDC surface,
                          std::unique_ptr<CHandlerObject>* object);
// These two functions use the first handler that supports the clipboard format. The new object is stored in
// the infobase.
bool ObjMgr_IsClipboardFormatSupported(uint32_t format, bool embed);
int32_t ObjMgr_CreateFromClipboard(tagCLIENT* client, tagTAV* infobase, tagTAVID* id, uint32_t format,
                                   bool embed, ZDC surface, std::unique_ptr<CHandlerObject>* object);
// These two functions call Ole_Create and Ole_UpdateLinks. If these fail, their error text becomes the
// library's error text.
int32_t ObjMgr_CreateOleObject(ZWND parent, tagCLIENT* client, tagTAV* infobase, const tagOLEREQUEST& request,
                               tagTAVID* id, std::unique_ptr<CHandlerObject>* object);
int32_t ObjMgr_UpdateLinks(ZWND parent, tagTAV* infobase, const tagTAVID* selected);

}  // namespace controls
