// The window around a view. Work changes the view; afterwards `Present` lets window and host follow.
//
// The host, and the handler of an object, may do anything when they are called, also destroy the window. So
// nothing that points into the view is kept across such a call.
#pragma once

#include <optional>

#include "controls/document/view/geometry.h"
#include "controls/document/view/hits.h"
#include "controls/document/window/binding.h"
#include "controls/frame/control.h"
#include "controls/frame/wallpaper.h"
#include "uikit/base/language_binding.h"

namespace document {

// Registers the window class, when the library starts.
void StartDocumentWindow();

// What a host sets and gets as it is.
struct Options {
  bool shows_selection = true;
  bool shows_codes = false;
  bool is_read_only = false;
  bool paints_objects_in_idle = false;
  uint32_t undo_levels = 0;
  tagDOCUMENTPRINTOPTIONS print{.pageBreaks = 1, .columns = 1};
  tagPAGEMARGINS page_margins{kTwipsPerInch, kTwipsPerInch, kTwipsPerInch, kTwipsPerInch};
};

class DocumentWindow : public controls::Control, private Supplier {
 public:
  static constexpr const char* kClass = kDocumentClass;

  explicit DocumentWindow(ZWND window);
  intptr_t Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // Takes in the news of infobase and page. Every use of the view begins with it.
  void CatchUp();
  // The frame of all that may change what is shown. What `work` throws is thrown on, after presenting.
  void Operate(const std::function<void()>& work);

  View& GetView() { return view_; }
  Binding& GetBinding() { return binding_; }
  Options& GetOptions() { return options_; }
  controls::Wallpaper& GetWallpaper() { return wallpaper_; }
  void Repaint();
  // Throws when the rights or the window forbid changing the text.
  void NeedEditable() const;

  // ---- document_window.cpp ----
  void SetHost(DOCUMENTEVENTPROC proc, void* user);
  void GetHost(DOCUMENTEVENTPROC* proc, void** user) const;
  // Throws; when only the language module is missing, it is bound all the same.
  void Bind(tagTAV* infobase, tagTAVPAGE* page);
  int32_t Zoom() const { return zoom_; }
  void SetZoom(int32_t percent);
  // Tells the host, which may open it.
  void ReportHit(const Opener& opener, Way way);

  // ---- presenting.cpp ----
  bool IsUpdating() const { return is_updating_; }
  void SetUpdating(bool on);
  void PaintNow();
  // Returns whether there is more to do.
  bool Idle();

  // ---- scrolling.cpp ----
  void Scroll(desk::Bar bar, uint32_t code, int32_t position);

  // ---- objects.cpp ----
  // Null unless the selection is one object.
  ObjectPtr SelectedObject();
  ZSIZE NaturalSize(const ObjectPtr& object) override;
  // Calls the handler of the selected object, if there is one. Throws its failure.
  void CallSelectedObject(const std::function<int32_t(controls::CHandlerObject&)>& call);
  void ExecuteVerb(int32_t verb);

 private:
  enum Timer : uintptr_t { kLayoutTimer = 1, kDragTimer };
  static constexpr uint32_t kCatchUpMessage = desk::WM_USER + 3;
  static constexpr int32_t kHandleSize = 6;

  // How things stood when window and host last followed.
  struct Presented {
    int64_t left = 0;
    int64_t origin = 0;
    uint64_t leaps = 0;
    int32_t vertical_position = 0;
    bool had_frozen_headers = false;
    Selection selection;
  };

  struct Drag {
    ZPOINT press;
    ZPOINT last;
    bool is_selecting = false;
    bool is_scrolling = false;
    int32_t steps = 0;  // that it has scrolled without a pause
  };

  bool Exists() const { return desk::Wnd_Exists(Window()); }
  int32_t Resolution() { return view_.GetTypesetter().GetSetting().resolution; }

  // ---- document_window.cpp ----
  intptr_t Dispatch(uint32_t message, uintptr_t wparam, intptr_t lparam);
  void ReportClick(uint32_t code, const std::optional<Opener>& opener, uintptr_t second);
  std::string GeneratedText(uint8_t kind) override;

  // ---- presenting.cpp ----
  void Present();
  void FollowScrolling(const Presented& before);
  void PlaceCaret();
  void Paint(ZDC surface, const ZRECT& area);
  void LayOutSlice();

  // ---- scrolling.cpp ----
  void ScrollByCode(desk::Bar bar, uint32_t code);
  bool OnWheel(uintptr_t wparam);
  int32_t VerticalPosition();
  int32_t HorizontalPosition();
  void SetOwnScrollBars();
  void ReportPosition(desk::Bar bar);

  // ---- keyboard.cpp: false hands the key on ----
  bool OnKey(uint32_t message, uint32_t key, intptr_t data);
  bool OnCharacter(uint32_t character);

  // ---- mouse.cpp ----
  bool OnMouse(uint32_t message, uintptr_t keys, ZPOINT point);
  void OnMouseMove(ZPOINT point);
  void ChooseCursor(ZPOINT point);
  void OnButtonDown(uintptr_t keys, ZPOINT point);
  void OnButtonUp(uintptr_t keys, ZPOINT point);
  void OnDoubleClick(uintptr_t keys, ZPOINT point);
  void ExtendDrag();
  void ScrollDrag();
  void EndDrag();

  // ---- objects.cpp ----
  bool HasBeenRemoved(const ObjectPtr& object) override;
  std::shared_ptr<ShownObject> Prepared(const ObjectPtr& object, ZSIZE twips);
  void PaintObject(ZDC surface, const ObjectPtr& object, ZSIZE twips, const ZRECT& picture);
  bool OfferToObject(uint32_t message, uintptr_t keys, ZPOINT point);
  void OnObjectNews(ShownObject& object, uint32_t code, uintptr_t first, uintptr_t second);

  View view_{*this};
  ShownObjects objects_;
  Binding binding_;
  Options options_;
  controls::Wallpaper wallpaper_;
  uikit::NLSOBJECT language_;  // of the infobase that was bound last
  int32_t zoom_ = 0;
  bool has_host_ = false;

  Presented presented_;
  bool is_updating_ = true;
  bool is_painting_ = false;
  bool is_key_down_ = false;
  bool defers_objects_ = false;  // what is being painted was uncovered by scrolling
  std::vector<std::weak_ptr<ShownObject>> waiting_objects_;

  std::optional<Drag> drag_;
  controls::WheelCounter scroll_wheel_;
  controls::WheelCounter zoom_wheel_;
};

}  // namespace document
