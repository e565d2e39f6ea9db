#include <filesystem>

#include "filters/filter_framework_interface.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"
#include "platform/path.h"
#include "reader/shell/dialogs/about_dialog.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "reader/shell/extensions/extension_manager.h"
#include "reader/shell/main_window_api.h"
#include "uikit/dialog/base_dialog.h"

// The library with the import and export filters is only loaded when the user wants to see the filters. So
// its functions have to be found by name.
#define FRAMEWORK_FUNCTION(module, name) \
  reinterpret_cast<decltype(&name)>(platform::FindModuleProcedure(module, #name))

namespace reader::shell {
namespace {

using namespace desk;

class CSysInfoDlg : public uikit::CZRDialog {
 public:
  explicit CSysInfoDlg(ZWND parent) : CZRDialog(170, parent) {}

 private:
  enum { kComponents = 100, kFiles };
  enum Component { kReader, kServers, kHandlers, kImport, kExport, kGraphics, kExtensions };

  void OnInitDialog() override {
    CZRDialog::OnInitDialog();
    List_SetColumns(Window(), kFiles,
                    {{GetString(msg::kFileColumn), 340},
                     {GetString(msg::kDescriptionColumn), 170},
                     {GetString(msg::kVersionColumn), 70}});
    List_Add(Window(), kComponents, "Brevio");
    for (const uint32_t component : {msg::kServers, msg::kObjectHandlers, msg::kImportFilters,
                                     msg::kExportFilters, msg::kGraphicsFilters, msg::kExtensions}) {
      List_Add(Window(), kComponents, GetString(component));
    }
    List_Select(Window(), kComponents, kReader);
    Fill();
  }

  void OnCommand(int id, int code) override {
    if (id == kComponents && code == kSelectionChanged) Fill();
  }

  void Fill() {
    List_Clear(Window(), kFiles);
    switch (List_SelectedIndex(Window(), kComponents)) {
      case kReader:
        List_AddRow(Window(), kFiles, {platform::GetProgramPath(), "Brixa Brevio", PRODUCT_VERSION});
        return AddLibrary("ZrCtrl4.dll");
      case kServers:
        AddLibrary("TavMgr4.dll");
        AddLibrary("TavSrv4.dll");
        AddRegistered("4\\Server\\Servers", {});
        return AddRegistered("4\\Server\\LanguageModules", {});
      case kHandlers:
        return AddRegistered("4\\Object Handlers", {});
      case kImport:
        return AddTools("FromFlt");
      case kExport:
        return AddTools("ToFlt");
      case kGraphics:
        AddRegistered("Graphics Filters\\Import", "Path");
        return AddRegistered("Graphics Filters\\Export", "Path");
      case kExtensions:
        for (void* module : ExtMgr_Enum()) AddFile(platform::GetModulePath(module), module);
    }
  }

  void AddRegistered(const std::string& path, std::string_view value) {
    const uikit::Key list(uikit::KeyRoot::kMachine, "Software\\Brixa\\" + path);
    for (const std::string& name : list.GetSubkeyNames())
      AddLibrary(list.GetSubkey(name).Read(value).value_or(""));
  }

  void AddLibrary(const std::string& name) {
    if (name.empty()) return;
    if (void* module = platform::LoadModule(name)) return AddFile(platform::GetModulePath(module), module);
    const std::string filter =
        platform::FindFileAnyCase(platform::GetDir(platform::GetModulePathAt()) + "/Graphflt", name);
    if (!filter.empty()) AddFile(filter, nullptr);
  }

  void AddTools(const char* type) {
    void* framework = platform::LoadModule("tavflt4.dll");
    if (!framework) return ShowFailure(platform::GetModuleError());
    AddLibrary("tavflt4.dll");
    AddLibrary("fxrenu4.dll");
    const auto lastError = FRAMEWORK_FUNCTION(framework, TavFlt_GetErrorA);
    tagTOOLSESSION* tool = nullptr;
    if (FRAMEWORK_FUNCTION(framework, TavFlt_BeginToolSession)(g_pSession, nullptr, Brevio_GetLocale(),
                                                               &tool) != 0) {
      return ShowFailure(lastError());
    }
    if (!AddToolsOfSession(framework, tool, type)) {
      FRAMEWORK_FUNCTION(framework, TavFlt_AutoRegisterToolsA)(tool, nullptr, nullptr);
      if (!AddToolsOfSession(framework, tool, type)) ShowFailure(lastError());
    }
    FRAMEWORK_FUNCTION(framework, TavFlt_EndToolSession)(tool);
  }

  bool AddToolsOfSession(void* framework, tagTOOLSESSION* tool, const char* type) {
    char** keys = nullptr;
    if (FRAMEWORK_FUNCTION(framework, TavFlt_CreateToolListA)(tool, type, nullptr, 0, &keys, nullptr, nullptr,
                                                              nullptr) != 0)
      return false;
    for (char** name = keys; name && *name; ++name) {
      std::optional<uikit::Key> key;
      if (FRAMEWORK_FUNCTION(framework, TavFlt_RegOpenKeyA)(tool, type, *name, &key) != 0) continue;
      const std::string path = key->Read("DllPath").value_or("");
      void* module = platform::LoadModule(path);
      AddFile(module ? platform::GetModulePath(module) : path, module);
    }
    FRAMEWORK_FUNCTION(framework, TavFlt_DestroyToolListA)(keys, nullptr, nullptr);
    return true;
  }

  void AddFile(const std::string& path, void* module) {
    if (path.empty() || List_Find(Window(), kFiles, path) != kNoItem) return;
    const auto text = [&](const char* name) {
      const void* found = platform::FindModuleProcedure(module, name);
      return found ? static_cast<const char*>(found) : GetString(msg::kNotGiven);
    };
    std::error_code ignored;
    if (module) {
      List_AddRow(Window(), kFiles,
                  {path, Translate(text(platform::kModuleDescription)), text(platform::kModuleVersion)});
    } else {
      List_AddRow(Window(), kFiles,
                  {path, std::filesystem::exists(path, ignored) ? "" : GetString(msg::kFileNotFound)});
    }
  }

  // Translates the description that a module contains, which is always in English. The text resource lists
  // the translations in this form: "|Graphics filters=Grafikfilter|".
  std::string Translate(const std::string& description) const {
    const std::string pairs = GetString(msg::kModuleDescriptions);
    const size_t found = pairs.find('|' + description + '=');
    if (found == pairs.npos) return description;
    const size_t start = found + description.size() + 2;
    return pairs.substr(start, pairs.find('|', start) - start);
  }

  void ShowFailure(const std::string& reason) {
    uikit::SMessageBox(Window(), GetString(msg::kCannotListFilters), GetString(msg::kSystemInformation),
                       kIconStop, {reason});
  }
};

}  // namespace

void SysInfoDialog(ZWND parent) {
  CSysInfoDlg(parent).DoModal();
}

}  // namespace reader::shell
