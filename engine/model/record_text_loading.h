// Reads the stored texts of records.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/storage/encoding/text_compression.h"
#include "engine/storage/records/record_store.h"

namespace engine {

// Maximum number of characters that are used to compare and find headings.
constexpr size_t kMaxHeading = 127;

// A text that was read from the infobase, but is still in its stored form. Any thread can decompress it.
struct PackedText {
  std::vector<uint8_t> bytes;
  storage::TextMode mode = storage::TextMode::Plain;
  const storage::TextSeed* seed = nullptr;
};
inline std::vector<uint8_t> Expand(PackedText text) {
  return storage::UnpackText(text.mode, std::move(text.bytes), text.seed);
}

// These functions read a text that is stored in `source`. `compression` is the value that is stored together
// with the handle of the text.
PackedText LoadPackedText(CInfobase& infobase, storage::CTransaction& source,
                          storage::VSTREAM_PARTITION partition, storage::VHANDLE text, uint16_t compression);
std::vector<uint8_t> LoadText(CInfobase& infobase, storage::CTransaction& source,
                              storage::VSTREAM_PARTITION partition, storage::VHANDLE text,
                              uint16_t compression);

// Reads the text of a record, or an old text that must still be removed from the index. The item must have
// been retrieved from the infobase. Returns an empty text if the item has no text.
template <class Item>
std::vector<uint8_t> LoadText(CInfobase& infobase, const Item& item) {
  return LoadText(infobase, *item.source, storage::VSTREAM_PARTITION::kRecordText, item.text,
                  item.compression);
}

// Returns the text between the heading marks, but at most `maxLength` characters. Each tab, break or picture
// is replaced by a space. Returns an empty string if there are no heading marks.
std::string SelectHeading(common::Bytes text, size_t maxLength = std::string::npos);

}  // namespace engine
