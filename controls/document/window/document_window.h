// The document window. Commands change only its view, which consists of the text, the scroll position and the
// selection. Afterward, `UpdateWindowAndHost` repaints the window and notifies the host.
//
// The host and object handlers can do anything when they are called, even destroy the window. So never keep a
// pointer into the view across such a call.
#pragma once

#include <optional>

#include "controls/base/control.h"
#include "controls/base/wallpaper.h"
#include "controls/document/clipboard/cut_text.h"
#include "controls/document/editor/editor.h"
#include "controls/document/view/hit_navigation.h"
#include "controls/document/view/text_coordinates.h"
#include "controls/document/window/infobase_connection.h"
#include "controls/document/window/screen_reader_text.h"
#include "controls/document_editing_api.h"
#include "uikit/base/linguistic_module_loader.h"

namespace document {

// Registers the window class. Called when the library starts.
void StartDocumentWindow();

// Options that the host sets and reads through the exported functions.
struct Options {
  bool showsSelection = true;
  bool showsCodes = false;
  bool isReadOnly = false;
  bool paintsObjectsInIdle = false;
  int32_t maxNewPictureHeight = 0;  // twips; 0 for no limit
  tagDOCUMENTPRINTOPTIONS print{.pageBreaks = 1, .columns = 1};
  tagPAGEMARGINS pageMargins = DEFAULT_PAGE_MARGINS;
};

// The right that a user needs for a change. The right to write includes all others except the right to copy.
enum class Right {
  kWrite,
  kNotes,
  kHighlighters,
  kBookmarks,
  kCopy,
  kText  // kWrite if the window shows a page, else kNotes
};

class DocumentWindow : public controls::Control, private ContentProvider, private EditorHost {
 public:
  static constexpr const char* kClass = kDocumentClass;

  explicit DocumentWindow(ZWND window);
  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // Updates the view after changes to the infobase or to the page. Call this before each use of the view.
  void ApplyPendingChanges() override;
  // Calls `work`, which may change the view, and then updates the window and the host. Exceptions from `work`
  // are rethrown afterward.
  void UpdateView(const std::function<void()>& work);
  // Does the same as `UpdateView`, but for commands that move the caret to another position, such as a
  // bookmark. Screen readers then read the line at the new position.
  void Navigate(const std::function<void()>& work);

  DocumentViewModel& GetView() { return view_; }
  InfobaseConnection& GetInfobaseConnection() { return binding_; }
  Editor& GetEditor() { return editor_; }
  Options& GetOptions() { return options_; }
  controls::Wallpaper& GetWallpaper() { return wallpaper_; }
  void Repaint();

  // ---- document_window.cpp ----
  void SetHost(DOCUMENTEVENTPROC proc, void* user);
  void GetHost(DOCUMENTEVENTPROC* proc, void** user) const;
  // Shows a page, or an empty text if `page` is null. Changed records are written first. If that fails, this
  // function throws, and the window keeps its old text.
  //
  // If `infobase` is null, the window is disconnected from its infobase, even if some changed records can't
  // be written. If the language module of the new infobase is missing, this function throws, but shows the
  // page anyway.
  void Bind(tagTAV* infobase, tagTAVPAGE* page);
  int32_t Zoom() const { return zoom_; }
  void SetZoom(int32_t percent);
  // Call this when the caret has reached a link or note whose popup text contains a search hit. It notifies
  // the host, which can then open the link or note. Links of the type "Jump" aren't reported.
  void ReportHitInPopupText(const LinkOccurrence& link, MoveDirection direction);

  // ---- text_editing.cpp ----
  // Throws if the user lacks the right, or if the window is read-only.
  void CheckEditable(Right right = Right::kText) const;
  // Calls `work` to change the text, after checking the right. Updates the window and the host afterward.
  void Edit(Right right, const std::function<void(Editor&)>& work);
  void Flush();
  // Writes all changed records. The record that contains the caret is left out as long as its text differs
  // from the infobase.
  void WriteInIdle();
  // Resolves the first conflict: another user has changed a record that also has unwritten changes in this
  // window. If `keepOwnText` is true, saves this window's version of the record as a new record. Otherwise,
  // discards it.
  void ResolveConflict(bool keepOwnText);

  // ---- keyboard_input.cpp ----
  void Delete(uint32_t characterCount, bool forward);

  // ---- clipboard_commands.cpp ----
  void Copy();
  void CutToClipboard();
  bool CanPaste(uint32_t clipboardFormat, bool embed) const;
  void PasteFromClipboard(uint32_t clipboardFormat, bool embed);

  // ---- repainting.cpp ----
  bool IsRepaintingEnabled() const { return isUpdating_; }
  void SetRepaintingEnabled(bool on);
  void PaintNow();
  // Paints an object that was waiting for idle time. Returns whether there are more.
  bool DoIdleWork();

  // ---- scrolling.cpp ----
  void Scroll(desk::Bar bar, uint32_t code, int32_t position);

  // ---- embedded_object_editing.cpp ----
  // Returns null unless exactly one object is selected.
  ObjectPtr SelectedObject();
  ZSIZE GetNaturalSize(const ObjectPtr& object) override;
  // Calls the handler of the selected object, if there is one. Throws if the handler reports an error.
  void CallSelectedObject(const std::function<int32_t(controls::CHandlerObject&)>& call);
  void ExecuteVerb(int32_t verb);
  bool HasChangedObjects() const override { return objects_.HasChangedObjects(); }
  void SaveObjects(const Record& record) override;
  void InsertPicture(const tagTAVID& id, const tagTAVXPICTURE* picture);
  // `InsertNewObject` calls `create`, which creates the object through its handler and returns an error code
  // of this library. `picture` is the object's format in the text, or null for the default format.
  using ObjectMaker =
      std::function<int32_t(tagCLIENT*, tagTAVID*, std::unique_ptr<controls::CHandlerObject>*)>;
  void InsertNewObject(UndoKind kind, const tagTAVXPICTURE* picture, const ObjectMaker& create);

 private:
  enum Timer : uintptr_t { kLayoutTimer = 1, kDragTimer };
  static constexpr uint32_t kApplyChangesMessage = desk::WM_USER + 3;
  static constexpr uint32_t kReportFailureMessage = desk::WM_USER + 4;
  static constexpr uint32_t kAnnounceCaretMessage = desk::WM_USER + 5;
  static constexpr int32_t kHandleSize = 6;

  // State of the view when `UpdateWindowAndHost` last updated the window and the host.
  struct PresentedState {
    int64_t left = 0;
    int64_t origin = 0;
    uint64_t jumps = 0;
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
    // Number of automatic scroll steps since the pointer left the view. The steps get longer over time.
    int32_t steps = 0;
  };

  struct WordClick {
    ZPOINT point;
    uint64_t time;  // time of the double click, in milliseconds
  };

  bool Exists() const { return desk::Wnd_Exists(Window()); }
  tagTAVXPICTURE GetPictureFormat(const tagTAVID& object, const tagTAVXPICTURE* wantedFormat);
  int32_t Resolution() { return view_.GetTypesetter().GetSettings().resolution; }

  // ---- document_window.cpp ----
  intptr_t Dispatch(uint32_t message, uintptr_t wparam, intptr_t lparam);
  void MoveCaretForReader(int32_t offset);
  void ReportClick(uint32_t eventCode, const std::optional<LinkOccurrence>& link, uintptr_t second);
  std::string GetGeneratedText(uint8_t kind) override;

  // ---- text_editing.cpp ----
  uint32_t FindMissingRightMessage(Right right) const;
  void CheckRight(Right right) const;
  bool CanType() const;
  // Writes all changed records, except for `except` and records that could not be written before.
  void WriteChangedRecords(const LoadedRecord* except = nullptr);
  // Writes all changed records before they are unloaded, including those that could not be written before.
  void WriteBeforeUnloading();
  // Releases the locks of records that have been written, so that other windows can change them.
  void ReleaseLocks();
  void ReportFailure();
  void MarkRecordsOutdated() override;
  void MarkHitsOutdated() override;
  void RepaintText() override;
  bool MayJoinRecords() const override;
  const uikit::NLSINS* GetLanguage() const override { return language_.get(); }
  bool ReportProgress(uint32_t state, uint32_t percent) override;

  // ---- clipboard_commands.cpp ----
  uint32_t GetBestPasteFormat() const;
  // A user can cut text in the book, paste it into an end note and then discard the changes to the end note.
  // The text would then be only on the clipboard. Call this when the end note has been closed, to insert the
  // text where it was cut.
  void ReturnMovedTexts();
  void InsertWhereItWasCut(const Cut& cut);

  // ---- repainting.cpp ----
  void UpdateWindowAndHost();
  void AnnounceCaretLocation();
  void FollowScrolling(const PresentedState& before);
  void PlaceCaret();
  void Paint(ZDC surface, const ZRECT& area);
  void PaintEmptyHint(ZDC surface);
  void LayOutInIdle();

  // ---- scrolling.cpp ----
  void ScrollByCommand(desk::Bar bar, uint32_t code);
  // Returns how far one notch of the wheel scrolls a view of this height or width.
  int32_t WheelStep(int32_t extent);
  bool OnWheel(uintptr_t wparam);
  void OnHorizontalWheel(uintptr_t wparam);
  int32_t VerticalPosition();
  int32_t HorizontalPosition();
  void SetOwnScrollBars();
  void ReportScrollPosition(desk::Bar bar);

  // ---- keyboard_input.cpp: these functions return false if they don't handle the key ----
  bool OnKey(uint32_t message, uint32_t key, intptr_t data);
  bool OnEditingKey(uint32_t key, uint32_t modifiers, uint32_t count);
  bool OnCharacter(uint32_t character, uint32_t count);
  void Insert(const std::string& text);

  // ---- mouse_input.cpp ----
  bool OnMouse(uint32_t message, uintptr_t keys, ZPOINT point);
  void OnMouseMove(ZPOINT point);
  void ChooseCursor(ZPOINT point);
  void OnButtonDown(uintptr_t keys, ZPOINT point);
  void OnButtonUp(uintptr_t keys, ZPOINT point);
  void OnDoubleClick(uintptr_t keys, ZPOINT point);
  void OnRightButtonDown(ZPOINT point);
  bool IsThirdClick(ZPOINT point);
  void SelectParagraph();
  // Returns false if the point isn't on a resize handle of the selected object.
  bool TryResizeObject(ZPOINT point);
  void ExtendDrag();
  void ScrollDrag();
  void EndDrag();

  // ---- embedded_object_editing.cpp ----
  bool HasBeenRemoved(const ObjectPtr& object) override;
  std::shared_ptr<EmbeddedObject> PrepareObject(const ObjectPtr& object, ZSIZE twips);
  void PaintObject(ZDC surface, const ObjectPtr& object, ZSIZE twips, const ZRECT& picture);
  bool SendMouseToObject(uint32_t message, uintptr_t keys, ZPOINT point);
  void OnObjectEvent(EmbeddedObject& object, uint32_t code, uintptr_t first, uintptr_t second);

  DocumentViewModel view_{*this};
  EmbeddedObjectCache objects_;
  InfobaseConnection binding_;
  Editor editor_{view_, *this};
  // Error from writing a record in the background. The host hasn't been notified of it yet.
  std::optional<common::CException> unreportedFailure_;
  // Text that was cut in other windows and pasted here. See `ReturnMovedTexts`.
  std::vector<std::shared_ptr<const Cut>> movedTexts_;
  Options options_;
  controls::Wallpaper wallpaper_;
  uikit::NLSOBJECT language_;  // language module of the infobase that was bound last
  int32_t zoom_ = 0;
  bool hasHost_ = false;

  PresentedState presented_;
  ScreenReaderText spokenText_;
  // ID of the record that contained the caret before `Navigate`. This is reset once the new position has been
  // announced to screen readers.
  std::optional<tagTAVID> navigationStart_;
  bool isUpdating_ = true;
  bool isPainting_ = false;
  static inline int windowsAtWork_ = 0;
  bool isAtWork_ = false;  // a long command is running, so the window isn't repainted
  // While the host is being notified of progress, the view may be only partly changed, so it must not be
  // used.
  bool isReporting_ = false;
  bool isTextChanged_ = false;  // since the last call to `UpdateWindowAndHost`
  bool isKeyDown_ = false;
  // The next repaint only fills an area that was uncovered by scrolling, so new objects in this area can wait
  // for idle time.
  bool defersObjects_ = false;
  std::vector<std::weak_ptr<EmbeddedObject>> waitingObjects_;

  std::optional<Drag> drag_;
  std::optional<WordClick> wordClick_;
  controls::WheelCounter scrollWheel_, horizontalWheel_;
  controls::WheelCounter zoomWheel_;
};

}  // namespace document
