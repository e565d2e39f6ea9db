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
class WriteMonitor {
 public:
  using Listener = std::function<void(const std::string& path)>;

  // The words are in lower case. `written` is told of each write.
  explicit WriteMonitor(std::vector<std::string> words, Listener onWrite = {})
      : words_(std::move(words)), onWrite_(std::move(onWrite)) {
    current = this;
  }
  ~WriteMonitor() { current = nullptr; }
  WriteMonitor(const WriteMonitor&) = delete;
  WriteMonitor& operator=(const WriteMonitor&) = delete;

  static void OnWrite(int file, const void* bytes, size_t count) {
    struct stat status;
    if (current && fstat(file, &status) == 0 && S_ISREG(status.st_mode))
      current.load()->Add(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file)),
                          {static_cast<const char*>(bytes), count});
  }

  std::set<std::string> found;  // as "file: word"

 private:
  void Add(const std::filesystem::path& path, std::string text) {
    const std::lock_guard lock(mutex_);
    std::erase(text, '\0');  // some texts have two bytes for a character
    text = common::ToAsciiLower(text);
    for (const std::string& word : words_)
      if (text.find(word) != text.npos) found.insert(path.filename().string() + ": " + word);
    if (onWrite_) onWrite_(path);
  }

  static inline std::atomic<WriteMonitor*> current;
  const std::vector<std::string> words_;
  const Listener onWrite_;
  std::mutex mutex_;
};

}  // namespace reader::test

// The program's own come before those of the system, also for its libraries.
extern "C" {

[[gnu::visibility("default")]] ssize_t write(int file, const void* bytes, size_t count) {
  reader::test::WriteMonitor::OnWrite(file, bytes, count);
  return syscall(SYS_write, file, bytes, count);
}

[[gnu::visibility("default")]] ssize_t pwrite(int file, const void* bytes, size_t count, off_t offset) {
  reader::test::WriteMonitor::OnWrite(file, bytes, count);
  return syscall(SYS_pwrite64, file, bytes, count, offset);
}

}  // extern "C"
