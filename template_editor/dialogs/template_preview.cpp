#include "template_editor/dialogs/template_preview.h"

#include <QAbstractButton>
#include <QProgressBar>

#include "controls/template_form/query_template_to_dialog_conversion.h"
#include "platform/desk/desktop.h"
#include "platform/desk/font.h"
#include "platform/desk/qt_interop.h"

// Qt documents and exports this function, but callers must declare it themselves.
Q_GUI_EXPORT void qt_set_sequence_auto_mnemonic(bool on);

namespace template_editor {
namespace {

using templates::Purpose;

// Shows the search animation as a still picture at 50 percent.
void HoldStill(QProgressBar* busy) {
  busy->setRange(0, 2);
  busy->setValue(1);
}

}  // namespace

CoordinateConverter GetCanvasCoordinateConverter() {
  constexpr int kCaptionHeight = 20;
  return {desk::Font_DialogBaseUnits(desk::Font({.face = "Helv", .size = 8.0 * desk::kPixelsPerInch / 72})),
          kCaptionHeight};
}

QWidget* MakeInertControl(const templates::CDlgItem& item, QWidget* parent) {
  // Underline the control's mnemonic, but don't make it a shortcut, because it would conflict with the
  // shortcuts of the menu bar.
  qt_set_sequence_auto_mnemonic(false);
  QWidget* widget = desk::Wnd_Widget(desk::Dlg_CreateStoredItem(ToStoredItem(item, Purpose::kPreview).value(),
                                                                desk::Wnd_FromWidget(parent)));
  qt_set_sequence_auto_mnemonic(true);
  widget->setAttribute(Qt::WA_TransparentForMouseEvents);
  widget->setFocusPolicy(Qt::NoFocus);
  if (auto* button = qobject_cast<QAbstractButton*>(widget)) button->setAutoExclusive(false);
  if (auto* busy = qobject_cast<QProgressBar*>(widget)) HoldStill(busy);
  return widget;
}

void RunTestDialog(QWidget* parent, const templates::QueryTemplateFile& file) {
  const desk::StoredDialog form = ToStoredDialog(file, Purpose::kPreview);
  const auto procedure = [&](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
    if (message == desk::WM_INITDIALOG) {
      templates::CheckFirstRadioButtons(dialog, form);
      for (auto* busy : desk::Wnd_Widget(dialog)->findChildren<QProgressBar*>()) HoldStill(busy);
    } else if (message == desk::WM_COMMAND && (wparam == desk::kIdOk || wparam == desk::kIdCancel)) {
      desk::Dlg_End(dialog, desk::CommandId(wparam));
    }
    return 0;
  };
  desk::Dlg_RunModal(desk::Dlg_CreateStored(form, desk::Wnd_FromWidget(parent), procedure));
}

}  // namespace template_editor
