/*
 * Manages the query templates of an infobase: importing, exporting, renaming and deleting them.
 * The list control is the only place where the dialog keeps the names, and each command takes the
 * selected name from it. Changes go to the infobase first and are shown in the list only if they
 * succeed. After that, Select updates the selection, focus, default button and enabled buttons
 * together.
 */
#include <algorithm>

#include "dialogs/rename_dialog.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "reader/view/file_commands.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/small_dialogs/query_template_import_and_export.h"
#include "reader/view/small_dialogs/strings.enu.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/for_each_name_in_infobase.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

constexpr size_t kMaxName = TAV_NAME_SIZE - 1;

// Returns the name under which the file is imported. File names can contain any characters, but names in an
// infobase are limited to its code page.
std::string GetTemplateName(const std::string& path) {
  const std::string name = platform::GetFileName(path);
  // The name is shortened after the conversion, so the limit counts bytes of the code page and
  // can't split a UTF-8 sequence. In "Fälle.tem", the "ä" shrinks from two bytes to one. The
  // extension stays part of the name.
  return (platform::IsUtf8(name) ? platform::Transliterate(platform::Decode(name, platform::kUtf8)) : name)
      .substr(0, kMaxName);
}

class CQueryTemplateDlg : public uikit::CZRDialog {
 public:
  CQueryTemplateDlg(ZWND owner, tagTAV* infobase) : CZRDialog(167, owner), infobase_(infobase) {}

 private:
  // The buttons are numbered consecutively from kImport, so kExport is 160, kDelete 161 and
  // kRename 162. Their order must match the dialog resource.
  enum { kTemplates = 186, kImport = 159, kExport, kDelete, kRename };

  void OnInitDialog() override {
    EnumerateQueryTemplates();
    Select(kNoItem);
    CZRDialog::OnInitDialog();
  }

  void OnCommand(int id, int code) override {
    if (id == kTemplates && code == kSelectionChanged) EnableButtons();
    if (id == kImport && code == kClicked) OnImport();
    // Import was handled above because it must work without a selection. Everything below needs a
    // selected template.
    const int index = List_SelectedIndex(Window(), kTemplates);
    if (index == kNoItem) return;
    const std::string name = List_Text(Window(), kTemplates, index);
    if (id == kExport && code == kClicked) OnExport(name);
    if (id == kRename && code == kClicked) OnRename(name);
    if ((id == kDelete && code == kClicked) || code == kDeletePressed) OnDelete(name, index);
  }

  void EnumerateQueryTemplates() {
    List_Clear(Window(), kTemplates);
    tagTAVITERATOR* iterator = nullptr;
    if (Tav_CreateObjectIteratorA(infobase_, templates::kTemplateClass, "*", &iterator) != 0 ||
        uikit::ForEachName(iterator, [&](const char* name) { List_Add(Window(), kTemplates, name); }) != 0)
      ShowManagerError(msg::kCannotReadQueryTemplates);
  }

  void OnImport() {
    FileDialog request = TemplateFile();
    if (!Dlg_ChooseFileToOpen(Window(), &request)) return;
    const std::string name = GetTemplateName(request.path);
    tagTAVID existing;
    // ImportQueryTemplate replaces an existing template without asking, so the question must come
    // first. The second button is the default, which keeps Enter from replacing anything.
    if (Tav_GetObjectIDA(infobase_, templates::kTemplateClass, name.c_str(), &existing) == 0 &&
        ErrorMessageBox(msg::kReplaceQueryTemplate, kBoxYesNo | kIconWarning | kDefaultSecond, {name}) !=
            kIdYes)
      return;
    if (!ImportQueryTemplate(infobase_, request.path, name)) return ShowCurrentError();
    // The list is read again rather than extended, because a replaced template is already in it
    // and would appear twice.
    EnumerateQueryTemplates();
    Select(List_Find(Window(), kTemplates, name));
  }

  void OnExport(const std::string& name) {
    FileDialog request = TemplateFile();
    if (Dlg_ChooseFileToSave(Window(), &request) && !ExportQueryTemplate(infobase_, name, request.path))
      ShowCurrentError();
  }

  void OnDelete(const std::string& name, int index) {
    if (ErrorMessageBox(msg::kDeleteQueryTemplate, kBoxYesNo | kIconWarning, {name}) != kIdYes) return;
    if (Tav_DestroyObjectA(infobase_, templates::kTemplateClass, name.c_str()) != 0)
      return ShowManagerError(msg::kCannotDeleteTemplate);
    List_Remove(Window(), kTemplates, index);
    // The next template moves up into the freed row and is selected. If the last of three was
    // deleted, min(2, 1) selects the new last row, 1.
    Select(std::min(index, List_Count(Window(), kTemplates) - 1));
  }

  void OnRename(const std::string& name) {
    const auto wanted =
        dialogs::RenameDialog(Window(), nullptr, GetString(msg::kRenameQueryTemplate), name, kMaxName);
    if (!wanted || *wanted == name) return;
    if (Tav_RenameObjectA(infobase_, templates::kTemplateClass, name.c_str(), wanted->c_str()) != 0)
      return ShowManagerError(msg::kCannotRenameTemplate);
    EnumerateQueryTemplates();
    Select(List_Find(Window(), kTemplates, *wanted));
  }

  // Selects a template. If the list is empty, moves the focus to Import, the only button that can be used in
  // this case.
  void Select(int index) {
    List_Select(Window(), kTemplates, index);
    const bool isEmpty = List_Count(Window(), kTemplates) == 0;
    // The focus moves before EnableButtons runs: after the last template is deleted, the button
    // that was clicked is about to be disabled.
    if (isEmpty) Dlg_FocusControl(Window(), kImport);
    // Enter starts an import while the list is empty, and otherwise closes the dialog.
    Dlg_SetDefaultButton(Window(), isEmpty ? int{kImport} : kIdOk);
    EnableButtons();
  }

  void EnableButtons() {
    for (const int id : {kExport, kDelete, kRename})
      Dlg_Enable(Window(), id, List_SelectedIndex(Window(), kTemplates) != kNoItem);
  }

  FileDialog TemplateFile() const {
    return {.title = GetString(msg::kQueryTemplates),
            .filters = uikit::ParseFileFilters(GetString(msg::kQueryTemplateFiles)),
            .defaultExtension = "tem"};
  }

  void ShowManagerError(uint32_t text) { ErrorMessageBox(text, kIconWarning, {Tav_GetErrorA()}); }
  // The error is passed as an argument to "%s", so a percent sign in its text isn't taken for a
  // placeholder.
  void ShowCurrentError() { ErrorMessageBox("%s", kIconWarning, {uikit::Brevio_GetError()}); }

  tagTAV* infobase_;
};

}  // namespace

bool QueryTemplateDialog(ZWND owner, tagTAV* infobase) {
  // Cancelling also returns true, because each command has already taken effect by then.
  return CQueryTemplateDlg(owner, infobase).DoModal() != kDialogFailed;
}

}  // namespace reader
