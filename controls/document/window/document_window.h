// The window around a view. Work changes the view; afterwards `Present` lets window and host follow.
//
// The host, and the handler of an object, may do anything when they are called, also destroy the window. So
// nothing that points into the view is kept across such a call.
#pragma once

#include <optional>

#include "controls/document/editor/editor.h"
#include "controls/document/exchange/cut_records.h"
#include "controls/document/view/geometry.h"
#include "controls/document/view/hits.h"
#include "controls/document/window/binding.h"
#include "controls/document/window/spoken_text.h"
#include "controls/document_editing.h"
#include "controls/frame/control.h"
#include "controls/frame/wallpaper.h"
#include "uikit/base/language_binding.h"

namespace document {

// Registers the window class, when the library starts.
void StartDocumentWindow();

// What a host sets and gets as it is.
struct Options {
  bool showsSelection = true;
  bool showsCodes = false;
  bool isReadOnly = false;
  bool paintsObjectsInIdle = false;
  tagDOCUMENTPRINTOPTIONS print{.pageBreaks = 1, .columns = 1};
  tagPAGEMARGINS pageMargins = DEFAULT_PAGE_MARGINS;
};

// What a change needs. The right to write does for all but copying.
enum class Right {
  kWrite,
  kNotes,
  kHighlighters,
  kBookmarks,
  kCopy,
  kText  // to write; without a page the one for notes
};

class DocumentWindow : public controls::Control, private ContentProvider, private EditorHost {
 public:
  static constexpr const char* kClass = kDocumentClass;

  explicit DocumentWindow(ZWND window);
  intptr_t Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // Takes in the news of infobase and page. Every use of the view begins with it.
  void ApplyPendingChanges() override;
  // The frame of all that may change what is shown. What `work` throws is thrown on, after presenting.
  void UpdateView(const std::function<void()>& work);
  // The same for a command that leads the caret elsewhere: screen readers say where it has arrived.
  void Navigate(const std::function<void()>& work);

  View& GetView() { return view_; }
  Binding& GetBinding() { return binding_; }
  Editor& GetEditor() { return editor_; }
  Options& GetOptions() { return options_; }
  controls::Wallpaper& GetWallpaper() { return wallpaper_; }
  void Repaint();

  // ---- document_window.cpp ----
  void SetHost(DOCUMENTEVENTPROC proc, void* user);
  void GetHost(DOCUMENTEVENTPROC* proc, void** user) const;
  // Throws, and changes nothing, when a changed record can't be written; unbinding goes through even then.
  // When only the language module is missing it throws too, but is bound.
  void Bind(tagTAV* infobase, tagTAVPAGE* page);
  int32_t Zoom() const { return zoom_; }
  void SetZoom(int32_t percent);
  // Tells the host, which may open it.
  void ReportHit(const LinkOccurrence& link, MoveDirection direction);

  // ---- editing.cpp ----
  // Throws when the rights or the window forbid changing the text.
  void CheckEditable(Right right = Right::kText) const;
  // The frame of all that changes it.
  void Edit(Right right, const std::function<void(Editor&)>& work);
  void Flush();
  // All changed records but the caret's.
  void WriteInIdle();
  // Of the first record that another user has taken while it was changed here.
  void ResolveConflict(bool keepOwnText);

  // ---- keyboard.cpp ----
  void Delete(uint32_t count, bool forward);

  // ---- clipboard.cpp ----
  CutRecords Copy();
  void Cut();
  bool CanPaste(uint32_t format, bool embed) const;
  void Paste(uint32_t format, bool embed);

  // ---- presenting.cpp ----
  bool IsUpdating() const { return isUpdating_; }
  void SetUpdating(bool on);
  void PaintNow();
  // Returns whether there is more to do.
  bool Idle();

  // ---- scrolling.cpp ----
  void Scroll(desk::Bar bar, uint32_t code, int32_t position);

  // ---- objects.cpp ----
  // Null unless the selection is one object.
  ObjectPtr SelectedObject();
  ZSIZE GetNaturalSize(const ObjectPtr& object) override;
  // Calls the handler of the selected object, if there is one. Throws its failure.
  void CallSelectedObject(const std::function<int32_t(controls::CHandlerObject&)>& call);
  void ExecuteVerb(int32_t verb);
  bool HasChangedObjects() const override { return objects_.HasChangedObjects(); }
  void SaveObjects(const Record& record) override;
  void InsertPicture(const tagTAVID& id, const tagTAVXPICTURE* picture);
  // `create` has a handler make the object, and answers with the library's code. The format may be null.
  using ObjectMaker =
      std::function<int32_t(tagCLIENT*, tagTAVID*, std::unique_ptr<controls::CHandlerObject>*)>;
  void InsertNewObject(UndoKind kind, const tagTAVXPICTURE* picture, const ObjectMaker& create);

 private:
  enum Timer : uintptr_t { kLayoutTimer = 1, kDragTimer };
  static constexpr uint32_t kCatchUpMessage = desk::WM_USER + 3;
  static constexpr uint32_t kReportMessage = desk::WM_USER + 4;
  static constexpr uint32_t kArrivedMessage = desk::WM_USER + 5;
  static constexpr int32_t kHandleSize = 6;

  // How things stood when window and host last followed.
  struct PresentedState {
    int64_t left = 0;
    int64_t origin = 0;
    uint64_t leaps = 0;
    int32_t verticalPosition = 0;
    bool hadFrozenHeaders = false;
    Selection selection;
    std::optional<HitLocation> hit;
    CaretContext atCaret;
  };

  struct Drag {
    ZPOINT press;
    ZPOINT last;
    bool isSelecting = false;
    bool isScrolling = false;
    int32_t steps = 0;  // that it has scrolled without a pause
  };

  struct WordClick {
    ZPOINT point;
    uint64_t time;  // milliseconds
  };

  bool Exists() const { return desk::Wnd_Exists(Window()); }
  tagTAVXPICTURE GetPictureFormat(const tagTAVID& object, const tagTAVXPICTURE* wantedFormat);
  int32_t Resolution() { return view_.GetTypesetter().GetSettings().resolution; }

  // ---- document_window.cpp ----
  intptr_t Dispatch(uint32_t message, uintptr_t wparam, intptr_t lparam);
  void MoveCaretForReader(int32_t offset);
  void ReportClick(uint32_t code, const std::optional<LinkOccurrence>& link, uintptr_t second);
  std::string GetGeneratedText(uint8_t kind) override;

  // ---- editing.cpp ----
  uint32_t FindMissingRight(Right right) const;
  void CheckRight(Right right) const;
  bool CanType() const;
  // Those that have not failed before.
  void WriteChangedRecords(const LoadedRecord* except = nullptr);
  // All of them, before they are let go.
  void WriteBeforeUnloading();
  // Lets the other windows change what has been written here.
  void ReleaseLocks();
  void ReportFailure();
  void MarkRecordsOutdated() override;
  void MarkHitsOutdated() override;
  void RepaintText() override;
  bool MayJoinRecords() const override;
  bool ReportProgress(uint32_t state, uint32_t percent) override;

  // ---- clipboard.cpp ----
  uint32_t BestFormat() const;

  // ---- presenting.cpp ----
  void Present();
  void AnnounceCaretLocation();
  void FollowScrolling(const PresentedState& before);
  void PlaceCaret();
  void Paint(ZDC surface, const ZRECT& area);
  void PaintEmptyHint(ZDC surface);
  void LayOutInIdle();

  // ---- scrolling.cpp ----
  void ScrollByCommand(desk::Bar bar, uint32_t code);
  int32_t WheelStep(int32_t extent);  // of a view this high or wide, for one notch
  bool OnWheel(uintptr_t wparam);
  void OnHorizontalWheel(uintptr_t wparam);
  int32_t VerticalPosition();
  int32_t HorizontalPosition();
  void SetOwnScrollBars();
  void ReportPosition(desk::Bar bar);

  // ---- keyboard.cpp: false hands the key on ----
  bool OnKey(uint32_t message, uint32_t key, intptr_t data);
  bool OnEditingKey(uint32_t key, uint32_t modifiers, uint32_t count);
  bool OnCharacter(uint32_t character, uint32_t count);
  void Insert(const std::string& text);

  // ---- mouse.cpp ----
  bool OnMouse(uint32_t message, uintptr_t keys, ZPOINT point);
  void OnMouseMove(ZPOINT point);
  void ChooseCursor(ZPOINT point);
  void OnButtonDown(uintptr_t keys, ZPOINT point);
  void OnButtonUp(uintptr_t keys, ZPOINT point);
  void OnDoubleClick(uintptr_t keys, ZPOINT point);
  void OnRightButtonDown(ZPOINT point);
  bool IsThirdClick(ZPOINT point);
  void SelectParagraph();
  // False when the press is on none of the selected object's handles.
  bool TryResizeObject(ZPOINT point);
  void ExtendDrag();
  void ScrollDrag();
  void EndDrag();

  // ---- objects.cpp ----
  bool HasBeenRemoved(const ObjectPtr& object) override;
  std::shared_ptr<ShownObject> PrepareObject(const ObjectPtr& object, ZSIZE twips);
  void PaintObject(ZDC surface, const ObjectPtr& object, ZSIZE twips, const ZRECT& picture);
  bool SendMouseToObject(uint32_t message, uintptr_t keys, ZPOINT point);
  void OnObjectEvent(ShownObject& object, uint32_t code, uintptr_t first, uintptr_t second);

  View view_{*this};
  ShownObjects objects_;
  Binding binding_;
  Editor editor_{view_, *this};
  std::optional<common::CException>
      unreportedFailure_;  // a failure to write, which the host is yet to hear of
  Options options_;
  controls::Wallpaper wallpaper_;
  uikit::NLSOBJECT language_;  // of the infobase that was bound last
  int32_t zoom_ = 0;
  bool hasHost_ = false;

  PresentedState presented_;
  SpokenText spokenText_;
  std::optional<tagTAVID> navigationStart_;  // the caret's record, until it has been said where it is now
  bool isUpdating_ = true;
  bool isPainting_ = false;
  static inline int windowsAtWork_ = 0;
  bool isAtWork_ = false;       // it keeps its last picture
  bool isReporting_ = false;    // the view is in the midst of a change
  bool isTextChanged_ = false;  // since the window last followed
  bool isKeyDown_ = false;
  bool defersObjects_ = false;  // what is being painted was uncovered by scrolling
  std::vector<std::weak_ptr<ShownObject>> waitingObjects_;

  std::optional<Drag> drag_;
  std::optional<WordClick> wordClick_;
  controls::WheelCounter scrollWheel_, horizontalWheel_;
  controls::WheelCounter zoomWheel_;
};

}  // namespace document
