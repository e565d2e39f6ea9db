#pragma once

#include <QScrollBar>

#include "platform/desk/types.h"

namespace desk {

// A scroll bar that doesn't move by itself when the user clicks or drags it. It only sends messages, and the
// window that receives them sets the new position.
class ScrollBar : public QScrollBar {
 public:
  ScrollBar(Qt::Orientation orientation, QWidget* parent);

  int Position() const { return std::clamp(position_, minimum(), maximum()); }
  void SetPosition(int position);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  void OnAction(int action);
  void SendScrollMessage(uint32_t code, int position);

  int position_ = 0;
  int wheelRemainder_ = 0;
};

}  // namespace desk
