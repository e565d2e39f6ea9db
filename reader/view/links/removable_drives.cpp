/*
 * Finds the volumes mounted below /media/ and /run/media/, tells which of them holds a path, and
 * searches them for a file whose path came from elsewhere. Each call reads the mount table again,
 * so newly mounted volumes are included.
 */
#include "reader/view/links/removable_drives.h"

#include <mntent.h>
#include <sys/statvfs.h>

#include <memory>
#include <vector>

#include "platform/path.h"
#include "platform/paths_from_other_systems.h"

namespace reader {
namespace {

std::vector<std::string> RemovableMountPoints() {
  std::vector<std::string> points;
  const std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent("/proc/self/mounts", "re"), endmntent);
  while (const mntent* entry = table ? getmntent(table.get()) : nullptr) {
    // The next getmntent call reuses this memory, so the list stores copies.
    const std::string_view point = entry->mnt_dir;
    if (point.starts_with("/media/") || point.starts_with("/run/media/")) points.emplace_back(point);
  }
  return points;
}

}  // namespace

std::optional<Volume> FindRemovableVolume(std::string_view path) {
  std::optional<Volume> volume;
  for (const std::string& point : RemovableMountPoints()) {
    // The added slash keeps /media/usb from matching /media/usb2/a.
    if (path != point && !path.starts_with(point + '/')) continue;
    struct statvfs system {};
    // The search goes on, so the last match in the table wins. If statvfs fails, the ID is 0.
    volume = Volume{point, statvfs(point.c_str(), &system) == 0 ? system.f_fsid : 0};
  }
  return volume;
}

std::string FindOnRemovableVolumes(std::string_view path) {
  const bool hasExtension = !platform::FindPathComponents(path).extension.empty();
  std::string wanted = platform::ToNativePath(path) + (hasExtension ? "" : ".tav");
  const std::vector<std::string> points = RemovableMountPoints();
  // Drops leading folders one by one: docs/law/rent.tav, then law/rent.tav, then rent.tav, each on
  // every volume.
  while (true) {
    wanted.erase(0, wanted.find_first_not_of('/'));
    for (const std::string& point : points)
      if (std::string found = platform::FindForeignPath(point, wanted); !found.empty()) return found;
    const size_t slash = wanted.find('/');
    if (slash == wanted.npos) return {};
    wanted.erase(0, slash);
  }
}

}  // namespace reader
