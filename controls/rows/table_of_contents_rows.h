// The lines of the table of contents. For each record, they show its heading and the words around its hits.
#pragma once

#include "controls/rows/record_row_cache.h"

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

// Functions that change the page throw an exception if they fail, and do nothing if there is no page.
class TableOfContentsRows final : public RecordRowCache {
 public:
  const ContentsOptions& Options() const { return options_; }
  // Also collapses the tree to the depth given in the options. If there are no headings at this depth, the
  // first deeper level that has some is shown instead.
  void SetOptions(const ContentsOptions& options);
  // Increases the depth until there are headings to show. If no heading uses the highest levels, the table of
  // contents would otherwise look empty. Call this after the page has changed.
  void SkipEmptyLevels();
  // Stores the depth without changing the page. Used if the page's description has already been changed to
  // this depth.
  void SetKnownDepth(uint32_t depth) { options_.depth = depth; }
  std::string Description() const override;

  void Open(uint32_t record, bool allLevels);
  void Close(uint32_t record);
  // Expands all headings above a record in the infobase, and the record itself if it is a heading.
  void ExpandToRecord(const tagTAVID& record);
  static constexpr uint32_t kAllBranches = 0xFFFFFFFF;
  void SetChecked(uint32_t record, bool isChecked);

 private:
  Row Read(uint32_t record) override;
  uint32_t FindVisibleHeadingDepth(const tagTAVID& record);
  ContentsOrHitLine MakeTextLine(std::string text) const override;
  void OnBound() override;
  bool ShowsImmediately() const override { return options_.depth != 0; }
  bool IsOfOlderFormat() const;

  ContentsOptions options_;
};

}  // namespace controls
