// The lines of the hit list. Each record has one line with a row of cells, followed by lines with the words
// around its hits.
#pragma once

#include <optional>
#include <span>

#include "controls/hit_list.h"
#include "controls/rows/field_value_formatter.h"
#include "controls/rows/record_row_cache.h"

namespace controls {

// Functions that change the page throw an exception if they fail.
class SearchHitRows final : public RecordRowCache {
 public:
  static constexpr int32_t kMaxColumnWidth = 32767;

  ~SearchHitRows() override;

  const std::vector<tagHITLISTCOLUMN>& Columns() const { return settings_.columns; }
  void SetColumns(std::span<const tagHITLISTCOLUMN> columns);
  void SetColumnWidth(size_t column, int32_t width);
  // Changes the width of the last column so that all columns together are `width` pixels wide. Does nothing
  // if the other columns leave no space for it.
  void FitLastColumn(int32_t width);
  std::string GetColumnTitle(size_t column) const;

  uint32_t ContextWords() const { return settings_.contextWords; }
  void SetContextWords(uint32_t wordCount);

  int32_t MaxRecords() const { return settings_.maxRecords; }
  const std::vector<tagHITLISTSORTKEY>& Keys() const { return settings_.keys; }
  void SetSorting(int32_t maxRecords, std::vector<tagHITLISTSORTKEY> keys,
                  const ProgressCallback& progress = {});
  // Returns the sort keys that apply after the user has clicked the title of this column.
  std::vector<tagHITLISTSORTKEY> GetKeysAfterClick(size_t column) const;

  bool AppliesFieldFormats() const { return appliesPictures_; }
  void SetAppliesFieldFormats(bool on);

  std::string Description() const override;

 private:
  struct Settings {
    std::vector<tagHITLISTCOLUMN> columns;
    uint32_t contextWords = 0;
    int32_t maxRecords = 1000;
    std::vector<tagHITLISTSORTKEY> keys;
  };

  Row Read(uint32_t record) override;
  ContentsOrHitLine MakeTextLine(std::string text) const override;
  void OnBound() override;
  Change GetQueryChange() const override { return Change::kReset; }
  static void OnInfobaseEvent(void* user, uint32_t event, uintptr_t first, uintptr_t second);

  bool HasColumn(uint32_t kind) const;
  bool IsFieldDeleted(const tagTAVID& field) const;
  std::string DescribeSorting() const;
  std::string DescribeColumns() const;

  Settings settings_;
  bool appliesPictures_ = false;
  std::optional<FieldValueFormatter>
      values_;  // created when needed, and again after a definition has changed
  bool areValuesOutdated_ = false;
  tagTAVEVENT* definitionsHandler_ = nullptr;
};

// Returns which of the row's hits is the first one in this line, counted from 1. Returns 0 for the line with
// the cells.
uint32_t GetFirstHitNumber(const Row& row, uint32_t lineIndex);

}  // namespace controls
