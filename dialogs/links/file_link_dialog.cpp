/*
 * Lets the user choose a file that is stored in an infobase, or add, preview, rename or delete
 * one. The dialog keeps no ID of its own for the selection: `Selected` looks it up from the
 * current name whenever a handler needs it. A new selection goes through `OnNameChanged`, which
 * refreshes the type, the program and the buttons. The caller's ID is written in `OnOK` alone, so
 * canceling leaves it as it was.
 */
#include <map>

#include "common/ascii_case.h"
#include "dialogs/links/embedded_file_links.h"
#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/links/link_target_dialogs.h"
#include "dialogs/links/link_target_list_dialog.h"
#include "dialogs/links/mime_type_lookup.h"
#include "platform/desk/picture.h"
#include "uikit/error/current_error.h"

namespace dialogs {
namespace {

using namespace desk;

class CDataLinkDlg : public LinkTargetListDialog {
 public:
  CDataLinkDlg(ZWND owner, tagTAV* infobase, tagTAVID* object)
      : LinkTargetListDialog(owner,
                             {10005, kListBox, kRename, kDelete, msg::kRenameFile, msg::kCannotRenameFile,
                              msg::kDeleteFile, msg::kCannotDeleteFile},
                             infobase, kDataClass, nullptr),
        object_(object) {}

 private:
  // Entries without a number continue from the one before, so `kRename` is 160 and `kPreview` is
  // 162. An entry inserted in between would shift the IDs behind it.
  enum {
    kExtensions = 100,
    kContentType,
    kProgram,
    kTypeIcon = 132,
    kProgramIcon,
    kAdd = 159,
    kRename,
    kDelete,
    kPreview
  };

  void OnInitDialog() override {
    LinkTargetListDialog::OnInitDialog();
    if (!ShowNames(infobase_, FindItemName(*object_))) EndDialog(kDialogFailed);
  }

  void OnCommand(int id, int code) override {
    if (id == kAdd && code == kClicked) Add();
    if (id == kPreview && code == kClicked) Preview();
    LinkTargetListDialog::OnCommand(id, code);
  }

  void OnNameChanged() override {
    LinkTargetListDialog::OnNameChanged();
    const std::optional<std::string> file = Data_GetFileName(infobase_, Selected());
    const FileType type = file ? GetFileType(*file) : FileType{};
    // Tests for the key and not for the value, so that a type without a default program, stored as
    // an empty string, isn't looked up again either.
    if (file && !programs_.contains(type.name)) programs_[type.name] = GetDefaultProgram(type);
    const std::string& program = programs_[type.name];
    Dlg_SetText(Window(), kExtensions, type.extensions);
    Dlg_SetText(Window(), kContentType, type.name);
    Dlg_SetText(Window(), kProgram, program);
    Dlg_SetPicture(Window(), kTypeIcon, file ? Picture::FromTheme(type.icon) : Picture());
    Dlg_SetPicture(Window(), kProgramIcon, program.empty() ? Picture() : Picture::FromTheme(program));
    Dlg_Enable(Window(), kPreview, file.has_value());
    Dlg_Enable(Window(), kIdOk, !IsNone(Selected()));
  }

  void OnOK() override {
    const tagTAVID id = Selected();
    if (!IsNone(id)) *object_ = id;
    EndDialog(IsNone(id) ? kDialogFailed : kIdOk);
  }

  // Returns a new empty ID on failure instead of `id`, so the result doesn't depend on what the
  // failed call left there.
  tagTAVID Selected() const {
    tagTAVID id{};
    return Tav_GetObjectIDA(infobase_, kDataClass, GetName().c_str(), &id) == TAV_OK ? id : tagTAVID{};
  }

  void Add() {
    FileDialog request{.title = GetString(msg::kAddFile)};
    if (!Dlg_ChooseFileToOpen(Window(), &request)) return;
    const std::string name = GetObjectName(request.path);
    if (!CheckNameIsFree(name)) return;
    if (Data_AddFile(Window(), infobase_, request.path, name)) {
      ShowChangedNames(name);
      // An empty error means that the user has canceled, which needs no message.
      Dlg_SetDefaultButton(Window(), kIdOk);
    } else if (*uikit::Brevio_GetError()) {
      ErrorMessageBox(msg::kCannotLoadOrStoreFile, kIconWarning, {uikit::Brevio_GetError()});
    }
  }

  void Preview() {
    // In lower case, "book.TAV" is recognized too. An object without a file name gives "", which
    // has none of these endings and goes on to `Data_ExecuteLink`.
    const std::string file = common::ToAsciiLower(Data_GetFileName(infobase_, Selected()).value_or(""));
    // Don't preview infobases: they would open in the reader, which is blocked while this dialog is open.
    if (file.ends_with(".tav") || file.ends_with(".sdw") || file.ends_with(".tvl")) {
      ErrorMessageBox(msg::kCannotPreviewInfobase, kIconWarning);
    } else if (!Data_ExecuteLink(Window(), infobase_, Selected()) && *uikit::Brevio_GetError()) {
      ErrorMessageBox("%s", kIconWarning, {uikit::Brevio_GetError()});
    }
  }

  tagTAVID* const object_;
  std::map<std::string, std::string> programs_;  // default programs by file type; cached because each lookup
                                                 // starts a process
};

}  // namespace

bool Data_LinkDialog(ZWND owner, tagTAV* infobase, tagTAVID* object) {
  return CDataLinkDlg(owner, infobase, object).DoModal() == kIdOk;
}

}  // namespace dialogs
