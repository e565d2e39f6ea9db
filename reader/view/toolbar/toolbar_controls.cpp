/*
 * Creates the controls that represent commands on a toolbar and tells them which infobase they
 * work on. TavView_ToolBarProc takes both requests: the creation code goes to CreateControl, which
 * picks a builder by command number, and any other code hands an infobase to the style list and
 * the highlighter. The query and font boxes share CreateBox and ToolBox, which turns key presses
 * and list choices into the notification codes of the header. The other controls are windows
 * created by class name. Each control starts disabled and has its command number as its window ID.
 */
#include "reader/view/toolbar/toolbar_controls.h"

#include <QAction>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStyledItemDelegate>

#include "platform/desk/common_dialogs.h"
#include "platform/desk/dialog.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/editing/formats/font_name_and_size_formats.h"
#include "reader/editing/highlighter_pen/highlighter_pen.h"
#include "reader/editing/style_list/style_list.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/toolbar/query_boxes.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

constexpr int32_t kControlHeight = 21;

// Adds the kind label only when an entry is laid out for display. The item itself keeps the plain
// query, so the label doesn't get into the edit field when the user chooses the entry.
class QueryEntries : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

 protected:
  void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
    QStyledItemDelegate::initStyleOption(option, index);
    // The row is used as the entry index, so the items of the box must be in the same order as the
    // recent queries.
    option->text += ToQt(QueryTool_GetEntryKindLabel(index.row()));
  }
};

// A combo box on a toolbar. It notifies its command once for each press of Enter, but not when the user only
// browses the list.
class ToolBox : public QComboBox {
 public:
  ToolBox(QWidget* parent, bool isForQueries) : QComboBox(parent) {
    setEditable(true);
    setInsertPolicy(NoInsert);
    // By default, an editable combo box completes typed text from its list. Typing "tax" could
    // then turn into an older query that begins with "tax".
    setCompleter(nullptr);
    setMaxVisibleItems(16);
    setFocusPolicy(Qt::ClickFocus);
    // Disconnect this signal. Otherwise, when the box loses the focus, Qt would select the list item that has
    // the same text as the typed text.
    disconnect(lineEdit(), &QLineEdit::editingFinished, this, nullptr);
    // Qt emits this signal when the user chooses an item, even the current one, but not when code
    // changes the selection. Filling the list therefore doesn't run the command.
    connect(this, &QComboBox::activated, this, [this, isForQueries] {
      // Set the flag before reporting, because the command may depend on it. In a query box it is
      // cleared, so the chosen entry counts as unedited.
      lineEdit()->setModified(!isForQueries);  // in the font boxes, choosing an item counts as editing
      Report(kBoxAccepted);
    });
    if (isForQueries) setItemDelegate(new QueryEntries(this));
    Wnd_RestrictToCodePage(this);
  }

  void showPopup() override {
    // Report first, so that the entries can be updated before the list appears.
    Report(kBoxDroppingDown);
    QComboBox::showPopup();
  }

 protected:
  // Tab must be caught here, because QWidget::event uses it to move the focus before keyPressEvent
  // is called.
  bool event(QEvent* event) override {
    if (event->type() != QEvent::KeyPress) return QComboBox::event(event);
    switch (static_cast<QKeyEvent*>(event)->key()) {
      case Qt::Key_Tab:
      case Qt::Key_Enter:
      case Qt::Key_Return:
        Report(kBoxAccepted);
        break;
      case Qt::Key_Escape:
        Report(kBoxCancelled);
        break;
      case Qt::Key_Up:
      case Qt::Key_Down:
      case Qt::Key_PageUp:
      case Qt::Key_PageDown:
        // By default, these keys step through the entries of the closed box and emit `activated`
        // each time, which would run the command at every press.
        showPopup();
        break;
      default:
        return QComboBox::event(event);
    }
    event->accept();
    return true;
  }

  // The first click selects the whole text, so that typing replaces it. This doesn't apply to text that the
  // user has started to type.
  void focusInEvent(QFocusEvent* event) override {
    QComboBox::focusInEvent(event);
    if (event->reason() == Qt::MouseFocusReason && !lineEdit()->isModified()) {
      // Wait until the mouse press has been handled. It places the caret after the focus has
      // changed, and would undo a selection made now.
      QMetaObject::invokeMethod(lineEdit(), &QLineEdit::selectAll, Qt::QueuedConnection);
    }
  }

 private:
  void Report(ToolBoxCode code) { Wnd_NotifyParent(Wnd_FromWidget(this), code); }
};

// `command` decides whether this is a query box, and `longestText` limits the number of characters
// in the field.
ZWND CreateBox(uint32_t command, int32_t width, int32_t longestText) {
  auto* box = new ToolBox(Wnd_Widget(Frame_GetWindow()), command == msg::kCmdQueryTool);
  box->lineEdit()->setMaxLength(longestText);
  box->setAccessibleName(ToQt(uikit::CmdMgr_GetToolTip(command).value_or("")));
  // Uses the accessible name, so that name must be set first.
  if (command == msg::kCmdQueryTool) box->lineEdit()->setPlaceholderText(box->accessibleName());
  const ZWND window = Wnd_FromWidget(box);
  Wnd_SetId(window, static_cast<int32_t>(command));
  Wnd_SetFont(window, Frame_GetToolbarFont());
  Wnd_Move(window, {0, 0, width, kControlHeight});
  Wnd_Enable(window, false);
  return window;
}

ZWND CreateQueryTool() {
  const ZWND box = CreateBox(msg::kCmdQueryTool, 250, 4095);
  QLineEdit* field = static_cast<QComboBox*>(Wnd_Widget(box))->lineEdit();
  QAction* search = field->addAction(ToIcon(Picture::FromTheme("edit-find")), QLineEdit::LeadingPosition);
  search->setText(field->placeholderText());
  // Clicking the icon reports the same code as pressing Enter, with the focus already in the
  // field.
  QObject::connect(search, &QAction::triggered, field, [box, field] {
    field->setFocus();
    Wnd_NotifyParent(box, kBoxAccepted);
  });
  const auto tell = [] {
    Dlg_MessageBox(Frame_GetWindow(), uikit::FastString(msg::kQueryBoxIsFull), uikit::Brevio_GetTitle());
  };
  // The field emits this signal while it is still processing the input, for example the 4096th
  // character. The queued connection keeps the message box from running its event loop inside that
  // processing.
  QObject::connect(field, &QLineEdit::inputRejected, field, tell, Qt::QueuedConnection);
  QueryTool_AddBox(box);
  return box;
}

ZWND CreateFormatFont() {
  const ZWND box = CreateBox(msg::kCmdFontControl, 150, kMaxFaceLength);
  for (const FaceInfo& face : Font_Faces()) List_Add(box, kSelf, face.name);
  return box;
}

ZWND CreateFormatFontSize() {
  const ZWND box = CreateBox(msg::kCmdFontSizeControl, 58, 9);
  for (const int points : kStandardFontSizes) List_Add(box, kSelf, std::to_string(points));
  return box;
}

ZWND CreateOfClass(uint32_t command, const char* windowClass, int32_t width, uint32_t style) {
  const ZWND control = Wnd_Create({.className = windowClass,
                                   .style = WS_DISABLED | style,
                                   .rect = {0, 0, width, kControlHeight},
                                   .parent = Frame_GetWindow(),
                                   .id = static_cast<int32_t>(command)});
  Wnd_SetFont(control, Frame_GetToolbarFont());
  return control;
}

ZWND CreateControl(uintptr_t command) {
  switch (command) {
    case msg::kCmdQueryTool:
      return CreateQueryTool();
    case msg::kCmdFontControl:
      return CreateFormatFont();
    case msg::kCmdFontSizeControl:
      return CreateFormatFontSize();
    case msg::kCmdStyleControl:
      return CreateOfClass(msg::kCmdStyleControl, kStyleListClass, 175, kStyleListCompact);
    case msg::kCmdHighlighterControl:
      return CreateOfClass(msg::kCmdHighlighterControl, kHighlighterClass, 150, 0);
    default:
      return nullptr;
  }
}

}  // namespace

// `argument` is a command number when a control is created, and the window of an existing control
// otherwise. `value` is used only in the second case, as the infobase. Returns null if the command
// has no control, and after passing on an infobase.
ZWND TavView_ToolBarProc(uint32_t code, uintptr_t argument, uintptr_t value) {
  if (code == CMDCONTROL_CREATE) return CreateControl(argument);
  const auto control = reinterpret_cast<ZWND>(argument);
  // Both functions ignore controls of other classes, so the type of the control needn't be checked.
  StyleList_SetInfobase(control, reinterpret_cast<tagTAV*>(value));
  Highlighter_SetInfobase(control, reinterpret_cast<tagTAV*>(value));
  return nullptr;
}

}  // namespace reader
