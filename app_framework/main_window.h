// The main window of a program that edits documents. It has a child window for each document, and implements
// the commands in the File and Window menus, the list of recent files, and opening files that are dropped or
// named on the command line.
#pragma once

#include <QMainWindow>
#include <memory>
#include <string>
#include <vector>

#include "app_framework/documents/document_base.h"
#include "app_framework/documents/recent_files.h"
#include "app_framework/menu_and_toolbar_commands.h"
#include "app_framework/program_startup.h"
#include "uikit/base/key.h"

class QMdiArea;
class QMdiSubWindow;
class QToolBar;

namespace app_framework {

class MainWindow : public QMainWindow {
 public:
  explicit MainWindow(const ProgramDescription& program);
  ~MainWindow() override;

  Commands& GetCommands() { return commands_; }
  const uikit::Key& GetSettings() const { return settings_; }
  const RecentFiles& GetRecentFiles() const { return recent_; }

  // These functions return null if no document has been opened. In this case, they have already told the user
  // why.
  DocumentBase* NewDocument() { return AddNewDocument(MakeDocument()); }
  // Opens a new document that has been prepared by a wizard.
  DocumentBase* AddNewDocument(std::unique_ptr<DocumentBase> document);
  // If the file is already open, its window is activated.
  DocumentBase* OpenDocumentFile(const std::string& path);
  // Tells the user why a file can't be opened. If several files have been dropped, a single message box
  // contains the errors of all of them.
  void ShowOpenError(const std::string& text, const std::string& caption = {});
  void OpenDroppedFiles(const std::vector<std::string>& paths);
  // Opens the files that are named on the command line. Writes a message to the error stream for each file
  // that can't be opened. Returns false if files were named, but none could be opened.
  bool OpenCommandLineFiles(const std::vector<std::string>& paths);

  // These functions return false if the user cancels or the file can't be written. The document then stays
  // open and modified.
  bool Save(DocumentBase& document);
  bool SaveAs(DocumentBase& document);
  // Before closing anything, asks whether to save the modified documents. Returns false, and closes nothing,
  // if the user cancels or a document can't be saved.
  bool CloseAllDocuments();
  // Asks whether to save the modified documents, but closes none of them, because another program may prevent
  // the desktop session from ending.
  bool CanEndSession();

  DocumentBase* GetActiveDocument() const;
  QWidget* GetActiveView() const;
  std::vector<QWidget*> GetViews() const;

  // Updates commands, menus and captions. This happens automatically after each user action.
  void Refresh();

 protected:
  virtual std::unique_ptr<DocumentBase> MakeDocument() = 0;
  // Creates the widget that the child window of this document contains. It is deleted before the document.
  virtual QWidget* MakeView(DocumentBase& document) = 0;
  // Called before a child window is displayed for the first time, so that it can be moved and resized. `area`
  // is the size of the area for child windows. `before` is the child window that has been active until now,
  // or null.
  virtual void PlaceChildWindow(QMdiSubWindow* /*child*/, QSize /*area*/, const QMdiSubWindow* /*before*/) {}
  // Called when a different document becomes active, and with null after the last one has been closed.
  virtual void OnActiveDocumentChanged(DocumentBase* /*document*/) {}
  // Called at the end of each `Refresh`.
  virtual void OnRefresh() {}
  // Called before the program ends. If the desktop session is ending, another program may still prevent that.
  virtual void OnClosing() {}
  // Returns the folder in which the dialogs Open and Save As start if the document has no file. If this is
  // empty, they start in the working directory.
  virtual std::string GetStartFolder() const { return {}; }

  // Sets the menus that are displayed while no document is open, and those for open documents. The commands
  // in these menus must have been added before.
  void SetMenus(const std::vector<MenuItem>& menusWithoutDocument,
                const std::vector<MenuItem>& menusWithDocument);
  QToolBar* AddToolBar(uint32_t titleId, const std::vector<MenuItem>& commands,
                       Qt::ToolBarArea area = Qt::TopToolBarArea);
  // Closes all open documents without asking whether to save them. Derived classes call this in their
  // destructor if the documents must be deleted before the members of the derived class.
  void DestroyDocuments();

  void closeEvent(QCloseEvent* event) override;

 private:
  class Child;

  void AddStandardCommands();
  void UpdateListedMenuItems(QMenu* menu);
  void OpenChosenFile();
  DocumentBase* ShowDocument(std::unique_ptr<DocumentBase> document);
  void ActivateChild(Child* child);
  Child* GetActiveChild() const;
  Child* FindChild(const std::string& path) const;
  // These functions ask whether to save changes. They return false if the documents must stay open.
  bool AskToSaveChanges(Child& child);
  bool AskToSaveAllChanges();
  // If another program has changed the document's file since it was last read or saved here, asks whether to
  // replace it.
  bool ConfirmOverwrite(DocumentBase& document, const std::string& path);
  bool SaveDocumentTo(DocumentBase& document, const std::string& path);
  // If the active child window is minimized, activates the topmost one that isn't.
  void LeaveMinimizedChild();
  void RemoveChild(Child* child);
  void ArrangeIcons();

  const ProgramDescription& program_;
  uikit::Key settings_;
  RecentFiles recent_;
  Commands commands_{this};
  QMdiArea* area_;
  std::vector<Child*> children_;  // in the order in which they were opened
  QList<QAction*> menusWithout_, menusWith_;
  DocumentBase* activeDocument_ = nullptr;  // the document that was last passed to `OnActiveDocumentChanged`
  QString caption_;  // the caption that was last set; Qt adds the title of a maximized child window to it
  int newDocuments_ = 0;
  // While a dropped file is being opened, points to the list that collects its errors; otherwise null.
  std::vector<std::string>* openErrors_ = nullptr;
};

}  // namespace app_framework
