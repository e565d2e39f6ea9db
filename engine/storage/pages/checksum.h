// The check value of pages and header regions, 16 bits. It finds torn writes and most damage, but not all:
// some changes of two neighbouring bytes leave it the same. So whatever is read from a page is checked again
// before it is used as a size or a place.
#pragma once

#include <cstdint>

#include "common/bytes.h"

namespace storage {

uint16_t ComputeChecksum(common::Bytes data, uint16_t seed);

// The same result, computed byte by byte: shows that `CheckValue` itself works on this machine.
uint16_t ComputeChecksumBytewise(common::Bytes data, uint16_t seed);

}  // namespace storage
