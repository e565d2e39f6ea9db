/*
 * Fills a combo box or list box with the names of an infobase's objects of one class, or of its
 * jump destinations, and lets the user rename or delete the current one. ShowNames gives the
 * control an iterator that the dialog owns, and records the infobase in `listedInfobase_`, on
 * which renaming and deleting then work. After a successful change, ShowChangedNames lists the
 * names again. A null object class switches listing, renaming, deleting and FindItemName to the
 * manager's functions for destinations.
 */
#include "dialogs/links/link_target_list_dialog.h"

#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/rename_dialog.h"
#include "platform/desk/window.h"

namespace dialogs {

using namespace desk;

// The infobase, the class name and the font are kept as pointers and not copied, so they must
// outlive the dialog. A null font leaves the control's font as it is.
LinkTargetListDialog::LinkTargetListDialog(ZWND owner, const Form& form, tagTAV* infobase,
                                           const char* objectClass, const Font* font)
    : CZRDialog(form.dialog, owner),
      form_(form),
      infobase_(infobase),
      objectClass_(objectClass),
      font_(font) {}

void LinkTargetListDialog::OnInitDialog() {
  CZRDialog::OnInitDialog();
  if (font_) Wnd_SetFont(GetControl(form_.names), *font_);
  // TAV_NAME_SIZE includes the terminating null, so the user can type one character less.
  if (form_.names == kComboBox) VComboBox_LimitText(GetControl(kComboBox), TAV_NAME_SIZE - 1);
  Dlg_FocusControl(Window(), form_.names);
}

void LinkTargetListDialog::OnDestroy() {
  // The control must let go of the iterator before `names_` frees it. Otherwise, it would keep a
  // dangling pointer.
  SetIterator(nullptr);
  names_.reset();
}

void LinkTargetListDialog::OnCommand(int id, int code) {
  if (id == form_.renameButton && code == kClicked) RenameSelected();
  if (id == form_.deleteButton && code == kClicked) Delete();
  if (id != form_.names) return;
  // Typing in the combo box changes the name without a selection, so it must update the buttons
  // too.
  if (code == VLBN_SELCHANGE || (id == kComboBox && code == VCBN_EDITCHANGE)) OnNameChanged();
  // A double-click counts as OK only if there is a name.
  if (code == VLBN_DBLCLK && !GetName().empty()) OnOK();
}

void LinkTargetListDialog::OnNameChanged() {
  for (const int button : {form_.renameButton, form_.deleteButton})
    Dlg_Enable(Window(), button, !GetName().empty());
}

bool LinkTargetListDialog::ShowNames(tagTAV* infobase, const std::string& selectedName) {
  tagTAVITERATOR* iterator = nullptr;
  const int32_t result = objectClass_ ? Tav_CreateObjectIteratorA(infobase, objectClass_, "*", &iterator)
                                      : Tav_CreateDestinationIteratorA(infobase, "*", &iterator);
  // On failure, the previous names and `listedInfobase_` stay in use.
  if (result != TAV_OK) {
    ShowError(msg::kCannotListNames);
    return false;
  }
  auto names = std::make_unique<NaturalSortIterator>(iterator);
  // The control gets the new iterator before the assignment to `names_` destroys the old one, so
  // it never refers to a freed iterator.
  SetIterator(names.get());
  names_ = std::move(names);
  listedInfobase_ = infobase;
  if (!selectedName.empty())
    (form_.names == kComboBox ? VComboBox_SelectString : VListBox_SelectString)(GetControl(form_.names),
                                                                                selectedName.c_str());
  // Also needed if nothing was selected, because the buttons must then be disabled.
  OnNameChanged();
  return true;
}

bool LinkTargetListDialog::CheckNameIsFree(const std::string& name) {
  tagTAVID taken{};
  // Searches the infobase whose names are listed, which may differ from `infobase_`.
  if (Tav_GetObjectIDA(listedInfobase_, objectClass_, name.c_str(), &taken) != TAV_OK) return true;
  VListBox_SelectString(GetControl(form_.names), name.c_str());
  OnNameChanged();
  ErrorMessageBox(msg::kFileNameInUse, kIconInformation, {name});
  return false;
}

void LinkTargetListDialog::ShowChangedNames(const std::string& selectedName) {
  // GetName returns the combo box's text, so a deleted name left there would still count as the
  // current name.
  if (form_.names == kComboBox) Wnd_SetText(GetControl(kComboBox), {});
  ShowNames(listedInfobase_, selectedName);
  Dlg_SetText(Window(), kIdCancel, GetString(msg::kClose));
  if (!GetName().empty()) return;
  // ShowNames has disabled the Rename and Delete buttons if no name is left, so the focus moves to
  // a button that still works.
  Dlg_SetDefaultButton(Window(), kIdCancel);
  Dlg_FocusControl(Window(), kIdCancel);
}

std::string LinkTargetListDialog::GetName() const {
  if (form_.names == kComboBox) return Wnd_GetText(GetControl(kComboBox));
  char name[TAV_NAME_SIZE] = "";
  VListBox_GetString(GetControl(kListBox), name, sizeof name);
  return name;
}

std::string LinkTargetListDialog::FindItemName(const tagTAVID& item) const {
  char name[TAV_NAME_SIZE] = "";
  const auto getName = objectClass_ ? Tav_GetObjectNameA : Tav_GetDestinationNameA;
  // The item's ID belongs to `infobase_`, even while another infobase is listed.
  return !IsNone(item) && getName(infobase_, &item, name) == TAV_OK ? name : "";
}

void LinkTargetListDialog::ShowError(uint32_t messageId) {
  ErrorMessageBox(messageId, kIconWarning, {Tav_GetErrorA()});
}

void LinkTargetListDialog::RenameSelected() {
  const std::string name = GetName();
  // RenameDialog calls this with its own window, so that the error message belongs to that window
  // and takes over its title. The result tells it whether the manager accepted the new name.
  const auto rename = [&](ZWND dialog, const std::string& wanted) {
    const int32_t result =
        objectClass_ ? Tav_RenameObjectA(listedInfobase_, objectClass_, name.c_str(), wanted.c_str())
                     : Tav_RenameDestinationA(listedInfobase_, name.c_str(), wanted.c_str());
    if (result != TAV_OK)
      uikit::SMessageBox(dialog, GetString(form_.renameFailure), Wnd_GetText(dialog), kIconWarning,
                         {Tav_GetErrorA()});
    return result == TAV_OK;
  };
  if (const auto renamed =
          RenameDialog(Window(), font_, GetString(form_.renameTitle), name, TAV_NAME_SIZE - 1, rename))
    ShowChangedNames(*renamed);
}

void LinkTargetListDialog::Delete() {
  const std::string name = GetName();
  // No is the default button, so pressing Enter by accident deletes nothing.
  if (ErrorMessageBox(form_.deleteQuestion, kBoxYesNo | kIconWarning | kDefaultSecond, {name}) != kIdYes)
    return;
  const int32_t result = objectClass_ ? Tav_DestroyObjectA(listedInfobase_, objectClass_, name.c_str())
                                      : Tav_RemoveDestinationA(listedInfobase_, name.c_str());
  if (result == TAV_OK)
    ShowChangedNames(name);
  else
    ShowError(form_.deleteFailure);
}

void LinkTargetListDialog::SetIterator(tagVLISTBOXITERATOR* iterator) {
  (form_.names == kComboBox ? VComboBox_SetIterator : VListBox_SetIterator)(GetControl(form_.names),
                                                                            iterator);
}

}  // namespace dialogs
