// The toolkit's own file dialog, since the desktop's takes no further controls.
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
#include "platform/desk/dialogs/toolkit_dialog.h"
#include "platform/desk/dialogs/toolkit_language.h"

namespace desk {
namespace {

QStringList PatternsOf(const FileFilter& filter) {
  QStringList patterns = MixedToQt(filter.patterns).toLower().remove(' ').split(';', Qt::SkipEmptyParts);
  for (QString& pattern : patterns) {
    if (pattern == "*.*") pattern = "*";
  }
  return patterns.isEmpty() ? QStringList("*") : patterns;
}

// The toolkit takes the patterns from the parentheses at the end, and shows what stands before them. The
// first one fits no file: without it the toolkit gives names the extension of a type that is chosen, and
// takes whatever follows a point for the old one.
QString NameFilter(const FileFilter& filter) {
  QString name = MixedToQt(filter.name);
  if (const qsizetype shown = name.lastIndexOf("(*"); shown >= 0 && name.endsWith(')')) name.truncate(shown);
  const QString patterns = PatternsOf(filter).join(' ');
  return name.trimmed() + " (" + patterns + ") (/ " + patterns + ')';
}

// The extension by which a name tells its type. "Act 1.1.2027" and "vol. 2" have none.
QString ExtensionOf(const QString& name) {
  static const QRegularExpression extension("\\.([A-Za-z][A-Za-z0-9]*)$");
  return extension.match(name).captured(1);
}

// Files show their kind by their names alone. The toolkit reads in each of them: that takes long in the
// office's network, and never ends in /proc.
class KindsByName : public QFileIconProvider {
 public:
  QIcon icon(const QFileInfo& file) const override {
    if (!file.isFile()) return QFileIconProvider::icon(file);
    return QIcon::fromTheme(KindOf(file).iconName(), QFileIconProvider::icon(File));
  }
  QString type(const QFileInfo& file) const override {
    return file.isFile() ? KindOf(file).comment() : QFileIconProvider::type(file);
  }

 private:
  static QMimeType KindOf(const QFileInfo& file) {
    return QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
  }
};

class FileWindow : public QFileDialog {
 public:
  FileWindow(QWidget* parent, FileDialog* request, AcceptMode mode) : QFileDialog(parent), request_(request) {
    setOption(DontUseNativeDialog);
    static auto* const kinds = new KindsByName;  // the dialog's own thread may ask until its very end
    setIconProvider(kinds);
    setOption(DontConfirmOverwrite, !request->askToOverwrite);
    setAcceptMode(mode);
    setFileMode(mode == AcceptSave || !request->mustExist ? AnyFile
                : request->allowMultiple                  ? ExistingFiles
                                                          : ExistingFile);
    if (!request->title.empty()) setWindowTitle(MixedToQt(request->title));
    if (!request->okText.empty()) setLabelText(Accept, ToQt(request->okText));
    setLabelText(FileType, !request->typeLabel.empty() ? ToQt(request->typeLabel)
                           : IsToolkitGerman()         ? "Dateityp:"
                                                       : "File type:");
    SetUpTypes();
    SetUpPlace();
    SetUpButtons();
    SetUpSizes();
    if (fileMode() == ExistingFiles) KeepFoldersOutOfFiles();
    if (auto* name = findChild<QWidget*>("fileNameEdit")) name->installEventFilter(this);
    // Who chooses a file must not lose one, or a folder with all that is in it, by a key or a slip of the
    // mouse.
    for (QShortcut* shortcut : findChildren<QShortcut*>())
      if (shortcut->key() == QKeySequence(Qt::Key_Delete)) delete shortcut;
    for (const char* files : {"listView", "treeView"}) {
      if (auto* view = findChild<QAbstractItemView*>(files))
        view->setDragDropMode(QAbstractItemView::NoDragDrop);
    }
    if (request->extraDialog) AddExtra();
  }

  // The toolkit would add no extension to "Act 1.1.2027". And while a path is typed it selects the folders on
  // the way, of which one may stay selected: it would be opened, and the path forgotten.
  void accept() override {
    auto* name = findChild<QLineEdit*>("fileNameEdit");
    if (auto* files = findChild<QTreeView*>("treeView"); files && name && name->text().contains('/'))
      files->clearSelection();
    if (const QString missing = MissingEnding(); !missing.isEmpty()) name->setText(name->text() + missing);
    QFileDialog::accept();
  }

  void done(int result) override {
    if (result == Accepted) {
      const std::string before = request_->path;
      request_->paths.clear();
      for (const QString& file : selectedFiles()) request_->paths.push_back(file.toStdString());
      if (request_->paths.empty()) return;
      // A name that is no UTF-8 is kept when it comes back unchanged.
      if (selectedFiles().first() != MixedToQt(before)) request_->path = request_->paths.front();
      if (Wnd_Send(extra_, WM_COMMAND, MakeCommand(kIdOk, kClicked))) {
        request_->path = before;
        return;
      }
      LastFolder() = QFileInfo(selectedFiles().first()).path();
    }
    // The list of names that complete the typed one would outlive the dialog, and take the next key.
    if (QWidget* names = QApplication::activePopupWidget()) names->hide();
    QFileDialog::done(result);
  }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() == Qt::Key_F1 && request_->help) return request_->help(Wnd_FromWidget(this));
    QFileDialog::keyPressEvent(event);
  }

  // The field for the name passes no key on to the dialog.
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_F1)
      return QFileDialog::eventFilter(watched, event);
    keyPressEvent(static_cast<QKeyEvent*>(event));
    return true;
  }

 private:
  // What the name in the field lacks to be that of a file: ".tav", or nothing.
  QString MissingEnding() const {
    const auto* name = findChild<QLineEdit*>("fileNameEdit");
    const QStringList files = selectedFiles();
    const bool isOne = name && files.size() == 1 && !name->text().contains('"');
    if (!isOne || extension_.isEmpty() || !ExtensionOf(files.first()).isEmpty()) return {};
    const QFileInfo file(files.first());
    if (acceptMode() == AcceptSave ? file.isDir() : file.exists()) return {};
    return name->text().endsWith('.') ? extension_ : '.' + extension_;
  }

  // The toolkit greys the button for a name that is not in the list.
  void EnableForWholeName() {
    const QStringList files = selectedFiles();
    if (acceptMode() != AcceptOpen || files.size() != 1 ||
        !QFileInfo(files.first() + MissingEnding()).isFile())
      return;
    for (QAbstractButton* button : findChild<QDialogButtonBox*>()->buttons())
      if (Wnd_GetId(Wnd_FromWidget(button)) == kIdOk) button->setEnabled(true);
  }

  // Where a file was chosen last, in any dialog: more of its kind often lie there.
  static QString& LastFolder() {
    static auto* folder = new QString;
    return *folder;
  }

  void SetUpTypes() {
    QStringList filters;
    for (const FileFilter& filter : request_->filters) filters << NameFilter(filter);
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
    if (auto* label = findChild<QLabel*>("fileTypeLabel")) label->setBuddy(types);  // else its "&" shows
    connect(types, &QComboBox::currentIndexChanged, this, [this](int index) {
      if (index < 0) return;
      request_->filter = index;
      SetExtension();
      Wnd_Send(extra_, WM_COMMAND, MakeCommand(kIdFileType, kSelectionChanged));
    });
    connect(types, &QComboBox::activated, this, [this] { GiveTypesExtension(); });
    connect(findChild<QLineEdit*>("fileNameEdit"), &QLineEdit::textChanged, this,
            [this] { EnableForWholeName(); });
  }

  // The extension of the chosen type; empty when that takes several, or any.
  QString TypesExtension() const {
    if (request_->filter >= std::ssize(request_->filters)) return {};
    const QString pattern = PatternsOf(request_->filters[request_->filter]).first();
    const bool isPlain = pattern.startsWith("*.") && pattern.count('*') == 1 && !pattern.contains('?');
    return isPlain ? pattern.mid(2) : QString();
  }

  void SetExtension() {
    extension_ = request_->defaultExtension.empty() ? QString() : TypesExtension();
    if (extension_.isEmpty()) extension_ = ToQt(request_->defaultExtension);
  }

  void GiveTypesExtension() {
    auto* name = findChild<QLineEdit*>("fileNameEdit");
    const QString wanted = TypesExtension(), given = name ? ExtensionOf(name->text()) : QString();
    if (acceptMode() != AcceptSave || wanted.isEmpty() || given.isEmpty()) return;
    if (given.compare(wanted, Qt::CaseInsensitive) != 0)
      name->setText(name->text().chopped(given.size()) + wanted);
  }

  void SetUpPlace() {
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
      setDirectory(MixedToQt(request_->folder));
    } else if (QDir(LastFolder()).exists() && !LastFolder().isEmpty()) {
      setDirectory(LastFolder());
    }
    if (request_->path.empty()) return;
    const QFileInfo file(MixedToQt(request_->path));
    if (file.isDir()) return setDirectory(file.filePath());
    if (request_->path.find('/') != std::string::npos && file.dir().exists()) setDirectory(file.dir());
    selectFile(file.fileName());
  }

  void SetUpButtons() {
    auto* buttons = findChild<QDialogButtonBox*>();
    if (!buttons) return;
    if (request_->help) {
      connect(buttons->addButton(QDialogButtonBox::Help), &QPushButton::clicked, this,
              [this] { request_->help(Wnd_FromWidget(this)); });
    }
    for (QAbstractButton* button : buttons->buttons()) {
      const QDialogButtonBox::ButtonRole role = buttons->buttonRole(button);
      Wnd_SetId(Wnd_FromWidget(button), role == QDialogButtonBox::AcceptRole ? kIdOk
                                        : role == QDialogButtonBox::HelpRole ? kIdHelp
                                                                             : kIdCancel);
    }
  }

  // The toolkit's own cut the names of places and the dates short.
  void SetUpSizes() {
    constexpr int kWidth = 110, kHeight = 34, kPlaces = 18;  // characters and lines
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

  // Whoever selects all that is in a folder would be led into the first one inside it.
  void KeepFoldersOutOfFiles() {
    const auto* files = findChild<QTreeView*>("treeView");
    if (!files) return;
    QItemSelectionModel* selection = files->selectionModel();
    connect(selection, &QItemSelectionModel::selectionChanged, this, [this, selection] {
      // What is typed selects, too, and would do so again.
      auto* name = findChild<QLineEdit*>("fileNameEdit");
      if (!name || name->hasFocus()) return;
      const QModelIndexList rows = selection->selectedRows();
      QItemSelection folders;
      for (const QModelIndex& row : rows)
        if (row.model()->hasChildren(row)) folders.select(row, row);
      if (folders.isEmpty() || folders.size() == rows.size()) return;
      selection->select(folders, QItemSelectionModel::Deselect | QItemSelectionModel::Rows);
      // Else the button still offers to open a folder.
      Q_EMIT name->textChanged(name->text());
    });
  }

  void AddExtra() {
    auto* grid = qobject_cast<QGridLayout*>(layout());
    extra_ = grid ? Dlg_CreateChild(request_->module, request_->extraDialog, Wnd_FromWidget(this),
                                    request_->procedure)
                  : nullptr;
    if (!extra_) return;
    grid->addWidget(Wnd_Widget(extra_), grid->rowCount(), 0, 1, grid->columnCount());
    grid->setRowStretch(1, 1);  // the files alone get the room that is left
  }

  FileDialog* request_;
  QString extension_;  // for a name without one
  ZWND extra_ = nullptr;
};

bool Ask(ZWND owner, FileDialog* request, QFileDialog::AcceptMode mode) {
  return Desk_HasDisplay() && ToolkitDialog<FileWindow>(owner, request, mode).RunUntilAccepted();
}

}  // namespace

bool Dlg_ChooseFileToOpen(ZWND owner, FileDialog* request) {
  return Ask(owner, request, QFileDialog::AcceptOpen);
}

bool Dlg_ChooseFileToSave(ZWND owner, FileDialog* request) {
  return Ask(owner, request, QFileDialog::AcceptSave);
}

bool Dlg_ChooseFolder(ZWND owner, std::string_view title, std::string* path) {
  if (!Desk_HasDisplay()) return false;
  FileDialog request{.title = std::string(title), .path = *path};
  ToolkitDialog<FileWindow> dialog(owner, &request, QFileDialog::AcceptOpen);
  dialog->setFileMode(QFileDialog::Directory);
  dialog->setOption(QFileDialog::ShowDirsOnly);
  if (!dialog.RunUntilAccepted()) return false;
  *path = request.path;
  return true;
}

}  // namespace desk
