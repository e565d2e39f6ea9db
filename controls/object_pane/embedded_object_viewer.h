// The implementation of the object pane. controls/picture_and_object_pane.h describes what it does. Functions
// throw if they fail.
#pragma once

#include <functional>

#include "controls/base/control.h"
#include "controls/base/embedded_object_handlers.h"
#include "controls/object_pane/object_size_and_scrolling.h"
#include "controls/picture_and_object_pane.h"

namespace controls {

void StartObjectWindow();

class EmbeddedObjectViewer : public Control {
 public:
  static constexpr const char* kClass = kObjectClass;
  explicit EmbeddedObjectViewer(ZWND window);
  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  void ShowObject(tagTAV* infobase, const tagTAVID& id);
  tagTAV* Infobase() const { return infobase_; }
  const tagTAVID& Id() const { return id_; }
  ZSIZE NaturalSizeInPixels() const;

  void SetZoom(int32_t percent);
  int32_t Zoom() const { return zoom_; }
  void SetFitsWindow(bool fits);
  bool FitsWindow() const { return fitsWindow_; }
  void SetPalette(void* palette);
  void Scroll(desk::Bar bar, uint32_t code, int32_t thumb = 0);
  void ReportScrolling();

  // Calls a function of the object. Does nothing if no object is shown. If `call` returns an error code, this
  // function throws an exception with the error text of the object's handler.
  void CallObject(const std::function<int32_t(CHandlerObject&)>& call);
  void ExecuteVerb(int32_t verb);
  void Print(ZDC printer, uint32_t pageNumber, PRINTPROGRESSPROC progress, void* user);

  tagPAGEMARGINS margins = {};

 private:
  ScrolledAxis& GetAxis(desk::Bar bar) {
    return bar == desk::Bar::kHorizontal ? horizontalAxis_ : verticalAxis_;
  }
  ZRECT ObjectRect() const;
  // Changes the size of the object. Returns the new size in twips, or the natural size if the object rejects
  // the new one.
  ZSIZE Resize(ZSIZE twips);
  // Paints the object, or the reason why it can't be displayed.
  void Paint(ZDC surface);
  void LayOut();
  void ReportPosition(desk::Bar bar);
  void PrintObject(ZDC printer, const ZRECT& area);
  void OnObjectEvent(uint32_t code, uintptr_t first, uintptr_t second);
  bool SendMouseToObject(uint32_t message, uintptr_t keys, intptr_t point);
  bool OnKey(uint32_t key, intptr_t lparam);
  bool OnChar(uint32_t character);
  void OnWheel(desk::Bar bar, uintptr_t wparam);

  tagTAV* infobase_ = nullptr;
  tagTAVID id_ = {};
  tagCLIENT client_;
  // This is a shared pointer because the host may show another object while a function of this one is still
  // running.
  std::shared_ptr<CHandlerObject> object_;
  std::string loadFailure_;
  ZSIZE natural_;  // in twips
  void* palette_ = nullptr;
  int32_t zoom_ = 100;
  bool fitsWindow_ = false;
  ScrolledAxis horizontalAxis_, verticalAxis_;
  WheelCounter wheel_;
  // True after the object has handled the press of a mouse button, until the button is released.
  bool isObjectPressed_ = false;
};

}  // namespace controls
