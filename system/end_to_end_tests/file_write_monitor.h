// Checks whether certain words are written to any file by any library of this process. A word that was never
// written can't be left in a file, not even if the process is killed. Include this in only one source file of
// a test program.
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

#include "common/ascii_case.h"

namespace reader::test {

// Monitors everything that this process writes while the object exists.
class FileWriteMonitor {
 public:
  using Listener = std::function<void(const std::string& path)>;

  // The words must be in lower case. `onWrite` is called before each write.
  explicit FileWriteMonitor(std::vector<std::string> words, Listener onWrite = {})
      : words_(std::move(words)), onWrite_(std::move(onWrite)) {
    current = this;
  }
  ~FileWriteMonitor() { current = nullptr; }
  FileWriteMonitor(const FileWriteMonitor&) = delete;
  FileWriteMonitor& operator=(const FileWriteMonitor&) = delete;

  static void OnWrite(int file, const void* bytes, size_t count) {
    struct stat status;
    if (current && fstat(file, &status) == 0 && S_ISREG(status.st_mode))
      current.load()->Add(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file)),
                          {static_cast<const char*>(bytes), count});
  }

  std::set<std::string> found;  // each entry has the form "file: word"

 private:
  void Add(const std::filesystem::path& path, std::string text) {
    const std::lock_guard lock(mutex_);
    std::erase(text, '\0');  // some texts use two bytes for each character
    text = common::ToAsciiLower(text);
    for (const std::string& word : words_)
      if (text.find(word) != text.npos) found.insert(path.filename().string() + ": " + word);
    if (onWrite_) onWrite_(path);
  }

  static inline std::atomic<FileWriteMonitor*> current;
  const std::vector<std::string> words_;
  const Listener onWrite_;
  std::mutex mutex_;
};

}  // namespace reader::test

// These definitions replace the system functions for the program and all of its libraries.
extern "C" {

[[gnu::visibility("default")]] ssize_t write(int file, const void* bytes, size_t count) {
  reader::test::FileWriteMonitor::OnWrite(file, bytes, count);
  return syscall(SYS_write, file, bytes, count);
}

[[gnu::visibility("default")]] ssize_t pwrite(int file, const void* bytes, size_t count, off_t offset) {
  reader::test::FileWriteMonitor::OnWrite(file, bytes, count);
  return syscall(SYS_pwrite64, file, bytes, count, offset);
}

}  // extern "C"
