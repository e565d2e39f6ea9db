/*
 * Shows the preferences and the welcome screen, and stores what the user sets in them. Both
 * dialogs read Preferences, change the members they show and write the whole set through Store.
 * The folders for temporary files take a separate path: each ServerFolder reads and writes its own
 * registry value. The welcome screen doesn't open a project itself but returns the choice to the
 * caller.
 */
#include "infobase_builder/dialogs/preferences_and_welcome_dialogs.h"

#include <QButtonGroup>

#include "app_framework/documents/file_reading_and_saving.h"
#include "app_framework/program_texts_and_help.h"
#include "common/registry_options.h"
#include "infobase_builder/base/folder_creation.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/dialogs/external_viewers.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/resources/messages.enu.h"
#include "infobase_builder/resources/windows.enu.h"
#include "uikit/base/file_filters_and_extensions.h"

namespace infobase_builder {
namespace {

// Collects the values in one batch and commits them together. A failed commit shows an error, and
// callers use the result to decide whether to go on.
bool Store(const Preferences& preferences) {
  uikit::KeyBatch batch;
  preferences.Write(batch);
  return batch.Commit() || ShowErrorAndFail(kError, kSettingsNotWritten);
}

// A folder in which the infobase engine stores temporary files, and the field in which users change the
// folder
struct ServerFolder {
  ServerFolder(const char* key, const char* name, int number)
      : key(key), name(name), field(new PathEdit(number)) {
    field->SetPath(Stored());
  }

  // Looks in both roots, while changes are written only to the user's root.
  std::string Stored() const { return common::ReadOption(common::kBothRoots, key, name).value_or(""); }

  // Returns true if there was nothing to do. An unchanged path isn't written, so a value that came
  // from the other root isn't copied to the user's.
  bool SetServerRegValue() const {
    const std::string typed = field->GetPath();
    if (typed == Stored()) return true;
    // Clearing the field removes the user's own value instead of storing an empty path.
    if (typed.empty()) {
      common::DeleteOption(common::kUserRoot, key, name);
      return true;
    }
    // A relative path is completed from the working folder, and the folder is created before its
    // path is stored, so a failed creation leaves the old setting in place.
    const std::string folder = GetQualifiedDirectory(typed, GetWorkingFolder());
    return AT_CreateDirectory(folder) && (common::WriteOption(common::kUserRoot, key, name, folder) ||
                                          ShowErrorAndFail(kError, kSettingsNotWritten));
  }

  const char *key, *name;
  PathEdit* field;
};

class CPreferences : public Dialog {
 public:
  explicit CPreferences(QWidget* parent) : Dialog(parent, 168, Text(msg::kPreferences), 3017) {
    std::vector<Cell> boxes;
    for (const Switch& one : switches_) {
      one.box->setChecked(preferences_.*one.member);
      boxes.push_back(one.box);
    }
    projects_->SetPath(GetProjectFolder());
    reader_->SetPath(preferences_.readerFolder);
    QLabel* label = Label(1031, msg::kReaderLabel);
    QPushButton* browse = BrowseForDirectory(1317, msg::kSelectReaderFolder, reader_);
    // Label, field and button are disabled together while the reader beside the program is used.
    for (QWidget* part : std::initializer_list<QWidget*>{label, reader_, browse})
      connect(beside_, &QCheckBox::toggled, part, &QWidget::setDisabled);
    // Must follow the connections. Checking the box emits toggled, which disables the three
    // widgets; set earlier, the signal would be lost and they would start enabled.
    beside_->setChecked(preferences_.readerFolder.empty());
    SetContent(Column(
        {Group(msg::kGeneral, Column(boxes)),
         Group(msg::kDirectories, Form({{Label(0, msg::kProjectsFolderLabel), projects_,
                                         BrowseForDirectory(1315, msg::kSelectProjectsFolder, projects_)},
                                        {beside_},
                                        {label, reader_, browse}})),
         Group(msg::kTemporaryFiles,
               Column({Label(0, msg::kSwapPathLabel),
                       Row({swap_.field, BrowseForDirectory(1318, msg::kSelectTemporaryFolder, swap_.field)}),
                       Label(0, msg::kIndexPathLabel),
                       Row({index_.field,
                            BrowseForDirectory(1319, msg::kSelectTemporaryFolder, index_.field)})})),
         kStretch}));
  }

 private:
  // Ties a check box to the member of Preferences that it edits, so that the constructor and OnOK
  // can handle all the boxes in a loop.
  struct Switch {
    QCheckBox* box;
    bool Preferences::*member;
  };

  // Closes the dialog only if each step succeeds. The check boxes are stored first, so they are
  // kept even if a folder is then refused and the dialog stays open.
  void OnOK() override {
    for (const Switch& one : switches_) preferences_.*one.member = one.box->isChecked();
    if (!Store(preferences_)) return;
    // An empty path stands for the reader beside the program, and the constructor checks the box
    // again when it finds one. A typed folder is accepted only if the reader program in it is
    // readable.
    std::string reader = beside_->isChecked() ? "" : reader_->GetPath();
    if (!reader.empty()) reader = GetQualifiedDirectory(reader, GetWorkingFolder());
    if (!reader.empty() && !IsReadableFile(JoinPath(reader, kReaderProgram))) {
      ATMessage(kWarning, msg::kInvalidReaderPath);
      return FocusAndSelect(reader_);
    }
    const std::string projects = GetQualifiedDirectory(projects_->GetPath(), GetWorkingFolder());
    if (!AT_CreateDirectory(projects)) return FocusAndSelect(projects_);
    // The folders enter preferences_ only after both have passed, so the first Store above can't
    // write an unchecked path.
    preferences_.readerFolder = reader;
    preferences_.projectFolder = projects;
    if (Store(preferences_) && swap_.SetServerRegValue() && index_.SetServerRegValue()) done(kOk);
  }

  Preferences preferences_ = Preferences::Read();
  // A new check box needs only a row here: it is then shown, loaded and stored. The order of the
  // rows is the order in the group.
  const std::vector<Switch> switches_ = {{Check(1810, msg::kShowWelcomeScreen), &Preferences::showWelcome},
                                         {Check(1811, msg::kShowMessages), &Preferences::showMessages},
                                         {Check(1815, msg::kShowCompletion), &Preferences::showCompletion},
                                         {Check(1812, msg::kAskToOverwrite), &Preferences::askToOverwrite},
                                         {Check(1813, msg::kShowSourcePath), &Preferences::showSourcePath},
                                         {Check(1814, msg::kBrowseInProject), &Preferences::browseInProject}};
  PathEdit *projects_ = new PathEdit(1416), *reader_ = new PathEdit(1415);
  QCheckBox* beside_ = Check(1809, msg::kUseReaderBeside);
  const ServerFolder swap_{"Software\\Brixa\\4\\Server", "SwapPath", 1204};
  const ServerFolder index_{"Software\\Brixa\\4\\Server\\Index", "TempPath", 1205};
};

// Keeps a reference to the caller's list of recent projects, so that list must outlive the dialog.
class CFrontDlg : public Dialog {
 public:
  CFrontDlg(QWidget* parent, const std::vector<std::string>& recent)
      : Dialog(parent, 177, Text(msg::kWelcome), 3011), recent_(recent) {
    constexpr size_t kNameCharacters = 52;
    constexpr int kIndent = 24;
    // Only the displayed text is shortened, to 52 characters. The rows keep the order of the
    // paths, and GetChoice uses the row to find the full path.
    for (const std::string& path : recent)
      list_->addItem(desk::DisplayedTextToQt(uikit::AbbreviateName(path, kNameCharacters, true)));
    list_->setCurrentRow(0);
    list_->setEnabled(false);
    list_->setMinimumWidth(kNameCharacters * fontMetrics().averageCharWidth());
    // Ignoring the height hint lets the list take the space that is left, so a long list doesn't
    // make the dialog taller.
    list_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    connect(list_, &QListWidget::itemDoubleClicked, this, &Dialog::accept);
    QRadioButton* openRecent = Option(WelcomeChoice::kRecent, msg::kOpenRecentProject);
    QRadioButton* wizard = Option(WelcomeChoice::kWizard, msg::kCreateProjectWithWizard);
    openRecent->setEnabled(!recent.empty());
    notAgain_->setChecked(!Preferences::Read().showWelcome);
    // Connected before the constructor checks the initial button, so that preselecting the recent
    // projects also enables their list.
    connect(openRecent, &QRadioButton::toggled, list_, &QWidget::setEnabled);
    // The clicked signal comes only from the user's action, so setting the box from the stored
    // preference doesn't clear the selected option.
    connect(notAgain_, &QCheckBox::clicked, this, &CFrontDlg::OnNotAgain);

    QBoxLayout* indented = Row({list_});
    indented->setContentsMargins(kIndent, 0, 0, 0);
    QBoxLayout* choices =
        Column({Heading(msg::kWhatToDo), wizard, Option(WelcomeChoice::kNew, msg::kCreateProject),
                Option(WelcomeChoice::kBrowse, msg::kBrowseForProject), openRecent, indented, notAgain_});
    choices->setStretchFactor(indented, 1);
    SetContent(Row({Banner(kBanner), choices}));
    (recent.empty() ? wizard : openRecent)->setChecked(true);
    options_.checkedButton()->setFocus();
  }

  WelcomeChoice GetChoice() const {
    // Without a checked button the ID is -1, which max turns into 0, the value of kNothing.
    const auto kind = static_cast<WelcomeChoice::Kind>(std::max(options_.checkedId(), 0));
    return {kind, kind == WelcomeChoice::kRecent ? recent_[list_->currentRow()] : ""};
  }

 private:
  // The button's number is also its ID in the group and its WelcomeChoice::Kind, so GetChoice can
  // cast one to the other.
  QRadioButton* Option(WelcomeChoice::Kind kind, uint32_t text) {
    QRadioButton* button = Radio(kind, text);
    options_.addButton(button, kind);
    return button;
  }

  // Clears the selected option when the user turns the screen off, so that OK can close it without
  // opening a project. The user can still select an option afterwards.
  void OnNotAgain(bool checked) {
    if (!checked || !options_.checkedButton()) return;
    // An exclusive group doesn't let its checked button be unchecked, so the rule is lifted for a
    // moment.
    options_.setExclusive(false);
    options_.checkedButton()->setChecked(false);
    options_.setExclusive(true);
  }

  void OnOK() override {
    // Reads the preferences afresh and changes one member, so the others are written back as they
    // are.
    Preferences preferences = Preferences::Read();
    preferences.showWelcome = !notAgain_->isChecked();
    Store(preferences);
    done(kOk);
  }

  const std::vector<std::string>& recent_;
  QButtonGroup options_;
  QListWidget* list_ = List(1200);
  QCheckBox* notAgain_ = Check(1801, msg::kDoNotShowAgain);
};

}  // namespace

bool RunPreferences(QWidget* parent) {
  return CPreferences(parent).Run() == kOk;
}

WelcomeChoice RunWelcomeScreen(QWidget* parent, const std::vector<std::string>& recent) {
  CFrontDlg dialog(parent, recent);
  // Any end other than OK gives a default WelcomeChoice, whose kind is kNothing.
  return dialog.Run() == kOk ? dialog.GetChoice() : WelcomeChoice();
}

}  // namespace infobase_builder
