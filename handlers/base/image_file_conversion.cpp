#include "handlers/base/image_file_conversion.h"

#include "handlers/image_types/image_type_detection.h"
#include "handlers/strings.enu.h"
#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "uikit/base/key.h"

namespace handlers {
namespace {

uikit::Key FiltersKey(std::string_view direction) {
  return uikit::Key(uikit::KeyRoot::kMachine, kGraphicsFiltersKey).GetSubkey(direction);
}

// Loads a graphics filter. Tries the path from the settings first, then the folder of this library and its
// subfolder "Graphflt". The filter is never unloaded, because its code is still needed to free the pictures
// that it returned.
void* Obj_LoadFilter(const std::string& path) {
  const std::string folder = platform::GetDir(platform::GetModulePathAt()),
                    name = platform::GetFileName(path);
  for (const std::string& place : {path, folder + "/" + path, folder + "/Graphflt/" + path,
                                   folder + "/" + name, folder + "/Graphflt/" + name})
    if (void* module = platform::LoadModule(place)) return module;
  Obj_Error(msg::kCannotLoad, {path, platform::GetModuleError()});
}

class Filter {
 public:
  Filter(FilterKind kind, const std::string& type) {
    const std::string direction = kind == kImportFilter ? kImport : kExport;
    const auto key = FiltersKey(direction).Open(type);
    if (!key) Obj_Error(kind == kImportFilter ? msg::kNoImportFilter : msg::kNoFilterKey, {type});
    path_ = key->Read("Path").value_or("");
    if (path_.empty()) Obj_Error(msg::kNoFilterPath, {type});
    module_ = Obj_LoadFilter(path_);
    const std::string configuration = direction + " " + type;
    if (Find<Gflt_GetFilterInfo_Func>("Gflt_GetFilterInfo")(kFilterVersion, configuration.c_str(),
                                                            &preferences_) != kind)
      Obj_Error(msg::kNoFilterLibrary, {path_});
  }

  template <class Function, class... Arguments>
  bool Succeeds(const char* name, Arguments... arguments) const {
    const int16_t result = Find<Function>(name)(arguments..., &preferences_);
    if (result == kTooManyPixels) throw common::CException(kObjTooManyPixels, Text(msg::kPictureTooLarge));
    return result == 0;
  }

 private:
  template <class Function>
  Function* Find(const char* name) const {
    void* function = platform::FindModuleProcedure(module_, name);
    if (!function) Obj_Error(msg::kNoFilterLibrary, {path_});
    return reinterpret_cast<Function*>(function);
  }

  std::string path_;
  void* module_;
  FilterPreferences preferences_;
};

std::optional<PICTINFO> Import(const std::string& type, const FileRecord& record,
                               const char* function = "Gflt_Import") {
  PICTINFO info;
  if (!Filter(kImportFilter, type).Succeeds<Gflt_Import_Func>(function, &record, &info)) return std::nullopt;
  return info;
}

}  // namespace

std::string GetImageType(std::string_view file, uint32_t errorMessage) {
  const std::string_view type = ims_GetFileType(file);
  if (type.empty()) Obj_Error(errorMessage);
  return std::string(type);
}

std::string FindExportType(std::string_view typeName) {
  const std::string name = platform::ToUpper(typeName);
  if (name == "WP2") return "WPG";
  const uikit::Key filters = FiltersKey(kExport);
  for (const std::string& type : filters.GetSubkeyNames()) {
    const std::string extensions = platform::ToUpper(filters.GetSubkey(type).Read("Extensions").value_or(""));
    if ((" " + extensions + " ").find(" " + name + " ") != std::string::npos) return platform::ToUpper(type);
  }
  return name;
}

PICTINFO ims_ImportPicture(const std::string& type, std::string_view file, ZSIZE minSize) {
  std::optional<PICTINFO> info = Import(type, {.input = file, .minSize = minSize});
  if (!info) Obj_Error(msg::kImportFailed);
  return std::move(*info);
}

std::optional<PICTINFO> ims_MeasurePicture(const std::string& type, std::string_view head) {
  return Import(type, {head}, "Gflt_Measure");
}

void CheckPixelCount(std::string_view file) {
  const std::string_view type = ims_GetFileType(file);
  if (type.empty()) return;
  try {
    ims_MeasurePicture(std::string(type), file);
  } catch (const common::CException& failure) {
    if (failure.GetCode() == kObjTooManyPixels) throw;
  }
}

std::string ims_ExportToMemory(const std::string& type, const PICTINFO& picture) {
  FileRecord record;
  if (!Filter(kExportFilter, type).Succeeds<Gflt_Export_Func>("Gflt_Export", &record, &picture))
    Obj_Error(msg::kExportFailed, {type});
  return std::move(record.output);
}

std::string ims_ConvertToType(std::string_view file, const std::string& type, CObjStatus& status,
                              const std::string& path) {
  status.SetStepCount(3);
  const std::optional<PICTINFO> picture = Import(GetImageType(file), {file});
  if (!picture) Obj_Error(path.empty() ? msg::kImportFailed : msg::kCannotConvert, {path});
  status.NextStep();
  std::string converted = ims_ExportToMemory(type, *picture);
  status.NextStep();
  return converted;
}

}  // namespace handlers
