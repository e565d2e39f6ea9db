// The widgets behind an own window.
#pragma once

#include <QBasicTimer>
#include <QFrame>

#include "platform/desk/accessible.h"
#include "platform/desk/window.h"

namespace desk {

class ScrollBar;

// The client area: turns painting and input into messages, and shows the caret.
class ClientWidget : public QWidget {
 public:
  ClientWidget(QWidget* parent, const WindowClass& windowClass);
  ~ClientWidget() override;

  static ClientWidget* FromWindow(ZWND window);  // null for the toolkit's widgets
  ZWND Handle() const;

  void Paint(ZDC surface, const ZRECT& rect);
  void Scroll(int dx, int dy, const QRect& area);

  QRect Caret() const { return caret_; }
  void SetCaret(const QRect& rect);
  void RestartCaret();

  void SetSizes(QSize preferred, QSize minimum);
  QSize sizeHint() const override { return preferredSize_; }
  QSize minimumSizeHint() const override { return minimumSize_; }

  std::function<std::optional<Tip>(ZPOINT)> tipAt;
  std::function<std::optional<AccessInfo>()> describe;
  AccessActions actions;
  bool isReadByScreenReader = false;  // a screen reader has asked about it

 protected:
  bool event(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;
  void timerEvent(QTimerEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

 private:
  bool HandleKey(const QKeyEvent& event);
  bool HandleText(const QString& text, intptr_t lparam);
  bool WantsDialogKey(uint32_t key) const;
  bool HasCaret() const;

  const SystemColor background_;
  const bool unicode_;
  QSize preferredSize_{120, 60};
  QSize minimumSize_{0, 0};
  QRect caret_;
  int blinksLeft_ = 0;  // the caret is lit while this is even
  QBasicTimer blinkTimer_;
  bool isIncomplete_ = false;  // some drawings found no time
};

// Frame and scroll bars around a client area.
class FramedWidget : public QFrame {
 public:
  FramedWidget(QWidget* parent, const WindowClass& windowClass, uint32_t style);
  ~FramedWidget() override;

  ClientWidget* Client() const { return client_; }
  ScrollBar* GetBar(Bar bar) const { return bar == Bar::kVertical ? vertical_ : horizontal_; }
  void Arrange();

  QSize sizeHint() const override { return client_->sizeHint() + FrameSize(); }
  QSize minimumSizeHint() const override { return client_->minimumSizeHint() + FrameSize(); }

 protected:
  void resizeEvent(QResizeEvent*) override { Arrange(); }
  void closeEvent(QCloseEvent* event) override;

 private:
  QSize BarSizes() const;
  QSize FrameSize() const { return BarSizes() + QSize(2, 2) * frameWidth(); }

  ClientWidget* client_;
  ScrollBar* horizontal_;
  ScrollBar* vertical_;
};

}  // namespace desk
