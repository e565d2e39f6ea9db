/*
 * Keeps one `QAction` for each command ID, which menus, toolbars and shortcuts share, so a change
 * of state appears in all of them. Triggering it leads to `Run`, which executes the command and
 * then updates all states. A command must be added before its ID is used elsewhere, because
 * looking up an unknown ID throws an exception.
 */
#include "app_framework/menu_and_toolbar_commands.h"

#include <QMenu>

#include "app_framework/program_texts_and_help.h"
#include "platform/desk/picture.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/resources.h"
#include "uikit/base/locale_resources.h"

namespace app_framework {

QAction* Commands::Add(Command command) {
  const uint32_t number = command.id;
  Entry& entry = entries_[number];
  if (!entry.action) {
    entry.action = new QAction(window_);
    window_->addAction(entry.action);
    // The connection captures the ID and not the command, so it also works after the command has
    // been replaced.
    QObject::connect(entry.action, &QAction::triggered, [this, number] { Run(number); });
  }
  QAction* action = entry.action;
  // "Saves the file\nSave\n&Save" gives the prompt, the tip and the menu text. Without a third
  // part, the tip is also the menu text.
  const QStringList texts = Text(number).split('\n');
  action->setObjectName(QString::number(number));
  action->setStatusTip(texts.value(0));
  action->setToolTip(texts.value(1));
  action->setText(texts.value(2, texts.value(1)));
  action->setIcon(command.icon);
  action->setCheckable(command.checked != nullptr);
  action->setShortcuts(*command.keys ? QKeySequence::listFromString(command.keys) : QList<QKeySequence>());
  entry.command = std::move(command);
  return action;
}

bool Commands::IsEnabled(uint32_t id) const {
  const Command& command = entries_.at(id).command;
  return !command.enabled || command.enabled();
}

void Commands::Run(uint32_t id) {
  CallPreCommandCallback();
  // The condition is evaluated again, because the callback may have changed it since the last
  // `Update`.
  if (IsEnabled(id)) entries_.at(id).command.run();
  Update();
}

void Commands::Update() {
  for (const auto& [number, entry] : entries_) {
    entry.action->setEnabled(IsEnabled(number));
    if (entry.command.checked) entry.action->setChecked(entry.command.checked());
  }
}

void Commands::AddItemsTo(QWidget* menuOrBar, const std::vector<MenuItem>& items) const {
  for (const MenuItem& item : items) {
    if (!item.items.empty()) {
      auto* menu = new QMenu(Text(item.id), menuOrBar);
      AddItemsTo(menu, item.items);
      menuOrBar->addAction(menu->menuAction());
    } else if (item.id == kSeparator || item.id == kRecentFiles || item.id == kWindowList) {
      auto* separator = new QAction(menuOrBar);
      separator->setSeparator(true);
      // The ID lets `MainWindow` find the place where it inserts a list.
      separator->setData(item.id);
      menuOrBar->addAction(separator);
    } else {
      menuOrBar->addAction(GetAction(item.id));
    }
  }
}

QIcon LoadThemeIcon(const char* name) {
  return desk::ToIcon(desk::Picture::FromTheme(name));
}

QIcon LoadResourceIcon(uint32_t pictureId) {
  return desk::ToIcon(desk::Res_Picture(uikit::g_hinstResource->GetHandle(), pictureId));
}

}  // namespace app_framework
