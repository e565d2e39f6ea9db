// The area that shows a template: the background of the dialog, real widgets for its controls, and a
// transparent widget on top with handles, tab numbers and the outlines of dragged objects. The canvas doesn't
// handle any input.
#pragma once

#include <QWidget>

#include "template_editor/editing/mouse_handler.h"

namespace template_editor {

class Canvas : public QWidget {
 public:
  Canvas(const TemplateEditor& editor, const MouseHandler& mouse);

  // Updates everything. Call this after any change in the editor.
  void Update();
  // Updates only the handles and outlines. Call this if only the selection changed or something is being
  // dragged.
  void UpdateOverlay();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  struct ShownControl {
    CDlgItem item;
    QWidget* widget;
  };

  void UpdateControls();
  void UpdateStackingOrder();

  const TemplateEditor& editor_;
  const MouseHandler& mouse_;
  std::vector<ShownControl> shown_;  // in tab order
  QWidget* overlay_;
};

}  // namespace template_editor
