// The contents of a document window without the window itself: the text, the part of it that is in view, and
// the selection.
#pragma once

#include "controls/document.h"
#include "controls/document/view/selected_text_formatting.h"
#include "controls/document/view/viewport.h"

namespace document {

// The position that the caret tries to keep when the user moves it up or down by lines or pages.
struct CaretGoal {
  int64_t x = 0;  // from the left edge of the text area
  int64_t y = 0;  // from the top of the window
};

// What new text at the caret takes over from text that was deleted there (see editor/text_deletion_rules.h).
struct DeletedText {
  std::optional<Run> run;          // attributes for the new text; usually the same as `first`
  std::optional<Run> first, last;  // attributes at the start and at the end of the deleted text
  bool beginsWithEnd = false;      // the deleted text begins with a paragraph end, so `first` isn't set
  size_t markCount = 0;            // number of marks at the caret that stay before the new text
};

class DocumentViewModel {
 public:
  explicit DocumentViewModel(ContentProvider& provider) : typesetter_(provider) {}

  Typesetter& GetTypesetter() { return typesetter_; }
  LoadedRecords& Records() { return records_; }
  Viewport& GetViewport() { return viewport_; }
  const Selection& GetSelection() const { return selection_; }
  // Returns the attributes that differ within the selection. They are calculated when they are first needed.
  const MixedAttributes& GetMixedAttributes();
  CaretGoal GetCaretGoal() const { return goal_; }

  // ---- The text ----

  // Shows a text from its start, and moves the caret there. See also the functions with the same names in
  // `LoadedRecords`.
  void ShowSingleRecord(Record record);
  void ShowPage(tagTAVPAGE* page);
  // Returns how many times these two functions were called.
  uint64_t ShownTextCount() const { return textsShown_; }
  // Call this after the text of records was changed. Selects the text between `anchor` and `caret`, and
  // scrolls if the view is beyond the new end of the text.
  void OnTextChanged(Position anchor, Position caret);
  // Frees records that are neither in view nor at an end of the selection, except those with unsaved changes.
  // Pointers to these records and to cached formats must not be used afterward.
  void FreeUnusedRecords();

  // These functions break all lines again if necessary. The text at the top of the view stays there, and if
  // the caret was in view, it stays in view.
  void ApplySettings(const LayoutSettings& settings);
  void Resize(ZSIZE size, int32_t margin);
  void SetMaxTextWidth(int32_t twips);
  // Calls `change`, which can change the typesetter and the loaded records, but not the length of a record.
  void ChangeLayout(const std::function<void()>& change);

  // ---- The selection ----

  // Selects text without scrolling. Positions beyond the end of the text are replaced with the nearest ones
  // that exist.
  void Select(Position anchor, Position caret);
  void MoveCaret(Position caret, bool extend) { Select(extend ? selection_.anchor : caret, caret); }
  // Scrolls the caret into this part of the view, and remembers its position there as the goal (see
  // `CaretGoal`) for later movements by lines or pages.
  void RevealCaret(Band band = kAnywhere);
  void RememberCaretColumn();
  void RememberCaretLine();
  // Returns the visible part of the caret in the window, or nothing if it is out of view.
  std::optional<ZRECT> CaretRect();

  // `Select` resets the following three settings: the attributes that the user has chosen for typed text,
  // what typed text takes over from deleted text, and whether the selected text was found by a search.
  // `UpdateRecordCount` keeps the first two, and so does `ReloadRecords` if the caret stays in the same
  // record.
  void SetTypingRun(const Run& run) { typing_.chosenRun = run; }
  bool HasTypingRun() const { return typing_.chosenRun.has_value(); }
  void ResetTypingRun() { typing_.chosenRun.reset(); }
  void SetDeletedText(const DeletedText& deleted) { typing_.deleted = deleted; }
  const DeletedText& GetDeletedText() const { return typing_.deleted; }
  void MarkSelectionAsFound() { isFound_ = true; }
  bool IsSelectionFound() const { return isFound_; }
  // Like the function in selected_text_formatting.h, but returns the attributes for typed text if the user
  // has chosen some or has deleted text at the caret, or if the caret is next to a symbol. The result is only
  // valid until the next call.
  TextLocation GetReportedLocation();

  // The last position that the user reached with a command such as "Next Hit".
  struct VisitedHit {
    tagTAVID record{};
    uint32_t offset = 0;
  };
  void RememberHit() { visitedHit_ = {records_.Text(selection_.caret.record).id, selection_.caret.offset}; }
  const VisitedHit& LastHit() const { return visitedHit_; }

  // ---- Keeping the position ----

  // Returns the position of the view and the selection. Records are identified by their IDs. The IDs are
  // taken from the loaded records and not from the page, because the page may already have changed.
  tagDOCUMENTVIEWPOS GetViewPosition();
  void SetViewPosition(const tagDOCUMENTVIEWPOS& position);

  // Call these two functions when records have been added to the page or removed from it. They only correct
  // indexes, and don't read or free anything. Call `UpdateRecordCount` or `ReloadRecords` afterward.
  void OnRecordsInserted(uint32_t first, uint32_t count);
  void OnRecordsRemoved(uint32_t first, uint32_t count);
  // Counts the records again, and corrects the view and the selection if they are beyond the end of the text.
  void UpdateRecordCount();
  // Reads all records again, and returns to the same position in the same records.
  void ReloadRecords();

 private:
  void ResetView();
  tagTAVID GetRecordId(uint32_t index);
  // Returns the position of a record. If the page doesn't contain the record, returns the start of a
  // neighboring one. If the record no longer exists, returns nothing.
  std::optional<Position> Find(const tagTAVID& recordId, uint32_t offset);

  Typesetter typesetter_;
  LoadedRecords records_{typesetter_};
  Viewport viewport_{records_, typesetter_};
  Selection selection_;
  std::optional<MixedAttributes> mixedAttributes_;
  struct {
    std::optional<Run> chosenRun;
    DeletedText deleted;
    std::optional<Run> besideSymbols;  // result of `ReplaceSymbolFont`
  } typing_;
  bool isFound_ = false;
  CaretGoal goal_;
  VisitedHit visitedHit_;
  uint64_t textsShown_ = 0;
};

}  // namespace document
