/*
 * Implements the folder browser as a dialog around a tree of the file system. BrowseDialog
 * registers the tree as a widget class, so that the dialog resource can create it, and runs the
 * dialog. UpdateData then passes the path in both directions: it opens the starting folder in the
 * tree, and stores the selected folder in the caller's string.
 */
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QTreeView>

#include "platform/desk/dialog_widgets.h"
#include "uikit/dialog/common_dialogs.h"

namespace uikit {
namespace {

constexpr int kFolders = 260;

// Never destroyed, because the thread of a QFileSystemModel uses the icon provider until the model is
// destroyed.
QFileIconProvider& Icons() {
  static auto* const icons = new QFileIconProvider;
  return *icons;
}

class FolderTree : public QTreeView {
 public:
  explicit FolderTree(QWidget* parent) : QTreeView(parent), model_(new QFileSystemModel(this)) {
    model_->setIconProvider(&Icons());
    model_->setFilter(QDir::AllDirs | QDir::NoDotAndDotDot);
    model_->setRootPath(QDir::rootPath());
    setModel(model_);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    for (int column = 1; column < model_->columnCount(); ++column) hideColumn(column);
    // Folders are read in the background. When new ones are inserted, the initially selected folder can be
    // pushed out of view, so the tree scrolls back to it.
    connect(model_, &QFileSystemModel::layoutChanged, this, [this] { KeepInView(); });
    connect(model_, &QFileSystemModel::directoryLoaded, this, [this](const QString& folder) {
      // Loading the folders above the selection keeps the start folder in view. If another branch
      // is loaded, such as /usr while /home/a is selected, the tree stops scrolling back, so it
      // doesn't jump away from what the user is looking at.
      if (!Path().startsWith(folder)) start_.clear();
      KeepInView();
    });
  }

  void Open(const QString& path) {
    // absolutePath() also removes a trailing slash, so "/a/b/" becomes "/a/b". KeepInView() needs
    // this form, because it compares the string with the path from the model.
    start_ = !path.isEmpty() && QFileInfo(path).isDir() ? QDir(path).absolutePath() : QDir::homePath();
    const QModelIndex folder = model_->index(start_);
    setCurrentIndex(folder);
    for (QModelIndex above = folder; above.isValid(); above = above.parent()) expand(above);
  }

  QString Path() const { return model_->filePath(currentIndex()); }

 private:
  void KeepInView() {
    if (Path() == start_) scrollTo(currentIndex(), PositionAtCenter);
  }

  QFileSystemModel* model_;
  QString start_;
};

class CBrowseDlg : public CZRDialog {
 public:
  CBrowseDlg(ZWND parent, uint32_t number, std::string* path) : CZRDialog(number, parent), path_(path) {}

 protected:
  bool UpdateData(bool save) override {
    auto* tree = desk::Dlg_GetControlAs<FolderTree>(Window(), kFolders);
    if (!tree) return true;
    if (!save) {
      tree->Open(QString::fromStdString(*path_));
    } else if (!tree->Path().isEmpty()) {
      *path_ = tree->Path().toStdString();
    }
    return true;
  }

 private:
  std::string* path_;
};

}  // namespace

bool BrowseDialog(ZWND parent, uint32_t dialogId, std::string* path, bool* isDrive) {
  // Must come before DoModal(), which creates the controls. The tree belongs to its parent widget,
  // which deletes it.
  desk::Wnd_RegisterWidgetClass("Brixa Folders",
                                [](QWidget* within, uint32_t) { return new FolderTree(within); });
  if (CBrowseDlg(parent, dialogId, path).DoModal() != desk::kIdOk) return false;
  if (isDrive) *isDrive = *path == "/";
  return true;
}

}  // namespace uikit
