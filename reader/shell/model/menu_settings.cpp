// In the settings, a menu consists of "IsPopup" and the values "Menu0", "Menu1" and so on. Each value has the
// form "type,text,name". For a command, the name is that of the command. For other items, it is a marker such
// as "[Popup]".
#include "reader/shell/menus.h"

#include <map>
#include <utility>

#include "platform/code_page.h"
#include "platform/desk/resources.h"
#include "reader/shell/model/customizable_menu_builder.h"
#include "reader/shell/model/default_settings_checksum.h"
#include "reader/shell/model/list_valued_settings.h"
#include "reader/shell/resources/frame.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"

namespace reader {
namespace {

using Item = tagZRMENUITEM;

// Limits the recursion in `BuildLevel` for stored menus. The menu itself counts as one level,
// which leaves 63 for nested submenus.
constexpr int kMaxDepth = 64;

// Writes the tree depth first and closes each level, including the outermost, with `kEnd`.
// `BuildLevel` is the reverse. Captions of commands are dropped, since they are looked up when the
// menu is built.
void Flatten(const desk::Menu& menu, std::vector<Item>* items) {
  for (const desk::MenuItem& item : menu) {
    if (item.kind == desk::MenuItem::kCommand) items->push_back({Item::kCommand, item.id});
    if (item.kind == desk::MenuItem::kSeparator) items->push_back({Item::kSeparator});
    if (item.kind == desk::MenuItem::kPopup) {
      items->push_back({Item::kPopup, 0, item.text});
      Flatten(item.items, items);
    }
  }
  items->push_back({Item::kEnd});
}

// Takes the type from the front and the name from behind the last comma, so a text may contain
// commas: "2,One, two,[Popup]" gives a submenu called "One, two".
std::optional<Item> ParseItem(std::string_view value) {
  const std::optional<int32_t> type = shell::ConsumeNumber(value);
  const size_t last = value.rfind(',');
  // The range must be checked before the cast below. Markers of separators and ends are ignored,
  // as the type is enough.
  if (!type || *type < Item::kCommand || *type > Item::kEnd || last == std::string_view::npos)
    return std::nullopt;
  Item item{static_cast<Item::Type>(*type)};
  if (item.type == Item::kCommand) item.command = uikit::CmdMgr_GetCommandID(value.substr(last + 1));
  if (item.type == Item::kPopup) item.text = value.substr(0, std::min(last, kMaxMenuTextLength));
  return item;
}

std::string FormatItem(const Item& item, bool isLast) {
  std::string text = isLast ? "[End of Menu Bar]" : "[End of Popup]", name = text;
  if (item.type == Item::kSeparator) text = name = "[Separator]";
  if (item.type == Item::kPopup) {
    text = item.text;
    name = "[Popup]";
  }
  if (item.type == Item::kCommand) {
    text = uikit::CmdMgr_GetMenuText(item.command).value_or("").substr(0, kMaxMenuTextLength);
    name = uikit::CmdMgr_GetCommandName(item.command);
  }
  return std::to_string(item.type) + ',' + text + ',' + name;
}

std::vector<std::string> FormatItems(const tagPZRMENU& menu) {
  const std::vector<Item> items = shell::MenuMgr_CreateList(menu);
  std::vector<std::string> values;
  // Compares addresses, because all `kEnd` items are equal in value and only the last one closes
  // the menu itself.
  for (const Item& item : items) values.push_back(FormatItem(item, &item == &items.back()));
  return values;
}

// Removes the captions of commands before the menu is compared with the default. The captions depend on the
// user's language, and changes to them are stored elsewhere.
std::vector<std::string> RemoveCommandTexts(std::vector<std::string> values) {
  for (std::string& value : values) {
    // Keeps the type and the part from the last comma on: "0,&Kopieren,Copy" becomes "0,Copy".
    // With a single comma, nothing is erased.
    if (value.starts_with("0,")) value.erase(1, value.rfind(',') - 1);
  }
  return values;
}

// Accepts the name in the current language or in English, with or without the mnemonic mark, since
// stored menus normally have English texts.
bool IsWindowMenu(std::string text) {
  if (const size_t mark = text.find('&'); mark != std::string::npos) text.erase(mark, 1);
  const uikit::ResourceModule* english = uikit::g_hinstResource->GetEnglishModule();
  return platform::EqualNoCase(text, uikit::FastString(msg::kWindowMenu)) ||
         (english && platform::EqualNoCase(text, english->GetString(msg::kWindowMenu)));
}

// All levels share `next`. A nested call consumes the items up to and including its `kEnd`, and
// the caller continues behind it.
desk::Menu BuildLevel(const std::vector<Item>& items, size_t* next, bool* wantsWindowMenu) {
  desk::Menu menu;
  while (*next < items.size()) {
    const Item& item = items[(*next)++];
    if (item.type == Item::kEnd) break;
    if (item.type == Item::kPopup) {
      // The flag is cleared only when the name matches, and before the nested items are built.
      // Therefore the first match in reading order wins, and an outer submenu comes before its own
      // children.
      const bool listsWindows = IsWindowMenu(item.text) && std::exchange(*wantsWindowMenu, false);
      menu.push_back({.kind = desk::MenuItem::kPopup,
                      .text = shell::MenuMgr_TranslateSubmenuText(item.text),
                      .listsWindows = listsWindows,
                      .items = BuildLevel(items, next, wantsWindowMenu)});
    } else if (item.type == Item::kSeparator) {
      // Commands without a menu text are skipped, which can leave separators at the start or next
      // to each other. These are dropped here, and one at the end is removed after the loop.
      if (!menu.empty() && menu.back().kind != desk::MenuItem::kSeparator)
        menu.push_back({.kind = desk::MenuItem::kSeparator});
    } else if (const std::optional<std::string> text = uikit::CmdMgr_GetMenuText(item.command)) {
      menu.push_back({.id = item.command, .text = *text});
    }
  }
  if (!menu.empty() && menu.back().kind == desk::MenuItem::kSeparator) menu.pop_back();
  return menu;
}

using Translations = std::map<std::string, std::string>;

// Pairs submenus by position, so both languages must arrange their menus alike. If an English text
// occurs twice, the first translation is kept.
void CollectTranslations(const desk::Menu& english, const desk::Menu& local, Translations* translations) {
  for (size_t i = 0; i < std::min(english.size(), local.size()); ++i) {
    if (english[i].kind != desk::MenuItem::kPopup) continue;
    translations->emplace(english[i].text, local[i].text);
    CollectTranslations(english[i].items, local[i].items, translations);
  }
}

}  // namespace

// Keeps commands that aren't registered. They are filtered out when the menu is stored.
std::unique_ptr<tagPZRMENU> MenuMgr_Load(uint32_t menuId, bool popup) {
  const std::optional<desk::Menu> loaded = desk::Menu_Load(shell::GetEnglishResourceModule(), menuId);
  if (!loaded) return nullptr;
  auto menu = std::make_unique<tagPZRMENU>(tagPZRMENU{popup});
  Flatten(*loaded, &menu->items);
  return menu;
}

// Returns null if the menu isn't stored or its nesting is broken. A menu that still equals the
// defaults it was stored with is replaced by the present defaults, so that it gains new commands.
std::unique_ptr<tagPZRMENU> MenuMgr_Read(const uikit::Key& key, std::string_view subkey, uint32_t menuId) {
  const uikit::Key stored = key.GetSubkey(subkey);
  const std::optional<int64_t> popup = stored.ReadNumber("IsPopup");
  if (!popup) return nullptr;
  auto menu = std::make_unique<tagPZRMENU>(tagPZRMENU{*popup != 0});
  // Counts the open levels, starting with the menu itself. A submenu with one command goes 1, 2,
  // 2, 1, and the last `kEnd` leads to 0. Items behind that are rejected.
  int depth = 1;
  const std::vector<std::string> values = shell::ReadNumberedValues(stored, "Menu");
  for (const std::string& value : values) {
    const std::optional<Item> item = ParseItem(value);
    if (!item || depth == 0 || depth > kMaxDepth) return nullptr;
    depth += (item->type == Item::kPopup) - (item->type == Item::kEnd);
    menu->items.push_back(*item);
  }
  // Also rejects a menu without any values.
  if (depth != 0) return nullptr;
  return shell::MatchesDefaultSettingsDigest(stored, RemoveCommandTexts(values))
             ? MenuMgr_Load(menuId, menu->popup)
             : std::move(menu);
}

// The digest describes the default menu, not the one being stored. Both lists pass through
// `FormatItems` with the same registered commands, so an unchanged menu matches when it is read,
// even if commands have been added since.
bool MenuMgr_Write(const tagPZRMENU& menu, const uikit::Key& key, std::string_view subkey, uint32_t menuId) {
  const std::unique_ptr<tagPZRMENU> defaultMenu = MenuMgr_Load(menuId, menu.popup);
  const std::optional<uikit::Key> stored = shell::RecreateSubkey(key, subkey);
  return defaultMenu && stored && stored->WriteNumber("IsPopup", menu.popup) &&
         shell::WriteNumberedValues(*stored, "Menu", FormatItems(menu)) &&
         shell::WriteDefaultSettingsDigest(*stored, RemoveCommandTexts(FormatItems(*defaultMenu)));
}

namespace shell {

std::vector<Item> MenuMgr_CreateList(const tagPZRMENU& menu) {
  std::vector<Item> items = menu.items;
  // Only commands are removed, so submenus and their ends stay balanced.
  std::erase_if(items, [](const Item& item) {
    return item.type == Item::kCommand && !uikit::CmdMgr_GetCommandInfo(item.command);
  });
  return items;
}

// `itemIndex` must be valid. The loop runs at least once, so a plain command yields the next
// index. For a submenu at 0 with two items and its end at 3, the result is 4.
size_t MenuMgr_FindNextSibling(const std::vector<Item>& items, size_t itemIndex) {
  int depth = 0;
  do {
    depth += (items[itemIndex].type == Item::kPopup) - (items[itemIndex].type == Item::kEnd);
  } while (++itemIndex < items.size() && depth > 0);
  return itemIndex;
}

desk::Menu MenuMgr_CreateMenu(const tagPZRMENU& menu) {
  size_t next = 0;
  // A popup menu never gets the list of windows.
  bool wantsWindowMenu = !menu.popup;
  return BuildLevel(menu.items, &next, &wantsWindowMenu);
}

std::string MenuMgr_TranslateSubmenuText(const std::string& text) {
  // Holds one table for each language module, filled on first use and kept until the program ends.
  static auto* byModule = new std::map<void*, Translations>;
  void* local = uikit::g_hinstResource->GetHandle();
  if (local == GetEnglishResourceModule()) return text;
  const auto [entry, isNew] = byModule->try_emplace(local);
  if (isNew) {
    for (const uint32_t number : desk::Res_ListIds(local, "menu")) {
      CollectTranslations(desk::Menu_Load(GetEnglishResourceModule(), number).value_or(desk::Menu()),
                          desk::Menu_Load(local, number).value_or(desk::Menu()), &entry->second);
    }
  }
  const auto found = entry->second.find(text);
  // Names that aren't in the resources, such as "Books", are returned unchanged.
  return found == entry->second.end() ? text : found->second;
}

void* GetEnglishResourceModule() {
  const uikit::ResourceModule* english = uikit::g_hinstResource->GetEnglishModule();
  // Without a separate English module, the current one is used. `MenuMgr_TranslateSubmenuText`
  // then finds both handles equal and returns early.
  return (english ? english : uikit::g_hinstResource)->GetHandle();
}

}  // namespace shell
}  // namespace reader
