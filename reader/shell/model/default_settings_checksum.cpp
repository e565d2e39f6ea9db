#include "reader/shell/model/default_settings_checksum.h"

#include <algorithm>
#include <cstdint>

namespace reader::shell {
namespace {

constexpr std::string_view kDigest = "Default";

// Digests of the default settings in old versions of the program, which didn't store digests yet. Later
// defaults don't need to be added, because their digests are stored with the settings.
constexpr uint64_t kOldDefaults[] = {
    0xa2cb3297f1de1adb, 0x2f026340931c65b9, 0xcbdcbbf324bddd81, 0x55ff06450ae0aef9, 0xe715d016afe23988,
    0x9c5923fcd93b3fb0, 0x41fa2fc8bf30610c, 0xa48d594a0d9f37e5, 0x14836d5bf77f3b2e, 0xf2e718395110a2ca,
    0x075da922bdca148b, 0xa8866aa9e038f332, 0x7a7c447c11cd73db, 0xe97bbb9de85a2f4e, 0x33972ecab2d97929,
    0x3947a88a8137ca13, 0xaf98201a4b5fd313, 0x79627657bf361f35, 0x52773dabc2c3e767, 0x328986c5e17933a9,
};

// Calculates the FNV-1a hash of the values, with a zero byte after each value.
uint64_t CalculateDigest(const std::vector<std::string>& values) {
  uint64_t digest = 0xcbf29ce484222325;
  for (const std::string& value : values) {
    for (size_t i = 0; i <= value.size(); ++i)
      digest = (digest ^ static_cast<uint8_t>(value.c_str()[i])) * 0x100000001b3;
  }
  return digest;
}

}  // namespace

bool WriteDefaultSettingsDigest(const uikit::Key& key, const std::vector<std::string>& values) {
  return key.Write(kDigest, std::to_string(CalculateDigest(values)));
}

bool MatchesDefaultSettingsDigest(const uikit::Key& key, const std::vector<std::string>& values) {
  const uint64_t digest = CalculateDigest(values);
  const std::optional<std::string> storedDigest = key.Read(kDigest);
  return storedDigest ? *storedDigest == std::to_string(digest)
                      : std::ranges::count(kOldDefaults, digest) > 0;
}

}  // namespace reader::shell
