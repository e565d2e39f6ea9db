// Discs and sticks: what is mounted below /media or /run/media.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace reader {

struct Volume {
  std::string mountPoint;
  uint64_t serial = 0;

  bool operator==(const Volume&) const = default;
};

// The one that holds the path; none for a fixed disk.
std::optional<Volume> FindRemovableVolume(std::string_view path);
// A file with the name that `path` ends in, at the root of any of them. Empty when there is none.
std::string FindOnRemovableVolumes(std::string_view path);

}  // namespace reader
