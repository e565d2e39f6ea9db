/*
 * Creates the controls and layouts from which dialogs are built, with their numbers, texts and
 * sizes set in a uniform way. New controls have no parent at first. They get one when the finished
 * layout is installed in a dialog or group, which then owns them. The functions at the end convert
 * between the text of a field and the program's encoding, and the two path classes keep the
 * original bytes of a path apart from what they display.
 */
#include "app_framework/dialog_controls.h"

#include <QGridLayout>

#include "app_framework/menu_and_toolbar_commands.h"
#include "app_framework/program_texts_and_help.h"
#include "platform/desk/qt_interop.h"
#include "uikit/base/file_filters_and_extensions.h"

namespace app_framework {
namespace {

// Widths in characters.
constexpr int kFieldWidth = 28, kPathWidth = 48, kMinPathWidth = 12;

// Based on the average character, so a text with many wide letters can need more space.
int GetWidth(const QWidget* widget, int characters) {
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
      box->addStretch();
    }
  }
  return box;
}

}  // namespace

PathEdit::PathEdit(int id) {
  WithId(id, this)->setMinimumWidth(GetWidth(this, kPathWidth));
}

void PathEdit::SetPath(const std::string& path) {
  bytes_ = path;
  // Setting an equal text again would move the cursor and clear the undo history.
  if (const QString shown = desk::DisplayedTextToQt(path); shown != text()) setText(shown);
}

// The displayed form can differ from the bytes, so the text is converted back only if it is no
// longer the displayed form of the stored bytes.
std::string PathEdit::GetPath() const {
  if (text() == desk::DisplayedTextToQt(bytes_)) return bytes_;
  return text().remove('\n').remove('\r').toStdString();  // a pasted file name can contain line breaks
}

PathLabel::PathLabel(int id) {
  WithId(id, this)->setTextFormat(Qt::PlainText);
}

void PathLabel::SetPath(const std::string& path) {
  // Stores the new path and compares the old one with it, so an unchanged path costs no new
  // layout.
  if (std::exchange(path_, path) != path) ShortenToFit();
}

// The size hints must not depend on the text. ShortenToFit changes the text when the label is
// resized, which could otherwise resize the label again.
QSize PathLabel::sizeHint() const {
  return {GetWidth(this, kPathWidth), fontMetrics().height()};
}

QSize PathLabel::minimumSizeHint() const {
  return {GetWidth(this, kMinPathWidth), fontMetrics().height()};
}

void PathLabel::resizeEvent(QResizeEvent* event) {
  QLabel::resizeEvent(event);
  ShortenToFit();
}

// Tries ever shorter forms of a path until one fits. With a width of 200 pixels and an average
// character of 8, it starts at 25 characters, then tries 24, and so on. A text without a slash, or
// a path that still doesn't fit, is shortened in the middle instead.
void PathLabel::ShortenToFit() {
  const QString whole = desk::DisplayedTextToQt(path_);
  QString shown = whole;
  const auto fits = [&] { return fontMetrics().horizontalAdvance(shown) <= width(); };
  if (!fits() && path_.find('/') != std::string::npos) {
    for (int most = width() / GetWidth(this, 1); most > 0 && !fits(); --most)
      shown = desk::DisplayedTextToQt(uikit::AbbreviateName(path_, most, true));
  }
  shown = fontMetrics().elidedText(shown, Qt::ElideMiddle, width());
  setText(shown);
  setToolTip(shown == whole ? QString() : desk::EscapeTipText(whole));
}

QLabel* Label(int id, uint32_t textId) {
  QLabel* label = Static(id, textId);
  // AssignMnemonics looks for this property to connect the label to the control that follows it.
  label->setProperty(kLabelsControl, true);
  return label;
}

QLabel* Static(int id, uint32_t textId) {
  auto* label = WithId(id, new QLabel);
  // Otherwise Qt could take a text that contains tags for HTML.
  label->setTextFormat(Qt::PlainText);
  if (textId != 0) label->setText(Text(textId));
  return label;
}

QLabel* Paragraph(int id, uint32_t textId) {
  QLabel* label = Static(id, textId);
  label->setWordWrap(true);
  return label;
}

QLabel* Heading(uint32_t textId, double scale) {
  QLabel* label = Static(0, textId);
  QFont font = label->font();
  font.setBold(true);
  font.setPointSizeF(font.pointSizeF() * scale);
  label->setFont(font);
  return label;
}

QLabel* Banner(uint32_t pictureId) {
  constexpr QSize kSize(140, 280);
  constexpr int kGap = 6;
  QLabel* label = Static(0);
  label->setPixmap(LoadResourceIcon(pictureId).pixmap(kSize));
  label->setAlignment(Qt::AlignTop);
  label->setContentsMargins(0, 0, kGap, 0);
  // With a fixed width, the additional space of a wide dialog goes to the controls beside the
  // picture.
  label->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
  return label;
}

QLineEdit* Edit(int id, int maxLength) {
  auto* field = WithId(id, new QLineEdit);
  field->setMaxLength(maxLength);
  field->setMinimumWidth(GetWidth(field, kFieldWidth));
  desk::Wnd_RestrictToCodePage(field);
  return field;
}

QLineEdit* Password(int id, int maxLength) {
  QLineEdit* field = Edit(id, maxLength);
  field->setEchoMode(QLineEdit::Password);
  return field;
}

QCheckBox* Check(int id, uint32_t textId) {
  return WithId(id, new QCheckBox(Text(textId)));
}

QRadioButton* Radio(int id, uint32_t textId) {
  return WithId(id, new QRadioButton(Text(textId)));
}

// The connection lasts as long as the button, so whatever `onClick` refers to must live as long as
// the button does.
QPushButton* Button(int id, uint32_t textId, std::function<void()> onClick) {
  auto* button = WithId(id, new QPushButton(Text(textId)));
  QObject::connect(button, &QPushButton::clicked, std::move(onClick));
  return button;
}

QComboBox* ComboBox(int id) {
  auto* choice = WithId(id, new QComboBox);
  choice->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  // Entries are usually added later, so the width must follow them.
  choice->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  return choice;
}

QListWidget* List(int id) {
  auto* list = WithId(id, new QListWidget);
  list->setMinimumWidth(GetWidth(list, kFieldWidth));
  return list;
}

QBoxLayout* Row(const std::vector<Cell>& cells) {
  return Box(QBoxLayout::LeftToRight, cells);
}

QBoxLayout* Column(const std::vector<Cell>& cells) {
  return Box(QBoxLayout::TopToBottom, cells);
}

// Rows can have different lengths. There are at least two columns, because the second one is the
// one that stretches.
QLayout* Form(const std::vector<std::vector<Cell>>& rows) {
  auto* grid = new QGridLayout;
  grid->setColumnStretch(1, 1);
  size_t columns = 2;
  for (const auto& line : rows) columns = std::max(columns, line.size());
  for (int row = 0; row < std::ssize(rows); ++row) {
    for (int column = 0; column < std::ssize(rows[row]); ++column) {
      const Cell& cell = rows[row][column];
      // The last cell covers all columns that remain. If the longest row has 4 cells, the second
      // cell of a row with 2 cells spans 4 - 1 = 3 columns.
      const int span = column + 1 == std::ssize(rows[row]) ? static_cast<int>(columns) - column : 1;
      // An empty cell adds nothing and just leaves its column free, unlike in a row or column,
      // where it stretches.
      if (cell.widget) grid->addWidget(cell.widget, row, column, 1, span);
      if (cell.layout) grid->addLayout(cell.layout, row, column, 1, span);
    }
  }
  return grid;
}

QGroupBox* Group(uint32_t titleId, QLayout* content, int id) {
  auto* group = WithId(id, new QGroupBox(Text(titleId)));
  group->setLayout(content);
  return group;
}

// Pasted text can contain line breaks. They become spaces here, so that words stay apart, while
// PathEdit removes them.
std::string GetFieldText(const QLineEdit* field) {
  return desk::FromQt(field->text().replace('\n', ' ').replace('\r', ' '));
}

void SetText(QLineEdit* field, std::string_view text) {
  field->setText(desk::ToQt(text));
}

void FocusAndSelect(QLineEdit* field) {
  field->setFocus();
  field->selectAll();
}

}  // namespace app_framework
