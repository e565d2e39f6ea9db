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
// Finds a file whose volume may now be mounted elsewhere. For "/media/ann/USB/books/law.tav", looks for
// "books/law.tav" and then for "law.tav" on each removable volume, for example. Returns an empty string if
// there is no such file.
std::string FindOnRemovableVolumes(std::string_view path);

}  // namespace reader
