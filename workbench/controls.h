// The parts from which dialogs are built in code. A control's object name is its number (0: it needs none),
// and its text comes from the program's resources.
//
//   QLineEdit* name_ = Edit(1408, 127);
//   SetContent(Column({Form({{Label(0, 62300), name_}}), Group(62301, Row({Check(1803, 62302),
//   kStretch}))}));
#pragma once

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <functional>
#include <string>
#include <vector>

namespace workbench {

// Holds a file's name as the file system's bytes: one that is no UTF-8 lasts while it is not edited.
class PathEdit : public QLineEdit {
 public:
  explicit PathEdit(int id);
  void SetPath(const std::string& path);
  std::string GetPath() const;

 private:
  std::string bytes_;
};

// Shows a path or any other text on one line, shortened to fit, and whole in its tip then.
class PathLabel : public QLabel {
 public:
  explicit PathLabel(int id);
  void SetPath(const std::string& path);
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  void ShortenToFit();

  std::string path_;
};

// It names the control that follows it, which its mnemonic reaches. Text 0 is none.
QLabel* Label(int id, uint32_t textId);
// Plain text on one line, and in a paragraph.
QLabel* Static(int id, uint32_t textId = 0);
QLabel* Paragraph(int id, uint32_t textId = 0);
// In bold, and so many times as large.
QLabel* Heading(uint32_t textId, double scale = 1);
// An upright picture of the program's resources, for the left side of a dialog.
QLabel* Banner(uint32_t pictureId);
// They refuse what Windows-1252 lacks, with a beep.
QLineEdit* Edit(int id, int maxLength);
QLineEdit* Password(int id, int maxLength);
QCheckBox* Check(int id, uint32_t textId);
QRadioButton* Radio(int id, uint32_t textId);
QPushButton* Button(int id, uint32_t textId, std::function<void()> onClick);
QComboBox* ComboBox(int id);
QListWidget* List(int id);

// A widget or a layout; with neither, room that takes what is left.
struct Cell {
  Cell() = default;
  Cell(QWidget* widget) : widget(widget) {}
  Cell(QLayout* layout) : layout(layout) {}

  QWidget* widget = nullptr;
  QLayout* layout = nullptr;
};
inline const Cell kStretch;

QBoxLayout* Row(const std::vector<Cell>& cells);
QBoxLayout* Column(const std::vector<Cell>& cells);
// Aligned columns, of which the second takes what is left. A line of one cell takes them all.
QLayout* Form(const std::vector<std::vector<Cell>>& rows);
QGroupBox* Group(uint32_t titleId, QLayout* content, int id = 0);

// Gives any widget its number.
template <class Widget>
Widget* WithId(int id, Widget* widget) {
  if (id != 0) widget->setObjectName(QString::number(id));
  return widget;
}

// Of a field of `Edit` or `Password`, in Windows-1252.
std::string GetFieldText(const QLineEdit* field);
void SetText(QLineEdit* field, std::string_view text);
// For a field that is to be corrected.
void FocusAndSelect(QLineEdit* field);

// The property of a `Label`.
constexpr char kLabelsControl[] = "names_control";

}  // namespace workbench
