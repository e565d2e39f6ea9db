#pragma once

#include <QScrollBar>

#include "platform/desk/types.h"

namespace desk {

// A scroll bar that only reports what the user asks for, and shows the position that it is given.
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
