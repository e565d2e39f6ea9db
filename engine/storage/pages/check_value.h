// The 16-bit value that guards every page and every header region. It finds torn writes and most accidents,
// but is no proof: some changes of two neighbouring bytes go unnoticed, so that whatever is read from a page
// is checked before it is used.
#pragma once

#include <cstdint>

#include "common/bytes.h"

namespace storage {

uint16_t CheckValue(common::Bytes data, uint16_t seed);

// The same, byte by byte: what the fast one is measured against.
uint16_t PlainCheckValue(common::Bytes data, uint16_t seed);

}  // namespace storage
