// Stores the number of words in a record in one byte, as a base-2 logarithm with 5 bits before and 3 bits
// after the binary point.
#pragma once

#include <cstdint>

namespace storage {

uint8_t Log2_53(uint32_t value);
uint32_t TwoToLog2_53(uint8_t lengthCode);  // returns approximately the original value, and never 0

}  // namespace storage
