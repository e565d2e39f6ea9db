// A folder that stays the same one, whatever others rename or put in its place meanwhile. Where several
// people may write, a link could otherwise turn a path elsewhere between a look and a change.
#pragma once

#include <string>
#include <utility>

namespace platform {

constexpr int kIsLink = 1040;  // a FileError: a link where there may be none

class FolderHandle {
 public:
  FolderHandle() = default;
  FolderHandle(FolderHandle&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
  FolderHandle& operator=(FolderHandle&& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    return *this;
  }
  ~FolderHandle();

  // `path` is a full name. 0 or a FileError: kIsLink for a link anywhere on the way. With `wasMade`, a
  // missing folder is made, but none above it, and `*wasMade` tells whether it was.
  int Open(const std::string& path, bool* wasCreated = nullptr);
  bool IsOpen() const { return descriptor_ >= 0; }

  // The way to it, also for programs that this one starts. Only as long as this object lives.
  std::string GetPath() const;
  std::string GetPathOf(const std::string& name) const { return GetPath() + '/' + name; }

 private:
  int descriptor_ = -1;
};

}  // namespace platform
