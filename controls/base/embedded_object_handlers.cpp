/*
 * Keeps the list of object handlers and picks one to load, paste or create an object. Each entry
 * pairs a class name with a table of functions, which come from a loaded library or from the
 * handler that `ObjMgr_RegisterOle` adds. Objects are looked up by their stored class name,
 * clipboard data by its format. The handler's result then goes through `Wrap`, which either hands
 * over the object or sets the error text. Handlers must be in the list before objects that need
 * them are opened.
 */
#include "controls/base/embedded_object_handlers.h"

#include <list>

#include "common/ascii_case.h"
#include "controls/base/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "uikit/base/loaded_object_handler.h"

namespace controls {
namespace {

constexpr uint32_t kObjectProperty = 1;

// `slots` can point to functions in `library`, so an entry owns both and they go away together.
struct tagHANDLER {
  std::string className;
  HandlerSlots slots;
  std::unique_ptr<uikit::LoadedObjectHandler> library;  // null for the handler that is part of this library
};

// A list, because callers hold pointers to `slots`, which must stay valid when more handlers are
// added. It is allocated and never deleted, so no destructor runs at the end of the process;
// `ObjMgr_Stop` empties it.
std::list<tagHANDLER>& Handlers() {
  static auto* handlers = new std::list<tagHANDLER>;
  return *handlers;
}

// Since case is ignored, `ObjMgr_LoadHandler` also rejects a class name that differs from a loaded
// one just in the case of ASCII letters.
const HandlerSlots* FindHandlerOfClass(std::string_view className) {
  for (const tagHANDLER& handler : Handlers()) {
    if (common::EqualIgnoringAsciiCase(handler.className, className)) return &handler.slots;
  }
  return nullptr;
}

// The first match wins, so the order in which handlers were added decides who gets a format that
// several of them support.
const HandlerSlots* FindHandlerOfFormat(uint32_t format, bool embed) {
  for (const tagHANDLER& handler : Handlers()) {
    if (handler.slots.IsClipboardFormatSupported(format, embed)) return &handler.slots;
  }
  return nullptr;
}

HandlerSlots Bind(const uikit::LoadedObjectHandler& library) {
  HandlerSlots slots;
  // The type of the function is deduced from the slot. A name that the library doesn't export
  // leaves the slot at its initial value, so a misspelled name here goes unnoticed by the
  // compiler.
  const auto bind = [&]<class Function>(const char* name, Function*& slot) {
    if (auto* own = library.Find<Function>(name)) slot = own;
  };
  // `Create` and `UpdateLinks` aren't looked up, so their callers test them for null.
  bind("Obj_GetErrorA", slots.GetErrorA);
  bind("Obj_Load", slots.Load);
  bind("Obj_Save", slots.Save);
  bind("Obj_Destroy", slots.Destroy);
  bind("Obj_CreateFromClipboard", slots.CreateFromClipboard);
  bind("Obj_CopyToClipboard", slots.CopyToClipboard);
  bind("Obj_IsClipboardFormatSupported", slots.IsClipboardFormatSupported);
  bind("Obj_GetSize", slots.GetSize);
  bind("Obj_SetSize", slots.SetSize);
  bind("Obj_Paint", slots.Paint);
  bind("Obj_GetPalette", slots.GetPalette);
  bind("Obj_SetPalette", slots.SetPalette);
  bind("Obj_EventHandler", slots.EventHandler);
  bind("Obj_ExecuteVerb", slots.ExecuteVerb);
  bind("Obj_EnumVerbsA", slots.EnumVerbsA);
  bind("Obj_AddPages", slots.AddPages);
  return slots;
}

// Returns the name of the handler class that is stored with an object. The oldest objects don't contain one,
// so the result is empty.
std::string GetHandlerClass(tagTAV* infobase, const tagTAVID& id) {
  uint32_t size = 0;
  const int32_t code = Tav_GetPropertySizeA(infobase, &id, kObjectProperty, kHandlerProperty, &size);
  // These two codes mean that no name is stored, which isn't an error here. Other codes go to
  // `Check`.
  if (code != TAV_NOT_FOUND && code != TAV_END_OF_DATA) Check(code);
  std::string name(size, '\0');
  if (size > 0)
    Check(Tav_ReadPropertyA(infobase, &id, kObjectProperty, kHandlerProperty, name.data(), size, nullptr));
  // Going through `c_str` cuts the name at the first zero byte. If the property holds four bytes,
  // three letters and a zero, the result has three characters and can be compared with class
  // names.
  return name.c_str();
}

// Stores the new object from a handler in `object`. `code` is the result that the handler returned. If it
// isn't 0, stores the error text instead, and destroys the incomplete object.
int32_t Wrap(int32_t code, std::unique_ptr<CHandlerObject> made, std::unique_ptr<CHandlerObject>* object) {
  // The text is fetched while `made` still exists, as the handler supplies it through the object.
  if (code != 0) return Ctl_SetErrorText(code, made->GetError());
  *object = std::move(made);
  return ZRCTRL_OK;
}

}  // namespace

const char* CHandlerObject::GetError() const {
  const char* text = handler_.GetErrorA();
  return text ? text : "";
}

void ObjMgr_LoadHandlerList() {
  // Results are ignored, so a handler that can't be loaded doesn't keep the others from loading.
  for (const std::string& className : uikit::ObjectHandlersKey().GetSubkeyNames())
    ObjMgr_LoadHandler(className);
}

void ObjMgr_Stop() {
  // Pointers that `ObjMgr_FindHandler` returned are invalid after this.
  Handlers().clear();
}

int32_t ObjMgr_LoadHandler(std::string_view className) {
  if (FindHandlerOfClass(className))
    return Ctl_SetError(ZRCTRL_EXISTS, msg::kObjectHandlerLoaded, {className});
  uikit::LoadedObjectHandler::Failure failure;
  std::unique_ptr<uikit::LoadedObjectHandler> library = uikit::LoadedObjectHandler::Load(className, &failure);
  if (!library) return Ctl_SetErrorText(ZRCTRL_FAILED, failure.text);
  // Members in braces are initialized from left to right, so `Bind` uses the library before it is
  // moved.
  Handlers().push_back({std::string(className), Bind(*library), std::move(library)});
  return ZRCTRL_OK;
}

void ObjMgr_RegisterOle(const HandlerSlots& handler) {
  Handlers().push_back({std::string(kOleClass), handler, nullptr});
}

const HandlerSlots* ObjMgr_FindHandler(std::string_view className) {
  const HandlerSlots* handler = FindHandlerOfClass(className);
  // An empty or unknown class falls back to the handler for `kOleClass`. The error names the class
  // that was asked for, or `kOleClass` if the name is empty.
  if (!handler) handler = FindHandlerOfClass(kOleClass);
  if (!handler)
    Ctl_SetError(ZRCTRL_FAILED, msg::kNoObjectHandler, {className.empty() ? kOleClass : className});
  return handler;
}

int32_t ObjMgr_LoadObject(tagCLIENT* client, tagTAV* infobase, const tagTAVID& id, ZDC surface,
                          std::unique_ptr<CHandlerObject>* object) {
  return Guarded([&]() -> int32_t {
    const HandlerSlots* handler = ObjMgr_FindHandler(GetHandlerClass(infobase, id));
    // `ObjMgr_FindHandler` has already set the error text.
    if (!handler) return ZRCTRL_FAILED;
    tagOBJECT* made = nullptr;
    const int32_t code = handler->Load(client, infobase, &id, surface, &made);
    // The result is wrapped even after a failure, so that `Wrap` can get the error text and
    // dispose of whatever the handler made.
    return Wrap(code, std::make_unique<CHandlerObject>(*handler, made, infobase, id), object);
  });
}

bool ObjMgr_IsClipboardFormatSupported(uint32_t format, bool embed) {
  return FindHandlerOfFormat(format, embed) != nullptr;
}

int32_t ObjMgr_CreateFromClipboard(tagCLIENT* client, tagTAV* infobase, tagTAVID* id, uint32_t format,
                                   bool embed, ZDC surface, std::unique_ptr<CHandlerObject>* object) {
  return Guarded([&] {
    const HandlerSlots* handler = FindHandlerOfFormat(format, embed);
    if (!handler) Fail(ZRCTRL_FAILED, msg::kNothingToPaste);
    tagOBJECT* made = nullptr;
    *id = {};
    // The handler can fill in `*id`, so the ID is copied into the new object only after this call.
    const int32_t code = handler->CreateFromClipboard(client, infobase, id, format, embed, surface, &made);
    return Wrap(code, std::make_unique<CHandlerObject>(*handler, made, infobase, *id), object);
  });
}

int32_t ObjMgr_CreateOleObject(ZWND parent, tagCLIENT* client, tagTAV* infobase, const tagOLEREQUEST& request,
                               tagTAVID* id, std::unique_ptr<CHandlerObject>* object) {
  return Guarded([&] {
    const HandlerSlots* handler = FindHandlerOfClass(kOleClass);
    if (!handler || !handler->Create) Fail(ZRCTRL_FAILED, msg::kNoObjectHandler, {kOleClass});
    tagOBJECT* made = nullptr;
    *id = {};
    const int32_t code = handler->Create(parent, client, infobase, &request, id, &made);
    return Wrap(code, std::make_unique<CHandlerObject>(*handler, made, infobase, *id), object);
  });
}

// The result isn't an error code: 0 means failure, with the error text set. That is why a missing
// handler returns 0 here and not `ZRCTRL_FAILED`.
int32_t ObjMgr_UpdateLinks(ZWND parent, tagTAV* infobase, const tagTAVID* selected) {
  const HandlerSlots* handler = FindHandlerOfClass(kOleClass);
  if (!handler || !handler->UpdateLinks) {
    Ctl_SetError(ZRCTRL_FAILED, msg::kNoObjectHandler, {kOleClass});
    return 0;
  }
  const int32_t shown = handler->UpdateLinks(parent, infobase, selected);
  if (!shown) Ctl_SetErrorText(ZRCTRL_FAILED, handler->GetErrorA());
  return shown;
}

}  // namespace controls
