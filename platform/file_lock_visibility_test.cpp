/*
 * Mounts a folder as each listed file system type and checks that `IsInSyncFolder` judges a file
 * in it by the mount type and, for KDE mounts, also by the protocol. Each case is checked with the
 * file's own path and through a symbolic link.
 */
#include "platform/file_lock_visibility.h"

#include <fstream>

#include "platform/test_folder.h"
#include "platform/test_network_folder.h"

namespace platform {
namespace {

class LockScopeTest : public TestFolder {};

TEST_F(LockScopeTest, DetectsSyncFoldersByMountType) {
  // The first folder below a KDE mount decides, so `fish/me@server/smb/` counts as a sync folder
  // although `smb` occurs further down.
  const struct {
    const char *kind, *source, *mount, *path;
    bool isSyncFolder;
  } kFolders[] = {
      {"fuse.rclone", "cloud:", "far", "", true},
      {"fuse", "https://server/books", "far", "", true},
      {"fuse.sshfs", "server:", "far", "", false},
      {"fuse.gvfsd-fuse", "gvfsd-fuse", "gvfs", "dav:host=server/", false},  // this folder is read-only
      {"fuse.kio-fuse", "kio-fuse", "kio-fuse-a", "webdav/server/", true},
      {"fuse.kio-fuse", "kio-fuse", "kio-fuse-a", "fish/me@server/smb/", true},
      {"fuse.kio-fuse", "kio-fuse", "my files/kio-fuse-a", "sftp/me@server/books/", false},
      {"fuse.kio-fuse", "kio-fuse", "kio-fuse-a", "smb/server/books/", false},
  };
  for (const auto& [kind, source, mount, path, isSyncFolder] : kFolders) {
    std::filesystem::create_directories(std::string("server/") + path);
    std::ofstream(std::string("server/") + path + "law.tav");
    const TestNetworkFolder folder("server", mount, kind, source);
    if (!folder.IsPossible()) GTEST_SKIP() << "this user cannot mount";
    const std::string name = std::string(mount) + '/' + path + "law.tav";
    EXPECT_EQ(IsInSyncFolder(name), isSyncFolder) << kind << ' ' << name;
    std::filesystem::remove("link.tav");
    // The link's name lacks `/kio-fuse-`, so the `sftp` and `smb` cases give false only if the
    // link is resolved first.
    std::filesystem::create_symlink(name, "link.tav");
    EXPECT_EQ(IsInSyncFolder("link.tav"), isSyncFolder) << kind << ' ' << name;
  }
}

}  // namespace
}  // namespace platform
