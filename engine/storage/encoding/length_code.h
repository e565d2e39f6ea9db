// Record lengths in one byte: the base-2 logarithm with 5 bits before and 3 behind the point.
#pragma once

#include <cstdint>

namespace storage {

uint8_t Log2_53(uint32_t value);
uint32_t TwoToLog2_53(uint8_t code);  // about the value, never 0

}  // namespace storage
