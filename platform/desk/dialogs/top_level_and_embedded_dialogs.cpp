/*
 * Builds dialogs from form descriptions, runs them and routes their messages to a dialog
 * procedure. A dialog is constructed, attached to its procedure and filled with controls before
 * `PrepareToShow` sends WM_INITDIALOG and settles its size, position and focus. `Run` then loops
 * until `End` stores a result or the window disappears, and destroys the dialog. Closing the
 * window, Escape and Enter become WM_COMMAND messages, so the procedure decides whether the dialog
 * ends. Because a procedure may destroy its own dialog, handles and the shared result are copied
 * to local variables before it is called.
 */
#include "platform/desk/dialogs/top_level_and_embedded_dialogs.h"

#include <QApplication>
#include <QButtonGroup>
#include <QCloseEvent>
#include <QComboBox>
#include <QLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <algorithm>

#include "platform/desk/desktop.h"
#include "platform/desk/dialogs/control_lookup.h"
#include "platform/desk/dialogs/dialog_layout.h"
#include "platform/desk/font.h"
#include "platform/desk/loop.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

std::optional<FormNode> LoadDialog(void* module, uint32_t number) {
  return LoadForm(module, FormTableName("dialog", number));
}

DialogWindow* BuildDialog(void* module, uint32_t number, ZWND owner, DialogProc procedure) {
  const std::optional<FormNode> form = LoadDialog(module, number);
  if (!form || !Desk_HasDisplay()) return nullptr;
  auto* dialog = new DialogWindow(owner);
  // Attaching comes before building, so a failed form can be destroyed through its handle. The
  // procedure hears nothing of that failure, because `Initialize` has not run yet.
  dialog->Attach(dialog, static_cast<int>(number), std::move(procedure));
  dialog->setWindowTitle(ToQt(form->text));
  if (!BuildForm(*form, dialog, module)) {
    Wnd_Destroy(dialog->Handle());
    return nullptr;
  }
  // This must follow `BuildForm`, because `SetResizable` sets the size constraint on the layout
  // that exists by then.
  dialog->SetResizable(HasExpandingContent(*form));
  return dialog;
}

// Makes drop-down lists wide enough for the items that the dialog procedure added, up to a certain width.
void WidenChoices(const QWidget& dialog) {
  constexpr int kMaxCharacters = 40, kMaxItems = 100, kArrowAndMargins = 36;
  for (QComboBox* box : dialog.findChildren<QComboBox*>()) {
    const QFontMetrics metrics = box->fontMetrics();
    int widest = 0;
    // Only the first 100 items are measured, which limits the time spent on long lists.
    for (int i = 0; i < std::min(box->count(), kMaxItems); ++i) {
      const int picture = box->itemIcon(i).isNull() ? 0 : box->iconSize().width();
      widest = std::max(widest, picture + metrics.horizontalAdvance(box->itemText(i)));
    }
    // With digits 7 pixels wide, a 400-pixel item is capped at 40 * 7 = 280, and the box gets a
    // minimum width of 280 + 36 = 316. A box that already has a larger minimum keeps it.
    widest = std::min(widest, kMaxCharacters * metrics.horizontalAdvance('0'));
    if (widest + kArrowAndMargins > std::max(box->minimumWidth(), box->minimumSizeHint().width()))
      box->setMinimumWidth(widest + kArrowAndMargins);
  }
}

// Reports whether the user can reach a control with the Tab key. In a group of radio buttons, the Tab key
// only reaches the selected one.
bool IsTabStop(const QWidget* widget, const QWidget* within) {
  const auto* radio = qobject_cast<const QRadioButton*>(widget);
  // While no button of the group is selected, each of them counts as reachable.
  if (radio && radio->group() && radio->group()->checkedButton() && !radio->isChecked()) return false;
  // The focus chain runs through the whole window, so widgets outside `within` have to be
  // excluded. `isVisibleTo` also works before the dialog is displayed, when `isVisible` would
  // still be false.
  return within->isAncestorOf(widget) && (widget->focusPolicy() & Qt::TabFocus) && widget->isEnabled() &&
         widget->isVisibleTo(within);
}

// Read-only text fields and push buttons don't count as input. Other widgets, such as check boxes
// and lists, do.
bool TakesInput(const QWidget* widget) {
  const auto* field = qobject_cast<const QLineEdit*>(widget);
  return field ? !field->isReadOnly() : !qobject_cast<const QPushButton*>(widget);
}

}  // namespace

ZWND DialogHost::Attach(QWidget* widget, int controlId, DialogProc procedure) {
  procedure_ = std::make_shared<DialogProc>(std::move(procedure));
  handle_ = Wnd_AttachProcedure(widget, HandleMessage, kDialogClass);
  Wnd_SetId(handle_, controlId);
  return handle_;
}

void DialogHost::Initialize() {
  // Set this before sending, because `HandleMessage` drops messages for a dialog that isn't
  // initialized, including WM_INITDIALOG.
  isInitialized_ = true;
  Wnd_Send(handle_, WM_INITDIALOG);
  if (const QWidget* widget = Wnd_Widget(handle_); widget && widget->layout()) WidenChoices(*widget);
}

intptr_t DialogHost::HandleMessage(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
  // Text and font messages get the default handling and never reach the procedure.
  if (message == WM_SETTEXT || message == WM_GETTEXT || message == WM_GETTEXTLENGTH || message == WM_SETFONT)
    return Wnd_CallDefault(window, message, wparam, lparam);
  // Closing is turned into a click on Cancel. The window stays open unless the procedure reacts to
  // that command.
  if (message == WM_CLOSE) return Wnd_Send(window, WM_COMMAND, MakeCommandParam(kIdCancel, kClicked));
  if (message == WM_COMMAND && wparam == MakeCommandParam(kIdHelp, kClicked))
    return Wnd_Send(window, WM_HELP, kIdHelp, lparam);

  DialogHost* host = Wnd_GetWidgetAs<DialogHost>(window);
  // Messages that arrive while the controls are being built end here with 0.
  if (!host || !host->isInitialized_ || !*host->procedure_) return 0;
  // Cleared before the call, so that messages sent while the procedure handles WM_DESTROY no
  // longer reach it.
  if (message == WM_DESTROY) host->isInitialized_ = false;
  // The procedure may destroy its dialog, so keep the procedure in memory until it returns.
  const std::shared_ptr<DialogProc> procedure = host->procedure_;
  return (*procedure)(window, message, wparam, lparam);
}

DialogWindow::DialogWindow(ZWND owner) : QDialog(OwnerWidget(owner)) {}

void DialogWindow::SetResizable(bool resizable) {
  resizable_ = resizable;
  setSizeGripEnabled(resizable);
  // `SetFixedSize` ties the window to the size hint of its layout, so the user can't resize it.
  // Without a layout, only the flag and the size grip change.
  if (layout())
    layout()->setSizeConstraint(resizable ? QLayout::SetDefaultConstraint : QLayout::SetFixedSize);
}

bool DialogWindow::PrepareToShow() {
  const ZWND handle = Handle();
  if (layout()) {
    // Lay out once before WM_INITDIALOG, so that the procedure finds controls with real sizes. The
    // second pass below takes in what the procedure and `WidenChoices` changed.
    layout()->activate();
    resize(sizeHint());
  }
  Initialize();
  // If the procedure called `Dlg_End` during WM_INITDIALOG, the result is already stored and the
  // dialog must not appear.
  if (!Wnd_Exists(handle) || *result_) return false;
  if (layout()) {
    layout()->activate();
    const ZRECT area = Desk_WorkAreaOf(parentWidget() ? Wnd_FromWidget(parentWidget()) : handle);
    const int maxHeight = area.Height() - style()->pixelMetric(QStyle::PM_TitleBarHeight);
    FitHeight(this, maxHeight);
    if (resizable_ && height() > maxHeight) resize(width(), maxHeight);
  }
  // Qt sets `WA_Moved` when a window gets an explicit position, so a place chosen by the procedure
  // is kept.
  if (!testAttribute(Qt::WA_Moved)) Dlg_Center(handle);
  if (!focusWidget() || !focusWidget()->isEnabled()) FocusFirstControl(this);
  // From here on, `End` destroys the dialog at once. Before this line it only stores the result,
  // and `Run` switches back to that behavior.
  modeless_ = true;
  return Wnd_Exists(handle);
}

int DialogWindow::Run(bool blocksOtherWindows) {
  const ZWND handle = Handle();
  const auto result = result_;
  // A dialog from `Dlg_Create` is already initialized, so it doesn't receive WM_INITDIALOG twice.
  if (IsInitialized() || PrepareToShow()) {
    modeless_ = false;
    if (blocksOtherWindows) {
      Loop_RunModal(handle);
    } else {
      show();
      Loop_RunUntil([&] { return *result || !Wnd_Exists(handle); });
    }
  }
  Wnd_Destroy(handle);
  // `this` may be gone by now, so only local variables are used. A dialog that was destroyed
  // without a call to `End` counts as canceled.
  return result->value_or(kIdCancel);
}

void DialogWindow::End(int result) {
  // Nobody waits for the result of a modeless dialog, so it is discarded.
  if (modeless_) return Wnd_Destroy(Handle());
  // Keep the first result. Hiding the dialog sends a message to its procedure, which may then call `Dlg_End`
  // a second time.
  if (*result_) return;
  *result_ = result;
  hide();
}

void DialogWindow::SendCommand(int commandId) {
  // A disabled button blocks its keyboard equivalent too. If there is no such control, the command
  // is still sent, so Escape works in a dialog without a Cancel button.
  const QWidget* button = FindControl(Handle(), commandId);
  if (button && !button->isEnabled()) return Desk_Beep();
  Wnd_Send(Handle(), WM_COMMAND, MakeCommandParam(commandId, kClicked),
           reinterpret_cast<intptr_t>(Dlg_GetControl(Handle(), commandId)));
}

// Qt calls this for Escape. The base class isn't called, because it would hide the dialog without
// asking the procedure.
void DialogWindow::reject() {
  SendCommand(kIdCancel);
}

void DialogWindow::closeEvent(QCloseEvent* event) {
  event->ignore();
  SendCommand(kIdCancel);
}

void DialogWindow::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_F1) return SendHelpRequest(Handle());
  const bool enters = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  const auto isDefault = [](const QPushButton* button) { return button->isDefault() && button->isVisible(); };
  // Without a visible default button, Enter counts as OK. Otherwise `QDialog` clicks the default
  // button.
  if (enters && std::ranges::none_of(findChildren<QPushButton*>(), isDefault)) return SendCommand(kIdOk);
  QDialog::keyPressEvent(event);
}

// The caller still has to call `Initialize`. If a control can't be created, the partly built form
// is destroyed.
ChildForm* ChildForm::Create(const FormNode& form, void* module, QWidget* parent, DialogProc procedure) {
  auto* child = new ChildForm(parent);
  child->Attach(child, form.id, std::move(procedure));
  child->setWindowTitle(ToQt(form.text));
  if (BuildForm(form, child, module)) return child;
  Wnd_Destroy(child->Handle());
  return nullptr;
}

QWidget* OwnerWidget(ZWND owner) {
  // `DialogWindow` calls this function for the argument of its base class, so the toolkit is
  // initialized before the `QDialog` is constructed.
  Desk_InitializeToolkit();
  QWidget* widget = Wnd_Widget(owner);
  if (!widget) widget = QApplication::activeModalWidget();
  if (!widget) widget = QApplication::activeWindow();
  return widget ? widget->window() : nullptr;
}

void SendHelpRequest(ZWND dialog) {
  const int id = Dlg_FocusedControlId(dialog);
  Wnd_Send(dialog, WM_HELP, id, reinterpret_cast<intptr_t>(id ? Dlg_GetControl(dialog, id) : nullptr));
}

bool FocusFirstControl(QWidget* parent) {
  QWidget* first = nullptr;
  bool takesInput = false;
  // The focus chain is a ring, so the loop ends when it returns to `parent`.
  for (QWidget* widget = parent->nextInFocusChain(); widget != parent; widget = widget->nextInFocusChain()) {
    if (!IsTabStop(widget, parent)) continue;
    if (!first) first = widget;
    // For a read-only field followed by a default OK button, `first` is the field but `takesInput`
    // stays false, so OK gets the focus.
    takesInput = takesInput || TakesInput(widget);
  }
  if (!takesInput) {
    // If the dialog only displays something, focus the default button, so that Enter or the space bar closes
    // the dialog.
    const QList<QPushButton*> buttons = parent->window()->findChildren<QPushButton*>();
    const auto found = std::ranges::find_if(buttons, [&](const QPushButton* button) {
      return button->isDefault() && IsTabStop(button, parent->window());
    });
    if (found != buttons.end()) first = *found;
  }
  if (first) Dlg_FocusControl(Wnd_FromWidget(first), kSelf);
  return first;
}

int Dlg_Run(void* module, uint32_t number, ZWND owner, DialogProc procedure) {
  DialogWindow* dialog = BuildDialog(module, number, owner, std::move(procedure));
  return dialog ? dialog->Run() : kDialogFailed;
}

// Nothing here shows the dialog; that is left to the caller. Returns null if the procedure ends
// the dialog during WM_INITDIALOG.
ZWND Dlg_Create(void* module, uint32_t number, ZWND owner, DialogProc procedure) {
  DialogWindow* dialog = BuildDialog(module, number, owner, std::move(procedure));
  if (!dialog) return nullptr;
  const ZWND handle = dialog->Handle();
  if (dialog->PrepareToShow()) return handle;
  Wnd_Destroy(handle);
  return nullptr;
}

ZWND Dlg_CreateChild(void* module, uint32_t number, ZWND parent, DialogProc procedure) {
  const std::optional<FormNode> form = LoadDialog(module, number);
  // Without a parent widget, Qt would make the form a top-level window.
  if (!form || !Wnd_Exists(parent)) return nullptr;
  ChildForm* child = ChildForm::Create(*form, module, Wnd_Widget(parent), std::move(procedure));
  if (!child) return nullptr;
  const ZWND handle = child->Handle();
  child->layout()->setContentsMargins({});
  // The form gets its size before WM_INITDIALOG and is shown afterwards, so the user doesn't see
  // the procedure filling it.
  child->adjustSize();
  child->Initialize();
  Wnd_Show(handle);
  return Wnd_Exists(handle) ? handle : nullptr;
}

// Destroys the dialog before returning. Fails for a window that isn't a `DialogWindow`, such as a
// `ChildForm`.
int Dlg_RunModal(ZWND dialog) {
  auto* window = Wnd_GetWidgetAs<DialogWindow>(dialog);
  return window ? window->Run() : kDialogFailed;
}

void Dlg_End(ZWND dialog, int result) {
  if (auto* window = Wnd_GetWidgetAs<DialogWindow>(dialog)) window->End(result);
}

void Dlg_Center(ZWND window, ZWND relativeTo) {
  QWidget* widget = Wnd_Widget(window);
  if (!widget) return;
  const QWidget* reference = relativeTo ? Wnd_Widget(relativeTo) : widget->parentWidget();
  // A hidden or minimized reference has no useful position, so the screen with the pointer is used
  // instead.
  if (reference && (!reference->isVisible() || reference->isMinimized())) reference = nullptr;
  const ZWND referenceWindow = Wnd_FromWidget(const_cast<QWidget*>(reference));
  const ZRECT area = reference ? Desk_WorkAreaOf(referenceWindow) : Desk_WorkAreaAt(Desk_PointerPosition());
  const ZRECT place = !reference              ? area
                      : reference->isWindow() ? FromQt(reference->frameGeometry())
                                              : Wnd_GetScreenRect(referenceWindow);
  // Before a window is displayed, the size of its frame is unknown. So assume that it is as large as the
  // frame of the reference window.
  const QWidget* framed = widget->isVisible() || !reference ? widget : reference->window();
  const QSize size = widget->size() + (framed->frameSize() - framed->size());
  // In an area from 0 to 1920, a 600-pixel window that should start at 1400 is moved to 1320. If
  // it is wider than the area, `low` wins, so the left or top edge stays visible.
  const auto within = [](int start, int extent, int low, int high) {
    return std::max(low, std::min(start, high - extent));
  };
  widget->move(
      within(place.left + (place.Width() - size.width()) / 2, size.width(), area.left, area.right),
      within(place.top + (place.Height() - size.height()) / 2, size.height(), area.top, area.bottom));
}

bool Dlg_IsResizable(ZWND dialog) {
  const auto* window = Wnd_GetWidgetAs<DialogWindow>(dialog);
  return window && window->IsResizable();
}

void Dlg_Resize(ZWND dialog, ZSIZE size) {
  QWidget* widget = Wnd_Widget(dialog);
  if (!widget) return;
  const ZRECT area =
      Desk_WorkAreaOf(Wnd_FromWidget(widget->parentWidget() ? widget->parentWidget() : widget));
  const int titleBar = widget->style()->pixelMetric(QStyle::PM_TitleBarHeight);
  // The minimum is applied last and wins over the work area. For example, 3000 x 200 in an area of
  // 1920 x 1010 with a minimum of 400 x 300 becomes 1920 x 300.
  widget->resize(
      ToQt(size).boundedTo({area.Width(), area.Height() - titleBar}).expandedTo(widget->minimumSize()));
}

void Dlg_SetMinimumSize(ZWND dialog, ZSIZE size) {
  QWidget* widget = Wnd_Widget(dialog);
  if (!widget) return;
  // A zero in `size` selects the needed value: {0, 500} with {300, 400} needed gives {300, 500}.
  // Without a layout, the caller's values are used as they are and can also reduce the minimum.
  const QSize needed = widget->layout() ? widget->layout()->totalMinimumSize() : widget->minimumSize();
  // The controls need a certain minimum size. The caller can only increase it, not reduce it.
  const QSize minimum(size.width ? size.width : needed.width(), size.height ? size.height : needed.height());
  widget->setMinimumSize(widget->layout() ? minimum.expandedTo(needed) : minimum);
}

void Dlg_DisableAutoLayout(ZWND dialog) {
  auto* window = Wnd_GetWidgetAs<DialogWindow>(dialog);
  if (!window) return;
  // Bring the controls to their final places first, because they stay there once the layout is
  // deleted.
  if (window->layout()) window->layout()->activate();
  delete window->layout();
  window->setMinimumSize(window->size());
  // The fixed-size constraint of the layout may have left a maximum size on the window, which
  // would still prevent resizing.
  window->setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
  window->SetResizable(true);
}

ZSIZE Dlg_BaseUnits(ZWND dialog) {
  return Font_DialogBaseUnits(Wnd_GetFont(dialog));
}

}  // namespace desk
