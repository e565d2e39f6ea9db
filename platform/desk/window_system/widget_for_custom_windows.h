// The Qt widgets that a custom window consists of. A custom window is a window with its own window procedure,
// unlike Qt's standard controls.
#pragma once

#include <QBasicTimer>
#include <QFrame>

#include "platform/desk/accessibility.h"
#include "platform/desk/window.h"

namespace desk {

class ScrollBar;

// The client area of a custom window. Converts painting and input to messages, and draws the caret.
class ClientWidget : public QWidget {
 public:
  ClientWidget(QWidget* parent, const WindowClass& windowClass);
  ~ClientWidget() override;

  static ClientWidget* FromWindow(ZWND window);  // null if this is a standard Qt widget
  ZWND Handle() const;

  void Paint(ZDC surface, const ZRECT& rect);
  void Scroll(int dx, int dy, const QRect& area);

  QRect CaretRect() const { return caret_; }
  void SetCaret(const QRect& rect);
  void RestartCaret();

  void SetSizeHints(QSize preferred, QSize minimum);
  QSize sizeHint() const override { return preferredSize_; }
  QSize minimumSizeHint() const override { return minimumSize_; }

  std::function<std::optional<Tip>(ZPOINT)> getTipAt;
  std::function<std::optional<AccessInfo>()> getAccessInfo;
  AccessActions actions;
  // Set when a screen reader queries this window for the first time. Until then, changes needn't be
  // announced.
  bool isReadByScreenReader = false;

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
  // How many more times the caret will appear or disappear. The caret is visible while this number is even.
  int togglesLeft_ = 0;
  QBasicTimer blinkTimer_;
  // Set if time ran out during a repaint, so that some metafiles are only partly drawn.
  bool isIncomplete_ = false;
};

// A client area with a frame, scroll bars or both.
class FramedWidget : public QFrame {
 public:
  FramedWidget(QWidget* parent, const WindowClass& windowClass, uint32_t style);
  ~FramedWidget() override;

  ClientWidget* Client() const { return client_; }
  ScrollBar* GetBar(Bar bar) const { return bar == Bar::kVertical ? vertical_ : horizontal_; }
  void ArrangeScrollBars();

  QSize sizeHint() const override { return client_->sizeHint() + FrameSize(); }
  QSize minimumSizeHint() const override { return client_->minimumSizeHint() + FrameSize(); }

 protected:
  void resizeEvent(QResizeEvent*) override { ArrangeScrollBars(); }
  void closeEvent(QCloseEvent* event) override;

 private:
  QSize ScrollBarSizes() const;
  QSize FrameSize() const { return ScrollBarSizes() + QSize(2, 2) * frameWidth(); }

  ClientWidget* client_;
  ScrollBar* horizontal_;
  ScrollBar* vertical_;
};

}  // namespace desk
