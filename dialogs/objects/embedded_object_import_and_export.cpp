#include "dialogs/objects/embedded_object_import_and_export.h"

#include <algorithm>
#include <functional>
#include <map>

#include "controls/embedded_file_opening_api.h"
#include "dialogs/links/embedded_file_links.h"
#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/objects/objects.enu.h"
#include "platform/code_page.h"
#include "platform/desk/drawing.h"
#include "platform/path.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/loaded_object_handler.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.enu.h"
#include "uikit/progress/progress_dialog.h"

namespace dialogs {
namespace {

using platform::FileDialogFilter;
using uikit::Brevio_Fail;
using uikit::Key;
using uikit::LoadedObjectHandler;

constexpr char kImport[] = "Import", kExport[] = "Export";
constexpr char kLoadFunction[] = "Obj_LoadFromFileA", kStoreFunction[] = "Obj_StoreToFileA";

// Returns the settings key that lists the file formats of the graphics filters for this class. If `direction`
// is kImport, these are the formats that can be converted to objects of this class. If it is kExport, they
// are the formats to which the objects can be converted.
std::optional<Key> FindGraphicsFormats(const Key& handler, const char* direction) {
  const std::optional<std::string> path = handler.GetSubkey(direction).Read("Filters");
  return path ? Key(handler.GetRoot(), *path).Open(direction) : std::nullopt;
}

// The file types that can be loaded as objects of a class. `own` contains the types that the class itself
// supports. `all` also contains the types that graphics filters can convert for this class.
struct ImportPatterns {
  explicit ImportPatterns(const Key& handler) {
    uikit::AddAllExtensions(handler.GetSubkey(kImport), &own);
    if (const auto formats = FindGraphicsFormats(handler, kImport)) uikit::AddAllExtensions(*formats, &all);
    if (all.find(own) == all.npos) all = own + (all.empty() ? "" : ";") + all;
  }

  std::string own, all;
};

std::string FirstExtension(const FileDialogFilter& filter) {
  return filter.patterns.substr(0, filter.patterns.find(';')).substr(std::size("*.") - 1);
}

// `extension` includes the dot.
bool HasExtension(const FileDialogFilter& filter, std::string_view extension) {
  const std::string pattern = "*" + std::string(extension) + ";";
  return platform::ToLower(filter.patterns + ";").find(platform::ToLower(pattern)) != std::string::npos;
}

int32_t ShowProgress(void* progress, uint32_t percent) {
  return uikit::ProgressStatusPercent(static_cast<uikit::tagPROGRESSBAR*>(progress), percent);
}

// Finds `function` in the object handler of this class, shows a progress dialog, and passes both to `call`.
template <class Function, class Call>
bool Transfer(ZWND owner, const std::string& handlerClass, const char* function, uint32_t title,
              const std::string& status, Call call) {
  LoadedObjectHandler::Failure failure;
  const std::unique_ptr<LoadedObjectHandler> handler = LoadedObjectHandler::Load(handlerClass, &failure);
  Function* transfer = handler ? handler->Find<Function>(function) : nullptr;
  if (!transfer)
    return Brevio_Fail(msg::kCannotLoadOrStoreFile,
                       {uikit::FormatResourceString(msg::kCannotUseHandler, {handlerClass, failure.text})});
  uikit::Progress progress = uikit::StartProgressDialog(owner, nullptr, status, uikit::FastString(title));
  if (!progress)
    return Brevio_Fail(msg::kCannotLoadOrStoreFile, {uikit::FastString(msg::kCannotShowProgress)});
  const int32_t result = call(transfer, progress.get());
  const bool isCanceled = uikit::EndProgressDialog(std::move(progress));
  return result == 0 || isCanceled || Brevio_Fail(msg::kCannotLoadOrStoreFile, {handler->GetLastErrorText()});
}

// Handlers can turn a file into an object even if they can't display it. This function therefore tries to
// paint the new object. Returns 0 if this succeeds, otherwise the handler's error code.
int32_t CheckDisplayable(tagTAV* infobase, const std::string& handlerClass, const tagTAVID& id) {
  const std::unique_ptr<LoadedObjectHandler> handler = LoadedObjectHandler::Load(handlerClass);
  const auto load = handler ? handler->Find<Obj_Load_Func>("Obj_Load") : nullptr;
  const auto paint = handler ? handler->Find<Obj_Paint_Func>("Obj_Paint") : nullptr;
  const auto destroy = handler ? handler->Find<Obj_Destroy_Func>("Obj_Destroy") : nullptr;
  if (!load || !paint || !destroy) return 0;
  const desk::Canvas canvas({1, 1});
  const ZRECT area{0, 0, 1, 1};
  tagCLIENT client;
  tagOBJECT* object = nullptr;
  if (const int32_t error = load(&client, infobase, &id, nullptr, &object)) return error;
  const int32_t error = paint(object, canvas.GetSurface(), 0, 0, &area, nullptr);
  destroy(object);
  return error;
}

}  // namespace

bool GetImportFilterString(ImportFilters* list) {
  const Key handlers = uikit::ObjectHandlersKey();
  std::multimap<bool, std::pair<std::string, std::string>> byRank;
  for (const std::string& name : handlers.GetSubkeyNames()) {
    const ImportPatterns patterns(handlers.GetSubkey(name));
    if (!patterns.all.empty()) byRank.insert({!patterns.own.empty(), {name, patterns.all}});
  }
  for (const auto& [isSpecial, handler] : byRank) {
    list->classes.push_back(handler.first);
    const std::string shown = platform::EqualNoCase(handler.first, "Picture")
                                  ? uikit::FastString(msg::kPictureClass)
                                  : handler.first;
    list->filters.push_back({uikit::FormatResourceString(msg::kObjectOfClass, {shown}), handler.second});
  }
  return !byRank.empty() || Brevio_Fail(msg::kNoHandlerLoadsFiles);
}

std::string GetImportClass(const ImportFilters& list, size_t filterIndex, const std::string& path) {
  const std::string_view typed = platform::FindPathComponents(path).extension;
  const auto hasTyped = [&](const FileDialogFilter& filter) { return HasExtension(filter, typed); };
  const auto other = std::ranges::find_if(list.filters, hasTyped);
  const bool isOther = !hasTyped(list.filters.at(filterIndex)) && other != list.filters.end();
  return list.classes.at(isOther ? other - list.filters.begin() : filterIndex);
}

bool GetExportFilterString(const std::string& handlerClass, std::vector<FileDialogFilter>* filters) {
  const std::optional<Key> handler = uikit::ObjectHandlersKey().Open(handlerClass);
  if (!handler) return Brevio_Fail(msg::kNoHandlerForClass, {handlerClass});
  std::vector<FileDialogFilter> formats;
  uikit::AddAllFilters(handler->GetSubkey(kExport), &formats);
  if (const auto graphics = FindGraphicsFormats(*handler, kExport)) uikit::AddAllFilters(*graphics, &formats);
  // Formats that are already in the list are skipped, because a graphics filter may also write the class's
  // own format.
  for (const FileDialogFilter& format : formats) {
    const auto isSame = [&](const FileDialogFilter& listed) {
      return platform::EqualNoCase(FirstExtension(listed), FirstExtension(format));
    };
    if (std::ranges::none_of(*filters, isSame)) filters->push_back(format);
  }
  return !filters->empty() || Brevio_Fail(msg::kCannotStoreClassInFile);
}

std::string GetStoreFormat(const std::vector<FileDialogFilter>& filters, size_t filterIndex,
                           const std::string& path) {
  const std::string typed(platform::FindPathComponents(path).extension);
  const auto hasTyped = [&](const FileDialogFilter& filter) { return HasExtension(filter, typed); };
  // The file name extension must match the format in which the object is stored. If the user has typed an
  // extension, it therefore takes precedence over the selected filter, but only if one of the filters
  // includes it or the last filter is selected.
  const bool typedCounts = filterIndex + 1 == filters.size() || std::ranges::any_of(filters, hasTyped);
  return typed.size() > 1 && typedCounts ? typed.substr(1) : FirstExtension(filters.at(filterIndex));
}

void SuggestOriginalFile(tagTAV* infobase, const std::string& handlerClass, const tagTAVID& object,
                         const std::string& name, desk::FileDialog* request) {
  const Key key = uikit::ObjectHandlersKey().GetSubkey(handlerClass);
  // If the class has its own file format, the picture is only a part of the object.
  if (!key.GetSubkey(kExport).GetSubkeyNames().empty()) return;
  const std::unique_ptr<LoadedObjectHandler> handler = LoadedObjectHandler::Load(handlerClass);
  const auto findType = handler ? handler->Find<Obj_QueryMimeType_Func>("Obj_QueryMimeType") : nullptr;
  tagTAVOBJECT* stream = nullptr;
  if (!findType || Tav_OpenObject(infobase, &object, TAVOBJECT_READ, &stream) != TAV_OK) return;
  const auto isStoredIn = [&](const FileDialogFilter& filter) {
    const std::string type = "image/" + FirstExtension(filter) + '\0';  // followed by a second zero
    const char* found = "";
    return findType(infobase, &object, stream, type.c_str(), &found) == 0 && *found;
  };
  const auto original = std::ranges::find_if(request->filters, isStoredIn);
  Tav_CloseObject(stream);
  if (original == request->filters.end()) return;
  request->filter = static_cast<int>(original - request->filters.begin());
  request->path = MakeSafeFileName(platform::ToUtf8(name));
  const std::string extension(platform::FindPathComponents(request->path).extension);
  if (HasExtension(*original, extension)) return;
  const bool isOfOtherType = HasExtension({.patterns = ImportPatterns(key).all}, extension);
  if (isOfOtherType) request->path.resize(request->path.size() - extension.size());
  request->path += '.' + platform::ToLower(FirstExtension(*original));
}

std::optional<std::string> GetHandlerClass(tagTAV* infobase, const tagTAVID& object) {
  char name[TAV_NAME_SIZE + 1] = "";
  if (Tav_ReadPropertyA(infobase, &object, kObjectProperty, kHandlerProperty, name, TAV_NAME_SIZE, nullptr) !=
      TAV_OK)
    return std::nullopt;
  return name;
}

bool IsStoreToFileSupported(const std::string& handlerClass) {
  const std::unique_ptr<LoadedObjectHandler> handler = LoadedObjectHandler::Load(handlerClass);
  return handler && handler->Find<Obj_StoreToFileA_Func>(kStoreFunction);
}

bool LoadObject(ZWND owner, tagTAV* infobase, const std::string& handlerClass, const std::string& path,
                const std::string& name) {
  int32_t error = 0;
  const bool isLoaded = Transfer<Obj_LoadFromFileA_Func>(
      owner, handlerClass, kLoadFunction, msg::kLoadObject,
      uikit::FormatResourceString(msg::kReadingFile, {path}), [&](auto load, void* progress) {
        return error = load(infobase, name.c_str(), nullptr, nullptr, path.c_str(), ShowProgress, progress);
      });
  tagTAVID id;
  if (isLoaded && Tav_GetObjectIDA(infobase, kHandlerObjectsClass, name.c_str(), &id) == TAV_OK) {
    error = CheckDisplayable(infobase, handlerClass, id);
    if (error == 0) return true;
    Tav_DestroyObjectA(infobase, kHandlerObjectsClass, name.c_str());
  } else if (error != kObjTooManyPixels) {
    return isLoaded;
  }
  return Brevio_Fail(error == kObjTooManyPixels ? msg::kPictureTooLarge : msg::kCannotDisplayPicture,
                     {platform::GetFileName(path)});
}

bool StoreObject(ZWND owner, tagTAV* infobase, const std::string& handlerClass, const std::string& format,
                 const std::string& path, const tagTAVID& object) {
  return Transfer<Obj_StoreToFileA_Func>(
      owner, handlerClass, kStoreFunction, msg::kStoreObject,
      uikit::FormatResourceString(msg::kWritingFile, {path}), [&](auto store, void* progress) {
        return store(infobase, &object, format.c_str(), path.c_str(), ShowProgress, progress);
      });
}

}  // namespace dialogs
