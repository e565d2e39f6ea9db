// Blocks are sections of record text that links and notes display in a popup. They are stored after the
// record's own text.
#pragma once

#include <optional>
#include <vector>

#include "common/record_text_iterator.h"

namespace common {

struct SifBlock {
  uint16_t number;
  Bytes content;
  const uint8_t* end;  // position after the end mark of the block
};

// Returns the block that starts with the item `begin`. `following` is everything after this item. Returns
// nothing if the block has no end mark.
std::optional<SifBlock> ReadBlock(const SifItem& begin, Bytes following);

// Reports whether the text or any of its blocks contains a hit.
bool HasHit(Bytes text);

// Copies record text so that it can become the content of a block. The copy ends after the last complete
// item. Missing end marks of blocks are added, and end marks that don't belong to a block are left out. The
// lengths of all blocks are updated. Transient codes (see `IsTransient`) are only copied if `keepTransient`
// is true.
std::vector<uint8_t> CopyAsBlockContent(Bytes text, bool keepTransient);

void AppendBlock(std::vector<uint8_t>& out, uint16_t number, Bytes content);

}  // namespace common
