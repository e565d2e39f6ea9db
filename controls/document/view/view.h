// Text, the part of it that is in view, and the selection: a document window without the window.
#pragma once

#include "controls/document.h"
#include "controls/document/view/attributes.h"
#include "controls/document/view/viewport.h"

namespace document {

// Where the caret would like to be when it moves up and down.
struct CaretGoal {
  int64_t x = 0;  // from the left of the text area
  int64_t y = 0;  // in the window
};

class View {
 public:
  explicit View(ContentProvider& supplier) : typesetter_(supplier) {}

  Typesetter& GetTypesetter() { return typesetter_; }
  LoadedRecords& Records() { return records_; }
  Viewport& GetViewport() { return viewport_; }
  const Selection& GetSelection() const { return selection_; }
  // Worked out when it is first asked for.
  const MixedAttributes& GetMixedAttributes();
  CaretGoal GetGoal() const { return goal_; }

  // ---- The text ----

  // From the start, with the caret there. See LoadedRecords::Show.
  void Show(Record record);
  void Show(tagTAVPAGE* page);
  // Counts the calls of those two.
  uint64_t TextsShown() const { return textsShown_; }
  // After records have got another text: brings the view back into it, and selects.
  void OnTextChanged(Position anchor, Position caret);
  // Frees the records that neither view nor selection need, and whatever pointed into them.
  void FreeUnusedRecords();

  // Each of these breaks the lines anew. The text at the top stays there, and a caret that was in view stays
  // so.
  void ApplySettings(const LayoutSettings& settings);
  void Resize(ZSIZE size, int32_t margin);
  void SetMaxTextWidth(int32_t twips);
  // `change` is for the loaded records and the typesetter; no record may change its length.
  void ChangeLayout(const std::function<void()>& change);

  // ---- The selection ----

  // Takes the nearest places that there are. The view stays.
  void Select(Position anchor, Position caret);
  void MoveCaret(Position caret, bool extend) { Select(extend ? selection_.anchor : caret, caret); }
  // Brings the caret into the band, and makes its place the goal.
  void RevealCaret(Band band = kAnywhere);
  void RememberColumn();
  void RememberLine();
  // In the window, as far as it shows; nothing when the caret is out of view.
  std::optional<ZRECT> CaretRect();

  // These two last until the next `Select`: what typed text is to be like, and that a search has selected.
  void SetTypingRun(const Run& run) { typingRun_ = run; }
  void MarkAsFound() { isFound_ = true; }
  bool IsFound() const { return isFound_; }
  // As ReportedPlace, but with the run for typed text when there is one.
  TextLocation GetReportedLocation();

  // The place to which the last way to a hit has led.
  struct VisitedHit {
    tagTAVID record{};
    uint32_t offset = 0;
  };
  void RememberHit() { visitedHit_ = {records_.Text(selection_.caret.record).id, selection_.caret.offset}; }
  const VisitedHit& LastHit() const { return visitedHit_; }

  // ---- Keeping the place ----

  // By the IDs of the loaded records: the page may hold others by now.
  tagDOCUMENTVIEWPOS GetViewPosition();
  void SetViewPosition(const tagDOCUMENTVIEWPOS& position);

  // News of the page. They read nothing and free nothing, and `CatchUp` or `Reload` must follow.
  void OnRecordsInserted(uint32_t first, uint32_t count);
  void OnRecordsRemoved(uint32_t first, uint32_t count);
  // Counts the records again, and brings view and selection back into the text.
  void UpdateRecordCount();
  // Reads everything again, and looks for the same records.
  void Reload();

 private:
  void StartOver();
  tagTAVID GetRecordId(uint32_t index);
  // Offset 0 of a neighbour when the page lacks the record; nothing when the record is gone.
  std::optional<Position> Find(const tagTAVID& id, uint32_t offset);

  Typesetter typesetter_;
  LoadedRecords records_{typesetter_};
  Viewport viewport_{records_, typesetter_};
  Selection selection_;
  std::optional<MixedAttributes> mixedAttributes_;
  std::optional<Run> typingRun_;
  bool isFound_ = false;
  CaretGoal goal_;
  VisitedHit visitedHit_;
  uint64_t textsShown_ = 0;
};

}  // namespace document
