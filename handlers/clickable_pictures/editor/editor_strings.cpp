/*
 * Loads the editor's language resources and shows its messages under a common caption.
 * `LoadEditorResources` must succeed before `EditorResources` or the `ShowMessage` that takes a
 * message ID is called, since both dereference `resources`.
 */
#include "handlers/clickable_pictures/editor/editor_strings.h"

#include "platform/desk/common_dialogs.h"
#include "uikit/error/current_error.h"

namespace handlers::hgx {
namespace {

constexpr char kCaption[] = "Brixa HyperGraphics";

const uikit::ResourceModule* resources = nullptr;

}  // namespace

bool LoadEditorResources(uint32_t locale) {
  // Both loads share the same `locale` variable. The second is attempted even if the first fails.
  const auto load = [&](std::string_view pattern) {
    return uikit::Locale_LoadResourceDLL(nullptr, uikit::kDefaultLocaleKey, pattern, &locale, nullptr);
  };
  uikit::g_hinstResource = load("Bqr%s%s");
  resources = load("Obj%s%s");
  uikit::Brevio_SetTitle(kCaption);
  return uikit::g_hinstResource && resources;
}

const uikit::ResourceModule& EditorResources() {
  return *resources;
}

int ShowMessage(ZWND owner, std::string_view text, uint32_t style) {
  return desk::Dlg_MessageBox(owner, text, kCaption, style);
}

int ShowMessage(ZWND owner, uint32_t text, uint32_t style, std::initializer_list<common::Insert> inserts) {
  // The inserts are filled into the loaded text before the other overload displays it.
  return ShowMessage(owner, common::FormatPrintf(resources->GetString(text), inserts), style);
}

}  // namespace handlers::hgx
