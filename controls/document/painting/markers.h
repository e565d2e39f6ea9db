// The small pictures that stand for codes in the text and for marks in the margin.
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
