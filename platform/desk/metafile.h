// Draws Windows metafiles (WMF) and enhanced metafiles (EMF). Both can start with a placeable header, which
// contains the size of the picture. platform/metafile_header.h determines the size without drawing.
#pragma once

#include <string_view>

#include "platform/desk/types.h"

namespace desk {

// The time limit for metafiles on the screen, in milliseconds. A file of a few bytes can be so complex that
// drawing it would take minutes, and windows would not respond during this time.
constexpr uint32_t kScreenTimeLimit = 3000;

// Limits the total time for drawing several metafiles, usually all those that are drawn while a window is
// being painted. As long as this object exists, the limit applies to all metafiles that also have a time
// limit of their own. If there is already such an object, a second one has no effect.
class DESK_EXPORT SharedTimeLimit {
 public:
  explicit SharedTimeLimit(uint32_t milliseconds = 10'000);
  ~SharedTimeLimit();
  SharedTimeLimit(const SharedTimeLimit&) = delete;
  SharedTimeLimit& operator=(const SharedTimeLimit&) = delete;

  // Reports whether the total time has been used up. In this case, the last metafile may be incomplete, and
  // must be drawn again the next time the window is painted.
  static bool IsExpired();
  // Reduces the remaining time by the time that was spent on other work.
  static void AddSpentTime(uint64_t milliseconds);

 private:
  const bool isOutermost_;
};

// Draws a metafile and stretches it to fill `rect`. Nothing outside `rect` is changed, and the state of the
// surface remains the same. Returns false if the bytes are not a metafile, or if the metafile is damaged. If
// it is damaged, everything before the damaged part is drawn.
//
// `defaultExtent` is the size of the picture in logical units. It is only used for a WMF file that has no
// placeable header and doesn't specify the size itself. If it is empty, the logical units are those of the
// surface.
//
// If `timeLimit` milliseconds have passed, the rest of the picture isn't drawn. 0 means that there is no
// limit.
DESK_EXPORT bool Draw_Metafile(ZDC surface, std::string_view metafileBytes, const RectF& rect,
                               ZSIZE defaultExtent = {}, uint32_t timeLimit = 0);

}  // namespace desk
