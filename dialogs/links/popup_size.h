// The size of a popup's inside as it is stored: in twips, 16 bits each. A named popup is an object, and has
// it as its property "SZE".
#pragma once

#include <cstdint>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

inline constexpr char kNamedPopupClass[] = "Named Popup";

struct PopupSize {
  static constexpr int32_t kTwipsPerPixel = 15;

  static PopupSize FromPixels(ZSIZE size);
  ZSIZE ToPixels() const;

  uint16_t width = 225 * kTwipsPerPixel, height = 150 * kTwipsPerPixel;
};

// The default when the property is missing or damaged.
PopupSize ReadPopupSize(tagTAV* infobase, const tagTAVID& namedPopup);
// Answers the manager's code.
int32_t WritePopupSize(tagTAV* infobase, const tagTAVID& namedPopup, PopupSize size);

}  // namespace dialogs
