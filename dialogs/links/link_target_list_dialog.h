// The base class for dialogs that list the names of items in an infobase, such as named popups, with buttons
// to rename and delete them.
#pragma once

#include <memory>

#include "dialogs/natural_sort_iterator.h"
#include "platform/desk/font.h"
#include "uikit/dialog/base_dialog.h"

namespace dialogs {

class LinkTargetListDialog : public uikit::CZRDialog {
 protected:
  enum { kComboBox = 175, kListBox = 186 };

  // The IDs of the dialog, its controls and its messages.
  struct Form {
    uint32_t dialog;
    int names, renameButton, deleteButton;
    uint32_t renameTitle, renameFailure, deleteQuestion, deleteFailure;
  };

  // Lists the objects of this class, or the destinations of jump links if `objectClass` is null.
  LinkTargetListDialog(ZWND owner, const Form& form, tagTAV* infobase, const char* objectClass,
                       const desk::Font* font);

  void OnInitDialog() override;
  void OnDestroy() override;
  void OnCommand(int id, int code) override;
  // Enables the buttons that can be used for the current name.
  virtual void OnNameChanged();

  // Lists the items in an infobase, and selects `selectedName` unless it is empty. If this fails, shows a
  // message and returns false.
  bool ShowNames(tagTAV* infobase, const std::string& selectedName);
  // Checks the name for a new object. If there already is an object with this name, selects it, informs the
  // user and returns false.
  bool CheckNameIsFree(const std::string& name);
  // Updates the list after an item has been added, renamed or deleted. Also changes the caption of the Cancel
  // button to "Close", because this button can't undo the change.
  void ShowChangedNames(const std::string& selectedName);
  // Returns the name that the user has typed or selected.
  std::string GetName() const;
  // Returns the name of an item, or an empty string if there is no such item.
  std::string FindItemName(const tagTAVID& item) const;
  // Shows a message that includes the manager library's last error.
  void ShowError(uint32_t messageId);

  const Form form_;
  tagTAV* const infobase_;
  tagTAV* listedInfobase_ = infobase_;  // the infobase whose names are listed

 private:
  void RenameSelected();
  void Delete();  // deletes the selected item if the user confirms
  void SetIterator(tagVLISTBOXITERATOR* iterator);

  const char* const objectClass_;
  const desk::Font* const font_;
  std::unique_ptr<NaturalSortIterator> names_;
};

}  // namespace dialogs
