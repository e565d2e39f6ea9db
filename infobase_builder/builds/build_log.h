// Writes the messages of a run to the log file, adds them to the list in the status window, and counts them
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>

#include "filters/filter_framework_interface.h"

namespace infobase_builder {

struct RunStatus;
class RunWatcher;

// Reports whether the file at this path exists but isn't a log from an earlier run. Logs are recognized in
// all languages.
bool IsForeignLog(const std::string& path);

class BuildLog {
 public:
  // Messages are counted in `status`. If `showMessages` is true, they are also passed to `watcher`.
  BuildLog(RunStatus& status, RunWatcher& watcher, bool showMessages)
      : status_(status), watcher_(watcher), showsMessages_(showMessages) {}
  ~BuildLog() { Close(); }
  BuildLog(const BuildLog&) = delete;
  BuildLog& operator=(const BuildLog&) = delete;

  // Returns 0, or a platform::FileError if the file can't be created. In this case, the first lines are still
  // added to the list of messages.
  int Create(const std::string& path);
  // Sets the source file to which the following messages refer.
  void SetCurrentSource(const std::string& source) { source_ = source; }
  // Sets whether the following errors are findings of a validation step. They don't count as missing parts.
  void SetIsValidating(bool isValidating) { isValidating_ = isValidating; }
  void Write(const char* text, FLTLOGTYPE kind);
  void Write(const std::string& line) { Write(line.c_str(), FLTLOG_NOTICE); }
  // Writes the result of the run. It is shown in the list even if the user has turned off messages there.
  void WriteResult(const std::string& line);
  // Returns false if any line couldn't be written.
  bool Flush();
  void Close();

 private:
  RunStatus& status_;
  RunWatcher& watcher_;
  bool showsMessages_;
  size_t listedCount_ = 0;
  bool isValidating_ = false;
  std::string source_;
  std::FILE* file_ = nullptr;
};

// Formats a time according to a message such as "Start date: %A, %B %d, %Y".
std::string FormatTime(uint32_t formatId, int64_t time);

}  // namespace infobase_builder
