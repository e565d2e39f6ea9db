/*
 * Makes the widgets and layouts from which dialogs are put together, each widget with its number
 * and most texts taken from the resources. The plain functions build on one another: `Password`
 * extends `Edit`, while `Label`, `Paragraph`, `Heading` and `Banner` start from `Static`. `Row`
 * and `Column` share `Box`, and `Form` aligns its cells in a grid. The two path classes keep the
 * file name as bytes and derive the shown text from it, so a name that can't be shown exactly is
 * not lost.
 */
#include "workbench/controls.h"

#include <QGridLayout>

#include "platform/desk/toolkit.h"
#include "uikit/base/file_names.h"
#include "workbench/commands.h"
#include "workbench/program.h"

namespace workbench {
namespace {

// In characters.
constexpr int kFieldWidth = 28, kPathWidth = 48, kLeastPathWidth = 12;

int WidthOf(const QWidget* widget, int characters) {
  return characters * widget->fontMetrics().averageCharWidth();
}

QBoxLayout* Box(QBoxLayout::Direction direction, const std::vector<Cell>& cells) {
  auto* box = new QBoxLayout(direction);
  for (const Cell& cell : cells) {
    if (cell.widget) {
      box->addWidget(cell.widget);
    } else if (cell.layout) {
      box->addLayout(cell.layout);
    } else {
      // A cell made from a null pointer also ends up here and becomes stretching room.
      box->addStretch();
    }
  }
  return box;
}

}  // namespace

PathEdit::PathEdit(int number) {
  Numbered(number, this)->setMinimumWidth(WidthOf(this, kPathWidth));
}

void PathEdit::SetPath(const std::string& path) {
  bytes_ = path;
  // Setting the same text again would move the cursor and drop the undo history, so it is skipped.
  // The bytes are replaced in either case.
  if (const QString shown = desk::MixedToQt(path); shown != text()) setText(shown);
}

std::string PathEdit::GetPath() const {
  // While the field still shows what the bytes look like, the bytes themselves are the answer.
  // Only an edited name is taken from the text, as UTF-8.
  if (text() == desk::MixedToQt(bytes_)) return bytes_;
  return text().remove('\n').remove('\r').toStdString();  // they come with a name that is pasted
}

PathLabel::PathLabel(int number) {
  Numbered(number, this)->setTextFormat(Qt::PlainText);
}

void PathLabel::SetPath(const std::string& path) {
  if (std::exchange(path_, path) != path) Fit();
}

// The hints don't depend on the path. A new or shortened text therefore asks for no other width,
// and a long path can't widen the dialog.
QSize PathLabel::sizeHint() const {
  return {WidthOf(this, kPathWidth), fontMetrics().height()};
}

QSize PathLabel::minimumSizeHint() const {
  return {WidthOf(this, kLeastPathWidth), fontMetrics().height()};
}

void PathLabel::resizeEvent(QResizeEvent* event) {
  QLabel::resizeEvent(event);
  Fit();
}

void PathLabel::Fit() {
  const QString whole = desk::MixedToQt(path_);
  QString shown = whole;
  // It refers to `shown`, so each call measures the latest attempt.
  const auto fits = [&] { return fontMetrics().horizontalAdvance(shown) <= width(); };
  if (!fits() && path_.find('/') != std::string::npos) {
    // The average character width gives only a first guess: a label 210 pixels wide with 7 per
    // character starts at 30 characters. Wide letters may need more room, so the limit drops by
    // one until the text fits.
    for (int most = width() / WidthOf(this, 1); most > 0 && !fits(); --most)
      shown = desk::MixedToQt(uikit::AbbreviateName(path_, most, true));
  }
  // The last resort for a text without a slash or a path that is still too wide. A text that fits
  // passes through unchanged.
  shown = fontMetrics().elidedText(shown, Qt::ElideMiddle, width());
  setText(shown);
  setToolTip(shown == whole ? QString() : desk::PlainTip(whole));
}

QLabel* Label(int number, uint32_t text) {
  QLabel* label = Static(number, text);
  label->setProperty(kNamesControl, true);
  return label;
}

QLabel* Static(int number, uint32_t text) {
  auto* label = Numbered(number, new QLabel);
  // Otherwise the label could take a text with tags for rich text.
  label->setTextFormat(Qt::PlainText);
  if (text != 0) label->setText(Text(text));
  return label;
}

QLabel* Paragraph(int number, uint32_t text) {
  QLabel* label = Static(number, text);
  label->setWordWrap(true);
  return label;
}

QLabel* Heading(uint32_t text, double scale) {
  QLabel* label = Static(0, text);
  QFont font = label->font();
  font.setBold(true);
  font.setPointSizeF(font.pointSizeF() * scale);
  label->setFont(font);
  return label;
}

QLabel* Banner(uint32_t picture) {
  constexpr QSize kSize(140, 280);
  constexpr int kGap = 6;
  QLabel* label = Static(0);
  label->setPixmap(ResourceIcon(picture).pixmap(kSize));
  label->setAlignment(Qt::AlignTop);
  label->setContentsMargins(0, 0, kGap, 0);
  label->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
  return label;
}

QLineEdit* Edit(int number, int limit) {
  auto* field = Numbered(number, new QLineEdit);
  field->setMaxLength(limit);
  field->setMinimumWidth(WidthOf(field, kFieldWidth));
  desk::Wnd_KeepToCodePage(field);
  return field;
}

QLineEdit* Password(int number, int limit) {
  QLineEdit* field = Edit(number, limit);
  field->setEchoMode(QLineEdit::Password);
  return field;
}

QCheckBox* Check(int number, uint32_t text) {
  return Numbered(number, new QCheckBox(Text(text)));
}

QRadioButton* Radio(int number, uint32_t text) {
  return Numbered(number, new QRadioButton(Text(text)));
}

QPushButton* Button(int number, uint32_t text, std::function<void()> clicked) {
  auto* button = Numbered(number, new QPushButton(Text(text)));
  // The connection lasts as long as the button, so whatever `clicked` refers to must live as long
  // too.
  QObject::connect(button, &QPushButton::clicked, std::move(clicked));
  return button;
}

QComboBox* Choice(int number) {
  auto* choice = Numbered(number, new QComboBox);
  choice->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  // The width follows the entries, which are added only later.
  choice->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  return choice;
}

QListWidget* List(int number) {
  auto* list = Numbered(number, new QListWidget);
  list->setMinimumWidth(WidthOf(list, kFieldWidth));
  return list;
}

QBoxLayout* Row(const std::vector<Cell>& cells) {
  return Box(QBoxLayout::LeftToRight, cells);
}

QBoxLayout* Column(const std::vector<Cell>& cells) {
  return Box(QBoxLayout::TopToBottom, cells);
}

QLayout* Form(const std::vector<std::vector<Cell>>& lines) {
  auto* grid = new QGridLayout;
  grid->setColumnStretch(1, 1);
  // With at least two columns, even a form of single cells reaches across the second one, which
  // stretches.
  size_t columns = 2;
  for (const auto& line : lines) columns = std::max(columns, line.size());
  for (int row = 0; row < std::ssize(lines); ++row) {
    for (int column = 0; column < std::ssize(lines[row]); ++column) {
      const Cell& cell = lines[row][column];
      // The last cell of a line takes the columns that are left: with four columns, a line of two
      // cells gives its second one a span of 3. Unlike in `Box`, an empty cell just leaves its
      // place free.
      const int span = column + 1 == std::ssize(lines[row]) ? static_cast<int>(columns) - column : 1;
      if (cell.widget) grid->addWidget(cell.widget, row, column, 1, span);
      if (cell.layout) grid->addLayout(cell.layout, row, column, 1, span);
    }
  }
  return grid;
}

QGroupBox* Group(uint32_t title, QLayout* inside, int number) {
  auto* group = Numbered(number, new QGroupBox(Text(title)));
  group->setLayout(inside);
  return group;
}

std::string TextOf(const QLineEdit* field) {
  // Line breaks become spaces here, so words stay apart, whereas `GetPath` removes them.
  return desk::FromQt(field->text().replace('\n', ' ').replace('\r', ' '));
}

void SetText(QLineEdit* field, std::string_view text) {
  field->setText(desk::ToQt(text));
}

void FocusAndSelect(QLineEdit* field) {
  field->setFocus();
  field->selectAll();
}

}  // namespace workbench
