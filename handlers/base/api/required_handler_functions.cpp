// The functions that every handler exports.
#include "handlers/base/object_handler_base.h"
#include "handlers/strings.enu.h"
#include "platform/path.h"

using namespace handlers;

namespace {

int32_t starts = 0;

}  // namespace

extern "C" OBJ_API int32_t DllRegisterServer() {
  bool stored = false;
  Guarded([&] {
    uikit::KeyBatch batch;
    GetObjectHandler().Register(batch);
    stored = batch.Commit();
  });
  return stored ? 0 : 1;
}

extern "C" OBJ_API int32_t DllUnregisterServer() {
  return Guarded(
      [] { uikit::Key(uikit::KeyRoot::kMachine, kObjectHandlersKey).Delete(GetObjectHandler().names.name); });
}

int32_t Obj_Start(uint32_t version) {
  return Guarded([&] {
    if (starts == 0 && version < kObjInterfaceVersion) Obj_Error(msg::kOldCaller);
    LoadTexts();
    ++starts;
  });
}

void Obj_Stop() {
  if (starts > 0) --starts;
}

const char* Obj_GetErrorA() {
  return ErrorText();
}

int32_t Obj_LoadFromFileA(tagTAV* infobase, const char* name, const tagTAVID* wanted, const char*,
                          const char* path, ObjProgressProc progress, void* user) {
  return Guarded([&] {
    CObjStatus status(progress, user);
    Content content = GetObjectHandler().ImportFile(infobase, path, status);
    content.properties.emplace_back(kOriginalFileProperty, platform::GetFileName(path) + '\0');
    CreateObject(infobase, GetObjectHandler().names.name, name ? name : path, wanted, content, status);
  });
}

int32_t Obj_StoreToFileA(tagTAV* infobase, const tagTAVID* id, const char* type, const char* path,
                         ObjProgressProc progress, void* user) {
  return Guarded([&] {
    CObjStatus status(progress, user);
    GetObjectHandler().ExportFile({infobase, *id}, type ? type : "", path, status);
  });
}

int32_t Obj_StoreForDocumentA(tagTAV* infobase, const tagTAVID* id, const char* path) {
  return Guarded([&] { GetObjectHandler().ExportForDocument({infobase, *id}, path); });
}

int32_t Obj_Load(tagCLIENT* client, tagTAV* infobase, const tagTAVID* id, ZDC, tagOBJECT** object) {
  *object = nullptr;
  return Guarded([&] { *object = LoadObject(client, {infobase, *id}).release(); });
}

void Obj_Destroy(tagOBJECT* object) {
  delete object;
}

int32_t Obj_GetSize(tagOBJECT* object, int32_t* width, int32_t* height) {
  *width = static_cast<int32_t>(object->naturalSize.width);
  *height = static_cast<int32_t>(object->naturalSize.height);
  return 0;
}

int32_t Obj_SetSize(tagOBJECT* object, int32_t width, int32_t height) {
  object->displaySize = {std::abs(int64_t{width}), std::abs(int64_t{height})};
  return Guarded([&] { object->OnResized(); });
}

int32_t Obj_Paint(tagOBJECT* object, ZDC surface, int32_t x, int32_t y, const ZRECT* area, ZDC printer) {
  int32_t loading = 0;
  const auto load = [&](ZSIZE enough) {
    std::optional<Image> image;
    loading = Guarded([&] {
      object->stored.CheckSize();
      image = GetObjectHandler().DecodeImage(object->stored, enough);
    });
    return image;
  };
  const int32_t painting = Guarded([&] {
    if (!surface) return;
    if (!object->view) object->view = GetPainting().MakeView();
    const View::Placement place{{x, y}, object->displaySize, area};
    if (printer)
      object->view->Print(surface, place, load);
    else
      object->view->Paint(surface, place, load);
  });
  return loading ? loading : painting;
}

void Obj_SetPalette(tagOBJECT*, void*) {}

int32_t Obj_CopyToClipboard(tagOBJECT* object) {
  return Guarded([&] { GetObjectHandler().CopyToClipboard(*object); });
}
