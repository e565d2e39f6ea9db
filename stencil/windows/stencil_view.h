// The inside of a template's window: it scrolls the canvas, and hands mouse and keys to the editor.
#pragma once

#include <QScrollArea>

#include "stencil/document/stencil_doc.h"
#include "stencil/editing/mouse.h"

namespace stencil {

class Canvas;

class CStencilView : public QScrollArea {
 public:
  // `statusChanged` is called while a drag goes on too.
  CStencilView(CStencilDoc& document, std::function<void()> onStatusChanged);

  Editor& GetEditor() const { return document_.GetEditor(); }
  Mouse& GetMouse() { return mouse_; }

  // For whoever has changed either of these.
  void Update();

  void Copy() const;
  bool CanPaste() const;
  void Paste();

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  bool focusNextPrevChild(bool) override { return false; }  // Tab is ours

 private:
  void OnMouse(const QMouseEvent& event);
  void UpdateAccessibleText();
  void UpdateCursor();
  void ScrollToPrimary();
  void ShowPasteError();

  CStencilDoc& document_;
  std::function<void()> onStatusChanged_;
  Mouse mouse_;
  Canvas* canvas_;
  ZPOINT pointer_;
  bool showPropertiesOnRelease_ = false;  // once the button of a double click is up
};

}  // namespace stencil
