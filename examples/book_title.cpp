// An extension of the reader. It adds a toolbar control that displays the title of the open infobase, and a
// page to the Options dialog. uikit/extension/kx.h explains how to build and install an extension. To display
// the control, choose Tools > Customize, select the category "Book Title", and drag its button to a toolbar.
#include <dlfcn.h>

#include <string>

#include "platform/desk/dialog.h"
#include "platform/desk/dialogs/dialog_resource_format.h"
#include "platform/desk/property_sheet.h"
#include "platform/desk/window.h"
#include "platform/embedded_resource.h"
#include "uikit/extension/kx.h"

namespace {

constexpr int kOptionsPage = 1, kShowAuthor = 100;

KxMsgProc reader = nullptr;
ZWND label = nullptr;
tagTAV* infobase = nullptr;
bool showsAuthor = false;

std::string ReadProperty(const char* name) {
  char text[256] = "";
  if (infobase) Tav_ReadPropertyA(infobase, nullptr, 0, name, text, sizeof text - 1, nullptr);
  return text;
}

void ShowTitle() {
  const std::string author = showsAuthor ? ReadProperty("ATH") : "";
  if (desk::Wnd_Exists(label))
    desk::Wnd_SetText(label, (author.empty() ? "" : author + ": ") + ReadProperty("TTL"));
}

// Creates the control, or displays the title of another infobase in it.
ZWND HandleToolbarControl(uint32_t code, uintptr_t argument, uintptr_t value) {
  if (code == CMDCONTROL_INFOBASE) {
    label = reinterpret_cast<ZWND>(argument);
    infobase = reinterpret_cast<tagTAV*>(value);
    ShowTitle();
    return nullptr;
  }
  const auto id = static_cast<int32_t>(argument);
  return desk::Dlg_CreateStoredItem({"Static", "", id, desk::WS_VISIBLE, {0, 0, 120, 10}},
                                    Kx_GetFrame(reader));
}

intptr_t HandleOptionsPage(ZWND page, uint32_t message, uintptr_t wparam, intptr_t) {
  if (message == desk::WM_INITDIALOG) desk::Dlg_SetChecked(page, kShowAuthor, showsAuthor);
  if (message == desk::WM_COMMAND && desk::CommandCode(wparam) == desk::kClicked)
    desk::Sheet_SetChanged(page);
  if (message == desk::kPageApply) {
    showsAuthor = desk::Dlg_IsChecked(page, kShowAuthor);
    ShowTitle();
  }
  return 0;
}

void* GetOwnModule() {
  Dl_info info;
  return dladdr(&reader, &info) ? dlopen(info.dli_fname, RTLD_NOW | RTLD_NOLOAD) : nullptr;
}

// Adds the page as soon as the main window exists.
void AddOptionsPage() {
  static bool isAdded = false;
  const tagKXOPTIONSPAGE page{sizeof page, GetOwnModule(), kOptionsPage, nullptr, HandleOptionsPage, 0};
  if (!isAdded) isAdded = Kx_AddOptionsPage(reader, &page) == 0;
}

}  // namespace

// Returns the layout of the page. platform/desk/resources.h lists all controls.
extern "C" const uint8_t* Module_FindResource(const char* name, uint32_t, size_t* size) {
  if (!name || name != desk::FormTableName("dialog", kOptionsPage)) return nullptr;
  static const std::string bytes = [] {
    std::string encoded;
    const desk::FormNode showAuthor{"check", kShowAuthor, "&Show the author, too", {}, {}};
    desk::EncodeForm({"page", kOptionsPage, "Book Title", {}, {showAuthor}}, &encoded);
    return encoded;
  }();
  *size = bytes.size();
  return reinterpret_cast<const uint8_t*>(bytes.data());
}

intptr_t KxExtensionProc(uintptr_t, int32_t code, uintptr_t, uintptr_t second) {
  if (code == KX_START) {
    reader = reinterpret_cast<KxMsgProc>(second);
    static tagZRCMDINFOA command{};
    command.cbSize = sizeof command;
    command.lpszCategory = command.lpszName = "Book Title";
    command.uStringID = reinterpret_cast<uintptr_t>("Book Title|Displays the title of the open infobase");
    command.nKind = CMDKIND_CONTROL;
    command.pfnControl = HandleToolbarControl;
    if (Kx_RegisterCommand(reader, &command, nullptr) == -1) return KX_STOP;
  } else if (code == KX_EVENT) {
    AddOptionsPage();
  }
  return 0;
}
