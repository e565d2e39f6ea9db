// The ciphers that protect an infobase.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <initializer_list>

#include "common/bytes.h"

namespace common {

// RC5 with 32-bit words and 12 rounds in chained blocks of 8 bytes, without padding. Every call is one
// message that starts from the initialisation vector. It may be called from several threads at once.
class KREng {
 public:
  using Vector = std::array<uint8_t, 8>;

  KREng(Bytes key, const Vector& vector);  // a key of 1 to 255 bytes
  ~KREng();                                // leaves no key in memory

  // False, and nothing is written, unless the length is a multiple of 8. Input and output may be the same.
  [[nodiscard]] bool EncryptRC5(const uint8_t* input, uint8_t* output, size_t length) const;
  [[nodiscard]] bool DecryptRC5(const uint8_t* input, uint8_t* output, size_t length) const;

 private:
  static constexpr int kRounds = 12;
  std::array<uint32_t, 2 * (kRounds + 1)> schedule_;
  uint32_t first_, second_;
};

using MD5Digest = std::array<uint8_t, 16>;
// The digest of the pieces one after another. False when the system's library refuses it.
[[nodiscard]] bool ComputeMD5(std::initializer_list<Bytes> pieces, MD5Digest* digest);

// Fit for keys and salts. False when the system has none: then nothing may be encrypted.
[[nodiscard]] bool GenerateRandomBytes(uint8_t* bytes, size_t count);

}  // namespace common
