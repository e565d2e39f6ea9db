// The commands of a program. Menus, toolbars, buttons and keyboard shortcuts refer to a command by its ID.
#pragma once

#include <QAction>
#include <QIcon>
#include <functional>
#include <map>
#include <vector>

class QMenu;

namespace app_framework {

// Commands that `MainWindow` implements.
enum StandardCommand : uint32_t {
  kSeparator = 0,
  kFileNew = 57600,
  kFileOpen,
  kFileClose,
  kFileSave,
  kFileSaveAs,
  kArrangeIcons = 57649,
  kCascade,
  kTile,
  kExit = 57665,
  kNextWindow = 57682,
  kPreviousWindow,
  // In a menu, each of these is replaced with a list of entries.
  kRecentFiles = 57616,
  kWindowList = 65280,
};

struct Command {
  uint32_t id = 0;  // also the ID of its text, which consists of a prompt, a tip and the menu text, separated
                    // by line breaks
  std::function<void()> run;
  std::function<bool()> enabled;  // null if the command is always enabled
  const char* keys = "";          // such as "Ctrl+Z; Alt+Backspace"; menus display the first one
  QIcon icon;
  std::function<bool()> checked;  // null if the command has no check mark
};

// A command. If `items` is not empty, this is a submenu, and `id` is the ID of its title.
struct MenuItem {
  MenuItem(uint32_t command) : id(command) {}
  MenuItem(uint32_t titleId, std::vector<MenuItem> items) : id(titleId), items(std::move(items)) {}

  uint32_t id;
  std::vector<MenuItem> items;
};

class Commands {
 public:
  // The keyboard shortcuts work in this window.
  explicit Commands(QWidget* window) : window_(window) {}

  // Replaces any existing command with the same ID. The object name of the returned action is this ID.
  QAction* Add(Command command);
  QAction* GetAction(uint32_t id) const { return entries_.at(id).action; }
  bool IsEnabled(uint32_t id) const;
  // Does nothing if the command is disabled.
  void Run(uint32_t id);
  // Updates which commands are enabled and checked. `MainWindow` calls this after each user action.
  void Update();
  // Sets a function that is called before each command, and before a document is closed.
  void SetPreCommandCallback(std::function<void()> callback) { beforeRun_ = std::move(callback); }
  void CallPreCommandCallback() const { beforeRun_(); }

  // Appends the items to a menu or toolbar.
  void AddItemsTo(QWidget* menuOrBar, const std::vector<MenuItem>& items) const;

 private:
  struct Entry {
    Command command;
    QAction* action = nullptr;
  };

  QWidget* window_;
  std::map<uint32_t, Entry> entries_;
  std::function<void()> beforeRun_ = [] {};
};

// These functions return an icon from the desktop theme or from the program's resources.
QIcon LoadThemeIcon(const char* name);
QIcon LoadResourceIcon(uint32_t pictureId);

}  // namespace app_framework
