/*
 * Builds property sheets that edit either one control of a template or the template's dialog as a
 * whole. The pages take their starting values from the TemplateEditor when they are constructed,
 * and the editor isn't changed while the sheet is open. If the sheet is closed with OK,
 * EditControl or EditDocument reads the pages and passes the new values to the editor.
 * OnEditProperties chooses between the two functions.
 */
#include "template_editor/dialogs/control_properties_dialog.h"

#include <QRegularExpression>

#include "app_framework/multi_page_dialogs.h"
#include "app_framework/program_texts_and_help.h"
#include "controls/templates/query_template_expansion.h"
#include "platform/desk/qt_interop.h"
#include "template_editor/dialogs/help_topics.h"
#include "template_editor/dialogs/text_input_widgets.h"
#include "template_editor/editing/template_control_insertion.h"
#include "template_editor/resources/texts.enu.h"

namespace template_editor {
namespace {

using namespace app_framework;

// Converts the ID of a control to the number by which queries refer to it. An ID of
// kDirectiveOffset + 2 gives 2, as in "#E2".
int NumberInQuery(const CControl& control) {
  return control.item.id - templates::kDirectiveOffset;
}

// Returns the label of the control: its own text, or for an edit box the static text before it.
QString GetName(const std::vector<CControl>& controls, size_t position) {
  // An edit box that comes first, or that doesn't follow a static text, has no label. The test for
  // position 0 must come first, because position - 1 would wrap around.
  const bool isBefore = controls[position].kind == Kind::kEdit;
  if (isBefore && (position == 0 || controls[position - 1].kind != Kind::kStaticText)) return {};
  // Removes the mark of the mnemonic but keeps the character after it: "&City" becomes "City", and
  // "&&" becomes "&".
  static const QRegularExpression mnemonic("&(.)");
  return desk::ToQt(controls[position - (isBefore ? 1 : 0)].item.text).replace(mnemonic, "\\1");
}

struct CGenDlg : Page {
  enum : int { kPage = 155, kCaption = 1014, kInformation = 1078 };

  // An empty `information` leaves the line below the caption blank. This is the case for the
  // dialog itself and for controls that queries can't refer to.
  CGenDlg(const std::string& text, const QString& information)
      : Page(kPage, msg::kGeneral, kPropertiesTopic), caption(kCaption, text) {
    QLabel* line = Static(kInformation);
    line->setText(information);
    setLayout(Column({Form({{Label(0, msg::kCaptionLabel), caption.GetWidget()}}), line, kStretch}));
  }

  CaptionField caption;
};

// Shows a rectangle as a corner and a size, and builds a new rectangle from the four fields on
// request. The page doesn't know what the corner is relative to, so callers must convert the
// coordinates in both directions.
class CPositionDlg : public Page {
 public:
  explicit CPositionDlg(const ZRECT& rect)
      : Page(kPage, msg::kPosition, kPropertiesTopic),
        x_(MakeNumberField(kX, rect.left)),
        y_(MakeNumberField(kY, rect.top)),
        width_(MakeNumberField(kWidth, rect.Width())),
        height_(MakeNumberField(kHeight, rect.Height())) {
    const auto inPixels = [](QLineEdit* field) { return Row({field, Static(0, msg::kPixels), kStretch}); };
    setLayout(Column({Form({{xLabel_, inPixels(x_)},
                            {yLabel_, inPixels(y_)},
                            {Label(0, msg::kWidthLabel), inPixels(width_)},
                            {Label(0, msg::kHeightLabel), inPixels(height_)}}),
                      kStretch}));
  }

  // The disabled fields keep their numbers, so GetRect still works afterwards and returns the
  // original corner.
  void FixCorner() {
    for (QWidget* widget : std::initializer_list<QWidget*>{xLabel_, x_, yLabel_, y_})
      widget->setEnabled(false);
  }
  // A field without a number counts as 0, because GetNumber returns 0 for it.
  ZRECT GetRect() const {
    return ZRECT::FromPositionAndSize({GetNumber(x_), GetNumber(y_)},
                                      {GetNumber(width_), GetNumber(height_)});
  }

 private:
  enum : int { kPage = 181, kX = 1065, kY, kWidth, kHeight };

  QLabel *xLabel_ = Label(0, msg::kXLabel), *yLabel_ = Label(0, msg::kYLabel);
  QLineEdit *x_, *y_, *width_, *height_;
};

class CTextDlg : public Page {
 public:
  explicit CTextDlg(uint32_t style) : Page(kPage, msg::kAlign, kPropertiesTopic), style_(style) {
    choice_->addItems({Text(msg::kLeft), Text(msg::kCentered), Text(msg::kRight)});
    // If both bits are set, Centered wins: style 3 selects entry 1, style 2 selects entry 2, and
    // style 0 selects entry 0, which is Left.
    choice_->setCurrentIndex(style & kCentered ? kCentered : style & kRight);
    setLayout(Column({Form({{Label(0, msg::kAlignTextLabel), choice_}}), kStretch}));
  }

  // Replaces the two alignment bits and keeps the other bits of the original style. For example,
  // 0x52 with Centered selected becomes 0x51.
  uint32_t GetStyle() const { return (style_ & ~(kCentered | kRight)) | choice_->currentIndex(); }

 private:
  enum : int { kPage = 156, kChoice = 1021 };
  // Bits of the style. The list of alignments has the entries Left, Centered and Right, so the position of an
  // entry is also the value for the style.
  static constexpr uint32_t kCentered = 1, kRight = 2;

  uint32_t style_;
  QComboBox* choice_ = ComboBox(kChoice);
};

struct CHelpDlg : Page {
  enum : int { kPage = 178, kHelpQuery = 1061 };

  explicit CHelpDlg(const std::string& text)
      : Page(kPage, msg::kHelp, kPropertiesTopic), help(new QueryField(kHelpQuery, text)) {
    setLayout(Column({Label(0, msg::kHelpQueryLabel), help}));
  }

  QueryField* help;
};

// Edits the query and lists the variables that can be inserted into it. The two tests in the loop
// are independent of each other, so a control can appear in both lists, as "#E2" and as "#R2".
struct CQryDlg : Page {
  enum : int { kPage = 177, kQuery = 1059, kVariables, kRanges };

  explicit CQryDlg(const TemplateEditor& editor)
      : Page(kPage, msg::kQueryString, kQueryTopic), query(new QueryField(kQuery, editor.GetQuery())) {
    QListWidget *variables = InsertingList(kVariables), *ranges = InsertingList(kRanges);
    const std::vector<CControl>& controls = editor.GetControls();
    for (size_t position = 0; position < controls.size(); ++position) {
      const auto add = [&](QListWidget* list, const char* form) {
        const QString variable = QString(form).arg(NumberInQuery(controls[position]));
        // The entry shows the variable and the label, such as "#E2   City", but a double-click
        // must insert "#E2" alone. The variable is therefore also stored separately as the item's
        // data. Passing `list` to the constructor adds the item to the list, which then owns it.
        auto* item = new QListWidgetItem(variable + "   " + GetName(controls, position), list);
        item->setData(Qt::UserRole, variable);
      };
      if (controls[position].kind == Kind::kEdit) add(variables, "#E%1");
      if (IsQueryVariable(controls[position].kind)) add(ranges, "#R%1");
    }
    setLayout(Column({Label(0, msg::kQueryLabel), query,
                      Row({Column({Label(0, msg::kVariablesLabel), variables}),
                           Column({Label(0, msg::kRangesLabel), ranges})}),
                      Static(0, msg::kDoubleClickInserts)}));
  }

  QListWidget* InsertingList(int number) {
    constexpr int kLines = 8;
    QListWidget* list = List(number);
    list->setFixedHeight(kLines * fontMetrics().lineSpacing());
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // The text is inserted at the caret and replaces any selection. It triggers textChanged like
    // typed text, so the maximum length of QueryField applies here too. The focus returns to the
    // query so that the user can go on typing.
    connect(list, &QListWidget::itemDoubleClicked, this, [this](const QListWidgetItem* item) {
      query->insertPlainText(item->data(Qt::UserRole).toString());
      query->setFocus();
    });
    return list;
  }

  QueryField* query;
};

// The Apply button is hidden, because the caller doesn't read the pages until the sheet has been closed.
struct Sheet : PropertySheet {
  Sheet(QWidget* parent, const std::vector<Page*>& pages)
      : PropertySheet(parent, kPropertiesSheet, Text(msg::kProperties), pages) {
    // The button is found by its ID, which is its object name, so the base class must have created
    // it by now.
    auto* apply = findChild<QPushButton*>(QString::number(kApply));
    apply->hide();
    // Remove the caption of the hidden button. Otherwise, its mnemonic couldn't be used on the pages.
    apply->setText({});
  }
};

// Decides whether the sheet gets the page for the alignment. Without that page, EditControl passes
// the style back unchanged.
bool HasAlignment(const CControl& control) {
  return control.kind == Kind::kEdit || control.kind == Kind::kAnimation ||
         (control.item.className == templates::kStaticClass && control.kind != Kind::kResultsMap);
}

QString InformationOn(const CControl& control) {
  if (!IsQueryVariable(control.kind)) return {};
  return Text(control.kind == Kind::kEdit ? msg::kEditId : msg::kRangeId, {NumberInQuery(control)});
}

void EditControl(QWidget* parent, TemplateEditor& editor, size_t position) {
  // This is a copy, so the style that is used after Move below doesn't depend on what the editor
  // does with its own list.
  const CControl control = editor.GetControls()[position];
  const ZPOINT origin = editor.GetCoordinateConverter().GetOrigin();
  auto* general = new CGenDlg(control.item.text, InformationOn(control));
  // The user sees positions relative to the origin, so it is subtracted here and added again
  // before Move. With an origin of (0, 20), a control at y = 50 is shown at 30, and entering 40
  // moves it to 60.
  auto* place = new CPositionDlg(editor.GetControlRect(position).Moved(-origin.x, -origin.y));
  auto* align = HasAlignment(control) ? new CTextDlg(control.item.style) : nullptr;
  auto* help = control.kind == Kind::kHelp ? new CHelpDlg(editor.GetHelp()) : nullptr;
  // Pages that don't apply to this control are null and are removed before the sheet is created.
  // `align` and `help` themselves stay null, which the code after Run relies on.
  std::vector<Page*> pages = {general, place, align, help};
  std::erase(pages, nullptr);
  Sheet sheet(parent, pages);
  if (sheet.Run() != kOk) return;

  if (help) editor.SetHelp(help->help->GetText());
  // The block lasts until the end of the function, so it covers the move as well as the new style
  // and caption.
  const UndoBlock block = editor.StartUndoBlock();
  editor.Move(position, place->GetRect().Moved(origin.x, origin.y));
  editor.ProcessToken(
      CProperty{position, align ? align->GetStyle() : control.item.style, general->caption.GetText()});
}

void EditDocument(QWidget* parent, TemplateEditor& editor) {
  auto* general = new CGenDlg(editor.GetHeader().caption, {});
  // The corner is always shown as (0, 0) and can't be edited, because a dialog only has a size
  // here. Only the size is read back below.
  auto* place = new CPositionDlg(ZRECT::FromPositionAndSize({}, editor.GetDocumentRect().Size()));
  place->FixCorner();
  auto* query = new CQryDlg(editor);
  Sheet sheet(parent, {general, place, query});
  if (sheet.Run() != kOk) return;

  editor.ResizeDocument(place->GetRect().Size());
  editor.SetCaption(general->caption.GetText());
  editor.SetQuery(query->query->GetText());
}

}  // namespace

void OnEditProperties(QWidget* parent, TemplateEditor& editor) {
  // This tests whether there is a primary control, not its position, so the control at position 0
  // is edited like the others.
  const auto primary = editor.GetPrimaryControl();
  if (primary)
    EditControl(parent, editor, *primary);
  else
    EditDocument(parent, editor);
}

}  // namespace template_editor
