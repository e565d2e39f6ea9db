// The dialogs in which the user chooses files. They are based on Qt's own file dialog, because other controls
// can't be added to the desktop's file dialog.
#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMimeDatabase>
#include <QPushButton>
#include <QRegularExpression>
#include <QShortcut>
#include <QStandardPaths>
#include <QTreeView>

#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/dialogs/current_ui_language.h"
#include "platform/desk/dialogs/qt_dialog_base.h"

namespace desk {
namespace {

QStringList GetPatterns(const FileDialogFilter& filter) {
  QStringList patterns =
      DisplayedTextToQt(filter.patterns).toLower().remove(' ').split(';', Qt::SkipEmptyParts);
  for (QString& pattern : patterns) {
    if (pattern == "*.*") pattern = "*";
  }
  return patterns.isEmpty() ? QStringList("*") : patterns;
}

// Returns a file type in the form that Qt expects. The patterns are in parentheses at the end, and Qt
// displays only the text before them. The first pattern, "/", doesn't match any file. It prevents Qt from
// changing the extension of the file name when the user selects another type, because Qt would replace
// anything that follows a period.
QString NameFilter(const FileDialogFilter& filter) {
  QString name = DisplayedTextToQt(filter.name);
  if (const qsizetype shown = name.lastIndexOf("(*"); shown >= 0 && name.endsWith(')')) name.truncate(shown);
  const QString patterns = GetPatterns(filter).join(' ');
  return name.trimmed() + " (" + patterns + ") (/ " + patterns + ')';
}

// Returns the extension of a file name. "Act 1.1.2027" and "vol. 2" have none, because an extension starts
// with a letter.
QString GetExtension(const QString& name) {
  static const QRegularExpression extension("\\.([A-Za-z][A-Za-z0-9]*)$");
  return extension.match(name).captured(1);
}

// Determines the icon and the type of a file only from its name. Otherwise, Qt would read each file to find
// out its type, which takes a long time if the file is on a network, and never ends in /proc.
class NameBasedIconProvider : public QFileIconProvider {
 public:
  QIcon icon(const QFileInfo& file) const override {
    if (!file.isFile()) return QFileIconProvider::icon(file);
    return QIcon::fromTheme(GetMimeType(file).iconName(), QFileIconProvider::icon(File));
  }
  QString type(const QFileInfo& file) const override {
    return file.isFile() ? GetMimeType(file).comment() : QFileIconProvider::type(file);
  }

 private:
  static QMimeType GetMimeType(const QFileInfo& file) {
    return QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
  }
};

class FileWindow : public QFileDialog {
 public:
  FileWindow(QWidget* parent, FileDialog* request, AcceptMode mode) : QFileDialog(parent), request_(request) {
    setOption(DontUseNativeDialog);
    // All dialogs share this object. It is never deleted, because a background thread may still use it while
    // a dialog is being destroyed.
    static auto* const kinds = new NameBasedIconProvider;
    setIconProvider(kinds);
    setOption(DontConfirmOverwrite, !request->askToOverwrite);
    setAcceptMode(mode);
    setFileMode(mode == AcceptSave || !request->mustExist ? AnyFile
                : request->allowMultiple                  ? ExistingFiles
                                                          : ExistingFile);
    if (!request->title.empty()) setWindowTitle(DisplayedTextToQt(request->title));
    if (!request->okText.empty()) setLabelText(Accept, ToQt(request->okText));
    setLabelText(FileType, !request->typeLabel.empty() ? ToQt(request->typeLabel)
                           : IsToolkitGerman()         ? "Dateityp:"
                                                       : "File type:");
    SetUpTypes();
    SetUpFolder();
    SetUpButtons();
    SetUpSizes();
    if (fileMode() == ExistingFiles) DeselectFoldersAmongFiles();
    if (auto* name = findChild<QWidget*>("fileNameEdit")) name->installEventFilter(this);
    // A user who only wants to choose a file must not delete or move files and folders by accident. So the
    // Delete key and dragging with the mouse are disabled.
    for (QShortcut* shortcut : findChildren<QShortcut*>())
      if (shortcut->key() == QKeySequence(Qt::Key_Delete)) delete shortcut;
    for (const char* files : {"listView", "treeView"}) {
      if (auto* view = findChild<QAbstractItemView*>(files))
        view->setDragDropMode(QAbstractItemView::NoDragDrop);
    }
    if (request->extraDialog) AddExtraDialog();
  }

  // Qt doesn't add a missing extension to names such as "Act 1.1.2027", so this function does. It also clears
  // the selection if the user has typed a path. While the user types, Qt selects the folders on this path,
  // and it would now open the selected folder and ignore the path.
  void accept() override {
    auto* name = findChild<QLineEdit*>("fileNameEdit");
    if (auto* files = findChild<QTreeView*>("treeView"); files && name && name->text().contains('/'))
      files->clearSelection();
    if (const QString missing = GetMissingExtension(); !missing.isEmpty())
      name->setText(name->text() + missing);
    QFileDialog::accept();
  }

  void done(int result) override {
    if (result == Accepted) {
      const std::string before = request_->path;
      request_->paths.clear();
      for (const QString& file : selectedFiles()) request_->paths.push_back(file.toStdString());
      if (request_->paths.empty()) return;
      // If the user hasn't changed the name, the old path is kept, because Qt damages names that aren't valid
      // UTF-8.
      if (selectedFiles().first() != DisplayedTextToQt(before)) request_->path = request_->paths.front();
      if (Wnd_Send(extra_, WM_COMMAND, MakeCommandParam(kIdOk, kClicked))) {
        request_->path = before;
        return;
      }
      LastFolder() = QFileInfo(selectedFiles().first()).path();
    }
    // The list of suggested names must be closed. Otherwise, it would remain on the screen after the dialog,
    // and receive the next key.
    if (QWidget* names = QApplication::activePopupWidget()) names->hide();
    QFileDialog::done(result);
  }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() == Qt::Key_F1 && request_->onHelp) return request_->onHelp(Wnd_FromWidget(this));
    QFileDialog::keyPressEvent(event);
  }

  // The text field for the file name doesn't pass any keys on to the dialog, so F1 is handled here.
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_F1)
      return QFileDialog::eventFilter(watched, event);
    keyPressEvent(static_cast<QKeyEvent*>(event));
    return true;
  }

 private:
  // Returns what must be added to the name that the user typed to get a file name: an extension such as
  // ".tav", or nothing.
  QString GetMissingExtension() const {
    const auto* name = findChild<QLineEdit*>("fileNameEdit");
    const QStringList files = selectedFiles();
    const bool isOne = name && files.size() == 1 && !name->text().contains('"');
    if (!isOne || extension_.isEmpty() || !GetExtension(files.first()).isEmpty()) return {};
    const QFileInfo file(files.first());
    if (acceptMode() == AcceptSave ? file.isDir() : file.exists()) return {};
    return name->text().endsWith('.') ? extension_ : '.' + extension_;
  }

  // Qt disables the OK button if the typed name is not in the list. This function enables the button again if
  // the name is only missing its extension.
  void EnableForCompleteName() {
    const QStringList files = selectedFiles();
    if (acceptMode() != AcceptOpen || files.size() != 1 ||
        !QFileInfo(files.first() + GetMissingExtension()).isFile())
      return;
    for (QAbstractButton* button : findChild<QDialogButtonBox*>()->buttons())
      if (Wnd_GetId(Wnd_FromWidget(button)) == kIdOk) button->setEnabled(true);
  }

  // Returns the folder in which the user last chose a file, in any file dialog. The next file is often in the
  // same folder.
  static QString& LastFolder() {
    static auto* folder = new QString;
    return *folder;
  }

  void SetUpTypes() {
    QStringList filters;
    for (const FileDialogFilter& filter : request_->filters) filters << NameFilter(filter);
    if (request_->filter < 0 || request_->filter >= filters.size()) request_->filter = 0;
    if (!filters.isEmpty()) {
      setOption(HideNameFilterDetails);
      setNameFilters(filters);
      selectNameFilter(filters[request_->filter]);
    }
    SetExtension();
    auto* types = findChild<QComboBox*>("fileTypeCombo");
    if (!types) return;
    Wnd_SetId(Wnd_FromWidget(types), kIdFileType);
    // Without this, the label would display the "&" that marks its shortcut key.
    if (auto* label = findChild<QLabel*>("fileTypeLabel")) label->setBuddy(types);
    connect(types, &QComboBox::currentIndexChanged, this, [this](int index) {
      if (index < 0) return;
      request_->filter = index;
      SetExtension();
      Wnd_Send(extra_, WM_COMMAND, MakeCommandParam(kIdFileType, kSelectionChanged));
    });
    connect(types, &QComboBox::activated, this, [this] { ReplaceExtension(); });
    connect(findChild<QLineEdit*>("fileNameEdit"), &QLineEdit::textChanged, this,
            [this] { EnableForCompleteName(); });
  }

  // Returns the first extension of the selected file type; an empty string if it contains wildcards, as in
  // "*.*".
  QString GetTypeExtension() const {
    if (request_->filter >= std::ssize(request_->filters)) return {};
    const QString pattern = GetPatterns(request_->filters[request_->filter]).first();
    const bool isPlain = pattern.startsWith("*.") && pattern.count('*') == 1 && !pattern.contains('?');
    return isPlain ? pattern.mid(2) : QString();
  }

  void SetExtension() {
    extension_ = request_->defaultExtension.empty() ? QString() : GetTypeExtension();
    if (extension_.isEmpty()) extension_ = ToQt(request_->defaultExtension);
  }

  void ReplaceExtension() {
    auto* name = findChild<QLineEdit*>("fileNameEdit");
    const QString wanted = GetTypeExtension(), given = name ? GetExtension(name->text()) : QString();
    if (acceptMode() != AcceptSave || wanted.isEmpty() || given.isEmpty()) return;
    if (given.compare(wanted, Qt::CaseInsensitive) != 0)
      name->setText(name->text().chopped(given.size()) + wanted);
  }

  void SetUpFolder() {
    QList<QUrl> places = {QUrl::fromLocalFile(QDir::homePath())};
    for (const auto kind : {QStandardPaths::DocumentsLocation, QStandardPaths::DownloadLocation}) {
      if (const QString folder = QStandardPaths::writableLocation(kind); QDir(folder).exists())
        places << QUrl::fromLocalFile(folder);
    }
    for (const QUrl& kept : sidebarUrls()) {
      if (!places.contains(kept)) places << kept;
    }
    setSidebarUrls(places);
    if (!request_->folder.empty()) {
      setDirectory(DisplayedTextToQt(request_->folder));
    } else if (QDir(LastFolder()).exists() && !LastFolder().isEmpty()) {
      setDirectory(LastFolder());
    }
    if (request_->path.empty()) return;
    const QFileInfo file(DisplayedTextToQt(request_->path));
    if (file.isDir()) return setDirectory(file.filePath());
    if (request_->path.find('/') != std::string::npos && file.dir().exists()) setDirectory(file.dir());
    selectFile(file.fileName());
  }

  void SetUpButtons() {
    auto* buttons = findChild<QDialogButtonBox*>();
    if (!buttons) return;
    if (request_->onHelp) {
      connect(buttons->addButton(QDialogButtonBox::Help), &QPushButton::clicked, this,
              [this] { request_->onHelp(Wnd_FromWidget(this)); });
    }
    for (QAbstractButton* button : buttons->buttons()) {
      const QDialogButtonBox::ButtonRole role = buttons->buttonRole(button);
      Wnd_SetId(Wnd_FromWidget(button), role == QDialogButtonBox::AcceptRole ? kIdOk
                                        : role == QDialogButtonBox::HelpRole ? kIdHelp
                                                                             : kIdCancel);
    }
  }

  // With Qt's default sizes, the dates and the names in the sidebar would be cut off.
  void SetUpSizes() {
    constexpr int kWidth = 110, kHeight = 34, kPlaces = 18;  // width in characters, height in lines, and
                                                             // width of the sidebar in characters
    constexpr int kColumns[] = {36, 12, 14, 18};
    const int character = fontMetrics().horizontalAdvance('0');
    const QSize screen = ToQt(Desk_WorkAreaOf(Wnd_FromWidget(parentWidget())).Size());
    resize(QSize(kWidth * character, kHeight * fontMetrics().lineSpacing()).boundedTo(screen * 0.9));
    if (auto* places = findChild<QWidget*>("sidebar")) places->setMinimumWidth(kPlaces * character);
    if (auto* files = findChild<QTreeView*>("treeView")) {
      for (int column = 0; column < std::ssize(kColumns); ++column)
        files->setColumnWidth(column, kColumns[column] * character);
    }
  }

  // If the user selects everything in a folder and clicks the OK button, Qt opens the first subfolder. To
  // prevent this, folders are removed from the selection if it also contains files.
  void DeselectFoldersAmongFiles() {
    const auto* files = findChild<QTreeView*>("treeView");
    if (!files) return;
    QItemSelectionModel* selection = files->selectionModel();
    connect(selection, &QItemSelectionModel::selectionChanged, this, [this, selection] {
      // While the user types names, Qt selects the matching files and folders in the list. It would
      // immediately select a folder again, so don't change the selection during this time.
      auto* name = findChild<QLineEdit*>("fileNameEdit");
      if (!name || name->hasFocus()) return;
      const QModelIndexList rows = selection->selectedRows();
      QItemSelection folders;
      for (const QModelIndex& row : rows)
        if (row.model()->hasChildren(row)) folders.select(row, row);
      if (folders.isEmpty() || folders.size() == rows.size()) return;
      selection->select(folders, QItemSelectionModel::Deselect | QItemSelectionModel::Rows);
      // This updates the caption of the OK button, which would otherwise still offer to open a folder.
      Q_EMIT name->textChanged(name->text());
    });
  }

  void AddExtraDialog() {
    auto* grid = qobject_cast<QGridLayout*>(layout());
    extra_ = grid ? Dlg_CreateChild(request_->module, request_->extraDialog, Wnd_FromWidget(this),
                                    request_->procedure)
                  : nullptr;
    if (!extra_) return;
    grid->addWidget(Wnd_Widget(extra_), grid->rowCount(), 0, 1, grid->columnCount());
    grid->setRowStretch(1, 1);  // if the user enlarges the dialog, only the list of files grows
  }

  FileDialog* request_;
  QString extension_;  // added to a name that has no extension
  ZWND extra_ = nullptr;
};

bool RunFileDialog(ZWND owner, FileDialog* request, QFileDialog::AcceptMode mode) {
  return Desk_HasDisplay() && QtDialogBase<FileWindow>(owner, request, mode).RunUntilAccepted();
}

}  // namespace

bool Dlg_ChooseFileToOpen(ZWND owner, FileDialog* request) {
  return RunFileDialog(owner, request, QFileDialog::AcceptOpen);
}

bool Dlg_ChooseFileToSave(ZWND owner, FileDialog* request) {
  return RunFileDialog(owner, request, QFileDialog::AcceptSave);
}

bool Dlg_ChooseFolder(ZWND owner, std::string_view title, std::string* path) {
  if (!Desk_HasDisplay()) return false;
  FileDialog request{.title = std::string(title), .path = *path};
  QtDialogBase<FileWindow> dialog(owner, &request, QFileDialog::AcceptOpen);
  dialog->setFileMode(QFileDialog::Directory);
  dialog->setOption(QFileDialog::ShowDirsOnly);
  if (!dialog.RunUntilAccepted()) return false;
  *path = request.path;
  return true;
}

}  // namespace desk
