// The toolkit's main window as the frame.
#pragma once

#include <QMainWindow>
#include <QMdiArea>

#include "platform/desk/frame.h"
#include "platform/desk/loop.h"
#include "platform/desk/menu.h"

namespace desk {

class FrameWindow : public QMainWindow {
 public:
  FrameWindow();

  QMdiArea* Client() const { return client_; }
  QRect AvailableArea() const { return centralWidget()->geometry(); }
  // Lays the bars out now, and tells the procedure when the area has changed.
  void UpdateArea();

  void SetMenu(const Menu& menu, MenuHooks hooks);
  Menu PreparedMenu() const;

  // Tells the children that lose and get the activation.
  void SetActiveChild(ZWND child);
  ZWND ActiveChild() const { return activeChild_; }

 protected:
  void closeEvent(QCloseEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void AddChildKeys();
  void NotifyAreaChange();
  void AddWindowList(QMenu* menu);

  QMdiArea* client_;
  QRect reportedArea_;
  Menu menu_;
  MenuHooks hooks_;
  ZWND activeChild_ = nullptr;
  Subscription clicks_;
};

// Of a child window. The toolkit's own path of a window would become its title.
constexpr char kFileProperty[] = "file";

// The own window inside a child frame; null for none.
ZWND GetChildWindow(const QMdiSubWindow* childFrame);

}  // namespace desk
