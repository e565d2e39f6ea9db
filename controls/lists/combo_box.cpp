// The combo box: a text field above a list box. Typing in the field scrolls the list, and selecting an entry
// in the list copies its text to the field.
#include <QAccessible>
#include <QKeyEvent>
#include <QLineEdit>

#include "controls/base/control.h"
#include "controls/base/library_startup.h"
#include "controls/list_box_and_combo_box.h"
#include "controls/lists/window_class_registration.h"
#include "platform/desk/font.h"
#include "platform/desk/keys.h"
#include "platform/desk/qt_interop.h"

namespace controls {
namespace {

using namespace desk;

// WM_COMMAND carries the ID of its sender, and `HandleMessage` reacts only to `kListId`.
constexpr int32_t kFieldId = 100, kListId = 186;
constexpr int32_t kGap = 2;

// The text field. It passes the keys that move through a list (Up, Down, Page Up, Page Down, Ctrl+Home and
// Ctrl+End) to the list box.
class Field : public QLineEdit {
 public:
  Field(ZWND combo, ZWND list) : QLineEdit(Wnd_ClientWidget(combo)), combo_(combo), list_(list) {}

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    const uint32_t key = Key_FromEvent(*event);
    // Home and End without Ctrl, or with more modifiers such as Ctrl+Shift, stay in the text
    // field, where they move the cursor or extend the marked text.
    const bool toEnd = (key == VK_HOME || key == VK_END) && Key_ModifiersFromEvent(*event) == kCtrlModifier;
    if (!toEnd && key != VK_UP && key != VK_DOWN && key != VK_PRIOR && key != VK_NEXT)
      return QLineEdit::keyPressEvent(event);
    // The focus stays in the field. When the key moves the selection, the list notifies the combo
    // box, and `OnListEvent` copies the new entry to the field.
    Wnd_Send(list_, WM_KEYDOWN, key);
  }

  void focusInEvent(QFocusEvent* event) override {
    QLineEdit::focusInEvent(event);
    // QLineEdit itself selects the text if the focus comes from Tab or a shortcut. `setFocus`
    // without a reason arrives here as `OtherFocusReason`. After a mouse click, the text isn't
    // selected, so the cursor stays where the user clicked.
    if (event->reason() == Qt::OtherFocusReason) selectAll();
    Wnd_NotifyParent(combo_, VCBN_SETFOCUS);
  }

 private:
  ZWND combo_, list_;
};

class ComboBox : public Control {
 public:
  static constexpr const char* kClass = kVComboBoxClass;
  using Control::Control;

  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override {
    switch (message) {
      case WM_CREATE:
        Create();
        return 0;
      case WM_SIZE:
        // `Create` sets `field_` after `list_`, so if `field_` is set, both parts exist.
        if (field_) ArrangeParts();
        return 0;
      case WM_SETFONT:
        SetFont(*reinterpret_cast<const Font*>(wparam));
        return 0;
      case WM_SETTEXT:
        Wnd_Send(field_, message, wparam, lparam);
        // QLineEdit emits `textEdited` only when the user edits the text, so the handler in
        // `Create` doesn't scroll the list for a text set by the program.
        ScrollListToText();
        return 1;
      case WM_GETTEXT:
      case WM_GETTEXTLENGTH:
        return Wnd_Send(field_, message, wparam, lparam);
      case WM_COMMAND:
        if (LowWord(wparam) == kListId) OnListEvent(HighWord(wparam));
        return 0;
      default:
        return Wnd_CallDefault(Window(), message, wparam, lparam);
    }
  }

  ZWND List() const { return list_; }
  QLineEdit& LineEdit() const { return *Wnd_GetWidgetAs<QLineEdit>(field_); }

  // Gives the text field and the list the accessible name of the combo box. The dialog sets this name only
  // for the combo box as a whole, so screen readers would otherwise find its two parts without a name.
  void SetAccessibleNames() {
    QWidget* comboWidget = Wnd_Widget(Window());
    const QString name = QAccessible::queryAccessibleInterface(comboWidget)->text(QAccessible::Name);
    LineEdit().setAccessibleName(name);
    Wnd_Widget(list_)->setAccessibleName(name);
  }

  // An empty list gives an empty string, which clears the field. `setText` doesn't emit
  // `textEdited`, so `ScrollListToText` doesn't run and the entry stays highlighted in the list.
  // The text is selected so that typing replaces it.
  void ShowSelected() {
    char entry[TAV_NAME_SIZE];
    VListBox_GetString(list_, entry, sizeof entry);
    LineEdit().setText(ToQt(entry));
    LineEdit().selectAll();
  }

 private:
  void Create() {
    Wnd_ShowScrollBar(Window(), Bar::kHorizontal, false);
    Wnd_ShowScrollBar(Window(), Bar::kVertical, false);
    // The list comes first because the constructor of `Field` needs its handle.
    list_ = Wnd_Create({.className = kVListBoxClass,
                        .style = WS_VISIBLE | WS_BORDER | WS_VSCROLL,
                        .parent = Window(),
                        .id = kListId});
    auto* field = new Field(Window(), list_);
    field_ = Wnd_FromWidget(field);
    Wnd_SetId(field_, kFieldId);
    Wnd_RestrictToCodePage(field);
    field->show();
    Wnd_Widget(Window())->setFocusProxy(field);
    // The list is scrolled before the parent is notified, so the parent finds it at the new text.
    QObject::connect(field, &QLineEdit::textEdited, field, [window = Window()] {
      CallControl<ComboBox>(window, [](ComboBox& combo) { combo.ScrollListToText(); });
      Wnd_NotifyParent(window, VCBN_EDITCHANGE);
    });
    // This must come last because it uses both parts.
    SetFont(Wnd_GetFont(Window()));
  }

  int32_t ListTop() const { return LineEdit().sizeHint().height() + kGap; }

  void SetFont(const Font& font) {
    Wnd_SetFont(field_, font);
    Wnd_SetFont(list_, font);
    const ZSIZE list = Wnd_GetPreferredSize(list_);
    // Only the list shrinks in the minimum size, not the field. With a list of 200 x 160 and
    // `ListTop()` = 26, the preferred size is 200 x 186 and the minimum is 100 x 106.
    Wnd_SetPreferredSize(Window(), {list.width, ListTop() + list.height},
                         {list.width / 2, ListTop() + list.height / 2});
    ArrangeParts();
  }

  void ArrangeParts() {
    const ZRECT client = Wnd_GetClientRect(Window());
    Wnd_Move(field_, {0, 0, client.right, ListTop() - kGap});
    // If the window is lower than the field, `max` gives the list a height of 0 instead of a
    // negative one.
    Wnd_Move(list_, {0, ListTop(), client.right, std::max(client.bottom, ListTop())});
  }

  // `VListBox_VirtualSelect` doesn't notify the combo box. A notification would make `OnListEvent`
  // replace the text that the user is typing.
  void ScrollListToText() { VListBox_VirtualSelect(list_, Wnd_GetText(field_).c_str()); }

  void OnListEvent(int code) {
    // A click in the list gives it the focus. Passing the focus on lets the user continue typing
    // in the field.
    if (code == VLBN_SETFOCUS) Wnd_SetFocus(field_);
    if (code == VLBN_DBLCLK) Wnd_NotifyParent(Window(), VCBN_DBLCLK);
    if (code != VLBN_SELCHANGE) return;
    // The field is updated first, so the parent already reads the new text when it handles the
    // notification.
    ShowSelected();
    Wnd_NotifyParent(Window(), VCBN_SELCHANGE);
  }

  ZWND field_ = nullptr, list_ = nullptr;
};

ZWND GetList(ZWND combo) {
  return GetFromControl<ComboBox>(combo, [](ComboBox& box) { return box.List(); });
}

}  // namespace

// Each combo box creates a list box, so `StartListBox` must also have run before the first combo
// box is created.
void StartComboBox() {
  RegisterControl({ComboBox::kClass, ControlProc<ComboBox>, SystemColor::kNone});
}

}  // namespace controls

using controls::ComboBox;
using controls::GetList;

int32_t VComboBox_SetIterator(ZWND combo, tagVLISTBOXITERATOR* iterator) {
  return controls::CallControl<ComboBox>(combo, [&](ComboBox& box) {
    const int32_t result = VListBox_SetIterator(box.List(), iterator);
    box.SetAccessibleNames();
    // The list selects its first entry without a notification, so `OnListEvent` doesn't copy it to
    // the field.
    box.ShowSelected();
    return result;
  });
}

tagVLISTBOXITERATOR* VComboBox_GetIterator(ZWND combo) {
  return VListBox_GetIterator(GetList(combo));
}

uint32_t VComboBox_GetString(ZWND combo, char* buffer, uint32_t size) {
  return VListBox_GetString(GetList(combo), buffer, size);
}

int32_t VComboBox_SelectString(ZWND combo, const char* text) {
  return VListBox_SelectString(GetList(combo), text);
}

int32_t VComboBox_LimitText(ZWND combo, uint32_t length) {
  return controls::CallControl<ComboBox>(
      combo, [&](ComboBox& box) { box.LineEdit().setMaxLength(static_cast<int>(length)); });
}
