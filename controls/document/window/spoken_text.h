// What screen readers are told.
#pragma once

#include "controls/document/view/view.h"
#include "platform/desk/accessible.h"

namespace document {

// The text in view, with what stands before it as far as it takes to begin at the same place as the last
// time: a reader that is told of the caret compares offsets, also when the view has moved.
class SpokenText {
 public:
  // The ends of the selection are as near as the text comes to them.
  desk::AccessInfo Describe(View& view, bool isReadOnly);

 private:
  Position start_;
};

// What neither the text nor the caret's place in it tells.
struct AtCaret {
  std::pair<tagTAVID, uint32_t> visitedHit;  // record and offset
  std::optional<Position> link;              // where it begins
  std::optional<Position> note;              // where its paragraph does

  static AtCaret Of(View& view);
};
// What has come up there, or nothing.
std::string SpokenNews(View& view, const AtCaret& before, const AtCaret& now);

}  // namespace document
