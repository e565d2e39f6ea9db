// Out-of-line blocks of record text: the content of links and notes behind the record's own text.
#pragma once

#include <optional>
#include <vector>

#include "common/sif_iterator.h"

namespace common {

struct SifBlock {
  uint16_t number;
  Bytes content;
  const uint8_t* endMark;  // its end mark
};

// The block that `begin` opens, with `rest` behind it; nothing when its end is missing.
std::optional<SifBlock> ReadBlock(const SifItem& begin, Bytes following);

// Whether the text holds a hit anywhere, blocks included.
bool HasHit(Bytes text);

// A copy of record text as the content of a block: balanced, cut behind its last whole item, with the lengths
// of its own blocks set anew, and without transient codes unless they are asked for.
std::vector<uint8_t> CopyAsBlockContent(Bytes text, bool keepTransient);

void AppendBlock(std::vector<uint8_t>& out, uint16_t number, Bytes content);

}  // namespace common
