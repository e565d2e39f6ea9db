/*
 * Connects child windows with their documents, and passes commands, desktop messages and file
 * requests on to them. The shared state is `children_`: a document counts as open while its window
 * is in this list. New and opened files both end in `ShowDocument`, which adds a window to the
 * list, and saving ends in `SaveDocumentTo`. `Refresh` derives the menus, captions and command
 * states from the list. It runs when the message loop is idle, and directly after a window has
 * been activated or removed by this code.
 */
#include "app_framework/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QLabel>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QPaintEvent>
#include <QStatusBar>
#include <QToolBar>
#include <QToolButton>
#include <cstdio>
#include <ranges>
#include <utility>

#include "app_framework/documents/file_reading_and_saving.h"
#include "app_framework/keyboard_mnemonics.h"
#include "app_framework/program_texts_and_help.h"
#include "app_framework/strings.enu.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/locale_resources.h"

namespace app_framework {
namespace {

using uikit::FastString;

constexpr char kListed[] = "listed";  // marks menu entries that are created again each time the menu opens

class Ground : public QMdiArea {
 protected:
  // Qt sends the paint events of a scroll area for its viewport, so the background must be painted
  // on that widget and not on the area itself.
  void paintEvent(QPaintEvent* event) override { desk::PaintBackground(viewport(), event->rect()); }
};

// Receives the desktop messages of the main window. For the last two, the result is the answer:
// nonzero if the window has closed, or if the session may end.
intptr_t Procedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t) {
  auto* frame = desk::Wnd_GetWidgetAs<MainWindow>(window);
  if (!frame) return 0;
  switch (message) {
    case desk::WM_DROPFILES:
      frame->OpenDroppedFiles(*reinterpret_cast<const std::vector<std::string>*>(wparam));
      return 0;
    case desk::WM_ACTIVATE:  // update the window, because files may have been added or removed while it was
                             // inactive
      desk::Loop_RequestIdleCall();
      return 0;
    case desk::WM_CLOSE:
      return frame->close();
    case desk::WM_QUERYENDSESSION:
      // While the loop is busy, the session end is refused without asking anything, because
      // `CanEndSession` is then not called.
      return !desk::Loop_IsBusy() && frame->CanEndSession();
    default:
      return 0;
  }
}

// The first nine entries get their digit as mnemonic: index 0 and "R&D" give "&1 R&&D", and index
// 9 gives "10 R&&D". The name is appended after `arg`, so a "%1" in a file name stays as it is.
QString Numbered(size_t index, std::string_view name) {
  constexpr size_t kDigits = 9;
  return QString(index < kDigits ? "&%1 " : "%1 ").arg(index + 1) +
         desk::DisplayedTextToQt(name).replace("&", "&&");
}

int Ask(QWidget* owner, const std::string& text, uint32_t buttons) {
  return desk::Dlg_MessageBox(desk::Wnd_FromWidget(owner), text, {}, buttons | desk::kIconWarning);
}

}  // namespace

// A child window that owns its document. Closing it deletes both, so pointers to either must not
// be kept after `RemoveChild`.
class MainWindow::Child : public QMdiSubWindow {
 public:
  Child(MainWindow* frame, std::unique_ptr<DocumentBase> document)
      : frame_(frame), document_(std::move(document)) {
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowIcon(frame->windowIcon());
    setFocusPolicy(Qt::ClickFocus);  // the Tab key must not stop at the window frame
    // The main window has its own shortcuts for these actions, such as Ctrl+F4. If two actions in
    // the same window had the same shortcut, Qt would consider it ambiguous and trigger neither.
    for (QAction* action : systemMenu()->actions()) action->setShortcuts(QList<QKeySequence>());
    // When the user minimizes this window, activate the next one. Otherwise, commands would still apply to
    // this document, although it is no longer visible.
    connect(this, &QMdiSubWindow::windowStateChanged, frame,
            [frame](Qt::WindowStates old, Qt::WindowStates now) {
              // True only when the window becomes minimized, not when another state changes while
              // it already is. The call is queued so that Qt can finish this state change before
              // another window is activated.
              if (now & ~old & Qt::WindowMinimized)
                QMetaObject::invokeMethod(frame, &MainWindow::LeaveMinimizedChild, Qt::QueuedConnection);
            });
  }
  // The view uses the document, but the base class would delete it only after `document_` has been
  // destroyed. It must therefore be deleted here.
  ~Child() override { delete widget(); }

  DocumentBase& GetDocument() const { return *document_; }

 protected:
  void closeEvent(QCloseEvent* event) override {
    // `CloseAllDocuments` asks about all documents first and then empties the list. A window that
    // is no longer in it closes without a second question.
    const bool isOpen = std::ranges::count(frame_->children_, this) > 0;
    if (isOpen && !frame_->AskToSaveChanges(*this)) return event->ignore();
    QMdiSubWindow::closeEvent(event);
    frame_->RemoveChild(this);
  }

 private:
  MainWindow* frame_;
  std::unique_ptr<DocumentBase> document_;
};

// `recent_` is constructed with `settings_`, so `settings_` must remain declared before it.
// Derived classes call `SetMenus` later; until then, the menu bar is empty.
MainWindow::MainWindow(const ProgramDescription& program)
    : program_(program),
      settings_(uikit::KeyRoot::kUser, program.key),
      recent_(settings_, program.maxRecentFiles),
      area_(new Ground) {
  area_->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  area_->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  setCentralWidget(area_);
  // This only requests an idle call. The handler that is set below then calls `Refresh`.
  connect(area_, &QMdiArea::subWindowActivated, this, [] { desk::Loop_RequestIdleCall(); });
  statusBar()->addWidget(new QLabel(Text(msg::kReady)), 1);
  AddStandardCommands();

  const ZWND window = desk::Wnd_AttachProcedure(this, Procedure);
  desk::Wnd_AcceptDroppedFiles(window, true);
  desk::Loop_SetMainWindow(window);
  desk::Loop_SetIdleHandler([this] { return Refresh(), false; });
}

MainWindow::~MainWindow() {
  // The idle handler refers to this object and calls virtual functions, so it must be removed
  // before anything is destroyed.
  desk::Loop_SetIdleHandler(nullptr);
  desk::Loop_SetMainWindow(nullptr);
  DestroyDocuments();
}

// Deleting a window sends no close event, so nothing is asked. The list is emptied first, so that
// code that runs during the deletion finds no open document. `activeDocument_` is reset without
// calling `OnActiveDocumentChanged`. A second call finds nothing to delete.
void MainWindow::DestroyDocuments() {
  children_.clear();
  activeDocument_ = nullptr;
  qDeleteAll(findChildren<QMdiSubWindow*>());
}

void MainWindow::AddStandardCommands() {
  // The functions below use the active child or document without checking for null. This works
  // because `Commands::Run` calls a command only if its condition is true.
  const auto any = [this] { return !children_.empty(); };
  const auto canSave = [this] { return GetActiveDocument() && GetActiveDocument()->CanSave(); };
  for (Command command : std::initializer_list<Command>{
           {kFileNew, [this] { NewDocument(); }, {}, "Ctrl+N", LoadThemeIcon("document-new")},
           {kFileOpen, [this] { OpenChosenFile(); }, {}, "Ctrl+O", LoadThemeIcon("document-open")},
           {kFileClose, [this] { GetActiveChild()->close(); }, any, "Ctrl+F4"},
           {kFileSave, [this] { Save(*GetActiveDocument()); }, canSave, "Ctrl+S",
            LoadThemeIcon("document-save")},
           {kFileSaveAs, [this] { SaveAs(*GetActiveDocument()); }, any},
           {kExit, [this] { close(); }},
           {kCascade, [this] { area_->cascadeSubWindows(); }, any},
           {kTile, [this] { area_->tileSubWindows(); }, any},
           {kArrangeIcons, [this] { ArrangeIcons(); }, any},
           {kNextWindow, [this] { area_->activateNextSubWindow(); }, any, "Ctrl+F6"},
           {kPreviousWindow, [this] { area_->activatePreviousSubWindow(); }, any, "Ctrl+Shift+F6"}})
    commands_.Add(std::move(command));
}

// --- Menus and bars ---

void MainWindow::SetMenus(const std::vector<MenuItem>& menusWithoutDocument,
                          const std::vector<MenuItem>& menusWithDocument) {
  for (const auto& [items, actions] :
       {std::pair(&menusWithoutDocument, &menusWithout_), std::pair(&menusWithDocument, &menusWith_)}) {
    // The menu bar is used to build each set of menus, one after the other. It must be empty at
    // this point, because all of its actions are then stored as the set.
    commands_.AddItemsTo(menuBar(), *items);
    *actions = menuBar()->actions();
    // This removes the actions from the bar but doesn't delete the menus, which are children of
    // the bar. `Refresh` can therefore add either set again.
    menuBar()->clear();
    AssignMnemonics(*actions);
  }
  // The search includes submenus, so the lists also work there.
  for (QMenu* menu : menuBar()->findChildren<QMenu*>())
    connect(menu, &QMenu::aboutToShow, this, [this, menu] { UpdateListedMenuItems(menu); });
  Refresh();
}

void MainWindow::UpdateListedMenuItems(QMenu* menu) {
  constexpr size_t kRecentCharacters = 48;
  commands_.Update();
  for (QAction* action : menu->actions()) {
    if (action->property(kListed).toBool()) delete action;
  }
  // At this point, the menu contains only its fixed entries. The listed ones are added later and
  // bring their own digits, so they take no letters away.
  AssignMnemonics(menu->actions());
  const QList<QAction*> fixed = menu->actions();
  for (qsizetype at = 0; at < fixed.size(); ++at) {
    // Inserts an entry before the fixed action that follows the placeholder, so several entries
    // stay in order: "Exit" after the placeholder gives 1, 2, 3, Exit. If the placeholder is last,
    // `value` returns null and Qt appends the entry.
    const auto add = [&](const QString& text) {
      auto* action = new QAction(text, menu);
      action->setProperty(kListed, true);
      menu->insertAction(fixed.value(at + 1), action);
      return action;
    };
    // The placeholder is a separator whose data is the ID of the list. It remains in the menu as
    // the line above the entries.
    if (fixed[at]->data() == kRecentFiles) {
      const std::vector<std::string> paths = recent_.List();
      if (paths.empty()) add(Text(msg::kRecentFile))->setEnabled(false);
      for (size_t i = 0; i < paths.size(); ++i) {
        QAction* action = add(Numbered(i, uikit::AbbreviateName(paths[i], kRecentCharacters, true)));
        action->setStatusTip(Text(kRecentFiles));
        connect(action, &QAction::triggered, this, [this, path = paths[i]] { OpenDocumentFile(path); });
      }
    } else if (fixed[at]->data() == kWindowList) {
      for (size_t i = 0; i < children_.size(); ++i) {
        QAction* action = add(Numbered(i, children_[i]->GetDocument().GetTitle()));
        action->setCheckable(true);
        action->setChecked(children_[i] == GetActiveChild());
        // The child is the context object of the connection, so Qt removes the connection when the
        // window is deleted, even if the menu still contains the entry.
        connect(action, &QAction::triggered, children_[i],
                [this, child = children_[i]] { ActivateChild(child); });
      }
    }
  }
}

QToolBar* MainWindow::AddToolBar(uint32_t titleId, const std::vector<MenuItem>& commands,
                                 Qt::ToolBarArea area) {
  constexpr QSize kIconSize(22, 22);
  auto* bar = new QToolBar(Text(titleId), this);
  bar->setIconSize(kIconSize);
  commands_.AddItemsTo(bar, commands);
  addToolBar(area, bar);
  // If a toolbar is too narrow for its commands, Qt displays an arrow. Replace Qt's own arrow, because it is
  // black even on a dark toolbar.
  const auto showMore = [bar](Qt::Orientation orientation) {
    if (auto* more = bar->findChild<QToolButton*>("qt_toolbar_ext_button"))
      more->setIcon(LoadThemeIcon(orientation == Qt::Vertical ? "arrow-down-double" : "arrow-right-double"));
  };
  // The signal is emitted only when the orientation changes, so the first icon is set by the
  // direct call below.
  connect(bar, &QToolBar::orientationChanged, bar, showMore);
  showMore(bar->orientation());
  return bar;
}

// Brings everything that depends on the open documents up to date. `activeDocument_` is replaced
// before `OnActiveDocumentChanged` is called, so a `Refresh` inside that function doesn't report
// the same document again.
void MainWindow::Refresh() {
  const Child* active = GetActiveChild();
  if (DocumentBase* document = GetActiveDocument(); std::exchange(activeDocument_, document) != document)
    OnActiveDocumentChanged(document);
  // This runs very often, so the bar is filled again only if it doesn't already contain the right
  // set.
  if (const QList<QAction*>& menus = active ? menusWith_ : menusWithout_; menuBar()->actions() != menus) {
    menuBar()->clear();
    menuBar()->addActions(menus);
  }
  // The titles must be set before the caption, which contains the title of the active window. For
  // example, "Editor" and "Notes" give "Editor - Notes", or just "Editor" if the window is
  // maximized.
  for (Child* child : children_)
    child->setWindowTitle(desk::DisplayedTextToQt(child->GetDocument().GetTitle()));
  QString caption = Text(program_.titleId);
  if (active && !active->isMaximized()) caption += " - " + active->windowTitle();
  if (std::exchange(caption_, caption) != caption) setWindowTitle(caption);
  commands_.Update();
  OnRefresh();
}

// --- Child windows ---

MainWindow::Child* MainWindow::GetActiveChild() const {
  // Returns null only if no document is open. Qt's current window can be null or one that has
  // already been removed from the list; in that case, the window that was opened last is used.
  if (children_.empty()) return nullptr;
  const auto found = std::ranges::find(children_, area_->currentSubWindow());
  return found != children_.end() ? *found : children_.back();
}

MainWindow::Child* MainWindow::FindChild(const std::string& path) const {
  for (Child* child : children_) {
    const std::string& own = child->GetDocument().GetPathName();
    // A document that has never been saved has an empty path and is not compared.
    if (!own.empty() && platform::ArePathsEquivalent(own, path)) return child;
  }
  return nullptr;
}

DocumentBase* MainWindow::GetActiveDocument() const {
  return children_.empty() ? nullptr : &GetActiveChild()->GetDocument();
}

QWidget* MainWindow::GetActiveView() const {
  return children_.empty() ? nullptr : GetActiveChild()->widget();
}

std::vector<QWidget*> MainWindow::GetViews() const {
  std::vector<QWidget*> views;
  for (const Child* child : children_) views.push_back(child->widget());
  return views;
}

DocumentBase* MainWindow::ShowDocument(std::unique_ptr<DocumentBase> document) {
  // This must be determined before the new window is in the list, because `GetActiveChild` could
  // otherwise return the new window itself.
  const Child* before = GetActiveChild();
  auto* child = new Child(this, std::move(document));
  child->setWidget(MakeView(child->GetDocument()));
  area_->addSubWindow(child);
  children_.push_back(child);
  // The size is that of the viewport without scroll bars, so the placement doesn't depend on
  // whether they are visible at the moment.
  PlaceChildWindow(child, area_->maximumViewportSize(), before);
  child->show();
  ActivateChild(child);
  child->widget()->setFocus();
  return &child->GetDocument();
}

// `Refresh` is called directly instead of waiting for the idle handler, so callers can rely on the
// menus and the active document when this returns.
void MainWindow::ActivateChild(Child* child) {
  if (child->isMinimized()) child->showNormal();
  area_->setActiveSubWindow(child);
  Refresh();
}

void MainWindow::LeaveMinimizedChild() {
  const Child* active = GetActiveChild();
  // This call was queued, so the user may have activated another window in the meantime.
  if (!active || !active->isMinimized()) return;
  // Qt lists the topmost window last, so the search starts at the end. If all windows are
  // minimized, nothing changes.
  for (QMdiSubWindow* child : area_->subWindowList(QMdiArea::StackingOrder) | std::views::reverse) {
    if (!child->isMinimized()) return area_->setActiveSubWindow(child);
  }
}

void MainWindow::RemoveChild(Child* child) {
  // The window still exists here, because Qt deletes it after the close event. It must leave the
  // list before `Refresh`, which would otherwise still treat its document as open.
  std::erase(children_, child);
  Refresh();
  // After this window is closed, Qt may activate a minimized one.
  QMetaObject::invokeMethod(this, &MainWindow::LeaveMinimizedChild, Qt::QueuedConnection);
}

// Places the minimized windows in rows from the bottom left. In an area of 500 x 400, three
// windows of 200 x 30 go to (0, 370), (200, 370) and, because 400 + 200 exceeds 500, (0, 340). A
// window that is wider than the area stays at the start of its row, because a new row begins only
// if `next.x()` is positive.
void MainWindow::ArrangeIcons() {
  const QSize room = area_->viewport()->size();
  QPoint next(0, room.height());
  for (Child* child : children_) {
    if (!child->isMinimized()) continue;
    if (next.x() > 0 && next.x() + child->width() > room.width()) next = {0, next.y() - child->height()};
    child->move(next.x(), next.y() - child->height());
    next.rx() += child->width();
  }
}

// --- Documents ---

DocumentBase* MainWindow::AddNewDocument(std::unique_ptr<DocumentBase> document) {
  // The number is used up even if `OnNewDocument` fails, so no two new documents get the same one
  // while the program runs.
  document->SetTitle(FastString(program_.documentNameId) + std::to_string(++newDocuments_));
  return document->OnNewDocument() ? ShowDocument(std::move(document)) : nullptr;
}

void MainWindow::OpenChosenFile() {
  // The extension starts with a period, which is skipped for the dialog.
  desk::FileDialog request{.title = FastString(msg::kOpenDocument),
                           .filters = uikit::ParseFileFilters(std::string(FastString(program_.fileTypeId)) +
                                                              FastString(msg::kAllFiles)),
                           .folder = GetStartFolder(),
                           .defaultExtension = program_.extension + 1};
  if (desk::Dlg_ChooseFileToOpen(desk::Wnd_FromWidget(this), &request)) OpenDocumentFile(request.path);
}

DocumentBase* MainWindow::OpenDocumentFile(const std::string& name) {
  std::string path;
  if (!platform::GetFullPath(name, &path) || !IsReadableFile(path)) {
    ShowOpenError(common::FormatPrintf(FastString(msg::kCannotOpenFile), {platform::GetFileName(name)}));
    return nullptr;
  }
  // An open document is not read again, so its unsaved changes are kept.
  if (Child* open = FindChild(path)) {
    ActivateChild(open);
    return &open->GetDocument();
  }
  const desk::WaitCursor waiting;
  std::unique_ptr<DocumentBase> document = MakeDocument();
  // Read the bytes before the document reads the file. If another program saves the file between these two
  // steps, the change is then detected when the document is saved.
  std::optional<std::string> stored = ReadWholeFile(path);
  // On failure, the document is discarded, and neither the recent files nor the open windows
  // change.
  if (!document->OnOpenDocument(path)) return nullptr;
  document->SetPathName(path);
  document->SetStoredBytes(std::move(stored));
  recent_.Add(path);
  return ShowDocument(std::move(document));
}

void MainWindow::OpenDroppedFiles(const std::vector<std::string>& paths) {
  desk::Dlg_HandleDroppedFiles(paths, [this](const std::string& path) {
    std::vector<std::string> complaints;
    // The previous pointer is restored afterwards, because files can be dropped again while a
    // dialog is open during the first drop. It must not keep pointing to `complaints`, which is
    // local.
    auto* const outer = std::exchange(openErrors_, &complaints);
    OpenDocumentFile(path);
    openErrors_ = outer;
    return complaints;
  });
}

// While dropped files are being opened, errors are collected. But if a dialog is open, the user must see the
// error immediately.
void MainWindow::ShowOpenError(const std::string& text, const std::string& caption) {
  if (openErrors_ && !QApplication::activeModalWidget())
    openErrors_->push_back(text);
  else
    desk::Dlg_MessageBox(desk::Wnd_FromWidget(this), text, caption, desk::kIconWarning);
}

bool MainWindow::OpenCommandLineFiles(const std::vector<std::string>& paths) {
  // The description is the part before the first "|": "Text (*.txt)|*.txt" gives "Text (*.txt)".
  const std::string types = FastString(program_.fileTypeId), type = types.substr(0, types.find('|'));
  for (const std::string& path : paths) {
    if (OpenDocumentFile(path)) continue;
    const QString reason = IsReadableFile(path) ? Text(msg::kCannotOpenFileAs, {path, type})
                                                : Text(msg::kCannotOpenFile, {path});
    std::fprintf(stderr, "%s: %s\n", program_.name, qUtf8Printable(reason));
  }
  return paths.empty() || !children_.empty();
}

bool MainWindow::Save(DocumentBase& document) {
  return document.NeedsName() ? SaveAs(document) : SaveDocumentTo(document, document.GetPathName());
}

bool MainWindow::SaveAs(DocumentBase& document) {
  desk::FileDialog request{.title = FastString(msg::kSaveDocumentAs),
                           .filters = uikit::ParseFileFilters(FastString(program_.fileTypeId)),
                           .folder = GetStartFolder(),
                           .path = document.GetPathName(),
                           .defaultExtension = program_.extension + 1};
  if (request.path.empty())
    request.path =
        desk::DisplayedTextToQt(document.GetTitle()).replace('/', '_').replace('\\', '_').toStdString() +
        program_.extension;
  if (!desk::Dlg_ChooseFileToSave(desk::Wnd_FromWidget(this), &request)) return false;

  std::string path = request.path;
  // Without the program's extension, a file such as "law.2025" could not be opened again.
  if (!HasExtension(path, program_.extension)) {
    // The dialog only knew the name without the extension, so the question about replacing a file
    // must be asked for the new name.
    path += program_.extension;
    if (IsReadableFile(path) &&
        Ask(this, common::FormatPrintf(FastString(msg::kReplaceExistingFile), {platform::GetFileName(path)}),
            desk::kBoxYesNo) != desk::kIdYes)
      return false;
  }
  // Two windows with the same path would overwrite each other's changes, and `FindChild` could
  // only find one of them.
  if (const Child* other = FindChild(path); other && &other->GetDocument() != &document) {
    Ask(this, common::FormatPrintf(FastString(msg::kFileIsOpenInWindow), {platform::GetFileName(path)}),
        desk::kBoxOk);
    return false;
  }
  return SaveDocumentTo(document, path);
}

bool MainWindow::ConfirmOverwrite(DocumentBase& document, const std::string& path) {
  if (path != document.GetPathName()) return true;  // the file dialog has already asked
  // Check again after each answer, because the file may have been saved again while the question was
  // displayed.
  while (std::optional<std::string> found = ReadWholeFile(path)) {
    // If the stored bytes are "A" and the file now contains "B", the user is asked. After Yes, "B"
    // is stored, and the loop ends if the file still contains "B", but asks again if it is now
    // "C". If the file can't be read, there is nothing to compare and saving continues.
    if (found == document.GetStoredBytes()) break;
    if (Ask(this, common::FormatPrintf(FastString(msg::kReplaceChangedFile), {path}),
            desk::kBoxYesNo | desk::kDefaultSecond) != desk::kIdYes)
      return false;
    document.SetStoredBytes(std::move(found));
  }
  return true;
}

bool MainWindow::SaveDocumentTo(DocumentBase& document, const std::string& path) {
  // If this fails, the document keeps its path and remains modified.
  if (!ConfirmOverwrite(document, path) || !document.OnSaveDocument(path)) return false;
  document.SetPathName(path);
  // The file is read back, so that `ConfirmOverwrite` compares with what was really written.
  document.SetStoredBytes(ReadWholeFile(path));
  document.SetModifiedFlag(false);
  recent_.Add(path);
  return true;
}

bool MainWindow::AskToSaveChanges(Child& child) {
  // The callback comes before the check, so any change it makes to the document is included.
  commands_.CallPreCommandCallback();
  DocumentBase& document = child.GetDocument();
  if (!document.IsModified()) return true;
  ActivateChild(&child);
  const common::Insert title[] = {document.GetTitle()};
  const int answer =
      Ask(this, common::FormatText(FastString(msg::kSaveChangesTo), title), desk::kBoxYesNoCancel);
  // Yes counts only if saving succeeds. Cancelling the Save As dialog therefore also keeps the
  // document open.
  return answer == desk::kIdNo || (answer == desk::kIdYes && Save(document));
}

bool MainWindow::AskToSaveAllChanges() {
  // Stops at the first document that must stay open. Those saved before it remain saved.
  return std::ranges::all_of(children_, [this](Child* child) { return AskToSaveChanges(*child); });
}

bool MainWindow::CanEndSession() {
  if (!AskToSaveAllChanges()) return false;
  // The windows stay open, so `OnClosing` may be called again later by `closeEvent`.
  OnClosing();
  return true;
}

bool MainWindow::CloseAllDocuments() {
  if (!AskToSaveAllChanges()) return false;
  // Emptying the list first prevents a second question for documents whose changes the user has
  // discarded. It also lets `RemoveChild` change `children_` during this loop.
  for (Child* child : std::exchange(children_, {})) child->close();
  return true;
}

void MainWindow::closeEvent(QCloseEvent* event) {
  if (!CloseAllDocuments()) return event->ignore();
  OnClosing();
  desk::Loop_Quit();
}

}  // namespace app_framework
