// The dialogs for choosing the destination of a jump link, and for adding a new destination.
#include "dialogs/links/link_target_dialogs.enu.h"
#include "dialogs/links/link_target_dialogs.h"
#include "dialogs/links/link_target_list_dialog.h"
#include "dialogs/links/linked_infobase_lookup.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "uikit/error/current_error.h"

namespace dialogs {
namespace {

using namespace desk;

// The base class of both dialogs. If the infobase has its own font, the messages don't contain the names of
// destinations, because a message box can't use this font.
class CJumpDlg : public LinkTargetListDialog {
 protected:
  // The same numbers mean other things in the file dialog, where 159 adds a file and 160 renames
  // one.
  enum { kRename = 159, kDelete, kBrowse };

  CJumpDlg(ZWND owner, tagTAV* infobase, const Font* font)
      : LinkTargetListDialog(
            owner,
            {10004, kComboBox, kRename, kDelete, msg::kRenameDestination, msg::kCannotRenameDestination,
             font ? msg::kDeleteThisDestination : msg::kDeleteDestination, msg::kItCannotBeDeleted},
            infobase, nullptr, font),
        hasOwnFont_(font != nullptr) {}

  const bool hasOwnFont_;
};

// Makes the place in `*destination_` a jump destination. If it is one already, the dialog opens
// with its name, and OK only informs the user.
class CJumpDestDlg : public CJumpDlg {
 public:
  CJumpDestDlg(ZWND owner, tagTAV* infobase, const Font* font, tagTAVID* destination)
      : CJumpDlg(owner, infobase, font), destination_(destination) {}

 private:
  void OnInitDialog() override {
    CJumpDlg::OnInitDialog();
    Dlg_SetText(Window(), kSelf, GetString(msg::kJumpDestination));
    // A destination can only be added to `infobase_` here, so there is nothing to browse for.
    Dlg_Show(Window(), kBrowse, false);
    const std::string name = FindItemName(*destination_);
    if (!ShowNames(infobase_, name)) return EndDialog(kDialogFailed);
    if (name.empty()) Wnd_SetText(GetControl(kComboBox), ProposeName());
    OnNameChanged();
    Dlg_FocusControl(Window(), kComboBox);
  }

  // Counts up from 1 and returns the first name that the lookup doesn't find. If 1 and 3 are
  // taken, the result has the number 2. Any result other than `TAV_OK` ends the loop, so an error
  // can't make it run forever.
  std::string ProposeName() const {
    tagTAVID taken{};
    for (uint32_t number = 1;; ++number) {
      const std::string name = uikit::FormatResourceString(msg::kNumberedDestination, {number});
      if (Tav_GetDestinationIDA(infobase_, name.c_str(), &taken) != TAV_OK) return name;
    }
  }

  void OnOK() override {
    // Looks the name up again, because the user can rename or delete the destination while the
    // dialog is open. A typed name is ignored in this case, and the caller still gets true.
    if (const std::string name = FindItemName(*destination_); !name.empty()) {
      ErrorMessageBox(hasOwnFont_ ? msg::kPlaceIsSomeDestination : msg::kPlaceIsDestination, kIconInformation,
                      {name});
      return EndDialog(kIdOk);
    }
    if (Tav_AddDestinationA(infobase_, GetName().c_str(), nullptr, destination_) == TAV_OK)
      return EndDialog(kIdOk);
    ShowError(hasOwnFont_ ? msg::kCannotAddThisDestination : msg::kCannotAddDestination);
    Dlg_FocusControl(Window(), kComboBox);
  }

  tagTAVID* const destination_;
};

// Works on one infobase at a time: the linked one if `other_` is set, otherwise `infobase_`.
// `ShowOther` switches between them, and the buttons and `OnOK` follow `other_`.
class CJumpLinkDlg : public CJumpDlg {
 public:
  CJumpLinkDlg(ZWND owner, tagTAV* infobase, const Font* font, JumpTarget* target)
      : CJumpDlg(owner, infobase, font), target_(target) {}

 private:
  void OnInitDialog() override {
    CJumpDlg::OnInitDialog();
    Dlg_SetText(Window(), kSelf, GetString(msg::kJumpLink));
    // If the linked infobase can't be opened, list the destinations in this infobase, so that the user can
    // choose another one.
    if (!target_->locator.empty() && ShowOther(target_->locator, target_->name)) return;
    if (!ShowNames(infobase_, FindItemName(target_->destination))) EndDialog(kDialogFailed);
  }

  void OnCommand(int id, int code) override {
    if (id != kBrowse || code != kClicked) return CJumpDlg::OnCommand(id, code);
    const auto path = ChooseOtherInfobase(Window());
    if (path && ShowOther(*path, {})) Dlg_FocusControl(Window(), kComboBox);
  }

  void OnNameChanged() override {
    // The destinations of another infobase can be chosen, but not renamed or deleted from here.
    for (const int button : {kRename, kDelete}) Dlg_Enable(Window(), button, !other_ && !GetName().empty());
  }

  void OnOK() override {
    tagTAV* infobase = other_ ? other_.get() : infobase_;
    // Collects the result in a local variable, so that `*target_` stays unchanged if one of the
    // steps fails. For a destination in `infobase_`, the ID and the locator of the infobase stay
    // empty, which also clears those of an earlier link to another infobase.
    JumpTarget chosen;
    char name[TAV_NAME_SIZE] = "";
    int32_t result = Tav_GetDestinationIDA(infobase, GetName().c_str(), &chosen.destination);
    // Reads the name back by its ID, so that the link gets the stored name and not the typed text.
    if (result == TAV_OK) result = Tav_GetDestinationNameA(infobase, &chosen.destination, name);
    if (result == TAV_OK && other_) result = Tav_GetID(infobase, &chosen.infobase);
    if (result != TAV_OK) {
      if (result == TAV_NOT_FOUND)
        ErrorMessageBox(msg::kNoSuchDestination, kIconWarning, {GetName()});
      else
        ShowError(msg::kCannotFindDestination);
      return Dlg_FocusControl(Window(), kComboBox);
    }
    chosen.name = name;
    if (other_) chosen.locator = GetLocatorForLink(infobase_, locator_);
    *target_ = chosen;
    EndDialog(kIdOk);
  }

  bool ShowOther(const std::string& locator, const std::string& selected) {
    OtherInfobase other;
    if (const int32_t result = OpenOtherInfobase(Window(), infobase_, locator, &other); result != TAV_OK) {
      if (result != TAV_PASS_PHRASE) ErrorMessageBox("%s", kIconWarning, {Tav_GetErrorA()});
      return false;
    }
    Wnd_SetText(GetControl(kComboBox), {});
    // If opening succeeds but `other` is null, the locator leads to `infobase_` itself, for
    // example after browsing to its own file. The title then has no file name in brackets, and
    // `OnOK` stores no locator.
    if (!ShowNames(other ? other.get() : infobase_, selected)) return false;
    // Replaces the old infobase only now, so it stays open until the new names are shown.
    other_ = std::move(other);
    locator_ = locator;
    Dlg_SetText(Window(), kSelf,
                GetString(msg::kJumpLink) + (other_ ? " [" + platform::GetFileName(locator) + "]" : ""));
    OnNameChanged();
    return true;
  }

  JumpTarget* const target_;
  // Owns the infobase whose destinations are listed, or is null for `infobase_`. If it is null,
  // `locator_` may still hold a path, but `OnOK` doesn't use it.
  OtherInfobase other_;
  std::string locator_;
};

}  // namespace

bool JumpLinkDialog(ZWND owner, tagTAV* infobase, const Font* font, JumpTarget* target) {
  return CJumpLinkDlg(owner, infobase, font, target).DoModal() == kIdOk;
}

bool JumpDestDialog(ZWND owner, tagTAV* infobase, const Font* font, tagTAVID* destination) {
  return CJumpDestDlg(owner, infobase, font, destination).DoModal() == kIdOk;
}

}  // namespace dialogs
