// A small text file that several processes read and change. Each change replaces the whole file, so that
// everybody sees either the old or the new text, even after a crash or a power failure.
#pragma once

#include <sys/stat.h>

#include <functional>
#include <string>

namespace platform {

class AtomicTextFile {
 public:
  AtomicTextFile() = default;
  explicit AtomicTextFile(std::string path) : path_(std::move(path)) {}
  const std::string& GetPath() const { return path_; }

  // Reads the file again if somebody has changed it, and returns true in this case. If the file doesn't
  // exist, the text is empty.
  bool Refresh();
  const std::string& Get() const { return text_; }

  // Replaces the text with the result of `editText`, which gets the current text. Nobody else can write to
  // the file in the meantime. The file then has the permissions `mode`, regardless of the umask. Returns
  // false if the file can't be read or written. It then remains unchanged, and `errno` contains the reason.
  bool ChangeText(mode_t mode, const std::function<std::string(const std::string&)>& editText);

 private:
  bool Load();

  std::string path_;
  std::string text_;
  bool read_ = false;
  struct stat status_ = {};  // status of the file when it was last read
};

}  // namespace platform
