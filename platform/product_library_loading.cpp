#include "platform/product_library_loading.h"

#include <filesystem>

#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"
#include "platform/path.h"

namespace platform {

void LoadProductLibraries() {
  std::error_code ignored;
  for (const auto& file : std::filesystem::directory_iterator(GetDir(GetProgramPath()), ignored)) {
    // A library that can't be loaded is reported when it is needed.
    if (file.path().extension() == ".so" && FileExports(file.path(), kModuleVersion)) LoadModule(file.path());
  }
}

}  // namespace platform
