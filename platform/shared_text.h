// A small text file that several processes read and change. A change replaces the file as a whole, so that
// everybody sees it as it was before or after, also when a program or the machine stops in the middle.
#pragma once

#include <sys/stat.h>

#include <functional>
#include <string>

namespace platform {

class SharedText {
 public:
  SharedText() = default;
  explicit SharedText(std::string path) : path_(std::move(path)) {}
  const std::string& GetPath() const { return path_; }

  // Reads the file again if somebody has changed it; true when there is new text. No file is an empty text.
  bool Refresh();
  const std::string& Get() const { return text_; }

  // `change` makes the new text from the current one, while nobody else can write. False, with the file as
  // before, when it can't be read or written.
  bool Change(mode_t mode, const std::function<std::string(const std::string&)>& change);

 private:
  bool Load();

  std::string path_;
  std::string text_;
  bool read_ = false;
  struct stat status_ = {};  // of the file when it was read
};

}  // namespace platform
