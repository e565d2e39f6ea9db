#include "production/dialogs/command_question.h"

#include <QPlainTextEdit>

#include "production/dialogs/common.h"
#include "production/projects/commands.h"

namespace production {
namespace {

// What is shown must be what runs: no run of blanks pushes the end out of sight, and no character changes the
// order of the others.
QString Shown(const std::string& command) {
  QString text = desk::MixedToQt(command).simplified();
  for (QChar& character : text) {
    if (character.category() == QChar::Other_Format) character = QChar::ReplacementCharacter;
  }
  return text;
}

class CCommandQuestion : public Dialog {
 public:
  CCommandQuestion(QWidget* parent, const std::string& title, const std::vector<std::string>& commands)
      : Dialog(parent, 178, Text(62500), 0) {
    constexpr int kWidth = 80, kLines = 8;  // characters and lines
    QLabel* question = Paragraph(1000);
    question->setText(Text(62501, {title}));
    QStringList lines;
    for (const std::string& command : commands) lines << Shown(command);
    auto* list = Numbered(1400, new QPlainTextEdit(lines.join("\n\n")));
    list->setReadOnly(true);
    list->setTabChangesFocus(true);
    list->setMinimumSize(kWidth * fontMetrics().averageCharWidth(), kLines * fontMetrics().lineSpacing());
    QPushButton* cancel = CancelButton();
    SetContent(Column({question, Label(0, 62502), list}), {OkButton(62503), cancel});
    cancel->setDefault(true);
    cancel->setFocus();
  }
};

}  // namespace

bool ConfirmCommands(QWidget* parent, tagATPROJECT& project) {
  const std::vector<std::string> commands = GetForeignCommands(project);
  if (commands.empty()) return true;
  if (CCommandQuestion(parent, project.title, commands).Run() != kOk) return false;
  AgreeToCommands(project);
  return true;
}

}  // namespace production
