// One line of the table of contents or the hit list, and the lines of one record.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/tavid.h"

namespace controls {

// A text and the positions of the hits in it.
struct MarkedText {
  struct Hit {
    size_t start, end;
    bool operator==(const Hit&) const = default;
  };

  std::string text;
  std::vector<Hit> hits;

  // Appends a token of a record: text, a tab or a break (these become a blank), or the start or end of a hit.
  // Text beyond `maxLength` characters is cut off.
  void AddToken(uint32_t token, uintptr_t a, uintptr_t b, size_t maxLength);
  bool operator==(const MarkedText&) const = default;

 private:
  bool isInHit_ = false;
};

enum class CheckState { kNo, kYes, kPartly };

struct ContentsOrHitLine {
  bool isContext = false;  // true for words around hits, false for a heading or a row of cells
  MarkedText marked;

  // Only used in the contents window
  uint32_t depth = 1;
  int32_t branch = 0;  // CONTENTS_NO_CHILDREN, CONTENTS_COLLAPSED or CONTENTS_EXPANDED
  CheckState checked = CheckState::kNo;
  uint32_t hitCount = 0;

  // Only used in the hit list
  std::vector<std::string> cells;  // one for each column
  uint32_t weight = 0;

  bool operator==(const ContentsOrHitLine&) const = default;
};

struct Row {
  tagTAVID id = {};
  std::vector<ContentsOrHitLine> lines;  // at least one
  bool operator==(const Row&) const = default;
};

}  // namespace controls
