/*
 * Stores data in an unnamed file as units encrypted with AES-256 in XTS mode. Reads and writes are
 * split into runs of whole units, which go directly to `ReadUnits` and `WriteUnits`, and partial
 * units, which pass through a buffer of one unit. The file on disk is kept at a multiple of the
 * unit size, while `size_` holds the exact length. Bytes between `size_` and the end of its unit
 * are kept at zero, so that the file can grow without writing. One key serves all files of the
 * process.
 */
#include "common/encrypted_temp_file.h"

#include <openssl/evp.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <memory>
#include <optional>

#include "common/byte_reader_and_writer.h"
#include "platform/random_bytes.h"

namespace common {
namespace {

// The file consists of units of 4,096 bytes, which are encrypted separately. The encryption also depends on
// the position of the unit. If a unit in the file contains only zeros, it has never been written and isn't
// decrypted.
constexpr size_t kUnit = 4096;
// This limits the stack buffer in `WriteUnits` to 64 KiB.
constexpr size_t kUnitsAtOnce = 16;

using Key = std::array<uint8_t, 64>;

// The key is made once, on first use, and a failure is remembered as well. The object is never
// destroyed, so files that are still in use while the process exits can reach it.
const std::optional<Key>& ProcessKey() {
  static const auto& key = *new std::optional<Key>([]() -> std::optional<Key> {
    Key random;
    return platform::FillRandomBytes(random.data(), random.size()) ? std::optional(random) : std::nullopt;
  }());
  return key;
}

uint64_t RoundUp(uint64_t size) {
  return (size + kUnit - 1) / kUnit * kUnit;
}

// If the first byte is 0 and each byte equals the next one, all of them are 0.
bool IsZero(const uint8_t* unit) {
  return unit[0] == 0 && memcmp(unit, unit + 1, kUnit - 1) == 0;
}

class UnitCipher {
 public:
  UnitCipher(uint64_t file, bool encrypts)
      : file_(file), context_(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free) {
    isReady_ = context_ && EVP_CipherInit_ex(context_.get(), EVP_aes_256_xts(), nullptr, ProcessKey()->data(),
                                             nullptr, encrypts) == 1;
  }
  bool Apply(uint64_t unit, const uint8_t* in, uint8_t* out) {
    // The tweak combines the unit's position and the file's number, so equal data gives different
    // bytes in another place or file. The -1 below keeps the direction that the constructor chose.
    std::array<uint8_t, 16> tweak;
    StoreLittleEndian(&tweak[0], unit);
    StoreLittleEndian(&tweak[8], file_);
    int done = 0;
    return isReady_ && EVP_CipherInit_ex(context_.get(), nullptr, nullptr, nullptr, tweak.data(), -1) == 1 &&
           EVP_CipherUpdate(context_.get(), out, &done, in, kUnit) == 1 && done == kUnit;
  }

 private:
  const uint64_t file_;
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context_;
  bool isReady_;
};

}  // namespace

int EncryptedTempFile::Create(const std::string& pattern, uint32_t flags) {
  static std::atomic<uint64_t> files = 0;
  Close();
  if (!ProcessKey()) return platform::kAccessDenied;
  // The counter is shared by all objects, and a file that is created again gets a new number too.
  number_ = ++files;
  return file_.CreateTemp(flags | platform::kOpenUnnamed, pattern);
}

void EncryptedTempFile::Close() {
  file_.Close();
  size_ = 0;
}

// `byteCount` must be a multiple of the unit size. Decrypts in place, and leaves units that were
// never written as zeros.
bool EncryptedTempFile::ReadUnits(uint64_t firstUnit, uint8_t* units, size_t byteCount) {
  if (file_.ReadAt(firstUnit * kUnit, units, byteCount) != byteCount) return false;
  UnitCipher cipher(number_, false);
  for (size_t at = 0; at < byteCount; at += kUnit)
    if (!IsZero(units + at) && !cipher.Apply(firstUnit + at / kUnit, units + at, units + at)) return false;
  return true;
}

bool EncryptedTempFile::WriteUnits(uint64_t firstUnit, const uint8_t* units, size_t byteCount) {
  UnitCipher cipher(number_, true);
  std::array<uint8_t, kUnitsAtOnce * kUnit> encrypted;
  for (size_t done = 0; done < byteCount;) {
    const size_t part = std::min(byteCount - done, encrypted.size());
    const uint64_t unit = firstUnit + done / kUnit;
    for (size_t at = 0; at < part; at += kUnit)
      if (!cipher.Apply(unit + at / kUnit, units + done + at, &encrypted[at])) return false;
    if (!file_.WriteAt(unit * kUnit, encrypted.data(), part)) return false;
    done += part;
  }
  return true;
}

// Writes bytes that are all in the same unit. The other bytes of the unit stay the same.
bool EncryptedTempFile::ChangeUnit(uint64_t offset, const void* bytes, size_t count) {
  std::array<uint8_t, kUnit> unit{};
  const uint64_t number = offset / kUnit;
  // Only a unit that begins before the end has content to keep. With a size of 5,000, unit 1 is
  // read first, but unit 2 starts out as zeros.
  if (number * kUnit < size_ && !ReadUnits(number, unit.data(), kUnit)) return false;
  memcpy(&unit[offset % kUnit], bytes, count);
  return WriteUnits(number, unit.data(), kUnit);
}

size_t EncryptedTempFile::ReadAt(uint64_t offset, void* buffer, size_t count) {
  if (offset >= size_) return 0;
  count = static_cast<size_t>(std::min<uint64_t>(count, size_ - offset));
  auto* const out = static_cast<uint8_t*>(buffer);
  for (size_t done = 0; done < count;) {
    const uint64_t at = offset + done;
    // Whole units are read straight into the caller's buffer. Reading 10,000 bytes at offset 4,000
    // takes 96 bytes through the buffer below, 8,192 directly, and the last 1,712 through the
    // buffer again.
    size_t part = at % kUnit == 0 ? (count - done) / kUnit * kUnit : 0;
    if (part != 0) {
      if (!ReadUnits(at / kUnit, out + done, part)) return 0;
    } else {
      std::array<uint8_t, kUnit> unit;
      if (!ReadUnits(at / kUnit, unit.data(), kUnit)) return 0;
      part = std::min(kUnit - at % kUnit, count - done);
      memcpy(out + done, &unit[at % kUnit], part);
    }
    done += part;
  }
  return count;
}

bool EncryptedTempFile::WriteAt(uint64_t offset, const void* bytes, size_t count) {
  const auto* const in = static_cast<const uint8_t*>(bytes);
  for (size_t done = 0; done < count;) {
    const uint64_t at = offset + done;
    size_t part = at % kUnit == 0 ? (count - done) / kUnit * kUnit : 0;
    if (part != 0) {
      if (!WriteUnits(at / kUnit, in + done, part)) return false;
    } else {
      part = std::min(kUnit - at % kUnit, count - done);
      if (!ChangeUnit(at, in + done, part)) return false;
    }
    done += part;
    // Updated after each part, so if a later part fails, the size still covers what was written.
    size_ = std::max(size_, at + part);
  }
  return true;
}

bool EncryptedTempFile::SetSize(uint64_t size) {
  // Clears the rest of the last unit, or old data would reappear when the file grows again.
  // Shrinking from 10,000 to 5,000 bytes clears 3,192 bytes, up to 8,192.
  if (size < size_ && size % kUnit != 0) {
    const std::array<uint8_t, kUnit> zeros{};
    if (!ChangeUnit(size, zeros.data(), kUnit - size % kUnit)) return false;
  }
  // Growing from 5,000 to 6,000 bytes stays within 8,192, so only `size_` changes.
  if (RoundUp(size) != RoundUp(size_) && !file_.ExpandSize(RoundUp(size))) return false;
  size_ = size;
  return true;
}

}  // namespace common
