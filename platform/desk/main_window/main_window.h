// The main window of a program: a Qt window with a menu bar, a status bar and an area for child windows.
#pragma once

#include <QMainWindow>
#include <QMdiArea>

#include "platform/desk/loop.h"
#include "platform/desk/main_window.h"
#include "platform/desk/menu.h"

namespace desk {

class MainWindow : public QMainWindow {
 public:
  MainWindow();

  QMdiArea* GetMdiArea() const { return client_; }
  QRect AvailableArea() const { return centralWidget()->geometry(); }
  // Arranges the menu bar and the status bar immediately. Sends WM_SIZE if this changes the area between
  // them.
  void ArrangeBars();

  void SetMenu(const Menu& menu, MenuHooks hooks);
  Menu PreparedMenu() const;

  // Sets the active child window. Sends WM_MDIACTIVATE to `child` and to the child window that was active
  // before.
  void SetActiveChild(ZWND child);
  ZWND ActiveChild() const { return activeChild_; }

 protected:
  void closeEvent(QCloseEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void AddChildWindowShortcuts();
  void NotifyAreaChange();
  void AddWindowList(QMenu* menu);

  QMdiArea* client_;
  QRect reportedArea_;
  Menu menu_;
  MenuHooks hooks_;
  ZWND activeChild_ = nullptr;
  Subscription clicks_;
};

// The name of the property that contains the path of a child window's file. Qt's own property for the path
// isn't used, because it would also change the title of the window.
constexpr char kFileProperty[] = "file";

// Returns the custom window that the frame of a child window contains; null if there is none.
ZWND GetChildWindow(const QMdiSubWindow* childFrame);

}  // namespace desk
