// The standard controls: the toolkit's widgets, wired to report to their dialog.
#pragma once

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

#include "platform/desk/dialog.h"
#include "platform/desk/dialogs/control.h"
#include "platform/desk/dialogs/form.h"

namespace desk {

// Makes a control of a resource, or of a node that describes a stored item. Pictures come from `module`.
// Null for a class that is not registered.
QWidget* MakeControl(const FormNode& node, QWidget* parent, void* module);

// Static text. One that is given a width is shortened in its middle when it does not fit.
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

// It can show the third state without letting clicks lead there.
class CheckBox : public QCheckBox {
 public:
  using QCheckBox::QCheckBox;
  void SetCyclesThroughMixed(bool cycles) { cycles_ = cycles; }

 protected:
  void nextCheckState() override;

 private:
  bool cycles_ = false;
};

// It gives back the bytes that it was given, as long as the user has not changed them.
class PathField : public CompactWidget<QLineEdit> {
 public:
  using CompactWidget::CompactWidget;
  void SetPath(std::string_view path);
  std::string Path() const;

 private:
  std::string bytes_;
};

// The property of a memo that holds its most characters.
constexpr char kLimitProperty[] = "deskLimit";

}  // namespace desk
