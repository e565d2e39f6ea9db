// Exported functions for classes that can create objects from the clipboard.
#include "handlers/base/object_handler_base.h"
#include "handlers/strings.enu.h"

using namespace handlers;

namespace {

// Creates an object with a name such as "Bitmap 3", using the lowest free number. The only way to find this
// number is to try one after another, because some names may be taken by objects that other users haven't
// saved yet.
StoredObject CreateNumbered(tagTAV* infobase, const Content& content) {
  CObjStatus status;
  for (int32_t number = 1;; ++number) {
    const std::string name = Text(GetPaster().GetNamePatternId(), {number});
    try {
      return CreateObject(infobase, GetObjectHandler().names.name, name, nullptr, content, status);
    } catch (const common::CException& failure) {
      if (failure.GetCode() != TAV_EXISTS && failure.GetCode() != TAV_IN_USE) throw;
    }
  }
}

}  // namespace

int32_t Obj_IsClipboardFormatSupported(uint32_t format, int32_t embed) {
  bool supported = false;
  Guarded([&] { supported = embed && GetPaster().CanPaste(format); });
  return supported;
}

int32_t Obj_CreateFromClipboard(tagCLIENT* client, tagTAV* infobase, tagTAVID* id, uint32_t, int32_t embed,
                                ZDC, tagOBJECT** object) {
  *object = nullptr;
  return Guarded([&] {
    if (!embed) Obj_Error(msg::kCannotPasteLink);
    const StoredObject stored = CreateNumbered(infobase, GetPaster().ReadClipboard(infobase));
    try {
      *object = LoadObject(client, stored).release();
    } catch (...) {
      Tav_DestroyObjectA(infobase, kHandlerObjectsClass, stored.Name().c_str());
      throw;
    }
    *id = stored.id;
  });
}
