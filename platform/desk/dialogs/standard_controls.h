// Creates the standard controls. They are Qt widgets that also send notifications to their dialog.
#pragma once

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

#include "platform/desk/dialog.h"
#include "platform/desk/dialogs/control_lookup.h"
#include "platform/desk/dialogs/dialog_resource_format.h"

namespace desk {

// Creates a control from its description in a dialog resource. Dialogs without a resource convert their items
// to such descriptions first. Pictures are loaded from `module`. Returns null if the control's class is not
// registered.
QWidget* MakeControl(const FormNode& node, QWidget* parent, void* module);

// Static text. If `shortens` is set, text that doesn't fit is shortened in the middle.
class TextLabel : public QLabel {
 public:
  TextLabel(QWidget* parent, bool shortens);
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  bool shortens_;
};

// A check box that can display a third state, even if the user can't reach this state by clicking.
class CheckBox : public QCheckBox {
 public:
  using QCheckBox::QCheckBox;
  void SetCyclesThroughMixed(bool cycles) { cycles_ = cycles; }

 protected:
  void nextCheckState() override;

 private:
  bool cycles_ = false;
};

// A text field for a path. As long as the user hasn't changed the text, `Path` returns exactly the bytes that
// were passed to `SetPath`, even if they aren't valid UTF-8.
class PathField : public CompactWidget<QLineEdit> {
 public:
  using CompactWidget::CompactWidget;
  void SetPath(std::string_view path);
  std::string Path() const;

 private:
  std::string bytes_;
};

// The name of the property that contains the maximum number of characters in a multi-line text field.
constexpr char kLimitProperty[] = "deskLimit";

}  // namespace desk
