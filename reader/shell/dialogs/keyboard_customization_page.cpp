/*
 * Implements the page that assigns keyboard shortcuts to commands. Selecting a command lists its
 * keys, and typing a key shows which command uses it and decides whether it can be assigned. The
 * page works directly on the key table in the frame's settings, so assigning, removing and
 * resetting need no final save. After each of these changes, ShowKeys rebuilds the list, because
 * its items refer to positions in that table.
 */
#include "reader/shell/dialogs/customize_dialog.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "reader/shell/frame/main_window_state.h"
#include "uikit/commands/command_manager.h"

namespace reader::shell {
namespace {

using namespace desk;

// These can't be assigned. Modifiers count in the comparison: Shift+F1 is reserved, but Ctrl+F1 is
// not.
constexpr Keystroke kReservedKeys[] = {
    {VK_F1},
    {VK_F1, kShiftModifier},
    {VK_F10},
    {VK_F10, kShiftModifier},
    {VK_F4, kAltModifier},
    {VK_F6, kCtrlModifier},
    {VK_F12, kCtrlModifier | kShiftModifier | kAltModifier},
};

class KeyboardPage : public CustomizePage {
 public:
  KeyboardPage() : CustomizePage(104, CMDFLAG_TOOLBAR_ONLY) {}

 private:
  enum { kKeys = 110, kNewKey, kTaken, kAssign, kRemove, kReset };

  void OnInitDialog() override {
    KeyField_SetNameProvider(GetControl(kNewKey), [](Keystroke stroke) { return AccelMgr_GetCue(stroke); });
    CustomizePage::OnInitDialog();
  }

  void ShowCommands(const std::vector<uint32_t>& commands) override {
    List_Clear(Window(), kCommands);
    AddCommands(commands);
    ShowKeys();
  }

  void OnCommand(int id, int code) override {
    CustomizePage::OnCommand(id, code);
    if (id == kCommands && code == kSelectionChanged) ShowKeys();
    if (id == kNewKey && code == kChanged) OnKeyTyped();
    if (id == kAssign && code == kClicked) {
      // ShowTypedKey enables the button only for a key that is not reserved and while a command is
      // selected, so neither is checked again here.
      AccelMgr_AssignKey(&keys_, typed_, Command());
      ClearTypedKey(kNewKey);
    }
    // The data of a list item is its position in `keys_`, not its row. If a command owns keys 2
    // and 7, the second row removes key 7. Later positions then shift, so the list must be
    // rebuilt.
    if (const auto index = List_SelectedData(Window(), kKeys); id == kRemove && code == kClicked && index) {
      keys_.erase(keys_.begin() + *index);
      ShowKeys();
    }
    if (id == kReset && code == kClicked) {
      // If the default keys can't be loaded, the current ones stay.
      keys_ = AccelMgr_Load(kDefaultKeys).value_or(keys_);
      ClearTypedKey(kCommands);
    }
    Dlg_Enable(Window(), kRemove, List_SelectedIndex(Window(), kKeys) != kNoItem);
  }

  uint32_t Command() const {
    return static_cast<uint32_t>(List_SelectedData(Window(), kCommands).value_or(0));
  }

  void OnKeyTyped() {
    typed_ = KeyField_GetKey(GetControl(kNewKey));
    // A key typed alone gets Ctrl: K becomes Ctrl+K. The field is then set to the key that will
    // really be assigned.
    if (typed_.key && !typed_.modifiers) typed_.modifiers = kCtrlModifier;
    KeyField_SetKey(GetControl(kNewKey), typed_);
    ShowTypedKey();
  }

  void ShowTypedKey() {
    const uint32_t currentCommand = typed_.key ? AccelMgr_Translate(keys_, typed_) : 0;
    Dlg_SetText(Window(), kTaken,
                currentCommand
                    ? common::FormatPrintf(GetString(msg::kKeyUsedFor), {GetCommandLabel(currentCommand)})
                    : "");
    // A key that another command uses can still be assigned; the text above only informs the user.
    Dlg_Enable(Window(), kAssign, typed_.key && Command() && !std::ranges::count(kReservedKeys, typed_));
  }

  void ShowKeys() {
    List_Clear(Window(), kKeys);
    for (size_t i = 0; i < keys_.size(); ++i) {
      if (keys_[i].command == Command())
        List_Add(Window(), kKeys, AccelMgr_GetCue(keys_[i]), static_cast<intptr_t>(i));
    }
    Dlg_Enable(Window(), kRemove, false);
    Dlg_SetText(Window(), kDescription, uikit::CmdMgr_GetQuickHelp(Command()).value_or(""));
    // Whether the typed key can be assigned also depends on the selected command, so this is
    // updated too.
    ShowTypedKey();
  }

  void ClearTypedKey(int focus) {
    typed_ = {};
    KeyField_SetKey(GetControl(kNewKey), typed_);
    Dlg_FocusControl(Window(), focus);
    ShowKeys();
  }

  // A reference, not a copy: changes reach the frame's settings at once.
  ZRACCEL& keys_ = GetFrameState().settings.keys;
  Keystroke typed_;
};

}  // namespace

std::unique_ptr<uikit::CZRPage> MakeKeyboardPage() {
  return std::make_unique<KeyboardPage>();
}

}  // namespace reader::shell
