#include "platform/temp_folder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "platform/error_text.h"
#include "platform/path.h"

namespace platform {
namespace {

// A folder with such a name is only considered a temporary folder if no other user has access to it.
constexpr std::string_view kNameStart = "brixa_temporary_", kNameEnd = "XXXXXX";

int OpenFolder(const std::string& path) {
  return open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
}

bool IsPrivateToThisUser(int folder) {
  struct stat status;
  return fstat(folder, &status) == 0 && status.st_uid == geteuid() && (status.st_mode & 0777) == S_IRWXU;
}

}  // namespace

int TempFolder::Create() {
  while (path_.empty()) {
    std::string pattern = GetTempPath() + '/' + std::string(kNameStart) + std::string(kNameEnd);
    if (!mkdtemp(pattern.data())) return ErrorFromErrno(errno);
    lock_ = OpenFolder(pattern);
    if (const int error = errno; lock_ < 0 && error != ENOENT) {
      rmdir(pattern.c_str());
      return ErrorFromErrno(error);
    }
    while (lock_ >= 0 && flock(lock_, LOCK_EX) != 0 && errno == EINTR) continue;
    // Before the folder was locked, another process may have removed it because it looked abandoned. In this
    // case, the loop creates another one.
    if (access(pattern.c_str(), F_OK) != 0) {
      Remove();
    } else if (!GetFullPath(pattern, &path_)) {
      path_ = pattern;
    }
  }
  return 0;
}

void TempFolder::Remove() {
  std::error_code ignored;
  if (!path_.empty()) std::filesystem::remove_all(path_, ignored);
  path_.clear();
  if (lock_ >= 0) close(lock_);
  lock_ = -1;
}

void TempFolder::RemoveAbandonedFolders() {
  std::error_code error;
  for (std::filesystem::directory_iterator entry(GetTempPath(), error), end; entry != end;
       entry.increment(error)) {
    const std::string path = entry->path(), name = GetFileName(path);
    if (!name.starts_with(kNameStart) || name.size() != kNameStart.size() + kNameEnd.size()) continue;
    const int folder = OpenFolder(path);
    if (folder < 0) continue;
    if (IsPrivateToThisUser(folder) && flock(folder, LOCK_EX | LOCK_NB) == 0)
      std::filesystem::remove_all(path, error);
    close(folder);
  }
}

}  // namespace platform
