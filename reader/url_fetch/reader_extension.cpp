// UrlFetch, a reader extension that adds the command "Import URL", which imports web pages.
#include "filters/kit/filter.h"
#include "platform/desk/common_dialogs.h"
#include "platform/dynamic_library_loading.h"
#include "reader/url_fetch/strings.enu.h"
#include "reader/url_fetch/web_page_import_command.h"
#include "uikit/base/key.h"
#include "uikit/base/locale_resources.h"

namespace url_fetch {
namespace {

constexpr char kName[] = "ImportURL";
constexpr int32_t kUnexpected = static_cast<int32_t>(0x8000FFFF);

KxMsgProc theReader = nullptr;

uikit::Key Extensions() {
  return {uikit::KeyRoot::kMachine, "Software\\Brixa\\4\\Brevio\\Extensions"};
}

// The reader calls this through the command table, so a standard exception is turned into the
// reader's error and the result 0 here.
int32_t DoWebRetrieverDialog(const tagZRCMDINFOA*, ZWND, uint32_t) {
  try {
    return ImportUrl(theReader);
  } catch (const std::exception& failure) {
    Kx_SetError(theReader, failure.what());
    return 0;
  }
}

// Decides in each update whether the command is available; ImportUrl makes the same check again
// before it runs.
int32_t DoWebRetrieverDialogUI(const tagZRCMDINFOA*, ZWND, tagCMDUI*) {
  return CanImportUrl(theReader);
}

tagZRCMDINFOA command{.cbSize = sizeof command,
                      .lpszCategory = kName,
                      .lpszName = "Import URL",
                      .pfnExecute = DoWebRetrieverDialog,
                      .pfnUpdate = DoWebRetrieverDialogUI,
                      .dwFlags = CMDFLAG_CHANGES,
                      .uStringID = msg::kImportUrlCommand,
                      .uBitmapID = 101,
                      .nKind = CMDKIND_BUTTON};

// The resources must be loaded before the command is registered, because the registration takes
// their handle, and the status dialog later loads its template from them. If loading fails, no
// command is registered and the user sees the loader's error text.
bool Start(KxMsgProc reader) {
  theReader = reader;
  uint32_t locale = Kx_GetLocale(reader);
  std::string error;
  uikit::g_hinstResource = uikit::Locale_LoadResourceDLL(nullptr, Extensions().GetSubkey(kName).GetPath(),
                                                         "Url%s%s", &locale, &error);
  if (uikit::g_hinstResource)
    return Kx_RegisterCommand(reader, &command, uikit::g_hinstResource->GetHandle()) != -1;
  desk::Dlg_MessageBox(nullptr, error, "Brixa ImportURL Extension", desk::kIconStop);
  return false;
}

}  // namespace
}  // namespace url_fetch

using namespace url_fetch;

// Codes other than start and end are answered with 0, which leaves them unhandled.
intptr_t KxExtensionProc(uintptr_t, int32_t code, uintptr_t first, uintptr_t second) {
  if (code != KX_START) return code == KX_END ? KX_HANDLED : 0;
  *reinterpret_cast<uintptr_t*>(first) = reinterpret_cast<uintptr_t>(&theReader);
  // Only a result above 0 counts as a start: true becomes 1, while false becomes 0 and gives
  // KX_STOP, as a negative result would.
  return flt::CatchExceptions(nullptr, [&] { return Start(reinterpret_cast<KxMsgProc>(second)); }) > 0
             ? KX_HANDLED
             : KX_STOP;
}

extern "C" KX_EXPORT int32_t DllRegisterServer() {
  // An unknown module path counts as a failure, so no empty path is written. Start uses the same
  // key when it looks for the resources.
  const int32_t isWritten = flt::CatchExceptions(nullptr, [] {
    const std::string path = platform::GetModulePathAt();
    return !path.empty() && Extensions().GetSubkey(kName).Write("", path);
  });
  return isWritten > 0 ? 0 : kUnexpected;
}

extern "C" KX_EXPORT int32_t DllUnregisterServer() {
  // The result isn't used, so unregistering also succeeds if the key is already gone.
  flt::CatchExceptions(nullptr, [] { return Extensions().Delete(kName); });
  return 0;
}
