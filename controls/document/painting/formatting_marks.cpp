/*
 * Draws a marker as a small picture from the program's resources, which is loaded when it is first
 * needed and then kept for later calls.
 */
#include "controls/document/painting/formatting_marks.h"

#include <cmath>
#include <map>

#include "controls/document/layout/typesetter.h"
#include "platform/desk/drawing.h"
#include "platform/desk/resources.h"
#include "uikit/base/locale_resources.h"

namespace document {

void DrawMarker(ZDC surface, Marker marker, desk::PointF center) {
  constexpr uint32_t kFirstPicture = 300;
  static auto& pictures = *new std::map<Marker, desk::Picture>;
  desk::Picture& picture = pictures[marker];
  if (!picture && uikit::g_hinstResource)
    picture =
        desk::Res_Picture(uikit::g_hinstResource->GetHandle(), kFirstPicture + static_cast<uint32_t>(marker));
  // Whole device units keep the picture sharp: a center at 20.5 gives the range from 14 to 26.
  const double left = std::floor(center.x - kMarkerSize / 2), top = std::floor(center.y - kMarkerSize / 2);
  desk::Draw_Picture(surface, picture, {left, top, left + kMarkerSize, top + kMarkerSize});
}

}  // namespace document
