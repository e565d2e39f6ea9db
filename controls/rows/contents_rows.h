// The lines of the contents: a record's heading, and the words around its hits.
#pragma once

#include "controls/rows/page_rows.h"

namespace controls {

struct ContentsOptions {
  bool hitCounts = false;
  bool arrows = true;
  bool checkBoxes = false;
  bool onlyWithHits = false;
  uint32_t contextWords = 0;
  uint32_t depth = 1;
  bool operator==(const ContentsOptions&) const = default;
};

// What changes the page throws when that fails, and does nothing without a page.
class ContentsRows final : public PageRows {
 public:
  const ContentsOptions& Options() const { return options_; }
  // Folds the tree back to the options' depth, or to the first one that shows a heading.
  void SetOptions(const ContentsOptions& options);
  // For a page that has been given its description by somebody else.
  void SetKnownDepth(uint32_t depth) { options_.depth = depth; }
  std::string Description() const override;

  void Open(uint32_t record, bool allLevels);
  void Close(uint32_t record);
  // Opens the headings above a record of the infobase, and the record.
  void ExpandToRecord(const tagTAVID& record);
  static constexpr uint32_t kAllBranches = 0xFFFFFFFF;
  void SetChecked(uint32_t record, bool isChecked);

 private:
  Row Read(uint32_t record) override;
  uint32_t FindVisibleHeadingDepth(const tagTAVID& record);
  Line MakeTextLine(std::string text) const override;
  void OnBound() override;
  bool ShowsImmediately() const override { return options_.depth != 0; }
  bool IsOfOlderFormat() const;
  void SkipEmptyLevels();

  ContentsOptions options_;
};

}  // namespace controls
