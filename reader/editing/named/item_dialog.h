// The frames of the dialogs that keep named items: a list with New, Rename and Delete, and the question for a
// new item's name.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "dialogs/name_list.h"
#include "platform/desk/font.h"
#include "reader/editing/item_kinds/item_kinds.h"
#include "uikit/dialog/zr_dialog.h"

namespace reader {

struct NamedItem {
  const ItemKind* kind = nullptr;
  std::string name;
  tagTAVID id{};
};

// What all of them are given.
struct ItemContext {
  ZWND owner;
  tagTAV* infobase;
  const desk::Font* font;

  uint32_t ChooseVariant(const ItemKind::MessageVariants& variants) const {
    return font ? variants.withoutName : variants.withName;
  }
};

// As it stands, it shows the items of one kind in a virtual list.
class CItemDlg : public uikit::CZRDialog {
 protected:
  enum { kNew = 159, kDelete, kRename, kList = 186, kSample = 229 };

  CItemDlg(uint32_t dialogId, const ItemContext& context, const ItemKind& kind)
      : CZRDialog(dialogId, context.owner), context_(context), kind_(kind) {}

  // Lists anew and selects this item, or else the first.
  virtual void List(const NamedItem* selected);
  virtual std::string SelectedName() const;
  // None also for a name that is no longer the infobase's.
  virtual std::optional<NamedItem> Current() const;
  // Enables what can be done with the current item, and shows what there is to it.
  virtual void ShowCurrent();
  virtual std::optional<NamedItem> AskForNewItem() { return std::nullopt; }
  virtual void Modify(const NamedItem&) {}
  // False, after a message, keeps the dialog open.
  virtual bool ChooseItem(const NamedItem& item) = 0;
  virtual bool Remove(const NamedItem& item);
  virtual void UpdateAfterDelete(const NamedItem& deleted);

  void OnInitDialog() override;
  void OnCommand(int id, int code) override;
  void OnOK() override;

  // After a change: `List` and `ShowCurrent`.
  void RefreshList(const NamedItem* selected);
  // The focus leaves a button that it disables.
  void Enable(std::initializer_list<int> buttons, bool enabled);
  // Gives a virtual list the names as they are now.
  void BindNames(int32_t (*setIterator)(ZWND, tagVLISTBOXITERATOR*));
  // Both answer false; the first has the manager's last error as its insert.
  bool ShowManagerError(uint32_t textId, ZWND parent = nullptr);
  bool ShowError(uint32_t textId, std::string_view insert, ZWND parent = nullptr);
  bool Confirm(const ItemKind::MessageVariants& question, const std::string& name);
  // For the dialogs that this one opens.
  ItemContext MakeChildContext() const { return {Window(), context_.infobase, context_.font}; }

  const ItemContext context_;
  const ItemKind& kind_;
  int listId_ = kList;
  int modifyButtonId_ = 0;  // none

 private:
  void Rename(const NamedItem& item);
  void Delete(const NamedItem& item);

  std::unique_ptr<dialogs::NameList> names_;
};

// It adds the item before it closes, so that what was typed outlasts a refusal.
class CNewItemDlg : public uikit::CZRDialog {
 public:
  // None when cancelled.
  std::optional<NamedItem> Run();

 protected:
  enum { kName = 100 };

  // `proposalKinds` are those whose names the proposed one avoids.
  CNewItemDlg(uint32_t dialogId, const ItemContext& context, std::span<const ItemKind* const> proposalKinds);
  CNewItemDlg(uint32_t dialogId, const ItemContext& context, const ItemKind& kind)
      : CNewItemDlg(dialogId, context, std::array{&kind}) {}

  // The text that says why the item can't have this name, or 0.
  virtual uint32_t GetNameError(const std::string& name) const;
  // Answers the manager's code.
  virtual int32_t Add(const char* name, tagTAVID* id) = 0;

  void OnInitDialog() override;
  void OnCommand(int id, int code) override;
  void OnOK() override;

  const ItemContext context_;
  NamedItem item_;
};

}  // namespace reader
