/*
 * Implements the page that edits menus as a tree. A menu is a flat list of entries in which a
 * popup entry opens a submenu and an end entry closes it. The buttons change this list, and
 * FillTree then rebuilds the tree, whose items carry their index in the list. UpdateButtons
 * decides what is allowed for the selected entry, and the handlers rely on that. There must be at
 * least one menu, since the page always works on a selected one.
 */
#include "reader/shell/dialogs/customize_dialog.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/model/customizable_menu_builder.h"
#include "uikit/commands/command_manager.h"

namespace reader::shell {
namespace {

using namespace desk;
using Entry = tagZRMENUITEM;

// The page for changing menus. The menus on the screen are created from copies of the item lists, so this
// page can change the lists directly.
class MenusPage : public CustomizePage {
 public:
  explicit MenusPage(const std::vector<tagMENUINFO>& menus)
      : CustomizePage(105, CMDFLAG_TOOLBAR_ONLY), menus_(menus) {}

 private:
  enum { kMenus = 110, kTree, kInsert, kDelete, kRename, kQuickHelp, kReset };
  // The list of commands begins with the entries for a new submenu and a separator. These values identify the
  // two entries. All other entries have a command ID instead.
  static constexpr intptr_t kNewSubmenu = -1, kNewSeparator = 0;

  void OnInitDialog() override {
    for (const tagMENUINFO& info : menus_) List_Add(Window(), kMenus, info.name);
    List_Select(Window(), kMenus, FindShownMenu());
    // The tree must be filled before the base method runs, because that calls ShowCommands and so
    // UpdateButtons, which reads the selected entry and `rows_`.
    FillTree(0);
    CustomizePage::OnInitDialog();
  }

  void ShowCommands(const std::vector<uint32_t>& commands) override {
    List_Clear(Window(), kCommands);
    List_Add(Window(), kCommands, GetString(msg::kNewSubmenuEntry), kNewSubmenu);
    List_Add(Window(), kCommands, GetString(msg::kSeparatorEntry), kNewSeparator);
    // AddCommands selects row 0, so the entry for a new submenu is selected after each change of
    // category.
    AddCommands(commands);
    UpdateButtons();
  }

  void OnCommand(int id, int code) override {
    CustomizePage::OnCommand(id, code);
    if (id == kMenus && code == kSelectionChanged) FillTree(0);
    if (id == kTree && code == kItemRenamed) OnRenamed(Dlg_GetNotifiedItem(Window(), kTree));
    if (code == kClicked) ClickButton(id);
    if (id == kTree && code == kDeletePressed) ClickButton(kDelete);
    if (id == kCommands && code == kDoubleClicked) ClickButton(kInsert);
    UpdateButtons();
  }

  void ClickButton(int button) {
    // The Delete key and a double click also arrive here, and a disabled button doesn't stop them
    // by itself. Without this check, the Delete key could remove the end entry of a menu.
    if (!Dlg_IsEnabled(Window(), button)) return;
    if (button == kInsert) OnInsert();
    if (button == kDelete) OnDelete();
    if (button == kRename) OnRename();
    if (button == kQuickHelp) EditQuickHelp(Entries()[Selected()].command);
    if (button == kReset) OnReset();
  }

  int FindShownMenu() const {
    // If the frame shows none of these menus, the first one is selected.
    const auto shown = std::ranges::find(menus_, Frame_GetActiveMenu(), &tagMENUINFO::menu);
    return shown == menus_.end() ? 0 : static_cast<int>(shown - menus_.begin());
  }

  tagPZRMENU& Menu() const { return *menus_[std::max(0, List_SelectedIndex(Window(), kMenus))].menu; }
  std::vector<Entry>& Entries() const { return Menu().items; }
  // The index is valid only while tree and list match, so every insertion or deletion must be
  // followed by FillTree.
  size_t Selected() const { return Tree_Data(Window(), kTree, Tree_SelectedItem(Window(), kTree)); }

  std::string GetText(size_t index) const {
    const Entry& entry = Entries()[index];
    if (entry.type == Entry::kPopup) return MenuMgr_TranslateSubmenuText(entry.text);
    if (entry.type == Entry::kSeparator) return GetString(msg::kSeparatorEntry);
    // The last entry closes the menu itself, and any earlier end entry closes a submenu.
    if (entry.type == Entry::kEnd)
      return GetString(index + 1 == Entries().size() ? msg::kEndOfMenu : msg::kEndOfSubmenu);
    const std::string text = uikit::CmdMgr_GetMenuText(entry.command).value_or("");
    return text.empty() ? GetString(msg::kNamelessMenuItem) : text;
  }

  void FillTree(size_t selected) {
    // The list may differ after this call, so the tree is built from the result.
    Entries() = MenuMgr_CreateList(Menu());
    Tree_Clear(Window(), kTree);
    rows_.clear();
    TreeItem parent = 0;
    // The end entry becomes the last child of its popup, and only then does `parent` move up. For
    // popup, command, end, command, end, the first command and the first end lie below the popup,
    // and the last two entries at the top level.
    for (size_t i = 0; i < Entries().size(); ++i) {
      rows_.push_back(Tree_Add(Window(), kTree, parent, GetText(i), static_cast<intptr_t>(i)));
      if (Entries()[i].type == Entry::kPopup) parent = rows_.back();
      if (Entries()[i].type == Entry::kEnd) parent = Tree_Parent(Window(), kTree, parent);
    }
    // Expands all ancestors so that the selected row is visible. A row at the top level has parent
    // 0, which ends the loop at once.
    for (TreeItem above = rows_[selected]; (above = Tree_Parent(Window(), kTree, above)) != 0;)
      Tree_Expand(Window(), kTree, above);
    Tree_Select(Window(), kTree, rows_[selected]);
  }

  void UpdateButtons() {
    const Entry& entry = Entries()[Selected()];
    // The top level of a menu that isn't a popup is the menu bar, which accepts only new submenus.
    const bool onBar = !Menu().popup && Tree_Parent(Window(), kTree, rows_[Selected()]) == 0;
    const std::optional<intptr_t> offered = List_SelectedData(Window(), kCommands);
    // The first test asks whether an item is selected. A separator has the value 0 but still
    // passes it, because the optional is set.
    Dlg_Enable(Window(), kInsert, offered && (offered == kNewSubmenu || !onBar));
    // Without its end entry, a submenu would run on into the entries after it.
    Dlg_Enable(Window(), kDelete, entry.type != Entry::kEnd);
    Dlg_Enable(Window(), kRename, entry.type == Entry::kCommand || entry.type == Entry::kPopup);
    Dlg_Enable(Window(), kQuickHelp, entry.type == Entry::kCommand);
    Dlg_SetText(Window(), kDescription, uikit::CmdMgr_GetQuickHelp(entry.command).value_or(""));
  }

  void OnInsert() {
    const size_t index = Selected();
    const intptr_t offered = List_SelectedData(Window(), kCommands).value_or(kNewSeparator);
    // For a new submenu this value is only temporary and is replaced below.
    std::vector<Entry> added{
        {offered == kNewSeparator ? Entry::kSeparator : Entry::kCommand, static_cast<uint32_t>(offered)}};
    // A submenu is inserted together with its end entry, so that popups and ends stay paired.
    if (offered == kNewSubmenu) added = {{Entry::kPopup, 0, GetString(msg::kNewSubmenuEntry)}, {Entry::kEnd}};
    // Inserts before the selected entry. To append to a menu, the user selects its end entry: at
    // index 3, the new entry takes index 3 and the end moves to 4.
    Entries().insert(Entries().begin() + index, added.begin(), added.end());
    FillTree(index);
  }

  void OnDelete() {
    const size_t index = Selected();
    // A popup must go together with its contents and its end entry. If the popup is at 2 and its
    // next sibling at 5, entries 2 to 4 are erased.
    Entries().erase(Entries().begin() + index, Entries().begin() + MenuMgr_FindNextSibling(Entries(), index));
    // The index now belongs to the entry that followed. There is one, since end entries can't be
    // deleted.
    FillTree(index);
  }

  void OnRename() {
    const Entry& entry = Entries()[Selected()];
    // The old text will be replaced, so its length is added to what remains.
    const size_t maxLength = uikit::CmdMgr_GetMenuText(entry.command).value_or("").size() +
                             uikit::CmdMgr_GetRemainingTextLength(entry.command);
    Tree_BeginRename(Window(), kTree, rows_[Selected()],
                     static_cast<int>(std::min(kMaxMenuTextLength, maxLength)));
  }

  void OnRenamed(TreeItem row) {
    const size_t index = Tree_Data(Window(), kTree, row);
    const std::string text = Tree_Text(Window(), kTree, row).substr(0, kMaxMenuTextLength);
    Entry& entry = Entries()[index];
    // An unchanged text is not stored, because the tree may show a translation or the placeholder
    // for a missing name, which would otherwise become the user's own text.
    if (!text.empty() && text != GetText(index)) {
      if (entry.type == Entry::kPopup) entry.text = text;
      if (entry.type == Entry::kCommand) uikit::CmdMgr_SetMenuText(entry.command, text);
    }
    // Updates all rows, since the same command can occur more than once, and a rejected text must
    // give way to the old one.
    for (size_t i = 0; i < rows_.size(); ++i) Tree_SetText(Window(), kTree, rows_[i], GetText(i));
  }

  void OnReset() {
    for (const tagMENUINFO& info : menus_) {
      // Resets all menus, not only the displayed one. A menu that can't be loaded stays as it is.
      // The assignment keeps the menu object, so pointers to it remain valid.
      if (const auto loaded = MenuMgr_Load(info.resource, info.menu->popup)) *info.menu = *loaded;
    }
    // Renamed commands have their texts in the command manager, not in the menu lists, so loading
    // the menus doesn't reset them.
    uikit::CmdMgr_ResetCommandUIStrings({uikit::KeyRoot::kUser, Brevio_GetConfigurationPath()});
    FillTree(0);
  }

  // The `menu` pointers in these copies still refer to the caller's menus, which must outlive the
  // page.
  std::vector<tagMENUINFO> menus_;
  std::vector<TreeItem> rows_;  // the tree item for each entry of the displayed menu
};

}  // namespace

std::unique_ptr<uikit::CZRPage> MakeMenusPage(const std::vector<tagMENUINFO>& menus) {
  return std::make_unique<MenusPage>(menus);
}

}  // namespace reader::shell
