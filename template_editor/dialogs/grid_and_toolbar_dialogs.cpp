/*
 * Runs two small modal dialogs, one for the grid and one for the visibility of the toolbars. Both
 * work directly on the caller's objects, but change them only when the user confirms. GridDialog
 * first validates its numbers and then writes the settings, while ToolbarsDialog lets the accepted
 * signal of the dialog update the toolbars.
 */
#include "template_editor/dialogs/grid_and_toolbar_dialogs.h"

#include <QToolBar>

#include "app_framework/dialog.h"
#include "app_framework/program_texts_and_help.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/qt_interop.h"
#include "template_editor/dialogs/help_topics.h"
#include "template_editor/dialogs/text_input_widgets.h"
#include "template_editor/resources/texts.enu.h"

namespace template_editor {
namespace {

using namespace app_framework;

class GridDialog : public Dialog {
 public:
  GridDialog(QWidget* parent, GridSettings* grid)
      : Dialog(parent, kGridDialog, Text(msg::kGridSettings), kGridTopic),
        grid_(grid),
        width_(MakeNumberField(kWidth, grid->step.cx)),
        height_(MakeNumberField(kHeight, grid->step.cy)) {
    snaps_->setChecked(grid->snaps);
    const auto inUnits = [](QLineEdit* field) {
      return Row({field, Static(0, msg::kDialogUnits), kStretch});
    };
    SetContent(Form({{Label(0, msg::kWidthLabel), inUnits(width_)},
                     {Label(0, msg::kHeightLabel), inUnits(height_)},
                     {snaps_}}));
    FocusAndSelect(width_);
  }

 private:
  enum : int { kWidth = 1001, kHeight, kSnaps };
  static constexpr int kMinStep = 4, kMaxStep = 100;

  // Checks both fields before anything is written. The limits are inclusive, so 4 and 100 are
  // accepted, but 3 and 101 aren't. Text that isn't a number gives 0 and is rejected too. After
  // the warning, the dialog stays open with the wrong field selected, and `*grid_` is unchanged.
  void OnOK() override {
    for (QLineEdit* field : {width_, height_}) {
      if (const int step = field->text().toInt(); step >= kMinStep && step <= kMaxStep) continue;
      desk::Dlg_MessageBox(desk::Wnd_FromWidget(this),
                           desk::FromQt(Text(msg::kNumberOutOfRange, {kMinStep, kMaxStep})), {},
                           desk::kIconWarning);
      return FocusAndSelect(field);
    }
    *grid_ = {{GetNumber(width_), GetNumber(height_)}, snaps_->isChecked()};
    done(kOk);
  }

  GridSettings* grid_;
  QLineEdit *width_, *height_;
  QCheckBox* snaps_ = Check(kSnaps, msg::kSnapToGrid);
};

class ToolbarsDialog : public Dialog {
 public:
  ToolbarsDialog(QWidget* parent, const Toolbars& bars)
      : Dialog(parent, kToolbarsDialog, Text(msg::kToolbars), kToolbarsTopic) {
    constexpr int kFirstBox = 1055;
    QBoxLayout* column = Column({});
    for (int index = 0; index < std::ssize(bars); ++index) {
      // The texts are found by counting up from msg::kStandard, so their IDs must be consecutive
      // and in the order of the Toolbars array.
      QCheckBox* box = Check(kFirstBox + index, msg::kStandard + index);
      // isVisible would also be false for a toolbar whose window isn't shown at the moment.
      box->setChecked(!bars[index]->isHidden());
      connect(this, &QDialog::accepted, [box, bar = bars[index]] { bar->setVisible(box->isChecked()); });
      column->addWidget(box);
    }
    SetContent(column);
  }
};

}  // namespace

void EditGridSettings(QWidget* parent, GridSettings* grid) {
  GridDialog(parent, grid).Run();
}

void ChooseToolbars(QWidget* parent, const Toolbars& bars) {
  ToolbarsDialog(parent, bars).Run();
}

}  // namespace template_editor
