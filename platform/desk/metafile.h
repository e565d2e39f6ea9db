// Plays Windows metafiles (WMF) and enhanced ones (EMF), each with or without a placeable header.
// platform/metafile_header.h tells their size.
#pragma once

#include <string_view>

#include "platform/desk/types.h"

namespace desk {

// For the screen: what a few bytes can ask for would keep the window from answering for minutes.
constexpr uint32_t kPatienceOnScreen = 3000;

// While it lives, all metafiles that have a patience share this time, too: those of one painting of a window.
// One that is made inside another changes nothing.
class DESK_EXPORT SharedPatience {
 public:
  explicit SharedPatience(uint32_t milliseconds = 10'000);
  ~SharedPatience();
  SharedPatience(const SharedPatience&) = delete;
  SharedPatience& operator=(const SharedPatience&) = delete;

  // Then the last metafile may be missing, and the next painting is to draw it anew.
  static bool IsOver();
  // By what was drawn in another way.
  static void Spend(uint64_t milliseconds);

 private:
  const bool isOutermost_;
};

// Stretches the picture over `rect`. Nothing is drawn outside it, and the surface's state stays as it was.
// `extent` is the window of a WMF that has no placeable header and sets none itself; without it, one unit is
// one of the surface's. False when the bytes are no metafile, or damaged: what came before the damage is
// drawn. After `patience` milliseconds the rest is left out; 0: never.
DESK_EXPORT bool Draw_Metafile(ZDC surface, std::string_view bytes, const RectF& rect, ZSIZE extent = {},
                               uint32_t patience = 0);

}  // namespace desk
