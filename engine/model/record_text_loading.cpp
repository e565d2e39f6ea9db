/*
 * Reads a stored text in two steps, fetching the packed bytes from the transaction that holds them
 * and then expanding them, and picks a heading out of expanded text by walking its items.
 */
#include "engine/model/record_text_loading.h"

#include <algorithm>

#include "common/record_text_iterator.h"
#include "engine/model/stored_compression_table.h"

namespace engine {

PackedText LoadPackedText(CInfobase& infobase, storage::CTransaction& source,
                          storage::VSTREAM_PARTITION partition, storage::VHANDLE text, uint16_t compression) {
  if (text.IsNull()) return {};
  const auto mode = static_cast<storage::TextMode>(compression);
  // The result only points to the seed, so the seed must stay alive until `Expand` has run.
  const storage::TextSeed* seed = mode == storage::TextMode::WithSeed ? &GetTextSeed(infobase) : nullptr;
  return {storage::CVRTLSession(source, partition).Read(text), mode, seed};
}

std::vector<uint8_t> LoadText(CInfobase& infobase, storage::CTransaction& source,
                              storage::VSTREAM_PARTITION partition, storage::VHANDLE text,
                              uint16_t compression) {
  return Expand(LoadPackedText(infobase, source, partition, text, compression));
}

std::string SelectHeading(common::Bytes text, size_t maxLength) {
  std::string heading;
  bool isInside = false;
  common::RecordTextIterator walk(text);
  for (common::SifItem item; heading.size() < maxLength && walk.Next(item);) {
    const uint8_t code = item.code;
    if (code == common::kSifHeading) {
      if (isInside) break;
      isInside = true;
    } else if (code == common::kSifNothing || (code >= common::kSifBlock && code != common::kSifText)) {
      // Tested before `isInside`, so such an item ends the search even ahead of the first mark,
      // and also ends a heading that lacks its second mark.
      break;
    } else if (!isInside) {
      continue;
    } else if (code == common::kSifText) {
      heading.append(item.content.begin(), item.content.end());
    } else if (code <= common::kSifHardSpace || code == common::kSifSpecial ||
               (code == common::kSifTable && item.kind == 0)) {
      heading += ' ';
    }
  }
  // Text items are appended whole: 120 characters plus 20 make 140, cut here to a limit of 127.
  // `min` keeps shorter headings from being padded with null characters.
  heading.resize(std::min(heading.size(), maxLength));
  return heading;
}

}  // namespace engine
