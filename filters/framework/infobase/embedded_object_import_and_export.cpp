/*
 * Forwards work on embedded objects to functions that their handler libraries export. FindHandler
 * loads the library for a class once and keeps it in the tool session, and the methods then look
 * up the function they need by name on each call. A handler may export only some of these
 * functions, so a missing one gives TFERR_NOT_HANDLED or an empty result instead of a crash.
 */
#include "filters/framework/infobase/embedded_object_import_and_export.h"

#include "filters/framework/infobase/strings.enu.h"
#include "platform/code_page.h"
#include "uikit/base/hypergraphic_handler_interface.h"

namespace framework::infobase {

int32_t EmbeddedObjectHandler::LoadFromFile(tagTAV* infobase, const char* name, const tagTAVID* requestedId,
                                            const char* format, const char* path) const {
  const auto load = library_->Find<Obj_LoadFromFileA_Func>("Obj_LoadFromFileA");
  return load ? load(infobase, name, requestedId, format, path, nullptr, nullptr) : TFERR_NOT_HANDLED;
}

// Looks only for the general function. A handler that exports just Obj_StoreForDocumentA gives
// false.
bool EmbeddedObjectHandler::CanStoreToFile() const {
  return library_->Find<Obj_StoreToFileA_Func>("Obj_StoreToFileA") != nullptr;
}

int32_t EmbeddedObjectHandler::StoreToFile(tagTAV* infobase, const tagTAVID& id, const char* format,
                                           const char* path) const {
  // For documents, the handler's special function is preferred. Without it, the object is stored
  // as a WMF through the general function.
  if (platform::EqualNoCase(NullToEmpty(format), kFormatForDocuments)) {
    if (const auto store = library_->Find<Obj_StoreForDocumentA_Func>("Obj_StoreForDocumentA"))
      return store(infobase, &id, path);
    format = "WMF";
  }
  const auto store = library_->Find<Obj_StoreToFileA_Func>("Obj_StoreToFileA");
  return store ? store(infobase, &id, format, path, nullptr, nullptr) : TFERR_NOT_HANDLED;
}

std::optional<EmbeddedObjectHandler::Size> EmbeddedObjectHandler::GetObjectSize(tagTAV* infobase,
                                                                                const tagTAVID& id) const {
  const auto load = library_->Find<Obj_Load_Func>("Obj_Load");
  const auto getSize = library_->Find<Obj_GetSize_Func>("Obj_GetSize");
  const auto destroy = library_->Find<Obj_Destroy_Func>("Obj_Destroy");
  tagCLIENT client;
  tagOBJECT* object = nullptr;
  // All three functions must exist before anything is loaded, because a loaded object has to be
  // destroyed again.
  if (!load || !getSize || !destroy || load(&client, infobase, &id, nullptr, &object) != 0)
    return std::nullopt;
  Size size;
  const int32_t result = getSize(object, &size.width, &size.height);
  // Comes before the check of `result`, so the object is also freed if its size can't be
  // determined.
  destroy(object);
  return result == 0 ? std::optional(size) : std::nullopt;
}

std::vector<common::LinkData> EmbeddedObjectHandler::ReadLinks(tagTAV* infobase, const tagTAVID& id) const {
  const auto getVersion = library_->Find<Hgx_GetVersion_Func>("Hgx_GetVersion");
  const auto read = library_->Find<Hgx_ReadLinks_Func>("Hgx_ReadLinks");
  std::vector<common::LinkData> links;
  tagTAVOBJECT* stream = nullptr;
  // The stream is opened last, so a missing function leaves nothing to close.
  if (!getVersion || !read || Tav_OpenObject(infobase, &id, TAVOBJECT_READ, &stream) != TAV_OK) return links;
  // No exception may pass through the handler's code. Lack of memory is therefore returned as
  // TFERR_MEMORY and thrown again once the stream is closed. An unreadable link is skipped, and
  // reading goes on.
  const auto addLink = [](tagTAV*, const tagHGXLINK* region, void* user) noexcept -> int32_t {
    try {
      if (auto link = common::ReadLinkData(region->link))
        static_cast<std::vector<common::LinkData>*>(user)->push_back(std::move(*link));
      return 0;
    } catch (const std::bad_alloc&) {
      return TFERR_MEMORY;
    }
  };
  uint32_t version = 0;
  getVersion(infobase, &id, &version);
  const int32_t result = read(version, infobase, &id, stream, addLink, &links);
  Tav_CloseObject(stream);
  // Other errors are ignored, and the links collected so far are returned.
  if (result == TFERR_MEMORY) throw std::bad_alloc();
  return links;
}

int32_t EmbeddedObjectHandler::LoadLinks(tagTAV* infobase, const tagTAVID& id, const char* path) const {
  const auto load = library_->Find<Hgx_LoadLinks_Func>("Hgx_LoadLinks");
  return load ? load(infobase, &id, path) : TFERR_NOT_HANDLED;
}

int32_t EmbeddedObjectHandler::ResolveLinkTargets(tagTAV* infobase, const tagTAVID& id) const {
  const auto store = library_->Find<Hgx_StoreTargets_Func>("Hgx_StoreTargets");
  return store ? store(infobase, &id) : TFERR_NOT_HANDLED;
}

FoundHandler FindHandler(const FilterErrorLogger& host, const char* className) {
  auto& started = host.Tool().GetOrCreate<std::map<std::string, EmbeddedObjectHandler>>("Object Handlers");
  // Lower case lets "Picture" and "PICTURE" share one handler.
  const std::string key = platform::ToLower(NullToEmpty(className));
  if (const auto found = started.find(key); found != started.end()) return {&found->second};
  uikit::LoadedObjectHandler::Failure failure;
  // The returned pointer stays valid when more handlers are added, because std::map doesn't move
  // its elements. A failed load isn't stored, so the next call tries again.
  if (auto library = uikit::LoadedObjectHandler::Load(key, &failure))
    return {&started.emplace(key, std::move(library)).first->second};
  if (failure.startFailed) host.Log(msg::kHandlerNotStarted, className, failure.text);
  return {nullptr, !failure.startFailed};
}

}  // namespace framework::infobase
