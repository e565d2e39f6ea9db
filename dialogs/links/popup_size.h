// The inner size of a popup as it is stored: two 16-bit numbers in twips (1/1440 inch). A named popup is an
// object, and its size is stored in the property "SZE".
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

// Returns the default size if the property is missing or damaged.
PopupSize ReadPopupSize(tagTAV* infobase, const tagTAVID& namedPopup);
// Returns the manager library's result code.
int32_t WritePopupSize(tagTAV* infobase, const tagTAVID& namedPopup, PopupSize size);

}  // namespace dialogs
