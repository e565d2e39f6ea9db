/*
 * Does the common work of the item dialogs: listing, renaming, deleting and adding items, and
 * reporting failures. Commands ask Current for the item again instead of relying on an earlier
 * answer, since other users can change the infobase in the meantime. Rename and Remove both go
 * through LockAndChange, which finds the item's present name by its ID. After a change,
 * RefreshList fills the list and then updates the buttons. CNewItemDlg checks the entered name,
 * adds the item and closes only when that has worked.
 */
#include "reader/editing/named_items/style_and_bookmark_dialog_base.h"

#include "dialogs/rename_dialog.h"
#include "manager/infobase_rollback_api.h"
#include "platform/desk/window.h"
#include "reader/editing/named_items/item_renaming.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"

namespace reader {
namespace {

using namespace desk;

// Only fields have reserved names. Kinds are compared by address, so code must pass the shared
// kind objects and not copies of them.
bool IsReserved(const NamedItemKind& kind, const std::string& name) {
  return &kind == &kFields && IsAnnotationField(name);
}

}  // namespace

void CItemDlg::OnInitDialog() {
  if (context_.font) Wnd_SetFont(GetControl(listId_), *context_.font);
  CZRDialog::OnInitDialog();
  ShowCurrentItem();
  // The sample depends on the size of its window, which isn't final until the dialog is visible. So update
  // the sample later.
  if (GetControl(kSample)) Wnd_Post(Window(), WM_COMMAND, MakeCommandParam(listId_, kSelectionChanged));
}

void CItemDlg::OnCommand(int id, int code) {
  if (id == listId_ && code == kSelectionChanged) ShowCurrentItem();
  if (id == listId_ && code == kDoubleClicked) OnOK();
  if (code != kClicked) return;
  if (id == kNew) {
    const std::optional<NamedItem> added = AskForNewItem();
    if (added) RefreshList(&*added);
    return;
  }
  if (id != kRename && id != kDelete && id != modifyButtonId_) return;
  std::optional<NamedItem> item = Current();
  // The selected item is gone or nothing is selected, so the command is dropped and the list is
  // brought up to date.
  if (!item) return RefreshList(nullptr);
  if (id == kRename) return RenameItem(*item);
  if (id == kDelete) return Delete(*item);
  ModifyItem(*item);
  if (Current()) return;
  // Another user has renamed or deleted the item.
  item->name = item->kind->FindName(context_.infobase, item->id);
  RefreshList(&*item);
}

void CItemDlg::OnOK() {
  const std::optional<NamedItem> item = Current();
  if (item && ChooseItem(*item)) return EndDialog(kIdOk);
  // If there is an item, ChooseItem has refused it and was responsible for the message. Without a
  // selected name there is nothing to report. What remains is a name that is still in the list but
  // no longer in the infobase.
  if (item || GetSelectedName().empty()) return;
  ShowError(context_.ChooseMessageVariant({msg::kItemIsGone, msg::kThisItemIsGone}), GetSelectedName());
  RefreshList(nullptr);
}

void CItemDlg::List(const NamedItem* selected) {
  FillNameList(VListBox_SetIterator);
  if (selected) VListBox_SelectString(GetControl(listId_), selected->name.c_str());
}

void CItemDlg::FillNameList(int32_t (*setIterator)(ZWND, tagVLISTBOXITERATOR*)) {
  tagTAVITERATOR* iterator = nullptr;
  if (kind_.createIterator(context_.infobase, "*", &iterator) != TAV_OK)
    ShowManagerError(msg::kCannotListItems);
  auto names = std::make_unique<dialogs::NaturalSortIterator>(iterator);
  // The list gets the new iterator before the assignment to `names_` destroys the old one. In the
  // opposite order, it would hold a pointer to a deleted object in between.
  setIterator(GetControl(listId_), names.get());
  names_ = std::move(names);
}

std::string CItemDlg::GetSelectedName() const {
  char name[TAV_NAME_SIZE] = "";
  VListBox_GetString(GetControl(listId_), name, sizeof name);
  return name;
}

std::optional<NamedItem> CItemDlg::Current() const {
  NamedItem item{&kind_, GetSelectedName()};
  // An empty name ends the check before the lookup. Otherwise `getId` fills in the ID, which later
  // identifies the item even if its name changes.
  if (item.name.empty() || kind_.getId(context_.infobase, item.name.c_str(), &item.id) != TAV_OK)
    return std::nullopt;
  return item;
}

void CItemDlg::ShowCurrentItem() {
  Enable({kIdOk, kRename, kDelete, modifyButtonId_}, Current().has_value());
}

void CItemDlg::Enable(std::initializer_list<int> buttonIds, bool enabled) {
  for (const int button : buttonIds) {
    // `modifyButtonId_` is 0 in dialogs without such a button.
    if (button == 0) continue;
    // The focus must leave the button before it is disabled, because a disabled control can't
    // handle the keyboard.
    if (!enabled && Dlg_FocusedControlId(Window()) == button) Dlg_FocusControl(Window(), kNew);
    Dlg_Enable(Window(), button, enabled);
  }
}

void CItemDlg::RefreshList(const NamedItem* selected) {
  List(selected);
  ShowCurrentItem();
  // Move the focus from the button to the list, so that Enter means OK again.
  if (selected) Dlg_FocusControl(Window(), listId_);
}

void CItemDlg::RenameItem(const NamedItem& item) {
  const NamedItemKind& kind = *item.kind;
  // Runs with the rename dialog as the parent of its messages. The result is false if the name is
  // reserved or the change fails, and true once the item has its new name.
  const auto rename = [&](ZWND dialog, const std::string& name) {
    if (IsReserved(kind, name)) return ShowError(msg::kReservedNames, {}, dialog);
    return LockAndChange(item, kind.texts.renameFailed, dialog, [&](const char* oldName) {
      return RenameItemAndUpdateDefaultQuery(context_.infobase, kind, oldName, name.c_str());
    });
  };
  const std::optional<std::string> name = dialogs::RenameDialog(
      Window(), context_.font, GetString(kind.texts.renameCaption), item.name, kind.maxRenameLength, rename);
  if (!name) return;
  // Renaming keeps the ID. The new name is needed too, because the default List selects by name.
  const NamedItem renamed{item.kind, *name, item.id};
  RefreshList(&renamed);
}

void CItemDlg::Delete(const NamedItem& item) {
  if (Confirm(item.kind->texts.deleteQuestion, item.name) && Remove(item)) UpdateAfterDelete(item);
}

void CItemDlg::UpdateAfterDelete(const NamedItem&) {
  RefreshList(nullptr);
}

bool CItemDlg::Remove(const NamedItem& item) {
  return LockAndChange(item, item.kind->texts.deleteFailed, Window(),
                       [&](const char* name) { return item.kind->remove(context_.infobase, name); });
}

bool CItemDlg::LockAndChange(const NamedItem& item, uint32_t failureTextId, ZWND parent,
                             const std::function<int32_t(const char* name)>& change) {
  tagTAV* infobase = context_.infobase;
  // Must be read before the item is locked and changed. Afterwards, it could no longer tell
  // earlier unsaved work from this attempt, and the rollback below would discard that work.
  const bool wasSaved = !Tav_IsModified(infobase);
  if (item.kind->LockForEditing(infobase, item.id) == TAV_OK &&
      change(item.kind->FindName(infobase, item.id).c_str()) == TAV_OK)
    return true;
  // The text is copied at once, because the manager calls below could replace the last error.
  const std::string reason = Tav_GetErrorA();
  if (wasSaved) {
    // Normally, saving the infobase releases the lock on the item. But there is nothing to save now, so
    // release the lock here.
    Tav_Rollback(infobase);
    // The item may have another name by now, or none if it was deleted, in which case no item is
    // passed to List. RefreshList would be wrong here, as it moves the focus to the list while the
    // rename dialog can still be open.
    const NamedItem current{item.kind, item.kind->FindName(infobase, item.id), item.id};
    List(current.name.empty() ? nullptr : &current);
    ShowCurrentItem();
  }
  return ShowError(failureTextId, reason, parent);
}

bool CItemDlg::ShowManagerError(uint32_t textId, ZWND parent) {
  return ShowError(textId, Tav_GetErrorA(), parent);
}

bool CItemDlg::ShowError(uint32_t textId, std::string_view insert, ZWND parent) {
  uikit::SMessageBox(parent ? parent : Window(), GetString(textId), GetString(kind_.texts.caption),
                     kIconWarning, {insert});
  return false;
}

// The second button, No, is the default, so pressing Enter by accident changes nothing.
bool CItemDlg::Confirm(const NamedItemKind::MessageVariants& question, const std::string& name) {
  return uikit::SMessageBox(Window(), GetString(context_.ChooseMessageVariant(question)),
                            GetString(kind_.texts.caption), kBoxYesNo | kIconWarning | kDefaultSecond,
                            {name}) == kIdYes;
}

// The first kind becomes the kind of the item, while the proposed name takes all of them into
// account. The span must not be empty. It is only used during construction, so the temporary array
// from the other constructor lives long enough.
CNewItemDlg::CNewItemDlg(uint32_t dialogId, const ItemContext& context,
                         std::span<const NamedItemKind* const> proposalKinds)
    : CZRDialog(dialogId, context.owner),
      context_(context),
      item_{proposalKinds.front(), ProposeItemName(context.infobase, proposalKinds)} {}

std::optional<NamedItem> CNewItemDlg::Run() {
  return DoModal() == kIdOk ? std::optional(item_) : std::nullopt;
}

void CNewItemDlg::OnInitDialog() {
  if (context_.font) Wnd_SetFont(GetControl(kName), *context_.font);
  Dlg_SetText(Window(), kName, item_.name);
  CZRDialog::OnInitDialog();
  Dlg_FocusControl(Window(), kName);
}

void CNewItemDlg::OnCommand(int id, int code) {
  if (id == kName && code == kChanged)
    Dlg_Enable(Window(), kIdOk, IsNonSpaceString(Dlg_Text(Window(), kName)));
}

uint32_t CNewItemDlg::GetNameErrorTextId(const std::string& name) const {
  if (!IsNonSpaceString(name)) return msg::kNameIsMissing;
  if (IsReserved(*item_.kind, name)) return msg::kReservedNames;
  // 0 means that the name can be used, and OnOK relies on this.
  return item_.kind->HasName(context_.infobase, name)
             ? context_.ChooseMessageVariant(item_.kind->texts.exists)
             : 0;
}

// The name is checked first to give a specific message. Add can still fail after that, for example
// if another user adds the same name in between, so its result is checked as well. In both cases
// the focus returns to the name.
void CNewItemDlg::OnOK() {
  item_.name = Dlg_Text(Window(), kName);
  if (const uint32_t errorText = GetNameErrorTextId(item_.name)) {
    ErrorMessageBox(errorText, kIconWarning, {item_.name});
  } else if (Add(item_.name.c_str(), &item_.id) != TAV_OK) {
    ErrorMessageBox(item_.kind->texts.addFailed, kIconWarning, {Tav_GetErrorA()});
  } else {
    return EndDialog(kIdOk);
  }
  Dlg_FocusControl(Window(), kName);
}

}  // namespace reader
