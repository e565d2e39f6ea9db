#include "platform/desk/main_window/main_window.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLayout>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QPainter>
#include <QShortcut>

#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"
#include "platform/desk/main_window/popup_menu.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

// The area behind the child windows. Unlike Qt's own area, it always uses the colors of the current palette,
// even if the palette changes.
class ClientArea : public QMdiArea {
 public:
  explicit ClientArea(QWidget* parent) : QMdiArea(parent) {
    setFocusPolicy(Qt::NoFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  }

 protected:
  // Ctrl+Tab activates the next child window, unless the window that has the focus uses the Tab key itself.
  bool eventFilter(QObject* watched, QEvent* event) override {
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    const bool isTab = isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Tab;
    if (isTab && Wnd_Send(Wnd_GetFocus(), WM_GETDLGCODE, VK_TAB) & DLGC_WANTTAB) return false;
    return QMdiArea::eventFilter(watched, event);
  }

  void paintEvent(QPaintEvent* event) override { PaintBackground(viewport(), event->rect()); }
};

// Returns the entry for a child window in the menu's list of windows. This is the title of the window. If
// windows for other files have the same title, adds the name of the file in parentheses. If the names are the
// same too, adds the whole path instead.
QString GetListTitle(const QMdiSubWindow* shown, const QList<QMdiSubWindow*>& all) {
  const auto pathOf = [](const QMdiSubWindow* window) {
    const QWidget* child = Wnd_Widget(GetChildWindow(window));
    return child ? child->property(kFileProperty).toString() : QString();
  };
  const QString title = shown->windowTitle(), path = pathOf(shown), name = QFileInfo(path).fileName();
  QString file;
  for (const QMdiSubWindow* other : all) {
    if (other->windowTitle() != title || pathOf(other) == path) continue;
    if (file != path) file = QFileInfo(pathOf(other)).fileName() == name ? path : name;
  }
  return file.isEmpty() ? title : title + " (" + file + ')';
}

}  // namespace

void PaintBackground(QWidget* widget, const QRect& area) {
  constexpr float kShare = 0.07f;
  QColor tint = widget->palette().color(QPalette::WindowText);
  tint.setAlphaF(kShare);
  QPainter painter(widget);
  painter.fillRect(area, widget->palette().color(QPalette::Window));
  painter.fillRect(area, tint);
}

MainWindow::MainWindow() {
  setContextMenuPolicy(Qt::NoContextMenu);
  // On some desktops, Qt would display the menu bar outside the window. But a maximized child window needs
  // the menu bar for its buttons.
  menuBar()->setNativeMenuBar(false);
  // The central widget is invisible. Its only purpose is to determine how much space the bars leave. The
  // program places its windows over it.
  setCentralWidget(new QWidget(this));
  centralWidget()->setAttribute(Qt::WA_TransparentForMouseEvents);
  centralWidget()->installEventFilter(this);
  client_ = new ClientArea(this);
  connect(client_, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* childFrame) {
    // Qt reports null when another top-level window receives the focus. The child window remains active in
    // this case.
    if (const ZWND child = GetChildWindow(childFrame)) SetActiveChild(child);
  });
  AddChildWindowShortcuts();
  // Activates a child window when the user clicks inside it. Qt only does this if the click also sets the
  // focus, which isn't the case in custom windows.
  clicks_ = Loop_FilterMouse([this](ZWND target, uint32_t message, ZPOINT) {
    if (message != WM_LBUTTONDOWN && message != WM_RBUTTONDOWN && message != WM_MBUTTONDOWN) return false;
    for (QMdiSubWindow* childFrame : client_->subWindowList()) {
      if (childFrame->isAncestorOf(Wnd_Widget(target)) && GetChildWindow(childFrame) != activeChild_)
        Mdi_Activate(GetChildWindow(childFrame));
    }
    return false;
  });
  const ZRECT screen = Desk_WorkAreaAt(Desk_PointerPosition());
  resize(screen.Width() * 3 / 4, screen.Height() * 3 / 4);
}

// Adds the shortcuts that switch between child windows and close them. Qt already provides Ctrl+Tab.
void MainWindow::AddChildWindowShortcuts() {
  const auto add = [this](QKeyCombination key, void (*act)(ZWND frame)) {
    connect(new QShortcut(key, this), &QShortcut::activated, this, [=, this] { act(Wnd_FromWidget(this)); });
  };
  add(Qt::CTRL | Qt::Key_F4, [](ZWND frame) { Wnd_Post(Mdi_ActiveChild(frame), WM_CLOSE); });
  add(Qt::CTRL | Qt::Key_F6, Mdi_ActivateNext);
  add(Qt::CTRL | Qt::SHIFT | Qt::Key_F6, Mdi_ActivatePrevious);
}

void MainWindow::ArrangeBars() {
  layout()->activate();
  NotifyAreaChange();
}

void MainWindow::NotifyAreaChange() {
  const QRect before = std::exchange(reportedArea_, AvailableArea());
  if (before == AvailableArea()) return;
  if (before.isNull() || client_->geometry() == before) client_->setGeometry(AvailableArea());
  Wnd_Send(Wnd_FromWidget(this), WM_SIZE, 0, static_cast<intptr_t>(CombineWords(width(), height())));
}

void MainWindow::SetMenu(const Menu& menu, MenuHooks hooks) {
  menu_ = menu;
  hooks_ = std::move(hooks);
  const ZWND frame = Wnd_FromWidget(this);
  const auto context = std::make_shared<MenuContext>(
      MenuContext{hooks_, [frame](uint32_t id) { Wnd_Post(frame, WM_COMMAND, CombineWords(id, 0)); },
                  [this](QMenu* popup) { AddWindowList(popup); }});
  RemoveItems(menuBar());
  for (const MenuItem& item : menu) AddItem(menuBar(), item, context)->setIcon({});
  ArrangeBars();
}

Menu MainWindow::PreparedMenu() const {
  Menu menu = menu_;
  for (MenuItem& item : menu) {
    if (item.kind == MenuItem::kPopup) item.items = PrepareMenu(item.items, hooks_);
  }
  return menu;
}

void MainWindow::AddWindowList(QMenu* menu) {
  constexpr int kMaxWithMnemonic = 9, kMaxWidth = 480;
  int number = 0;
  const QList<QMdiSubWindow*> all = client_->subWindowList();
  for (const QMdiSubWindow* childFrame : all) {
    const ZWND child = GetChildWindow(childFrame);
    if (!child) continue;
    if (++number == 1) menu->addSeparator();
    QString title = menu->fontMetrics().elidedText(GetListTitle(childFrame, all), Qt::ElideMiddle, kMaxWidth);
    QAction* action = menu->addAction((number <= kMaxWithMnemonic ? "&" : "") + QString::number(number) +
                                      ' ' + title.replace("&", "&&"));
    action->setCheckable(child == activeChild_);
    action->setChecked(child == activeChild_);
    connect(action, &QAction::triggered, action, [child] {
      if (Mdi_State(child) == WindowState::kMinimized) Mdi_SetState(child, WindowState::kNormal);
      Mdi_Activate(child);
    });
  }
}

void MainWindow::SetActiveChild(ZWND child) {
  const ZWND before = std::exchange(activeChild_, child);
  if (before == child) return;
  for (const ZWND window : {before, child})
    Wnd_Send(window, WM_MDIACTIVATE, reinterpret_cast<uintptr_t>(before), reinterpret_cast<intptr_t>(child));
}

void MainWindow::closeEvent(QCloseEvent* event) {
  event->ignore();
  if (!Wnd_IgnoresInput(Wnd_FromWidget(this))) Wnd_Send(Wnd_FromWidget(this), WM_CLOSE);
}

bool MainWindow::eventFilter(QObject* watched, QEvent* event) {
  if (watched == centralWidget() && (event->type() == QEvent::Resize || event->type() == QEvent::Move))
    NotifyAreaChange();
  return QMainWindow::eventFilter(watched, event);
}

ZWND Mdi_CreateFrame(std::string_view className, std::string_view title, ZWNDPROC procedure) {
  if (!Desk_HasDisplay()) return nullptr;
  auto* window = new MainWindow;
  window->setWindowTitle(DisplayedTextToQt(title));
  window->ArrangeBars();
  const ZWND frame = Wnd_AttachProcedure(window, procedure, className);
  const WindowSpec spec{.className = className, .text = title, .style = 0, .kind = WindowKind::kTopLevel};
  if (Wnd_Send(frame, WM_CREATE, 0, reinterpret_cast<intptr_t>(&spec)) == -1) Wnd_Destroy(frame);
  return Wnd_Exists(frame) ? frame : nullptr;
}

ZRECT Mdi_AvailableArea(ZWND frame) {
  const auto* window = Wnd_GetWidgetAs<MainWindow>(frame);
  return window ? FromQt(window->AvailableArea()) : ZRECT{};
}

ZWND Mdi_ClientWindow(ZWND frame) {
  const auto* window = Wnd_GetWidgetAs<MainWindow>(frame);
  return window ? Wnd_FromWidget(window->GetMdiArea()) : nullptr;
}

void Menu_SetBar(ZWND frame, const Menu& menu, MenuHooks hooks) {
  if (auto* window = Wnd_GetWidgetAs<MainWindow>(frame)) window->SetMenu(menu, std::move(hooks));
}

Menu Menu_PreparedBar(ZWND frame) {
  const auto* window = Wnd_GetWidgetAs<MainWindow>(frame);
  return window ? window->PreparedMenu() : Menu();
}

}  // namespace desk
