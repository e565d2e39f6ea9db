/*
 * Lets the user choose a named popup from a list or, with the combo box, also type the name of a
 * new one. `*popup` supplies the initial selection and receives the ID of the chosen popup. OnOK
 * looks the name up and calls Create if it isn't found; Run then returns the kind of choice.
 */
#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/links/link_target_dialogs.h"
#include "dialogs/links/link_target_list_dialog.h"
#include "dialogs/links/popup_size.h"

namespace dialogs {
namespace {

using namespace desk;

class CNamedPopupDlg : public LinkTargetListDialog {
 public:
  CNamedPopupDlg(ZWND owner, tagTAV* infobase, const Font* font, tagTAVID* popup, int names)
      : LinkTargetListDialog(owner,
                             {10018, names, kRename, kDelete, msg::kRenameNamedPopup,
                              msg::kCannotRenameNamedPopup, msg::kDeleteNamedPopup, msg::kItCannotBeDeleted},
                             infobase, kNamedPopupClass, font),
        popup_(popup) {}

  using LinkTargetListDialog::kComboBox;
  using LinkTargetListDialog::kListBox;

  // If the names can't be listed, OnInitDialog ends the dialog with kDialogFailed, which takes
  // precedence over `choice_`.
  NamedPopupChoice Run() { return DoModal() == kDialogFailed ? kNamedPopupFailed : choice_; }

 private:
  enum { kRename = 159, kDelete };

  void OnInitDialog() override {
    // The dialog has both controls, so the one that isn't used is hidden.
    Dlg_Show(Window(), form_.names == kComboBox ? kListBox : kComboBox, false);
    LinkTargetListDialog::OnInitDialog();
    if (!ShowNames(infobase_, FindItemName(*popup_))) EndDialog(kDialogFailed);
  }

  void OnOK() override {
    const std::string name = GetName();
    tagTAVID id{};
    if (!name.empty())
      choice_ = Tav_GetObjectIDA(infobase_, kNamedPopupClass, name.c_str(), &id) == TAV_OK
                    ? kExistingNamedPopup
                    : Create(name, &id);
    // After a failed creation, the dialog stays open so that the user can try another name.
    if (choice_ == kNamedPopupFailed) return Dlg_FocusControl(Window(), form_.names);
    // With an empty name, OK closes the dialog but leaves `*popup` unchanged.
    if (choice_ > kNoNamedPopup) *popup_ = id;
    EndDialog(kIdOk);
  }

  NamedPopupChoice Create(const std::string& name, tagTAVID* id) {
    tagTAVOBJECT* object = nullptr;
    const bool made = Tav_CreateObjectA(infobase_, kNamedPopupClass, name.c_str(), TAVOBJECT_REPLACE, nullptr,
                                        id, &object) == TAV_OK;
    // A popup counts as created only once its object is closed and its size is stored.
    if (made && Tav_CloseObject(object) == TAV_OK && WritePopupSize(infobase_, *id, {}) == TAV_OK)
      return kNewNamedPopup;
    // The message includes the manager's last error, so it is shown before the cleanup, which
    // could replace that error.
    ShowError(msg::kCannotCreateNamedPopup);
    if (made) Tav_DestroyObjectA(infobase_, kNamedPopupClass, name.c_str());
    return kNamedPopupFailed;
  }

  tagTAVID* const popup_;
  NamedPopupChoice choice_ = kNoNamedPopup;
};

}  // namespace

NamedPopupChoice NamedPopupDialog(ZWND owner, tagTAV* infobase, const Font* font, tagTAVID* popup,
                                  bool listOnly) {
  return CNamedPopupDlg(owner, infobase, font, popup,
                        listOnly ? CNamedPopupDlg::kListBox : CNamedPopupDlg::kComboBox)
      .Run();
}

}  // namespace dialogs
