// Encryption, digests and random numbers for protecting infobases.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <initializer_list>

#include "common/byte_reader_and_writer.h"

namespace common {

// The RC5 cipher with 32-bit words, 12 rounds and blocks of 8 bytes. The blocks are chained (CBC mode), and
// there is no padding. Each call encrypts or decrypts a complete message, so every call starts with the same
// initialization vector. Several threads can use the same object at the same time.
class KREng {
 public:
  using Vector = std::array<uint8_t, 8>;

  KREng(Bytes key, const Vector& vector);  // the key has 1 to 255 bytes
  ~KREng();                                // erases the key from memory

  // Returns false and writes nothing if the length isn't a multiple of 8. Input and output may be the same
  // buffer.
  [[nodiscard]] bool EncryptRC5(const uint8_t* input, uint8_t* output, size_t length) const;
  [[nodiscard]] bool DecryptRC5(const uint8_t* input, uint8_t* output, size_t length) const;

 private:
  static constexpr int kRounds = 12;
  std::array<uint32_t, 2 * (kRounds + 1)> schedule_;
  uint32_t first_, second_;
};

using MD5Digest = std::array<uint8_t, 16>;
// Computes the MD5 digest of all pieces together, as if they were a single buffer. Returns false if OpenSSL
// reports an error, for example because MD5 is disabled on this system.
[[nodiscard]] bool ComputeMD5(std::initializer_list<Bytes> pieces, MD5Digest* digest);

// Generates random bytes that are secure enough for keys and salts. Returns false if the system can't provide
// any. In this case, the caller must not encrypt anything.
[[nodiscard]] bool GenerateRandomBytes(uint8_t* bytes, size_t count);

}  // namespace common
