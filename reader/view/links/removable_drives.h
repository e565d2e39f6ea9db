// Finds CDs and USB drives, which are mounted under /media or /run/media.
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

// Returns the removable volume that contains the path, or nullopt if the path is on a fixed disk.
std::optional<Volume> FindRemovableVolume(std::string_view path);
// Looks for a file with the same name as `path` in the root folder of each removable volume. Returns an empty
// string if there is none.
std::string FindOnRemovableVolumes(std::string_view path);

}  // namespace reader
