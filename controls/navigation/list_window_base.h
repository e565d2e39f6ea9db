// The base class of the windows that display the table of contents and the hit list. It shows the records of
// a page (one view of the results of a query) as lines of text, and handles selection, scrolling, the
// keyboard, screen readers and printing. The derived classes paint a line and handle mouse clicks.
#pragma once

#include "controls/navigation/heading_and_hit_painter.h"
#include "controls/navigation/navigation_window_base.h"
#include "controls/rows/list_viewport.h"
#include "platform/desk/accessibility.h"

namespace controls {

class ListWindowBase : public NavigationWindowBase {
 public:
  // The event codes, texts and other constants in which the two derived classes differ.
  struct Traits {
    uint32_t positionEvent, keyDownEvent, charEvent, keyUpEvent;
    const char* wallpaper;
    desk::AccessRole role;
    uint32_t nameText;
    uint32_t emptyText;  // message that is shown while there are no lines
  };

  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // Called by the exported functions of the same names, such as Contents_Refresh and HitList_Refresh. See
  // controls/contents.h and controls/hit_list.h.
  void SetEventHandler(CONTROLEVENTPROC proc, void* user);
  tagTAVPAGE* GetBinderPage() const { return rows_->Page(); }
  void SetBinderPage(tagTAVPAGE* page);
  void Refresh();
  uint32_t GetCurrentRecord() { return view_.CurrentRecord(); }
  int32_t SetCurrentRecord(uint32_t record);
  void VScroll(uint32_t code, int32_t position);
  bool GetShowSelection() const { return showsSelection_; }
  void SetShowSelection(bool on);
  const tagPAGEMARGINS& GetPageMargins() const { return margins_; }
  void SetPageMargins(const tagPAGEMARGINS& margins);
  uint32_t GetPrintOptions() const { return printsHitsBold_; }
  void SetPrintOptions(uint32_t options) { printsHitsBold_ = options & 1; }
  void Print(ZDC printer, uint32_t firstPage, uint32_t firstRecord, uint32_t lastRecord,
             PRINTPROGRESSPROC progress, void* user);

 protected:
  // Events that have the same code in the contents (CONTENTS_EVENT_) and in the hit list (HITLIST_EVENT_).
  enum : uint32_t {
    kSetFocusEvent = 1,
    kKillFocusEvent = 2,
    kClickEvent = 3,
    kActivateEvent = 4,
    kRangeEvent = 5
  };
  static constexpr int32_t kScrollRange = 32767;

  ListWindowBase(ZWND window, const Traits& traits, std::unique_ptr<RecordRowCache> rows);

  virtual void PaintLine(const HeadingAndHitPainter& painter, const ContentsOrHitLine& line) const = 0;
  virtual desk::AccessItem Describe(const ContentsOrHitLine& line) const = 0;
  // These functions process a key or a character after the host's event handler has been called. If they
  // return false, the key is passed on to the dialog or the parent window.
  virtual bool OnKey(uint32_t key, uint32_t modifiers);
  virtual bool OnCharacter(uint32_t) { return false; }
  // Called a moment after the page has changed. By then, the function that changed the page has returned, so
  // the page can be changed again. In the middle of a long task, such as an import, the call is delayed until
  // the task has finished.
  virtual void OnPageChanged() {}
  // Called when the lines have changed in any way other than scrolling.
  virtual void OnLinesChanged() {}
  // Sets the ranges of the scroll bars. The range is 0 if there is nothing to scroll. Called when different
  // lines have come into view.
  virtual void UpdateScrollBars();
  // Reports the ranges and positions of the scroll bars to a new event handler.
  virtual void ReportScrollBars();
  // The part of the client area that contains the lines, and the number of pixels by which the lines are
  // scrolled horizontally.
  virtual ZRECT ListArea() const { return desk::Wnd_GetClientRect(Window()); }
  virtual int32_t HorizontalOffset() const { return 0; }

  tagTAV* Infobase() const override { return rows_->Infobase(); }
  void OnMeasuresChanged() override;

  RecordRowCache& Rows() const { return *rows_; }
  ListViewport& View() { return view_; }
  LineMeasures Measures() const { return {GetFont(Zoom()), Zoom()}; }
  // Lines are numbered from 0, starting with the first one in the window. `FindLineAt` returns nullopt if
  // there is no line at the point.
  ZRECT GetLineRect(int32_t line) const;
  std::optional<int32_t> FindLineAt(ZPOINT point);
  // Sets the focus to this window, and makes the line at the point the current one. Returns false if there is
  // no line at the point.
  bool SelectLineAt(ZPOINT point);
  // Repaints what has changed, updates the scroll bars and notifies the host. Call it after anything that may
  // have changed the rows or the view.
  void UpdateDisplay();
  void ReportRange();
  void ReportPosition();

 private:
  void Paint(ZDC surface, const ZRECT& area);
  void PaintEmptyText(ZDC surface) const;
  bool HandleKey(uint32_t message, uintptr_t wparam, intptr_t lparam);
  desk::AccessInfo DescribeAll();

  const Traits& traits_;
  std::unique_ptr<RecordRowCache> rows_;
  ListViewport view_;
  ListViewport::State displayedState_;  // the state that is on the screen, or will be after the next repaint
  int32_t range_ = 0;                   // maximum of the vertical scroll bar; 0 if all lines fit
  bool isUpdatePosted_ = false;
  bool showsSelection_ = true;
  WheelCounter wheel_;
  tagPAGEMARGINS margins_ = DEFAULT_PAGE_MARGINS;
  bool printsHitsBold_ = false;
};

}  // namespace controls
