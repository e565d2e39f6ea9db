// The picture of a template: the dialog's face, real widgets for its controls, and above those a clear widget
// with handles, tab numbers and the frames of a drag. It takes no input.
#pragma once

#include <QWidget>

#include "stencil/editing/mouse.h"

namespace stencil {

class Canvas : public QWidget {
 public:
  Canvas(const Editor& editor, const Mouse& mouse);

  // Follows the editor, whatever has changed in it.
  void Update();
  // The same when only the selection or a drag has.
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

  const Editor& editor_;
  const Mouse& mouse_;
  std::vector<ShownControl> shown_;  // in tab order
  QWidget* overlay_;
};

}  // namespace stencil
