/*
 * Runs the dialogs that list the items of one kind and that add a new one. `CItemDlg` doesn't
 * remember the selected item: each command reads the name from the list and looks up its ID again,
 * because the item may be gone by then. After a change, `Show` reloads the list first and then
 * updates the buttons to match the selection. Failures end in `Refuse`, which displays a message
 * and returns false, so that callers can pass the result on. `CNewItemDlg` checks a name before
 * adding it, and returns the item only if this succeeded.
 */
#include "reader/editing/named/item_dialog.h"

#include "dialogs/rename_dialog.h"
#include "platform/desk/window.h"
#include "reader/editing/named/named.enu.h"
#include "uikit/dialog/window_tools.h"

namespace reader {
namespace {

using namespace desk;

bool IsReserved(const ItemKind& kind, const std::string& name) {
  // Compares addresses, so `kind` must be the global object itself and not a copy.
  return &kind == &kFields && IsReadersOwnField(name);
}

}  // namespace

void CItemDlg::OnInitDialog() {
  if (context_.font) Wnd_SetFont(Item(list_), *context_.font);
  CZRDialog::OnInitDialog();
  ShowCurrent();
  // A sample is placed by the size of its window, which is known only once the dialog shows.
  if (Item(kSample)) Wnd_Post(Window(), WM_COMMAND, MakeCommand(list_, kSelectionChanged));
}

void CItemDlg::OnCommand(int id, int code) {
  if (id == list_ && code == kSelectionChanged) ShowCurrent();
  if (id == list_ && code == kDoubleClicked) OnOK();
  if (code != kClicked) return;
  if (id == kNew) {
    const std::optional<NamedItem> added = AskForNew();
    // Without a new item there is nothing to reload, and the list keeps its selection.
    if (added) Show(&*added);
    return;
  }
  if (id != kRename && id != kDelete && id != modifyButton_) return;
  const std::optional<NamedItem> item = Current();
  // Nothing is selected, or the item no longer exists, so the list is reloaded to show what the
  // infobase contains now.
  if (!item) return Show(nullptr);
  id == kRename ? Rename(*item) : id == kDelete ? Delete(*item) : Modify(*item);
}

void CItemDlg::OnOK() {
  const std::optional<NamedItem> item = Current();
  // If the item exists but `Choose` returns false, the dialog stays open without a further
  // message. The message below is only for a selected name whose item is gone.
  if (item && Choose(*item)) return EndDialog(kIdOk);
  if (item || SelectedName().empty()) return;
  Refuse(context_.TextOf({msg::kItemIsGone, msg::kThisItemIsGone}), SelectedName());
  Show(nullptr);
}

void CItemDlg::List(const NamedItem* selected) {
  BindNames(VListBox_SetIterator);
  if (selected) VListBox_SelectString(Item(list_), selected->name.c_str());
}

void CItemDlg::BindNames(int32_t (*setIterator)(ZWND, tagVLISTBOXITERATOR*)) {
  tagTAVITERATOR* iterator = nullptr;
  if (kind_.createIterator(context_.infobase, "*", &iterator) != TAV_OK) Complain(msg::kCannotListItems);
  auto names = std::make_unique<dialogs::NameList>(iterator);
  // The list box must get the new names before `names_` is replaced, because the assignment
  // destroys the old list.
  setIterator(Item(list_), names.get());
  names_ = std::move(names);
}

std::string CItemDlg::SelectedName() const {
  // Starts out empty, so that the result is an empty string if the list box writes nothing.
  char name[TAV_NAME_SIZE] = "";
  VListBox_GetString(Item(list_), name, sizeof name);
  return name;
}

std::optional<NamedItem> CItemDlg::Current() const {
  NamedItem item{&kind_, SelectedName()};
  // No selection and a vanished item both give no value. `OnOK` tells them apart with
  // `SelectedName`.
  if (item.name.empty() || kind_.getId(context_.infobase, item.name.c_str(), &item.id) != TAV_OK)
    return std::nullopt;
  return item;
}

void CItemDlg::ShowCurrent() {
  Enable({kIdOk, kRename, kDelete, modifyButton_}, Current().has_value());
}

void CItemDlg::Enable(std::initializer_list<int> buttons, bool enabled) {
  for (const int button : buttons) {
    // Zero stands for a button that this dialog doesn't have, such as `modifyButton_`.
    if (button == 0) continue;
    // A disabled button can't handle keys, so the focus has to leave it first.
    if (!enabled && Dlg_FocusedId(Window()) == button) Dlg_Focus(Window(), kNew);
    Dlg_Enable(Window(), button, enabled);
  }
}

void CItemDlg::Show(const NamedItem* selected) {
  // Must come first, because `ShowCurrent` reads the new selection.
  List(selected);
  ShowCurrent();
  // Enter is then OK again, and not the button that was just used.
  if (selected) Dlg_Focus(Window(), list_);
}

void CItemDlg::Rename(const NamedItem& item) {
  const ItemKind& kind = *item.kind;
  // Gets the rename dialog's window, so that messages appear over that dialog and not behind it.
  // Returns true only if the item was renamed.
  const auto rename = [&](ZWND dialog, const std::string& name) {
    if (IsReserved(kind, name)) return Refuse(msg::kReservedNames, {}, dialog);
    return kind.rename(context_.infobase, item.name.c_str(), name.c_str()) == TAV_OK ||
           Complain(kind.texts.renameFailed, dialog);
  };
  const std::optional<std::string> name = dialogs::RenameDialog(
      Window(), context_.font, String(kind.texts.renameCaption), item.name, kind.longestRename, rename);
  if (!name) return;
  // Renaming doesn't change the ID. The new name is needed to select the item in the reloaded
  // list.
  const NamedItem renamed{item.kind, *name, item.id};
  Show(&renamed);
}

void CItemDlg::Delete(const NamedItem& item) {
  if (Ask(item.kind->texts.deleteQuestion, item.name) && Remove(item)) ShowAfterDelete(item);
}

void CItemDlg::ShowAfterDelete(const NamedItem&) {
  Show(nullptr);
}

// Its name may be another item's by now.
bool CItemDlg::Remove(const NamedItem& item) {
  const ItemKind& kind = *item.kind;
  // The order matters: the item is claimed first, and only then is its name read, because `remove`
  // finds the item by name. If claiming fails, nothing is removed.
  return (kind.Claim(context_.infobase, item.id) == TAV_OK &&
          kind.remove(context_.infobase, kind.NameOf(context_.infobase, item.id).c_str()) == TAV_OK) ||
         Complain(item.kind->texts.deleteFailed);
}

bool CItemDlg::Complain(uint32_t text, ZWND over) {
  return Refuse(text, Tav_GetErrorA(), over);
}

// Always returns false, which allows `succeeded || Complain(...)`. Without `over`, the message
// belongs to this dialog.
bool CItemDlg::Refuse(uint32_t text, std::string_view insert, ZWND over) {
  uikit::SMessageBox(over ? over : Window(), String(text), String(kind_.texts.caption), kIconWarning,
                     {insert});
  return false;
}

bool CItemDlg::Ask(const ItemKind::Quoting& question, const std::string& name) {
  // The second button, No, is the default, so pressing Enter by accident doesn't confirm the
  // question.
  return uikit::SMessageBox(Window(), String(context_.TextOf(question)), String(kind_.texts.caption),
                            kBoxYesNo | kIconWarning | kDefaultSecond, {name}) == kIdYes;
}

// `proposalKinds` must not be empty. The new item is of the first kind, and the others only affect
// the proposed name.
CNewItemDlg::CNewItemDlg(uint32_t number, const ItemContext& context,
                         std::span<const ItemKind* const> proposalKinds)
    : CZRDialog(number, context.owner),
      context_(context),
      item_{proposalKinds.front(), ProposeName(context.infobase, proposalKinds)} {}

std::optional<NamedItem> CNewItemDlg::Run() {
  return DoModal() == kIdOk ? std::optional(item_) : std::nullopt;
}

void CNewItemDlg::OnInitDialog() {
  if (context_.font) Wnd_SetFont(Item(kName), *context_.font);
  Dlg_SetText(Window(), kName, item_.name);
  CZRDialog::OnInitDialog();
  Dlg_Focus(Window(), kName);
}

void CNewItemDlg::OnCommand(int id, int code) {
  // Keeps OK disabled while the name is empty or consists of spaces.
  if (id == kName && code == kChanged)
    Dlg_Enable(Window(), kIdOk, IsNonSpaceString(Dlg_Text(Window(), kName)));
}

// Returns the message that explains why the name can't be used, or 0 if there is no objection. The
// name is looked up in the infobase last, after the checks that don't need it.
uint32_t CNewItemDlg::Objection(const std::string& name) const {
  if (!IsNonSpaceString(name)) return msg::kNameIsMissing;
  if (IsReserved(*item_.kind, name)) return msg::kReservedNames;
  return item_.kind->Has(context_.infobase, name) ? context_.TextOf(item_.kind->texts.exists) : 0;
}

void CNewItemDlg::OnOK() {
  item_.name = Dlg_Text(Window(), kName);
  // Checking first gives a duplicate name its own message, instead of the manager's general error.
  // After either failure, the dialog stays open with the focus on the name.
  if (const uint32_t objection = Objection(item_.name)) {
    ErrorMessageBox(objection, kIconWarning, {item_.name});
  } else if (Add(item_.name.c_str(), &item_.id) != TAV_OK) {
    ErrorMessageBox(item_.kind->texts.addFailed, kIconWarning, {Tav_GetErrorA()});
  } else {
    return EndDialog(kIdOk);
  }
  Dlg_Focus(Window(), kName);
}

}  // namespace reader
