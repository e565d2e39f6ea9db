#include "uikit/base/loaded_object_handler.h"

#include "platform/file.h"
#include "uikit/base/system_error_text.h"

namespace uikit {
namespace {

// Returns the library that is registered for this class of objects. The registered value can contain a comma
// and further text, which isn't part of the file name.
std::string RegisteredFile(std::string_view className) {
  if (className.empty() || className.find('\\') != std::string_view::npos) return {};
  const std::string text = ObjectHandlersKey().GetSubkey(className).Read().value_or("");
  return text.substr(0, text.find(','));
}

}  // namespace

// The key combines the settings of the user and the installation, because a handler that isn't allowed to
// write the installation's settings registers itself in the user's settings.
Key ObjectHandlersKey() {
  return Key(KeyRoot::kBoth, kObjectHandlersKey);
}

std::unique_ptr<LoadedObjectHandler> LoadedObjectHandler::Load(std::string_view className, Failure* failure) {
  const std::string file = RegisteredFile(className);
  void* module = file.empty() ? nullptr : platform::LoadModule(file);
  if (!module) {
    const bool missing = file.empty() || platform::GetModuleError().empty();
    if (failure)
      *failure = {false, missing ? GetErrorReason(platform::kFileNotFound) : platform::GetModuleError()};
    return nullptr;
  }
  std::unique_ptr<LoadedObjectHandler> library(new LoadedObjectHandler(module));
  auto* start = library->Find<Obj_Start_Func>("Obj_Start");
  if (start && start(kObjInterfaceVersion) != 0) {
    if (failure) *failure = {true, library->GetLastErrorText()};
    return nullptr;
  }
  library->started_ = true;
  return library;
}

LoadedObjectHandler::~LoadedObjectHandler() {
  if (auto* stop = Find<Obj_Stop_Func>("Obj_Stop"); stop && started_) stop();
}

std::string LoadedObjectHandler::GetLastErrorText() const {
  auto* error = Find<Obj_GetErrorA_Func>("Obj_GetErrorA");
  const char* text = error ? error() : nullptr;
  return text ? text : "";
}

}  // namespace uikit
