#include "engine/storage/encoding/record_length_code.h"

#include <bit>

namespace storage {

// For a value of 2^e + f, the fractional part of the logarithm is log2(1 + s) with s = f / 2^e. It is
// approximated by s + 0.35 s (1 - s), using only 32-bit integers. Infobases contain these codes, so the
// results must never change, not even to make the rounding more accurate.
uint8_t Log2_53(uint32_t value) {
  constexpr uint32_t kFirstPastTheEnd = 4098190980;
  if (value >= kFirstPastTheEnd) return 255;
  const uint32_t exponent = value < 2 ? 0 : static_cast<uint32_t>(std::bit_width(value)) - 1;
  const uint32_t power = uint32_t{1} << exponent;
  const uint32_t fraction = value & ~power;
  uint32_t f = fraction, g = power - fraction, shift = exponent + 2, bend;
  if (exponent < 16) {
    bend = (g * f * 7 + 2) / 5;
  } else {
    // how many times `f` or `g` must be halved so that their product fits in 32 bits
    const uint32_t halvings = 2 * exponent - 32;
    for (uint32_t i = 0; i < halvings; ++i) {
      if (f % 2 == 0 || (g % 2 == 1 && f > g)) {
        f /= 2;
      } else {
        g /= 2;
      }
    }
    shift -= halvings;
    bend = (g * f + 2) / 5 * 7;
  }
  uint32_t sixteenths = fraction + (bend >> shift);
  sixteenths = exponent > 4 ? sixteenths >> (exponent - 4) : sixteenths << (4 - exponent);
  return static_cast<uint8_t>((sixteenths / 2 | exponent * 8) + sixteenths % 2);
}

uint32_t TwoToLog2_53(uint8_t lengthCode) {
  const uint32_t exponent = lengthCode / 8u;
  uint32_t value = uint32_t{1} << exponent;
  if (lengthCode & 4) value += exponent == 31 ? 2 * ((value + 2) / 5) : (2 * value + 2) / 5;
  if (lengthCode & 2) value += (value + 2) / 5;
  if (lengthCode & 1) value += (value + 5) / 10;
  return value;
}

}  // namespace storage
