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

  // Replaces the text with what `change` makes of the current one, while nobody else can write. The file then
  // has the permissions `mode`, whatever the umask is. Returns false if it can't be read or written, and
  // leaves it as it was.
  bool Change(mode_t mode, const std::function<std::string(const std::string&)>& change);

 private:
  bool Load();

  std::string path_;
  std::string text_;
  bool read_ = false;
  struct stat status_ = {};  // of the file when it was read
};

}  // namespace platform
