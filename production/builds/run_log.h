// What a run says: its log file, the list of messages in its window, and the counts of both.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>

#include "filters/tavflt.h"

namespace production {

struct RunStatus;
class RunWatcher;

// Whether there is a file in the log's place that no earlier run has written, in whatever language.
bool IsForeignLog(const std::string& path);

class RunLog {
 public:
  // Counts the messages in `status`.
  RunLog(RunStatus& status, RunWatcher& watcher, bool showMessages)
      : status_(status), watcher_(watcher), showsMessages_(showMessages) {}
  ~RunLog() { Close(); }
  RunLog(const RunLog&) = delete;
  RunLog& operator=(const RunLog&) = delete;

  // False when there can be no file. The head is written all the same, for the list.
  bool Create(const std::string& path);
  // The lines that follow are about this source.
  void SetSource(const std::string& source) { source_ = source; }
  void Write(const char* text, FLTLOGTYPE kind);
  void Write(const std::string& line) { Write(line.c_str(), FLTLOG_NOTICE); }
  // The result, which the list has also when it shows no messages.
  void WriteResult(const std::string& line);
  // False when a line could not be written.
  bool Flush();
  void Close();

 private:
  RunStatus& status_;
  RunWatcher& watcher_;
  bool showsMessages_;
  size_t listedCount_ = 0;
  std::string source_;
  std::FILE* file_ = nullptr;
};

// A time by a message such as "Start date: %A, %B %d, %Y".
std::string FormatTime(uint32_t formatId, int64_t time);

}  // namespace production
