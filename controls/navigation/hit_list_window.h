// The implementation of the hit list. controls/hit_list.h describes what it does.
#pragma once

#include "controls/navigation/column_header.h"
#include "controls/navigation/list_window_base.h"
#include "controls/rows/search_hit_rows.h"

namespace controls {

class HitListWindow final : public ListWindowBase {
 public:
  static constexpr const char* kClass = kHitListClass;

  explicit HitListWindow(ZWND window);
  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  SearchHitRows& Table() const { return static_cast<SearchHitRows&>(Rows()); }

  // Called by the exported functions of the same names, such as HitList_SetColumns. See controls/hit_list.h.
  int32_t SetCurrentRecord(uint32_t record);
  uint32_t GetCurrentHit();
  void SetColumns(std::span<const tagHITLISTCOLUMN> columns);
  void SetColumnWidths(const int32_t* widths);
  void SetContextWords(uint32_t wordCount);
  void SetSorting(int32_t maxRecords, std::vector<tagHITLISTSORTKEY> keys) {
    Sort(maxRecords, std::move(keys), std::nullopt);
  }
  bool GetShowHeader() const { return showsHeader_; }
  bool SetShowHeader(bool on);
  int32_t GetRankDisplay() const { return rankDisplay_; }
  void SetRankDisplay(int32_t mode);

 private:
  void PaintLine(const HeadingAndHitPainter& painter, const ContentsOrHitLine& line) const override;
  void PaintRelevance(const HeadingAndHitPainter& painter, const ZRECT& cell, uint32_t weight) const;
  desk::AccessItem Describe(const ContentsOrHitLine& line) const override;
  bool OnKey(uint32_t key, uint32_t modifiers) override;
  void OnLinesChanged() override { UpdateHeader(); }
  ZRECT ListArea() const override;
  void OnMeasuresChanged() override;

  void Sort(int32_t maxRecords, std::vector<tagHITLISTSORTKEY> keys, std::optional<size_t> clickedColumn);
  void OnTitleClicked(size_t column);
  void OnColumnSized(size_t column, int32_t width);
  void UpdateHeader();

  ColumnHeader header_;
  bool showsHeader_ = true;
  std::optional<size_t> clickedColumn_;  // the column whose title the user clicked to get the current order
  int32_t rankDisplay_ = 0;
};

}  // namespace controls
