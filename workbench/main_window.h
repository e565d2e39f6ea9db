// The main window of a program that keeps documents: a child window for each, the File and Window commands,
// recent files, and files that are dropped or named at the start.
#pragma once

#include <QMainWindow>
#include <memory>
#include <string>
#include <vector>

#include "uikit/base/key.h"
#include "workbench/commands.h"
#include "workbench/documents/document.h"
#include "workbench/documents/recent_files.h"
#include "workbench/program.h"

class QMdiArea;
class QMdiSubWindow;
class QToolBar;

namespace workbench {

class MainWindow : public QMainWindow {
 public:
  explicit MainWindow(const Program& program);
  ~MainWindow() override;

  Commands& GetCommands() { return commands_; }
  const uikit::Key& GetSettings() const { return settings_; }
  const RecentFiles& GetRecentFiles() const { return recent_; }

  // These answer null when there is none, and the user has been told why.
  Document* NewDocument() { return AddNewDocument(MakeDocument()); }
  // For one that a wizard has prepared.
  Document* AddNewDocument(std::unique_ptr<Document> document);
  // A file that is open already comes to the front.
  Document* OpenDocumentFile(const std::string& path);
  // Tells the user what is wrong with a file that is being opened. For files that were dropped together, all
  // comes in one box.
  void ShowOpenError(const std::string& text, const std::string& caption = {});
  void OpenDroppedFiles(const std::vector<std::string>& paths);
  // Each is one file. False, with a line for each on the error stream, when there are some and none opens.
  bool OpenArguments(const std::vector<std::string>& paths);

  // False when the user cancels or the file can't be written; the document then stays open and modified.
  bool Save(Document& document);
  bool SaveAs(Document& document);
  // Asks about all that are modified before it closes any.
  bool CloseAllDocuments();
  // Asks the same, but all stays open, since another program may keep the desktop's session.
  bool CanEndSession();

  Document* GetActiveDocument() const;
  QWidget* GetActiveView() const;
  std::vector<QWidget*> GetViews() const;

  // Brings commands, menus and captions up to date. It happens by itself whenever the user has done
  // something.
  void Refresh();

 protected:
  virtual std::unique_ptr<Document> MakeDocument() = 0;
  // The inside of its child window. It is deleted before the document.
  virtual QWidget* MakeView(Document& document) = 0;
  // The child is about to show for the first time, in the area of the given size. `before` is the one that
  // was active, or null.
  virtual void PlaceChild(QMdiSubWindow* /*child*/, QSize /*area*/, const QMdiSubWindow* /*before*/) {}
  // With null when the last one has been closed.
  virtual void OnActiveDocumentChanged(Document* /*document*/) {}
  // At the end of every `Refresh`.
  virtual void OnRefresh() {}
  // The program ends, unless another one keeps the desktop's session.
  virtual void OnClosing() {}
  // Where Open and Save As start for a document without a file; empty: the working folder.
  virtual std::string GetStartFolder() const { return {}; }

  // The menu bar while no document is open, and while one is. Their commands must have been added.
  void SetMenus(const std::vector<MenuItem>& menusWithoutDocument,
                const std::vector<MenuItem>& menusWithDocument);
  QToolBar* AddToolBar(uint32_t titleId, const std::vector<MenuItem>& commands,
                       Qt::ToolBarArea area = Qt::TopToolBarArea);
  // For a destructor that must outlive the documents. Nothing is asked.
  void DestroyDocuments();

  void closeEvent(QCloseEvent* event) override;

 private:
  class Child;

  void AddStandardCommands();
  void FillLists(QMenu* menu);
  void OpenChosenFile();
  Document* ShowDocument(std::unique_ptr<Document> document);
  void ActivateChild(Child* child);
  Child* GetActiveChild() const;
  Child* FindChild(const std::string& path) const;
  // Each answers whether the user lets it close.
  bool SaveModified(Child& child);
  bool SaveAllModified();
  // Asks when another program has saved the document's file since it was read or saved here.
  bool ConfirmReplace(Document& document, const std::string& path);
  bool SaveTo(Document& document, const std::string& path);
  void RemoveChild(Child* child);
  void ArrangeIcons();

  const Program& program_;
  uikit::Key settings_;
  RecentFiles recent_;
  Commands commands_{this};
  QMdiArea* area_;
  std::vector<Child*> children_;  // in the order of their opening
  QList<QAction*> menusWithout_, menusWith_;
  Document* activeDocument_ = nullptr;  // as `OnActiveDocumentChanged` was told
  QString caption_;                     // as it was set; the toolkit adds a maximized child's
  int newDocuments_ = 0;
  std::vector<std::string>* openErrors_ = nullptr;  // about a dropped file, while it is opened
};

}  // namespace workbench
