// The stored text of records.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/storage/encoding/text_compression.h"
#include "engine/storage/records/record_store.h"

namespace engine {

constexpr size_t kMaxHeading = 127;  // characters by which headings are compared and found

// A text as it is stored, taken out of the infobase: any thread can expand it.
struct PackedText {
  std::vector<uint8_t> bytes;
  storage::TextMode mode = storage::TextMode::Plain;
  const storage::TextSeed* seed = nullptr;
};
inline std::vector<uint8_t> Expand(PackedText text) {
  return storage::UnpackText(text.mode, std::move(text.bytes), text.seed);
}

// Of a text that lies in `source`. `compression` stands beside its handle.
PackedText LoadPackedText(CInfobase& infobase, storage::CTransaction& source,
                          storage::VSTREAM_PARTITION partition, storage::VHANDLE text, uint16_t compression);
std::vector<uint8_t> LoadText(CInfobase& infobase, storage::CTransaction& source,
                              storage::VSTREAM_PARTITION partition, storage::VHANDLE text,
                              uint16_t compression);

// The text of a record, or one that waits to leave the index, as it was found: empty when it has none.
template <class Item>
std::vector<uint8_t> LoadText(CInfobase& infobase, const Item& item) {
  return LoadText(infobase, *item.source, storage::VSTREAM_PARTITION::kRecordText, item.text,
                  item.compression);
}

// What stands between the heading marks, with a blank for every tab, break or picture. At most `most`
// characters; without marks empty.
std::string SelectHeading(common::Bytes text, size_t maxLength = std::string::npos);

}  // namespace engine
