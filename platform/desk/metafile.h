// Plays Windows metafiles (WMF) and enhanced ones (EMF), each with or without a placeable header.
// platform/metafile_header.h tells their size.
#pragma once

#include <string_view>

#include "platform/desk/types.h"

namespace desk {

// `patience` for the screen, in milliseconds. A few bytes can ask for minutes in which no window would
// answer.
constexpr uint32_t kScreenTimeLimit = 3000;

// While it lives, all metafiles that are drawn with a patience also share this time: as a rule, those of one
// painting of a window. Inside another one it changes nothing.
class DESK_EXPORT SharedTimeLimit {
 public:
  explicit SharedTimeLimit(uint32_t milliseconds = 10'000);
  ~SharedTimeLimit();
  SharedTimeLimit(const SharedTimeLimit&) = delete;
  SharedTimeLimit& operator=(const SharedTimeLimit&) = delete;

  // Whether the time is used up. The last metafile may then not be complete, and the next painting has to
  // draw it anew.
  static bool IsExpired();
  // Counts time that something else has taken.
  static void AddSpentTime(uint64_t milliseconds);

 private:
  const bool isOutermost_;
};

// Stretches the picture over `rect`. Nothing is drawn outside it, and the surface's state stays as it was.
// `extent` is the window of a WMF that has no placeable header and sets none itself; without it, one unit is
// one of the surface's. False when the bytes are no metafile, or damaged: what came before the damage is
// drawn. After `patience` milliseconds the rest is left out; 0: never.
DESK_EXPORT bool Draw_Metafile(ZDC surface, std::string_view bytes, const RectF& rect,
                               ZSIZE defaultExtent = {}, uint32_t timeLimit = 0);

}  // namespace desk
