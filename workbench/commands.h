// The commands of a program, by number, for menus, tool bars, buttons and keys alike.
#pragma once

#include <QAction>
#include <QIcon>
#include <functional>
#include <map>
#include <vector>

class QMenu;

namespace workbench {

// Those that `MainWindow` has.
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
  // In a menu these stand for several entries.
  kRecentFiles = 57616,
  kWindowList = 65280,
};

struct Command {
  uint32_t id = 0;  // also that of its text: "prompt\ntip\nmenu text"
  std::function<void()> run;
  std::function<bool()> enabled;  // none: always
  const char* keys = "";          // "Ctrl+Z; Alt+Backspace"; a menu shows the first
  QIcon icon;
  std::function<bool()> checked;  // none: it has no mark
};

// A command, or with `items` a menu and the text of its title.
struct MenuItem {
  MenuItem(uint32_t command) : id(command) {}
  MenuItem(uint32_t titleId, std::vector<MenuItem> items) : id(titleId), items(std::move(items)) {}

  uint32_t id;
  std::vector<MenuItem> items;
};

class Commands {
 public:
  // The keys work in this window.
  explicit Commands(QWidget* window) : window_(window) {}

  // It takes the place of one with the same number. The action's object name is the number.
  QAction* Add(Command command);
  QAction* GetAction(uint32_t id) const { return entries_.at(id).action; }
  bool IsEnabled(uint32_t id) const;
  // Nothing happens while its rule forbids it.
  void Run(uint32_t id);
  // Asks every rule. `MainWindow` does so whenever the user has done something.
  void Update();
  // It is called ahead of every command, and before a document closes.
  void SetBeforeRun(std::function<void()> prepare) { beforeRun_ = std::move(prepare); }
  void CallBeforeRun() const { beforeRun_(); }

  // Appends to a menu or a tool bar.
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

// A picture of the desktop's theme, or of the program's resources.
QIcon ThemeIcon(const char* name);
QIcon ResourceIcon(uint32_t pictureId);

}  // namespace workbench
