// The 16-bit checksum of pages and header regions. It detects partly written pages and most kinds of damage,
// but not all: some changes in two adjacent bytes don't affect the checksum. Values from a page must
// therefore be checked before they are used as sizes or offsets, even if the checksum is correct.
#pragma once

#include <cstdint>

#include "common/byte_reader_and_writer.h"

namespace storage {

uint16_t ComputePageChecksum(common::Bytes data, uint16_t seed);

// Returns the same result as `ComputePageChecksum`, but processes one byte at a time. If the two results
// differ, `ComputePageChecksum` itself doesn't work correctly on this machine.
uint16_t ComputeChecksumBytewise(common::Bytes data, uint16_t seed);

}  // namespace storage
