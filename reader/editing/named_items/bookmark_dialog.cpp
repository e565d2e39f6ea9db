// In this dialog, the user types or selects a name. If a bookmark with this name exists, the user can go to
// it or move it to the caret. Otherwise, the dialog adds a new bookmark at the caret. In a read-only
// infobase, the user can only go to bookmarks.
#include <algorithm>

#include "controls/document_editing_api.h"
#include "platform/desk/window.h"
#include "reader/editing/named_items/style_and_bookmark_dialog_base.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/view/links/strings.enu.h"

namespace reader {
namespace {

using namespace desk;

constexpr NamedItemKind::MessageVariants kReplaceQuestion{msg::kReplaceBookmark, msg::kReplaceThisBookmark};

class CBookmarkDlg : public CItemDlg {
 public:
  CBookmarkDlg(const ItemContext& context, ZWND document)
      : CItemDlg(125, context, kBookmarks), document_(document) {
    listId_ = kNames;
    Document_GetBookmark(document, &atCaret_);
    Tav_IsWriteable(context.infobase, &isWriteable_);
  }

  std::optional<tagTAVID> Run() {
    DoModal();
    return target_;
  }

 private:
  enum { kMove = 159, kNames = 175 };

  void OnInitDialog() override {
    VComboBox_LimitText(GetControl(kNames), TAV_NAME_SIZE - 1);
    const NamedItem nameAtCaret{.name = NameAtCaret()};
    List(nameAtCaret.name.empty() ? nullptr : &nameAtCaret);
    if (nameAtCaret.name.empty() && isWriteable_) Wnd_SetText(GetControl(kNames), Propose());
    CItemDlg::OnInitDialog();
    Dlg_FocusControl(Window(), kNames);
  }

  void OnCommand(int id, int code) override {
    if (id == kNames && code == VCBN_EDITCHANGE) ShowCurrentItem();
    if (id != kMove) return CItemDlg::OnCommand(id, code);
    if (const auto item = Current(); item && code == kClicked && Move(*item)) EndDialog(kIdOk);
  }

  void OnOK() override {
    if (Current()) return CItemDlg::OnOK();
    if (IsNonSpaceString(GetSelectedName()) && Add(GetSelectedName())) EndDialog(kIdOk);
  }

  void List(const NamedItem* selected) override {
    FillNameList(VComboBox_SetIterator);
    if (selected)
      VComboBox_SelectString(GetControl(kNames), selected->name.c_str());
    else
      Wnd_SetText(GetControl(kNames), {});
  }

  std::string GetSelectedName() const override { return Wnd_GetText(GetControl(kNames)); }

  void ShowCurrentItem() override {
    const bool exists = Current().has_value();
    for (const int button : {int{kMove}, int{kRename}, int{kDelete}})
      Dlg_Enable(Window(), button, exists && isWriteable_);
    Dlg_SetText(Window(), kIdOk, GetString(exists || !isWriteable_ ? msg::kGoTo : msg::kAdd));
    Dlg_Enable(Window(), kIdOk, exists || (isWriteable_ && IsNonSpaceString(GetSelectedName())));
  }

  void UpdateAfterDelete(const NamedItem&) override {
    Dlg_FocusControl(Window(), kNames);
    RefreshList(nullptr);
  }

  bool ChooseItem(const NamedItem& item) override {
    target_ = item.id;
    return true;
  }

  std::string Propose() const { return ProposeItemName(context_.infobase, std::array{&kBookmarks}); }

  // Returns the name of the bookmark at the caret. Returns an empty string if there is none, or if the
  // bookmark was deleted but its mark is still in the text.
  std::string NameAtCaret() const {
    return IsNone(atCaret_) ? "" : kBookmarks.FindName(context_.infobase, atCaret_);
  }

  bool Add(const std::string& name) {
    const std::string nameAtCaret = NameAtCaret();
    if (nameAtCaret.empty())
      return LockRecord() && AddHere(name, kind_.texts.addFailed, Document_SetBookmark);
    // Locking the record loads other users' changes, so read the name again.
    return Confirm(kReplaceQuestion, nameAtCaret) && LockRecord() &&
           (Tav_RenameBookmarkA(context_.infobase, NameAtCaret().c_str(), name.c_str()) == TAV_OK ||
            ShowManagerError(kind_.texts.renameFailed));
  }

  // Sets a new bookmark at the caret, deletes the old one, and gives its name to the new one. This order is
  // necessary because a bookmark can only be removed from its old position by deleting it.
  bool Move(const NamedItem& item) {
    if (item.id == atCaret_) return true;
    const std::string replacedName = NameAtCaret();
    if ((!replacedName.empty() && !Confirm(kReplaceQuestion, replacedName)) || !LockRecord()) return false;
    tagTAV* infobase = context_.infobase;
    if (kBookmarks.LockForEditing(infobase, item.id) != TAV_OK ||
        (!replacedName.empty() && kBookmarks.LockForEditing(infobase, atCaret_) != TAV_OK))
      return ShowManagerError(msg::kCannotMoveBookmark);
    // The bookmarks are locked now, so other users can't change their names anymore. Read the names again,
    // because they may have changed before.
    const std::string nameAtCaret = NameAtCaret(), temporaryName = Propose(),
                      movedName = kBookmarks.FindName(infobase, item.id);
    // Moving a bookmark can't be undone. `Document_MoveBookmark` also removes earlier changes from the undo
    // steps: the last changes to the records with the bookmark's old and new position, and all changes before
    // them. Undoing these changes wouldn't restore the names of the bookmarks, and could remove the text or
    // the mark of the moved bookmark.
    const auto set = [&](ZWND document, const tagTAVID* id) {
      return Document_MoveBookmark(document, id, &item.id);
    };
    if (!AddHere(temporaryName, msg::kCannotMoveBookmark, set)) return false;
    if (!nameAtCaret.empty() && Tav_RemoveBookmarkA(infobase, nameAtCaret.c_str()) != TAV_OK)
      ShowManagerError(msg::kCannotDeleteOldBookmark);
    if (Tav_RemoveBookmarkA(infobase, movedName.c_str()) == TAV_OK &&
        Tav_RenameBookmarkA(infobase, temporaryName.c_str(), movedName.c_str()) == TAV_OK)
      return true;
    ShowManagerError(msg::kCannotMoveBookmark);
    RefreshList(&item);
    return false;
  }

  bool LockRecord() {
    tagTAVPAGE* page = Document_GetBinderPage(document_);
    tagTAVCOUNT count{.size = sizeof count};
    // If no records are displayed, the document contains only a new record that isn't stored yet and can't be
    // locked.
    if (Tav_GetCount(page, &count) == TAV_OK && count.view == 0) return true;
    const uint32_t record = std::min(Document_GetCaretRecord(document_), Document_GetAnchorRecord(document_));
    return Tav_LockPageRecords(page, record, 1) == TAV_OK || ShowManagerError(msg::kCannotSetBookmark);
  }

  // Adds a bookmark to the infobase and sets it at the caret. If it can't be set, removes it from the
  // infobase again.
  bool AddHere(const std::string& name, uint32_t failure, auto set) {
    tagTAVID id{};
    if (Tav_AddBookmarkA(context_.infobase, name.c_str(), nullptr, &id) != TAV_OK)
      return ShowManagerError(failure);
    if (set(document_, &id) == ZRCTRL_OK) {
      atCaret_ = id;
      return true;
    }
    const std::string reason = ZrCtrl_GetErrorA();
    Tav_RemoveBookmarkA(context_.infobase, name.c_str());
    return ShowError(msg::kCannotSetBookmark, reason);
  }

  const ZWND document_;
  tagTAVID atCaret_{};
  uint32_t isWriteable_ = 1;
  std::optional<tagTAVID> target_;
};

}  // namespace

std::optional<tagTAVID> BookmarkDialog(ZWND owner, tagTAV* infobase, const Font* font, ZWND document) {
  return CBookmarkDlg({owner, infobase, font}, document).Run();
}

}  // namespace reader
