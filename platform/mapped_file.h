// A file that is read where the system keeps it, shared with every process that does the same.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace platform {

class MappedFile {
 public:
  MappedFile() = default;
  ~MappedFile();
  MappedFile(MappedFile&& other) noexcept : text_(std::exchange(other.text_, {})) {}
  MappedFile& operator=(MappedFile&& other) noexcept {
    std::swap(text_, other.text_);
    return *this;
  }

  // False when the file can't be read; then the text is empty. Such a file must only ever be replaced by
  // another one, never cut.
  bool Open(const std::string& path);
  std::string_view Text() const { return text_; }

 private:
  std::string_view text_;
};

}  // namespace platform
