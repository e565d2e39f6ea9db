// The implementation of the window that displays the table of contents. controls/contents.h describes what it
// does.
#pragma once

#include <utility>

#include "controls/contents.h"
#include "controls/navigation/list_window_base.h"
#include "controls/rows/table_of_contents_rows.h"

namespace controls {

class ContentsWindow final : public ListWindowBase {
 public:
  static constexpr const char* kClass = kContentsClass;

  explicit ContentsWindow(ZWND window);
  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // After changing the tree through this reference, call `Refresh` to update the window.
  TableOfContentsRows& Tree() const { return static_cast<TableOfContentsRows&>(Rows()); }

  // Called by the exported functions of the same names, such as Contents_AddChildren. See
  // controls/contents.h.
  template <class Value>
  void SetOption(Value ContentsOptions::*option, Value value) {
    ContentsOptions options = Tree().Options();
    if (std::exchange(options.*option, value) != value) SetOptions(options);
  }
  void SetHeadingDepth(uint32_t depth);
  int32_t GetExpansionState();
  void AddChildren(bool allLevels);
  void RemoveChildren();
  int32_t ExpandToRecord(const tagTAVID& record);
  void SetAllCheckedBranches(bool on);
  void HScroll(uint32_t code, int32_t position);
  bool GetSingleClickExpand() const { return expandsOnSingleClick_; }
  void SetSingleClickExpand(bool on) { expandsOnSingleClick_ = on; }
  void SetImage(const desk::Picture* picture, ZCOLOR transparent);

 private:
  // The x-coordinates where the parts of a line begin, from left to right: hit count, arrow, check box and
  // text. A part that isn't shown has a width of 0.
  struct Columns {
    int32_t count, arrow, box, text;
  };
  Columns GetColumns(const ContentsOrHitLine& line, const LineMeasures& measures, int32_t left) const;
  Columns GetScreenColumns(const ContentsOrHitLine& line) const {
    return GetColumns(line, Measures(), -horizontalOffset_);
  }

  // Returns the words around a hit, without the first ones if the hit would otherwise not fit into a line of
  // this width.
  MarkedText TrimContext(const ContentsOrHitLine& line, const LineMeasures& measures, int32_t maxWidth) const;
  // Returns the x-coordinate where the text of the line ends, measured from the left edge of the window.
  int32_t GetRightEdge(const ContentsOrHitLine& line, const LineMeasures& measures) const;

  void PaintLine(const HeadingAndHitPainter& painter, const ContentsOrHitLine& line) const override;
  void PaintArrow(const HeadingAndHitPainter& painter, const ZRECT& rect, bool isOpen) const;
  desk::AccessItem Describe(const ContentsOrHitLine& line) const override;
  bool OnKey(uint32_t key, uint32_t modifiers) override;
  bool OnCharacter(uint32_t character) override;
  void OnPageChanged() override;
  void UpdateScrollBars() override;
  void ReportScrollBars() override;
  int32_t HorizontalOffset() const override { return horizontalOffset_; }

  void SetOptions(const ContentsOptions& options);
  void OnButtonDown(ZPOINT point);
  void OnDoubleClick(ZPOINT point, uintptr_t keys);
  void ToggleBranch();
  void ToggleCheck();
  void ScrollHorizontallyTo(int64_t pixels);
  std::optional<desk::Tip> TipAt(ZPOINT point);
  intptr_t CopyText(size_t size, char* buffer);

  int32_t horizontalOffset_ = 0, horizontalRange_ = 0;
  bool expandsOnSingleClick_ = false;
  desk::Picture arrows_;  // pictures that the host has set; if empty, the desktop's style paints the arrows
};

}  // namespace controls
