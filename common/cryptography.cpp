/*
 * Implements RC5 encryption with chained blocks, and wraps OpenSSL's MD5 and the platform's source
 * of random bytes. The constructor expands the key into a schedule. Both directions then only read
 * it, together with the two halves of the initialization vector, and keep the chaining state in
 * local variables. Failures are reported through the return value alone, so callers have to check
 * it before they use the output.
 */
#include "common/cryptography.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <algorithm>
#include <bit>
#include <memory>
#include <vector>

#include "platform/random_bytes.h"

namespace common {

KREng::KREng(Bytes key, const Vector& vector)
    : first_(LoadLittleEndian<uint32_t>(vector.data())),
      second_(LoadLittleEndian<uint32_t>(vector.data() + 4)) {
  constexpr uint32_t kStart = 0xB7E15163, kStep = 0x9E3779B9;
  // Rounds up to whole words: a key of 5 bytes gives 2 words, with the fifth byte lowest in the
  // second. Even an empty key needs one word, because `j` is taken modulo the count.
  std::vector<uint32_t> words(std::max<size_t>(1, (key.size() + 3) / 4));
  for (size_t i = 0; i < key.size(); ++i) words[i / 4] |= static_cast<uint32_t>(key[i]) << (8 * (i % 4));
  schedule_[0] = kStart;
  for (size_t i = 1; i < schedule_.size(); ++i) schedule_[i] = schedule_[i - 1] + kStep;

  uint32_t a = 0, b = 0;
  size_t i = 0, j = 0;
  // Makes three passes over the longer array: 78 steps for keys of up to 104 bytes, and 192 for
  // 255 bytes, which fill 64 words.
  for (size_t n = 3 * std::max(schedule_.size(), words.size()); n > 0; --n) {
    a = schedule_[i] = std::rotl(schedule_[i] + a + b, 3);
    b = words[j] = std::rotl(words[j] + a + b, static_cast<int>((a + b) & 31));
    i = (i + 1) % schedule_.size();
    j = (j + 1) % words.size();
  }
  // A plain `memset` could be optimized away here, since the words aren't read again.
  OPENSSL_cleanse(words.data(), words.size() * sizeof words[0]);
}

KREng::~KREng() {
  OPENSSL_cleanse(schedule_.data(), sizeof schedule_);
}

bool KREng::EncryptRC5(const uint8_t* input, uint8_t* output, size_t length) const {
  if (length % 8 != 0) return false;
  uint32_t a = first_, b = second_;
  for (size_t at = 0; at < length; at += 8) {
    // After the first block, `a` and `b` still hold the previous encrypted block, so this XOR does
    // the chaining.
    a = (a ^ LoadLittleEndian<uint32_t>(input + at)) + schedule_[0];
    b = (b ^ LoadLittleEndian<uint32_t>(input + at + 4)) + schedule_[1];
    for (size_t i = 2; i < schedule_.size(); i += 2) {
      a = std::rotl(a ^ b, static_cast<int>(b & 31)) + schedule_[i];
      b = std::rotl(b ^ a, static_cast<int>(a & 31)) + schedule_[i + 1];
    }
    StoreLittleEndian(output + at, a);
    StoreLittleEndian(output + at + 4, b);
  }
  return true;
}

bool KREng::DecryptRC5(const uint8_t* input, uint8_t* output, size_t length) const {
  if (length % 8 != 0) return false;
  uint32_t previousA = first_, previousB = second_;
  for (size_t at = 0; at < length; at += 8) {
    // The next block needs the encrypted words for its XOR. They are kept here because the output
    // may overwrite the input.
    const auto encryptedA = LoadLittleEndian<uint32_t>(input + at),
               encryptedB = LoadLittleEndian<uint32_t>(input + at + 4);
    uint32_t a = encryptedA, b = encryptedB;
    for (size_t i = schedule_.size() - 2; i >= 2; i -= 2) {
      b = std::rotr(b - schedule_[i + 1], static_cast<int>(a & 31)) ^ a;
      a = std::rotr(a - schedule_[i], static_cast<int>(b & 31)) ^ b;
    }
    StoreLittleEndian(output + at, (a - schedule_[0]) ^ previousA);
    StoreLittleEndian(output + at + 4, (b - schedule_[1]) ^ previousB);
    previousA = encryptedA;
    previousB = encryptedB;
  }
  return true;
}

bool ComputeMD5(std::initializer_list<Bytes> pieces, MD5Digest* digest) {
  std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  if (!context || EVP_DigestInit_ex(context.get(), EVP_md5(), nullptr) != 1) return false;
  for (Bytes piece : pieces) {
    if (EVP_DigestUpdate(context.get(), piece.data(), piece.size()) != 1) return false;
  }
  return EVP_DigestFinal_ex(context.get(), digest->data(), nullptr) == 1;
}

bool GenerateRandomBytes(uint8_t* bytes, size_t count) {
  return platform::FillRandomBytes(bytes, count);
}

}  // namespace common
