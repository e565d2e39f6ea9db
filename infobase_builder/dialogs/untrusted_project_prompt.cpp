#include "infobase_builder/dialogs/untrusted_project_prompt.h"

#include <QPlainTextEdit>

#include "app_framework/program_texts_and_help.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/projects/unsafe_project_content_scan.h"
#include "infobase_builder/resources/windows.enu.h"

namespace infobase_builder {
namespace {

// Returns the command as it is shown to the user, who must see exactly what will run. Repeated blanks are
// removed, because they could push the end of the command out of sight. Invisible formatting characters are
// replaced, because they could change the order in which the text appears.
QString Shown(const std::string& command) {
  QString text = desk::DisplayedTextToQt(command).simplified();
  for (QChar& character : text) {
    if (character.category() == QChar::Other_Format) character = QChar::ReplacementCharacter;
  }
  return text;
}

struct Question {
  int dialog;
  uint32_t title, text, label, ok;
};
constexpr Question kPrograms{178, msg::kProgramsInProject, msg::kProjectStartsPrograms, msg::kProgramsLabel,
                             msg::kStartPrograms},
    kPlaces{179, msg::kFilesOutsideProject, msg::kProjectWritesOutside, msg::kPlacesLabel, msg::kAllow},
    kSources{180, msg::kPrivateFilesInProject, msg::kProjectReadsPrivate, msg::kPlacesLabel, msg::kAllow};

class CForeignQuestion : public Dialog {
 public:
  CForeignQuestion(QWidget* parent, const Question& asked, const std::string& title,
                   const std::vector<std::string>& items)
      : Dialog(parent, asked.dialog, Text(asked.title), 0) {
    constexpr int kWidth = 80, kLines = 8;  // characters and lines
    QLabel* question = Paragraph(1000);
    question->setText(Text(asked.text, {title}));
    QStringList lines;
    for (const std::string& item : items) lines << Shown(item);
    auto* list = WithId(1400, new QPlainTextEdit(lines.join("\n\n")));
    list->setReadOnly(true);
    list->setTabChangesFocus(true);
    list->setMinimumSize(kWidth * fontMetrics().averageCharWidth(), kLines * fontMetrics().lineSpacing());
    QPushButton* cancel = MakeCancelButton();
    SetContent(Column({question, Label(0, asked.label), list}), {MakeOkButton(asked.ok), cancel});
    cancel->setDefault(true);
    cancel->setFocus();
  }
};

bool Confirm(QWidget* parent, const Question& asked, tagATPROJECT& project,
             const std::vector<std::string>& items, void (*agree)(tagATPROJECT& project)) {
  if (items.empty()) return true;
  if (CForeignQuestion(parent, asked, project.title, items).Run() != kOk) return false;
  agree(project);
  return true;
}

}  // namespace

bool ConfirmForeignAccess(QWidget* parent, tagATPROJECT& project, bool readsSources) {
  return (!readsSources ||
          (Confirm(parent, kPrograms, project, GetForeignCommands(project), ApproveCommands) &&
           Confirm(parent, kSources, project, GetForeignSources(project), ApproveSources))) &&
         Confirm(parent, kPlaces, project, GetForeignPaths(project), ApprovePaths);
}

}  // namespace infobase_builder
