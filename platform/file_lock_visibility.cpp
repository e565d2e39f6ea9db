#include "platform/file_lock_visibility.h"

#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>

#include <algorithm>
#include <atomic>
#include <fstream>
#include <string_view>

#include "platform/path.h"

namespace platform {
namespace {

constexpr unsigned kCifs = 0xFF534D42, kSmb2 = 0xFE534D42, kVirtualBox = 0x786F4256;  // not in linux/magic.h

std::atomic<uint8_t> machine = 0;

std::string ReadLine(const char* path) {
  std::ifstream file(path);
  std::string line;
  std::getline(file, line);
  return line;
}

std::string GetDeviceName(const struct stat& status) {
  return std::to_string(major(status.st_dev)) + ':' + std::to_string(minor(status.st_dev));
}

// Returns the file system type and the mount options of this volume.
std::string DescribeMount(const std::string& device) {
  std::ifstream mounts("/proc/self/mountinfo");
  const std::string field = " " + device + " ";
  for (std::string line; std::getline(mounts, line);)
    if (const size_t at = line.find(field); at != std::string::npos && at < line.find('/'))
      return line.substr(std::min(line.find(" - "), line.size()));
  return {};
}

// These FUSE file systems show the locks of all users. They are local disks and cluster file systems. All
// other FUSE file systems, such as sshfs and the network folders of file managers, hide locks.
constexpr std::string_view kFuseWithLocks[] = {" - fuseblk ", " - fuse.glusterfs ", " - fuse.ceph-fuse "};

bool HidesLocks(unsigned type, const std::string& device) {
  switch (type) {
    case FUSE_SUPER_MAGIC: {
      const std::string mount = DescribeMount(device);
      return std::none_of(std::begin(kFuseWithLocks), std::end(kFuseWithLocks),
                          [&mount](std::string_view known) { return mount.starts_with(known); });
    }
    case NFS_SUPER_MAGIC: {
      const std::string mount = DescribeMount(device);
      return mount.find("nolock") != std::string::npos || mount.find("local_lock=all") != std::string::npos ||
             mount.find("local_lock=posix") != std::string::npos;
    }
    case kCifs:
    case kSmb2:
    case SMB_SUPER_MAGIC:
      return DescribeMount(device).find("nobrl") != std::string::npos;
    case V9FS_MAGIC:
    case kVirtualBox:
      return true;
    default:
      return false;
  }
}

// Returns whether the path is in a network folder in which KDE writes changes directly into the file on the
// server. KDE only does this with the two protocols below. With all others, it sends a new copy of the whole
// file. KDE mounts the folders of all servers inside a single folder, which has a subfolder for each
// protocol.
bool WritesInPlace(const std::string& path) {
  std::string full;
  GetFullPath(path, &full);
  const size_t mount = full.find("/kio-fuse-");
  if (mount == std::string::npos) return false;
  full.erase(0, full.find('/', mount + 1));
  return full.starts_with("/sftp/") || full.starts_with("/smb/");
}

std::string DescribeMountOf(const std::string& path) {
  struct stat status;
  return stat(ToNativePath(path).c_str(), &status) == 0 ? DescribeMount(GetDeviceName(status))
                                                        : std::string();
}

}  // namespace

FileLockVisibility GetFileLockVisibility(const std::string& name) {
  std::string path = ToNativePath(name);
  struct stat status;
  if (stat(path.c_str(), &status) != 0) {
    path = GetDir(path);
    if (path.empty()) path = ".";
    if (stat(path.c_str(), &status) != 0) return {};
  }
  const std::string device = GetDeviceName(status);
  static const std::string* const boot = new std::string(ReadLine("/proc/sys/kernel/random/boot_id"));
  FileLockVisibility scope{true, *boot + ' ' + device};
  struct statfs volume;
  if (statfs(path.c_str(), &volume) == 0)
    scope.coversAllUsers = !HidesLocks(static_cast<unsigned>(volume.f_type), device);
  if (const int number = machine) {
    scope.coversAllUsers = false;
    scope.name += " " + std::to_string(number);
  }
  return scope;
}

bool IsInSyncFolder(const std::string& path) {
  const std::string mount = DescribeMountOf(path);
  return mount.starts_with(" - fuse.rclone ") || mount.starts_with(" - fuse http") ||  // davfs2
         (mount.starts_with(" - fuse.kio-fuse ") && !WritesInPlace(path));
}

bool CachesOnlyWrittenFiles(const std::string& path) {
  return DescribeMountOf(path).starts_with(" - fuse.rclone ");
}

void SetTestMachineId(uint8_t machineId) {
  machine = machineId;
}

uint64_t GetMachineLockOffset() {
  return uint64_t{machine.load(std::memory_order_relaxed)} << 52;
}

}  // namespace platform
