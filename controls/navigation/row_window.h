// A window that shows the rows of a page, one line below the other: selection, scrolling, the keys that move,
// screen readers and printing. Contents and hit list add how a line looks and what a click on it does.
#pragma once

#include "controls/navigation/line_painter.h"
#include "controls/navigation/page_window.h"
#include "controls/rows/row_view.h"
#include "platform/desk/accessible.h"

namespace controls {

class RowWindow : public PageWindow {
 public:
  // What differs between the two classes without being code.
  struct Traits {
    uint32_t positionEvent, keyDownEvent, charEvent, keyUpEvent;
    const char* wallpaper;
    desk::AccessRole role;
    uint32_t nameText;
    uint32_t emptyText;  // what will stand there
  };

  intptr_t Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // As the exported functions of these names.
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
  void Print(ZDC printer, uint32_t firstPage, uint32_t first, uint32_t last, PRINTPROGRESSPROC progress,
             void* user);

 protected:
  // Both classes give these the same numbers.
  enum : uint32_t {
    kSetFocusEvent = 1,
    kKillFocusEvent = 2,
    kClickEvent = 3,
    kActivateEvent = 4,
    kRangeEvent = 5
  };
  static constexpr int32_t kScrollRange = 32767;

  RowWindow(ZWND window, const Traits& traits, std::unique_ptr<PageRows> rows);

  virtual void PaintLine(const LinePainter& painter, const Line& line) const = 0;
  virtual desk::AccessItem Describe(const Line& line) const = 0;
  // After the host has seen them. False hands them on to the dialog or the parent.
  virtual bool OnKey(uint32_t key, uint32_t modifiers);
  virtual bool OnCharacter(uint32_t) { return false; }
  // The lines were laid out anew.
  virtual void OnLinesChanged() {}
  // Other lines are in view: a scroll bar has a range only while there is something to scroll to.
  virtual void UpdateScrollBars();
  // Tells a new handler of the scroll bars.
  virtual void ReportScrollBars();
  // The part of the client area that has the lines, and how far they are scrolled sideways.
  virtual ZRECT ListArea() const { return desk::Wnd_GetClientRect(Window()); }
  virtual int32_t HorizontalOffset() const { return 0; }

  tagTAV* Infobase() const override { return rows_->Infobase(); }
  void OnMeasuresChanged() override;

  PageRows& Rows() const { return *rows_; }
  RowView& View() { return view_; }
  LineMeasures Measures() const { return {GetFont(Zoom()), Zoom()}; }
  // Lines are counted from the window's top. None where there is no line.
  ZRECT GetLineRect(int32_t line) const;
  std::optional<int32_t> FindLineAt(ZPOINT point);
  // Takes the focus, and makes the line there the current one. False when there is none.
  bool SelectLineAt(ZPOINT point);
  // After anything that may have changed rows or view: brings pixels, scroll bar and host up to date.
  void UpdateDisplay();
  void ReportRange();
  void ReportPosition();

 private:
  void Paint(ZDC surface, const ZRECT& area);
  void PaintEmptyText(ZDC surface) const;
  bool HandleKey(uint32_t message, uintptr_t wparam, intptr_t lparam);
  desk::AccessInfo DescribeAll();

  const Traits& traits_;
  std::unique_ptr<PageRows> rows_;
  RowView view_;
  RowView::State displayedState_;  // as the window has it, or will when it is painted
  int32_t range_ = 0;              // of the vertical scroll bar
  bool isUpdatePosted_ = false;
  bool showsSelection_ = true;
  WheelCounter wheel_;
  tagPAGEMARGINS margins_ = DEFAULT_PAGE_MARGINS;
  bool printsHitsBold_ = false;
};

}  // namespace controls
