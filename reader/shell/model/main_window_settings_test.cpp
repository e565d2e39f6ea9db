/*
 * Checks that the frame's settings survive being stored and read back, merged between two readers,
 * extended with new commands, damaged, and shown in another language. The fixture gives each test
 * a key in a batch, four registered commands and English texts. Several tests start from
 * `Frame_Load`, change some fields, pass the result through `Frame_Write` and `Frame_Read`, and
 * compare single fields or a text dump of the key. The commands and the language module are
 * global, so a test that changes them relies on the fixture to set them up again for the next one.
 */
#include "reader/shell/model/main_window_settings.h"

#include <gmock/gmock.h>

#include <random>

#include "platform/test_folder.h"
#include "reader/shell/command_ids.h"
#include "reader/shell/model/customizable_menu_builder.h"
#include "reader/shell/model/list_valued_settings.h"
#include "reader/shell/resources/commands.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"

namespace reader::shell {
namespace {

using testing::ElementsAre;
using uikit::Key;

// The comma in "Close, really" is also the separator of stored values. It ends up in "Accel2"
// below, where the round trip shows that the command name of a shortcut may contain one.
constexpr uikit::CommandRow kRows[] = {{"New", msg::kCmdNew, msg::kCategoryFile},
                                       {"Open", msg::kCmdOpen, msg::kCategoryFile},
                                       {"Close, really", msg::kCmdClose, msg::kCategoryFile},
                                       {"Cascade", msg::kCmdCascade, msg::kCategoryWindow}};

class FrameSettings : public platform::TestFolder {
 protected:
  FrameSettings() {
    // The previous test may have left another language in the global module, as
    // `TranslatesStoredTexts` does, and the destructor doesn't restore it.
    SetLanguage(1033);
    uikit::CmdMgr_RegisterCommands(std::span(kRows));
  }
  ~FrameSettings() override { uikit::CmdMgr_Destroy(); }

  static void SetLanguage(uint32_t locale) {
    uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, locale, "Bqr%s%s");
  }

  using Values = std::vector<std::pair<Key, uikit::KeyValue>>;
  // Walks the tree depth first, a key's own values before those of its subkeys. Each value is
  // paired with the key that holds it, so that `SurvivesDamagedSettings` can change it in place.
  static Values GetAllValues(const Key& key) {
    Values all;
    for (const uikit::KeyValue& value : key.GetValues()) all.emplace_back(key, value);
    for (const std::string& name : key.GetSubkeyNames())
      std::ranges::copy(GetAllValues(key.GetSubkey(name)), std::back_inserter(all));
    return all;
  }
  static std::string Dump(const Key& key) {
    std::string text;
    for (const auto& [subkey, value] : GetAllValues(key))
      text += subkey.GetPath() + ' ' + value.name + '=' + value.text + '\n';
    return text;
  }

  // Must be declared before `key_`, whose initializer uses it. Members are destroyed in reverse
  // order, so the batch also outlives the key.
  uikit::KeyBatch batch_;
  const Key key_ = Key(uikit::KeyRoot::kUser, "Software\\Mine").InBatch(batch_);
};

TEST_F(FrameSettings, StoresAndRestoresAllSettings) {
  ZRFRAMEMGR settings = *Frame_Load();
  settings.layout = {1, 2, 300, 400, true, false};
  settings.preferences.infobaseDirectory = "/books/";
  settings.recentFiles.Add("/books/a.tav");
  // No command has the number 9999, so it is left out when the buttons are stored, and Open moves
  // up from index 3 to "Button2". `kRight` is stored as 2, because the enumeration starts at -1.
  settings.toolBars = {{"Mine", {msg::kCmdNew, 0, 9999, msg::kCmdOpen}, kRight, 25, {7, 40}, true}};
  settings.menu.items = {{tagZRMENUITEM::kPopup, 0, "One, two"},
                         {tagZRMENUITEM::kCommand, msg::kCmdOpen},
                         {tagZRMENUITEM::kSeparator},
                         {tagZRMENUITEM::kEnd},
                         {tagZRMENUITEM::kEnd}};
  // With a comma in the caption, "Menu1" can only be read correctly if the name is taken from
  // behind the last comma.
  uikit::CmdMgr_SetMenuText(msg::kCmdOpen, "Open, please");
  ASSERT_TRUE(Frame_Write(settings, key_, GetDirectoriesKey()));
  const std::string first = Dump(key_);
  // The appended line break ties each match to the end of a line. The start may be cut off, so
  // some entries omit the path.
  for (const char* line :
       {"Mine Infobase=/books/", "Frame\\Layout AppPosition=1,2,300,400", "Frame\\Preferences ShowToolTips=1",
        "Frame\\RecentFileList File1=/books/a.tav", "UI\\ToolBars\\1 Button1=Separator",
        "UI\\ToolBars\\1 Button2=Open", "UI\\ToolBars\\1 Position=7,40", "UI\\ToolBars\\1 DockID=2",
        "UI\\Menus\\Frame Menu0=2,One, two,[Popup]", "Menu1=0,Open, please,Open",
        "Menu2=1,[Separator],[Separator]", "Menu4=3,[End of Menu Bar],[End of Menu Bar]",
        "UI\\Accels\\Frame Accel0=11,78,New", "Accel2=11,87,Close, really"}) {
    EXPECT_THAT(first, testing::HasSubstr(std::string(line) + '\n'));
  }
  // Comparing whole dumps also catches values that are lost or reordered but not sampled above.
  ASSERT_TRUE(Frame_Write(*Frame_Read(key_), key_, GetDirectoriesKey()));
  EXPECT_EQ(Dump(key_), first);

  // Under the reader's own key, the folder goes to the directories key. For `key_`, it was stored
  // in the key itself, as the first expected line shows.
  ASSERT_TRUE(Frame_Write(settings, {uikit::KeyRoot::kUser, kReaderKey}, GetDirectoriesKey()));
  EXPECT_EQ(GetDirectoriesKey().Read("Infobase"), "/books/");
  key_.Delete("UI\\Accels\\Frame");
  EXPECT_FALSE(Frame_Read(key_));
}

// Both readers start from `first` and change different things. Whoever writes last, the stored
// result must contain the changes of both.
TEST_F(FrameSettings, KeepsChangesOfAnotherReader) {
  const ZRFRAMEMGR first = *Frame_Load();
  ZRFRAMEMGR ours = first, theirs = first;
  ours.preferences.showToolTips = false;
  ours.recentFiles.Add("/one.tav");
  ours.toolBars[0].visible = !ours.toolBars[0].visible;
  ours.toolBars.push_back({.name = "Toolbar1", .commands = {msg::kCmdNew}});
  ours.menu.items[0].text = "Books";
  AccelMgr_AssignKey(&ours.keys, {'K', desk::kCtrlModifier}, msg::kCmdOpen);
  theirs.preferences.webBrowser = "/browser";
  theirs.recentFiles.Add("/missing.tav");
  theirs.recentFiles.Add("/other.tav");
  theirs.recentFiles.Remove("/missing.tav");
  theirs.toolBars[1].side = kBottom;
  // Only index 2 is removed, so the indexes 0 and 1 checked below still refer to the same
  // toolbars.
  theirs.toolBars.erase(theirs.toolBars.begin() + 2);
  theirs.toolBars.push_back({.name = "Toolbar1", .commands = {msg::kCmdOpen}});
  std::erase_if(theirs.keys, [](const desk::KeyEntry& key) { return key.command == msg::kCmdNew; });

  for (const bool theirsIsLast : {false, true}) {
    // Nothing is stored before the first write of a round, so `first` serves as the stored state.
    // The second write then merges into the result of the first.
    for (const ZRFRAMEMGR* now : {theirsIsLast ? &ours : &theirs, theirsIsLast ? &theirs : &ours})
      ASSERT_TRUE(Frame_Write(Frame_MergeSettings(*now, first, Frame_Read(key_).value_or(first)), key_,
                              GetDirectoriesKey()));
    const ZRFRAMEMGR stored = *Frame_Read(key_);
    EXPECT_FALSE(stored.preferences.showToolTips);
    EXPECT_EQ(stored.preferences.webBrowser, "/browser");
    EXPECT_THAT(stored.recentFiles.GetFiles(), testing::UnorderedElementsAre("/one.tav", "/other.tav"));
    // One default toolbar is gone and two were added. If the two called "Toolbar1" were merged
    // into one, the count would equal that of `first`.
    EXPECT_EQ(stored.toolBars.size(), first.toolBars.size() + 1);
    EXPECT_EQ(stored.toolBars[0].visible, ours.toolBars[0].visible);
    EXPECT_EQ(stored.toolBars[1].side, kBottom);
    EXPECT_EQ(stored.menu.items[0].text, "Books");
    // Our copy still has the shortcut of New. It must not come back when ours is written last,
    // since we didn't change it.
    EXPECT_EQ(AccelMgr_GetCue(stored.keys, msg::kCmdNew), "");
    EXPECT_EQ(AccelMgr_Translate(stored.keys, {'K', desk::kCtrlModifier}), msg::kCmdOpen);
    // Without stored settings, the second round again starts from `first`.
    key_.Delete("Frame");
    key_.Delete("UI");
  }
}

constexpr uikit::CommandRow kRowsOfNewVersion[] = {
    {"Exit", msg::kCmdExit, msg::kCategoryFile}, {"Explore Infobases", msg::kCmdExplore, msg::kCategoryFile}};

TEST_F(FrameSettings, AddsNewCommandsToUnchangedDefaults) {
  const auto shows = [](const ZRFRAMEMGR& settings) {
    return std::tuple(std::ranges::count(settings.menu.items, msg::kCmdExit, &tagZRMENUITEM::command) > 0,
                      !AccelMgr_GetCue(settings.keys, msg::kCmdExit).empty(),
                      std::ranges::count(settings.toolBars[2].commands, msg::kCmdExplore) > 0);
  };
  ZRFRAMEMGR first = *Frame_Load();
  // Moving a toolbar doesn't count as changing its commands, so it still gets the new one and
  // keeps its position.
  first.toolBars[2].position.x = 30;
  ZRFRAMEMGR changed = first;
  changed.menu.items[0].text = "Books";
  changed.keys.erase(changed.keys.begin());
  changed.toolBars[2].commands.pop_back();
  const Key changedKey = key_.GetSubkey("Other");
  ASSERT_TRUE(Frame_Write(first, key_, GetDirectoriesKey()) &&
              Frame_Write(changed, changedKey, GetDirectoriesKey()));

  // Registered only after both writes, so neither stored copy can mention these commands.
  uikit::CmdMgr_RegisterCommands(std::span(kRowsOfNewVersion));
  EXPECT_EQ(shows(*Frame_Read(key_)), std::tuple(true, true, true));
  EXPECT_EQ(Frame_Read(key_)->toolBars[2].position.x, 30);
  EXPECT_EQ(shows(*Frame_Read(changedKey)), std::tuple(false, false, false));
  EXPECT_EQ(Frame_Read(changedKey)->menu.items[0].text, "Books");
}

TEST_F(FrameSettings, RecognizesOldDefaultsWithoutDigest) {
  const Key stored = key_.GetSubkey("Menu");
  stored.Write("IsPopup", "1");
  WriteNumberedValues(stored, "Menu",
                      {"0,Cu&t,Cut", "0,&Kopieren,Copy", "0,&Paste,Paste", "1,[Separator],[Separator]",
                       "0,&Caption,Set Popup Caption", "3,[End of Menu Bar],[End of Menu Bar]"});
  EXPECT_EQ(*MenuMgr_Read(key_, "Menu", kPopupMenu), *MenuMgr_Load(kPopupMenu, true));
  // Replaces the separator. The list now differs from the old default, so it is returned as
  // stored.
  stored.Write("Menu3", "0,&New...,New");
  EXPECT_EQ(MenuMgr_Read(key_, "Menu", kPopupMenu)->items[3].command, msg::kCmdNew);
}

TEST_F(FrameSettings, SurvivesDamagedSettings) {
  // In place of a command, "2,," opens a submenu that is never closed, "3,," ends a level too
  // early, and "9,x,y" has a type beyond `kEnd`.
  const char* junk[] = {"",
                        ",",
                        "-1",
                        "2,,",
                        "3,,",
                        "9,x,y",
                        "2147483647,2147483647,2147483647,-5",
                        "99999999999999999999",
                        "0,0,0,0"};
  const std::vector<ZRECT> screens{{0, 0, 1000, 800}};
  // The fixed seed makes a failure repeatable.
  std::mt19937 random(1);
  Frame_Write(*Frame_Load(), key_, GetDirectoriesKey());
  const Values values = GetAllValues(key_);
  for (const auto& [subkey, value] : values) {
    for (int round = 0; round < 3; ++round) {
      if (round == 0)
        subkey.DeleteValue(value.name);
      else
        subkey.Write(value.name, junk[random() % std::size(junk)]);
      // Rejecting the settings is fine. If they are accepted, they must be usable.
      if (const std::optional<ZRFRAMEMGR> read = Frame_Read(key_)) {
        MenuMgr_CreateMenu(read->menu);
        EXPECT_TRUE(GetFrameRect(read->layout, screens).Intersects(screens[0]));
        EXPECT_EQ(read->menu.items.back().type, tagZRMENUITEM::kEnd);
      }
    }
    // Restores the value, so that only one is damaged at a time.
    subkey.Write(value.name, value.text);
  }
}

TEST_F(FrameSettings, KeepsFrameOnScreen) {
  const std::vector<ZRECT> screens{{0, 0, 1000, 800}, {1000, 0, 1600, 400}};
  // By default, the frame takes 90% of the first screen, 900 x 720. The third case is cut to the
  // width of its screen, 600, but may stick out by 100. The last two are centered: one is off
  // every screen, and the other would show its lower part but not its title bar.
  const std::pair<tagFRAMELAYOUT, ZRECT> cases[] = {
      {{}, {50, 40, 950, 760}},
      {{10, 50}, {10, 50, 910, 770}},
      {{1100, 50, 900, 300}, {1100, 50, 1700, 350}},
      {{3000, 50, 400, 200}, {300, 300, 700, 500}},
      {{10, -500, 400, 700}, {300, 50, 700, 750}},
  };
  for (const auto& [layout, rect] : cases) EXPECT_EQ(GetFrameRect(layout, screens), rect) << layout.x;
  // On large screens a fixed limit applies, as 90% would be 3456 x 1944.
  EXPECT_EQ(GetFrameRect({}, {{0, 0, 3840, 2160}}).Size(), (ZSIZE{1400, 1050}));
}

TEST_F(FrameSettings, TranslatesStoredTexts) {
  SetLanguage(1031);
  // The default menu is loaded from the English module although German is active, hence "&File"
  // below.
  ASSERT_TRUE(MenuMgr_Write(*MenuMgr_Load(kDocumentMenu, false), key_, "Menu", kDocumentMenu));
  EXPECT_EQ(key_.GetSubkey("Menu").Read("Menu0"), "2,&File,[Popup]");
  const desk::Menu menu = MenuMgr_CreateMenu(*MenuMgr_Read(key_, "Menu", kDocumentMenu));
  EXPECT_EQ(menu[0].text, "&Datei");
  EXPECT_EQ(menu[0].items.size(), 3) << "New, Open and Close, and no separators are left over";
  EXPECT_EQ(std::ranges::find(menu, true, &desk::MenuItem::listsWindows)->text, "&Fenster");
  EXPECT_EQ(TranslateToolBarName(Frame_Load()->toolBars[0].name), "Tabellen");
  EXPECT_EQ(AccelMgr_GetCue(desk::Keystroke{desk::VK_DELETE, desk::kShiftModifier | desk::kCtrlModifier}),
            "Strg+Umschalt+Entf");
}

TEST_F(FrameSettings, MovesAndShortensRecentFiles) {
  CRecentFileList list;
  for (const char* file : {"/a/1", "/a/2", "/a/3", "/a/A", "/a/a", "/a/3"}) list.Add(file);
  // The list holds four files by default. Adding "/a/a" drops "/a/1", because names differing in
  // case are different files. Adding "/a/3" again only moves it to the front.
  EXPECT_THAT(list.GetFiles(), ElementsAre("/a/3", "/a/a", "/a/A", "/a/2"));
  list.SetSize(50);
  EXPECT_EQ(list.GetSize(), 9);
  list.Add("/home/user/Documents/law/income/tax-code.tav");
  list.Add("<server>/b/" + std::string(40, 'x'));
  // Names are limited to 30 characters, here 27 and the dots. The next one has 29, and keeping
  // "law/" as well would make it 33.
  EXPECT_EQ(list.GetDisplayName(0, "/a"), std::string(27, 'x') + "...");
  EXPECT_EQ(list.GetDisplayName(1, "/a"), "/home/.../income/tax-code.tav");
  EXPECT_EQ(list.GetDisplayName(2, "/a"), "3");
  list.SetSize(0);
  EXPECT_EQ(list.GetFiles().size(), 1);
}

}  // namespace
}  // namespace reader::shell
