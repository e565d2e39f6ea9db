// Keeps a folder open, so that all operations affect this folder, even if somebody renames or replaces it. A
// path would not be safe: after it has been checked, other people with write access could replace part of it
// with a link, and redirect the next change to another folder.
#pragma once

#include <string>
#include <utility>

namespace platform {

constexpr int kIsLink = 1040;  // a FileError: the path contains a link where none is allowed

class FolderHandle {
 public:
  FolderHandle() = default;
  FolderHandle(FolderHandle&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
  FolderHandle& operator=(FolderHandle&& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    return *this;
  }
  ~FolderHandle();

  // Opens the folder with this absolute path. Returns 0 or a FileError, which is kIsLink if any part of the
  // path is a link. If `wasCreated` is not null, creates the folder if it is missing, but not its parent
  // folders, and sets `*wasCreated` to true if it did so.
  int Open(const std::string& path, bool* wasCreated = nullptr);
  bool IsOpen() const { return descriptor_ >= 0; }

  // Returns a path to this folder that programs started by this process can use, too. It is only valid while
  // this object exists.
  std::string GetPath() const;
  std::string GetPathOf(const std::string& fileName) const { return GetPath() + '/' + fileName; }

 private:
  int descriptor_ = -1;
};

}  // namespace platform
