// Small symbols that are shown for codes in the text, such as paragraph ends, and in the margin, for example
// for notes.
#pragma once

#include "platform/desk/types.h"

namespace document {

enum class Marker {
  kTab,
  kRecordEnd,
  kCellEnd,
  kParagraphEnd,
  kLineBreak,
  kPageBreak,
  kTagged,
  kNote,
  kReconciled
};

void DrawMarker(ZDC surface, Marker marker, desk::PointF center);

}  // namespace document
