#include "dialogs/links/popup_size.h"

#include <algorithm>

#include "common/byte_reader_and_writer.h"
#include "dialogs/links/embedded_file_links.h"

namespace dialogs {

PopupSize PopupSize::FromPixels(ZSIZE size) {
  const auto twips = [](int32_t pixels) {
    return static_cast<uint16_t>(std::clamp(pixels * kTwipsPerPixel, 0, UINT16_MAX));
  };
  return {twips(size.width), twips(size.height)};
}

ZSIZE PopupSize::ToPixels() const {
  return {(width + kTwipsPerPixel - 1) / kTwipsPerPixel, (height + kTwipsPerPixel - 1) / kTwipsPerPixel};
}

PopupSize ReadPopupSize(tagTAV* infobase, const tagTAVID& namedPopup) {
  uint8_t bytes[4];
  uint32_t read = 0;
  if (Tav_ReadPropertyA(infobase, &namedPopup, kObjectProperty, "SZE", bytes, sizeof bytes, &read) !=
          TAV_OK ||
      read != sizeof bytes)
    return {};
  return {common::LoadLittleEndian<uint16_t>(bytes), common::LoadLittleEndian<uint16_t>(bytes + 2)};
}

int32_t WritePopupSize(tagTAV* infobase, const tagTAVID& namedPopup, PopupSize size) {
  uint8_t bytes[4];
  common::StoreLittleEndian(bytes, size.width);
  common::StoreLittleEndian(bytes + 2, size.height);
  return Tav_WritePropertyA(infobase, &namedPopup, kObjectProperty, "SZE", bytes, sizeof bytes);
}

}  // namespace dialogs
