// The base classes of the dialogs that manage named items, such as styles. One of them displays a list with
// the buttons New, Rename and Delete. The other one asks for the name of a new item.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "dialogs/natural_sort_iterator.h"
#include "platform/desk/font.h"
#include "reader/editing/item_kinds/style_and_bookmark_kinds.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {

struct NamedItem {
  const NamedItemKind* kind = nullptr;
  std::string name;
  tagTAVID id{};
};

// The parameters of all these dialogs. `font` is the font of the infobase, in which names are displayed. It
// can be null.
struct ItemContext {
  ZWND owner;
  tagTAV* infobase;
  const desk::Font* font;

  uint32_t ChooseMessageVariant(const NamedItemKind::MessageVariants& variants) const {
    return font ? variants.withoutName : variants.withName;
  }
};

// The base class of the dialogs with a list of items. By default, the dialog displays the items of one kind
// in a virtual list (VListBox), but derived classes can use another control.
class CItemDlg : public uikit::CZRDialog {
 protected:
  enum { kNew = 159, kDelete, kRename, kList = 186, kSample = 229 };

  CItemDlg(uint32_t dialogId, const ItemContext& context, const NamedItemKind& kind)
      : CZRDialog(dialogId, context.owner), context_(context), kind_(kind) {}

  // Fills the list, and selects this item. If `selected` is null, selects the first item.
  virtual void List(const NamedItem* selected);
  virtual std::string GetSelectedName() const;
  // Returns nullopt if nothing is selected, or if the infobase no longer contains an item with the selected
  // name.
  virtual std::optional<NamedItem> Current() const;
  // Enables the buttons that can be used for the current item, and displays details about this item.
  virtual void ShowCurrentItem();
  virtual std::optional<NamedItem> AskForNewItem() { return std::nullopt; }
  virtual void ModifyItem(const NamedItem&) {}
  // Called when the user has clicked OK. If this function displays an error message and returns false, the
  // dialog stays open.
  virtual bool ChooseItem(const NamedItem& item) = 0;
  virtual bool Remove(const NamedItem& item);
  virtual void UpdateAfterDelete(const NamedItem& deleted);

  void OnInitDialog() override;
  void OnCommand(int id, int code) override;
  void OnOK() override;

  // Call this after a change. It calls `List` and `ShowCurrentItem`.
  void RefreshList(const NamedItem* selected);
  // Enables or disables buttons. If a disabled button had the focus, the New button receives it.
  void Enable(std::initializer_list<int> buttonIds, bool enabled);
  // Fills a virtual list with the current names.
  void FillNameList(int32_t (*setIterator)(ZWND, tagVLISTBOXITERATOR*));
  // These functions display an error message and return false. `ShowManagerError` inserts the manager
  // library's last error message into the text.
  bool ShowManagerError(uint32_t textId, ZWND parent = nullptr);
  bool ShowError(uint32_t textId, std::string_view insert, ZWND parent = nullptr);
  bool Confirm(const NamedItemKind::MessageVariants& question, const std::string& name);
  // Returns the parameters for a dialog that this dialog opens.
  ItemContext MakeChildDialogContext() const { return {Window(), context_.infobase, context_.font}; }

  const ItemContext context_;
  const NamedItemKind& kind_;
  int listId_ = kList;
  int modifyButtonId_ = 0;  // the button that edits the format of an item, or 0

 private:
  void RenameItem(const NamedItem& item);
  void Delete(const NamedItem& item);
  // Locks the item and calls `change` with its current name, because `item.name` could belong to another item
  // by now. If locking or changing the item fails, displays the manager library's error message and returns
  // false. In this case, the item is also unlocked again if the infobase had no unsaved changes before.
  bool LockAndChange(const NamedItem& item, uint32_t failureTextId, ZWND parent,
                     const std::function<int32_t(const char* name)>& change);

  std::unique_ptr<dialogs::NaturalSortIterator> names_;
};

// Asks for the name of a new item, and adds the item before the dialog closes. If the item can't be added,
// the dialog stays open, so that the user doesn't have to enter the name again.
class CNewItemDlg : public uikit::CZRDialog {
 public:
  // Returns nullopt if the user cancels the dialog.
  std::optional<NamedItem> Run();

 protected:
  enum { kName = 100 };

  // The dialog proposes a name that no item of these kinds has.
  CNewItemDlg(uint32_t dialogId, const ItemContext& context,
              std::span<const NamedItemKind* const> proposalKinds);
  CNewItemDlg(uint32_t dialogId, const ItemContext& context, const NamedItemKind& kind)
      : CNewItemDlg(dialogId, context, std::array{&kind}) {}

  // Returns the string ID of the reason why the item can't have this name, or 0 if it can.
  virtual uint32_t GetNameErrorTextId(const std::string& name) const;
  // Adds the item, and returns the manager library's error code.
  virtual int32_t Add(const char* name, tagTAVID* id) = 0;

  void OnInitDialog() override;
  void OnCommand(int id, int code) override;
  void OnOK() override;

  const ItemContext context_;
  NamedItem item_;
};

}  // namespace reader
