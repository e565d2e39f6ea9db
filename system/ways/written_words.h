// For a test program, included once: whether certain words reach a file, whichever library writes it. What no
// write has brought is not there, at any moment or after a kill.
#pragma once

#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "common/ascii.h"

namespace reader::test {

// Hears all writes of this process while it lives.
class WrittenWords {
 public:
  using Listener = std::function<void(const std::string& path)>;

  // The words are in lower case. `written` is told of each write.
  explicit WrittenWords(std::vector<std::string> words, Listener written = {})
      : words_(std::move(words)), written_(std::move(written)) {
    current = this;
  }
  ~WrittenWords() { current = nullptr; }
  WrittenWords(const WrittenWords&) = delete;
  WrittenWords& operator=(const WrittenWords&) = delete;

  static void Hear(int file, const void* bytes, size_t count) {
    struct stat status;
    if (current && fstat(file, &status) == 0 && S_ISREG(status.st_mode))
      current.load()->Add(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file)),
                          {static_cast<const char*>(bytes), count});
  }

  std::set<std::string> found;  // as "file: word"

 private:
  void Add(const std::filesystem::path& path, std::string text) {
    const std::lock_guard lock(turn_);
    std::erase(text, '\0');  // some texts have two bytes for a character
    text = common::AsciiLower(text);
    for (const std::string& word : words_)
      if (text.find(word) != text.npos) found.insert(path.filename().string() + ": " + word);
    if (written_) written_(path);
  }

  static inline std::atomic<WrittenWords*> current;
  const std::vector<std::string> words_;
  const Listener written_;
  std::mutex turn_;
};

}  // namespace reader::test

// The program's own come before those of the system, also for its libraries.
extern "C" {

[[gnu::visibility("default")]] ssize_t write(int file, const void* bytes, size_t count) {
  reader::test::WrittenWords::Hear(file, bytes, count);
  return syscall(SYS_write, file, bytes, count);
}

[[gnu::visibility("default")]] ssize_t pwrite(int file, const void* bytes, size_t count, off_t offset) {
  reader::test::WrittenWords::Hear(file, bytes, count);
  return syscall(SYS_pwrite64, file, bytes, count, offset);
}

}  // extern "C"
