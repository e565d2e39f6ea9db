// One line of the contents or the hit list, and the lines of one record.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/tavid.h"

namespace controls {

// A text in which hit words are marked.
struct MarkedText {
  struct Hit {
    size_t start, end;
    bool operator==(const Hit&) const = default;
  };

  std::string text;
  std::vector<Hit> hits;

  // Takes a token of record text: characters, what counts as a blank, and both ends of a hit. What does not
  // fit into `most` characters is dropped.
  void AddToken(uint32_t token, uintptr_t a, uintptr_t b, size_t maxLength);
  bool operator==(const MarkedText&) const = default;

 private:
  bool isInHit_ = false;
};

enum class CheckState { kNo, kYes, kPartly };

struct Line {
  bool isContext = false;  // the words around hits; else a heading, or a row of the hit list
  MarkedText marked;

  // In the contents.
  uint32_t depth = 1;
  int32_t branch = 0;  // CONTENTS_NO_CHILDREN and so on
  CheckState checked = CheckState::kNo;
  uint32_t hitCount = 0;

  // In the hit list.
  std::vector<std::string> cells;  // one for each column
  uint32_t weight = 0;

  bool operator==(const Line&) const = default;
};

struct Row {
  tagTAVID id = {};
  std::vector<Line> lines;  // never none
  bool operator==(const Row&) const = default;
};

}  // namespace controls
