// The contents of a template's window. It scrolls the canvas, and passes mouse and keyboard input to the
// editor.
#pragma once

#include <QScrollArea>

#include "template_editor/document/stencil_doc.h"
#include "template_editor/editing/mouse_handler.h"

namespace template_editor {

class Canvas;

class CStencilView : public QScrollArea {
 public:
  // `onStatusChanged` is called when the status bar needs an update, even while the user is dragging
  // something.
  CStencilView(CStencilDoc& document, std::function<void()> onStatusChanged);

  TemplateEditor& GetEditor() const { return document_.GetEditor(); }
  MouseHandler& GetMouse() { return mouse_; }

  // Call this after any change to the editor or the mouse tool.
  void Update();

  void Copy() const;
  bool CanPaste() const;
  void Paste();

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  // The Tab key doesn't move the focus, but selects the next control on the canvas.
  bool focusNextPrevChild(bool) override { return false; }

 private:
  void OnMouse(const QMouseEvent& event);
  void UpdateAccessibleText();
  void UpdateCursor();
  void ScrollToPrimaryControl();
  void ShowPasteError();

  CStencilDoc& document_;
  std::function<void()> onStatusChanged_;
  MouseHandler mouse_;
  Canvas* canvas_;
  ZPOINT pointer_;
  bool showPropertiesOnRelease_ = false;  // set by a double click until the mouse button is released
};

}  // namespace template_editor
