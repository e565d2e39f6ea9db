/*
 * Lets the user choose a group and whether it concerns the selected or the tagged records, and
 * runs work on the tagged records. Both dialogs set up the same two radio buttons with ShowScopes
 * and leave the answer in `choice`, which stays empty unless the user confirms a group. To list
 * the groups of tagged records, the ungroup dialog passes its collecting step to
 * RunWithTaggedRecordsSelected, which switches the view of the document for a while and then
 * restores it.
 */
#include <map>

#include "platform/desk/desktop.h"
#include "platform/desk/picture.h"
#include "platform/desk/window.h"
#include "reader/editing/named_items/selected_fields_and_groups.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// kTaggedRecords is 219. The two IDs must stay adjacent, because they are passed to
// Dlg_SetCheckedRadio as the first and last button of a range.
enum { kSelectedRecords = 218, kTaggedRecords };

bool HasTaggedRecords(ZWND document) {
  tagTAVPAGE* page = Document_GetBinderPage(document);
  tagTAVCOUNT count{.size = sizeof count};
  // If there is no page or the count fails, the answer is false, so the option for tagged records
  // is disabled.
  return page && Tav_GetCount(page, &count) == TAV_OK && count.tagged > 0;
}

void ShowScopes(ZWND dialog, ZWND document) {
  const bool hasTagged = HasTaggedRecords(document);
  Dlg_Enable(dialog, kTaggedRecords, hasTagged);
  Dlg_SetCheckedRadio(dialog, kSelectedRecords, kTaggedRecords,
                      hasTagged ? kTaggedRecords : kSelectedRecords);
  if (Document_GetLevel(document, nullptr) != DOCUMENT_MIXED)
    Dlg_SetText(dialog, kSelectedRecords, uikit::FastString(msg::kCurrentRecord));
}

class CNewGroupDlg : public CNewItemDlg {
 public:
  explicit CNewGroupDlg(const ItemContext& context) : CNewItemDlg(139, context, kGroups) {}

 private:
  // CNewItemDlg::OnOK evaluates the returned code and stays open on failure. The ID written here
  // is part of the item that Run returns.
  int32_t Add(const char* name, tagTAVID* id) override {
    return Tav_AddGroupA(context_.infobase, name, nullptr, id);
  }
};

class CGroupDlg : public CItemDlg {
 public:
  CGroupDlg(const ItemContext& context, ZWND document)
      : CItemDlg(138, context, kGroups), document_(document) {}

  std::optional<GroupChoice> choice;

 private:
  void OnInitDialog() override {
    SetIcon(Picture::FromTheme("object-group"));
    ShowScopes(Window(), document_);
    // The list is filled first because CItemDlg::OnInitDialog calls ShowCurrentItem, which enables
    // OK only if a name is selected.
    List(nullptr);
    CItemDlg::OnInitDialog();
  }

  std::optional<NamedItem> AskForNewItem() override { return CNewGroupDlg(MakeChildDialogContext()).Run(); }
  // In contrast to the default with null, passing the deleted item makes List look for its name
  // and moves the focus to the list.
  void UpdateAfterDelete(const NamedItem& deleted) override { RefreshList(&deleted); }

  bool ChooseItem(const NamedItem& item) override {
    choice = {item.id, Dlg_IsChecked(Window(), kSelectedRecords)};
    return true;
  }

  const ZWND document_;
};

// Has one list control for each scope, of which only the one for the checked radio button is
// visible. OK, double-clicks and the focus all refer to the list that GetVisibleList returns.
class CUngroupDlg : public uikit::CZRDialog {
 public:
  CUngroupDlg(const ItemContext& context, ZWND document)
      : CZRDialog(140, context.owner), context_(context), document_(document) {}

  std::optional<GroupChoice> choice;

 private:
  enum { kOfSelected = 186, kOfTagged };

  void OnInitDialog() override {
    SetIcon(Picture::FromTheme("object-ungroup"));
    for (const int list : {kOfSelected, kOfTagged}) {
      if (context_.font) Wnd_SetFont(GetControl(list), *context_.font);
    }
    // ShowScopes checks a radio button, and ShowGroups reads it through GetVisibleList, so the
    // order matters.
    ShowScopes(Window(), document_);
    ShowGroups();
    CZRDialog::OnInitDialog();
    Dlg_FocusControl(Window(), GetVisibleList());
  }

  void OnCommand(int id, int code) override {
    if ((id == kSelectedRecords || id == kTaggedRecords) && code == kClicked) ShowGroups();
    if (id == GetVisibleList() && code == kDoubleClicked) OnOK();
  }

  void OnOK() override {
    const int list = GetVisibleList(), row = List_SelectedIndex(Window(), list);
    if (row == kNoItem) return;
    // The row in the control is used as the index in the vector. This requires a list control that
    // keeps the order in which Fill adds the names.
    choice = {groups_.at(list).at(row).id, list == kOfSelected};
    EndDialog(kIdOk);
  }

  int GetVisibleList() const { return Dlg_IsChecked(Window(), kSelectedRecords) ? kOfSelected : kOfTagged; }

  void ShowGroups() {
    const int shown = GetVisibleList();
    for (const int list : {kOfSelected, kOfTagged}) Dlg_Show(Window(), list, list == shown);
    // A failed Fill leaves no entry in `groups_`, so the next switch to this list tries again. An
    // empty result is stored and isn't collected a second time.
    if (!groups_.contains(shown) && !Fill(shown))
      ErrorMessageBox(msg::kCannotListGroupsHere, kIconStop, {uikit::Brevio_GetError()});
    Dlg_Enable(Window(), kIdOk, List_Count(Window(), shown) > 0);
  }

  bool Fill(int list) {
    const WaitCursor waiting;
    std::vector<NamedItem> groups;
    const auto collect = [&] {
      return GetUsedItems(document_, Document_GetGroups, context_.infobase, kGroups, &groups);
    };
    // RunWithTaggedRecordsSelected sets the current error itself, also for a failure of `collect`.
    // For the plain selection, CheckControlResult has to do this, because ShowGroups displays that
    // error.
    if (list == kOfTagged ? RunWithTaggedRecordsSelected(document_, collect) != ZRCTRL_OK
                          : !uikit::CheckControlResult(collect()))
      return false;
    for (const NamedItem& group : groups) List_Add(Window(), list, group.name);
    if (!groups.empty()) List_Select(Window(), list, 0);
    groups_[list] = std::move(groups);
    return true;
  }

  const ItemContext context_;
  const ZWND document_;
  std::map<int, std::vector<NamedItem>> groups_;  // the groups displayed in each list, by control ID; a list
                                                  // is only filled when it is first shown
};

template <class Dialog>
std::optional<GroupChoice> RunWithRememberedSize(const ItemContext& context, ZWND document) {
  // Each instantiation of the template has its own `size`, so the two dialogs remember their sizes
  // separately.
  static ZSIZE size;
  Dialog dialog(context, document);
  dialog.SetSize(size);
  dialog.DoModal();
  size = dialog.GetSize();
  return dialog.choice;
}

}  // namespace

std::optional<GroupChoice> GroupDialog(ZWND owner, tagTAV* infobase, const Font* font, ZWND document) {
  return RunWithRememberedSize<CGroupDlg>({owner, infobase, font}, document);
}

std::optional<GroupChoice> UngroupDialog(ZWND owner, tagTAV* infobase, const Font* font, ZWND document) {
  return RunWithRememberedSize<CUngroupDlg>({owner, infobase, font}, document);
}

int32_t RunWithTaggedRecordsSelected(ZWND document, const std::function<int32_t()>& work) {
  if (!HasTaggedRecords(document)) {
    uikit::Brevio_Error(msg::kNoTaggedRecords);
    return ZRCTRL_NO_DATA;
  }
  int32_t failure = ZRCTRL_OK;
  // Tells whether this one step worked, but keeps only the first failure. For example, if `work`
  // fails and restoring the view then fails too, `failure` still has the code from `work`.
  const auto succeeds = [&](int32_t code) {
    if (failure == ZRCTRL_OK && !uikit::CheckControlResult(code)) failure = code;
    return code == ZRCTRL_OK;
  };
  tagDOCUMENTVIEWPOS position{};
  if (!succeeds(Document_GetViewPos(document, &position))) return failure;
  const uint32_t mode = Document_GetViewRecords(document);
  const bool wasUpdating = Document_SetUpdate(document, false) != 0;
  if (succeeds(Document_SetViewRecords(document, DOCUMENT_VIEW_TAGGED))) {
    // The caret goes to the end and the anchor to offset 0 of record 0, which selects everything
    // in the reduced view.
    if (succeeds(Document_SetSelection(document, DOCUMENT_END, DOCUMENT_END, 0, 0))) succeeds(work());
    succeeds(Document_SetViewRecords(document, mode ? mode : DOCUMENT_VIEW_ALL));
    // The position was taken in the original view, so those records must be displayed again before
    // it is restored.
    succeeds(Document_SetViewPos(document, &position));
  }
  // Restores the earlier state instead of always passing true, so a caller that has already turned
  // updates off keeps them off.
  Document_SetUpdate(document, wasUpdating);
  return failure;
}

}  // namespace reader
