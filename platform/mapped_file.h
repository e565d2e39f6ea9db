// A file that is mapped into memory for reading. All processes that map the same file share this memory.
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

  // Returns false if the file can't be read; the text is then empty. A mapped file may be replaced by another
  // one, but must never be truncated, because reading the missing part would crash the process.
  bool Open(const std::string& path);
  std::string_view Text() const { return text_; }

 private:
  std::string_view text_;
};

}  // namespace platform
