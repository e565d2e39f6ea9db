#include "engine/reconcile/text_merging_plugin_loader.h"

#include "common/exception.h"
#include "common/locale.h"
#include "common/registry_options.h"
#include "language/enu/strings.h"
#include "platform/dynamic_library_loading.h"

namespace engine {

using common::CException;
using common::kBothRoots;

namespace {

constexpr char kModules[] = "Software\\Brixa\\4\\Server\\ReconcileModules";

}  // namespace

bool TextMergingPluginLoader::LoadModule(const std::string& file) {
  try {
    common::CSharedLibrary library(file);
    SrvRec_ReconcileInit = library.FindProcedure<SrvRec_ReconcileInit_Func>("SrvRec_ReconcileInit");
    SrvRec_ReconcileText = library.FindProcedure<SrvRec_ReconcileText_Func>("SrvRec_ReconcileText");
    SrvRec_ReconcileTerminate =
        library.FindProcedure<SrvRec_ReconcileTerminate_Func>("SrvRec_ReconcileTerminate");
    library_ = std::move(library);
    return true;
  } catch (const CException&) {
    return false;
  }
}

// Loads the first library that can merge texts. Tries the library that is registered for the infobase's
// locale, and then the infobase's language module. If neither of them can merge texts, tries the libraries
// that are registered for more general locales. If a registered library can't merge texts, its registration
// is deleted or replaced.
void TextMergingPluginLoader::Load() {
  if (library_.IsLoaded()) return;
  const std::string own = infobase_.GetLanguageInfo().GetFile();
  const uint32_t wanted = infobase_.GetLocale();
  for (std::optional<uint32_t> locale = wanted; locale; locale = common::FindFallbackLocale(*locale, false)) {
    const std::string code = common::GetLocaleCode(*locale);
    const auto registered = common::ReadOption(kBothRoots, kModules, code);
    const bool isOther =
        registered && platform::MakeModuleFileName(*registered) != platform::MakeModuleFileName(own);
    if (isOther) {
      if (LoadModule(*registered)) return;
      common::DeleteOption(kBothRoots, kModules, code);
    }
    if (LoadModule(own)) {
      if (isOther) common::WriteOption(kBothRoots, kModules, code, own);
      return;
    }
    if (registered && !isOther) common::DeleteOption(kBothRoots, kModules, code);
  }
  CException::Throw(TAV_FAILED, msg::kMissingReconcileModule, {common::GetLocaleCode(wanted)});
}

}  // namespace engine
