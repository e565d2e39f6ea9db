// Functions that create the controls of a dialog. Each control has a number, which is also its object name,
// or 0 if it doesn't need one. Texts come from the program's resources.
//
//   QLineEdit* name_ = Edit(1408, 127);
//   SetContent(Column({Form({{Label(0, 62300), name_}}),
//                      Group(62301, Row({Check(1803, 62302), kStretch}))}));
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

namespace app_framework {

// A text field for a file name. File names are bytes, which may not be valid UTF-8. If the user doesn't edit
// the name, GetPath returns exactly the bytes that have been set.
class PathEdit : public QLineEdit {
 public:
  explicit PathEdit(int id);
  void SetPath(const std::string& path);
  std::string GetPath() const;

 private:
  std::string bytes_;
};

// Displays a path or any other text on one line. If there is not enough space, the text is shortened, and the
// tooltip contains all of it.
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

// A label for the next control. Pressing the label's mnemonic moves the focus to that control. If `textId` is
// 0, the label is empty.
QLabel* Label(int id, uint32_t textId);
// Plain text. `Static` displays it on one line, and `Paragraph` wraps it.
QLabel* Static(int id, uint32_t textId = 0);
QLabel* Paragraph(int id, uint32_t textId = 0);
// Bold text. `scale` is its size relative to normal text.
QLabel* Heading(uint32_t textId, double scale = 1);
// A tall picture from the program's resources, for the left side of a dialog.
QLabel* Banner(uint32_t pictureId);
// These text fields reject characters that don't exist in Windows-1252, and beep.
QLineEdit* Edit(int id, int maxLength);
QLineEdit* Password(int id, int maxLength);
QCheckBox* Check(int id, uint32_t textId);
QRadioButton* Radio(int id, uint32_t textId);
QPushButton* Button(int id, uint32_t textId, std::function<void()> onClick);
QComboBox* ComboBox(int id);
QListWidget* List(int id);

// A widget or a layout. If both are null, the cell takes up the remaining space.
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
// Arranges the cells in aligned columns. The second column takes up the remaining space. The last cell in a
// row extends to the right edge.
QLayout* Form(const std::vector<std::vector<Cell>>& rows);
QGroupBox* Group(uint32_t titleId, QLayout* content, int id = 0);

// Sets the number of a widget as its object name.
template <class Widget>
Widget* WithId(int id, Widget* widget) {
  if (id != 0) widget->setObjectName(QString::number(id));
  return widget;
}

// Returns the text of a field that was created by `Edit` or `Password`, encoded in Windows-1252.
std::string GetFieldText(const QLineEdit* field);
void SetText(QLineEdit* field, std::string_view text);
// Call this if the user must correct the field.
void FocusAndSelect(QLineEdit* field);

// The property that marks the labels created by `Label`.
constexpr char kLabelsControl[] = "names_control";

}  // namespace app_framework
