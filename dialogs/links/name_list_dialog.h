// A dialog over the names of one kind of an infobase's items, with the buttons Rename and Delete.
#pragma once

#include <memory>

#include "dialogs/name_list.h"
#include "platform/desk/font.h"
#include "uikit/dialog/zr_dialog.h"

namespace dialogs {

class CNameListDlg : public uikit::CZRDialog {
 protected:
  enum { kComboBox = 175, kListBox = 186 };

  // Controls, and the numbers of texts.
  struct Form {
    uint32_t dialog;
    int names, renameButton, deleteButton;
    uint32_t renameTitle, renameFailure, deleteQuestion, deleteFailure;
  };

  // Its items are the objects of that class, or with null the destinations.
  CNameListDlg(ZWND owner, const Form& form, tagTAV* infobase, const char* objectClass,
               const desk::Font* font);

  void OnInitDialog() override;
  void OnDestroy() override;
  void OnCommand(int id, int code) override;
  // Enables what can be done with the name.
  virtual void OnNameChanged();

  // Lists the items of an infobase anew and selects the name, unless that is empty. False after a message.
  bool ShowNames(tagTAV* infobase, const std::string& selectedName);
  // Of a new object. If another one has the name, selects that and tells the user.
  bool CheckNameIsFree(const std::string& name);
  // What has been added, renamed or deleted stays so.
  void ShowChangedNames(const std::string& selectedName);
  // Typed or selected.
  std::string GetName() const;
  // Empty when there is no such item.
  std::string FindItemName(const tagTAVID& item) const;
  // With the manager's last error as its insert.
  void ShowError(uint32_t messageId);

  const Form form_;
  tagTAV* const infobase_;
  tagTAV* listedInfobase_ = infobase_;  // whose names are shown

 private:
  void Rename();
  void Delete();
  void SetIterator(tagVLISTBOXITERATOR* iterator);

  const char* const objectClass_;
  const desk::Font* const font_;
  std::unique_ptr<NameList> names_;
};

}  // namespace dialogs
