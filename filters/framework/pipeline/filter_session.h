// One run of the pipeline: From filters, their chain filters, the session's chain filters, the To filter.
#pragma once

#include <set>

#include "filters/framework/pipeline/links.h"
#include "filters/framework/pipeline/open_elements.h"
#include "filters/framework/pipeline/source_merger.h"
#include "filters/framework/tools/failures.h"
#include "filters/framework/tools/tool_session.h"
#include "platform/file_transaction.h"

namespace framework {

// Tells a status callback how far the sources have been read.
class Progress {
 public:
  explicit Progress(tagTOOLSESSION* tool)
      : tool_(tool), callback_(tool->status), context_(tool->statusContext) {}

  void SetCallback(FLTSTATUSPROC callback, void* context);
  // A file outside a list is the only one of one.
  void SetFile(size_t index, size_t count);
  // These answer 0 or TFERR_CANCELLED.
  int32_t BeginFile(const char* file) { return ReportProgress(0, 0, file, ""); }
  int32_t EndFile() { return ReportProgress(100, 100, "", ""); }
  int32_t Update(const tagFLTPOSINFO* position, uintptr_t percent, uint32_t interval);

 private:
  int32_t ReportProgress(uint32_t percent, uint32_t filePercent, const char* file, const char* text);

  tagTOOLSESSION* tool_;
  FLTSTATUSPROC callback_;
  void* context_;
  size_t index_ = 0, count_ = 1;
  std::optional<uint64_t> lastTime_;
  std::string lastFile_;
};

struct Output {
  platform::FileTransaction draft;  // of the whole run
  bool isOpen = false;
  uikit::StreamPtr stream;    // that the framework has made
  std::string temporaryPath;  // what the writer has written when transforms follow
  std::optional<std::string> firstName;
  std::set<std::string> fullNames;  // of all so far
  int32_t splitFailure = 0;         // after which no output is open
};

struct FilterSession : tagFLTSESSION {
  FilterSession(tagTOOLSESSION* toolSession, FLTSESSIONKIND sessionKind);
  ~FilterSession();

  Progress progress;
  std::string currentFile;      // the file being read, as messages show it
  std::string transformedFile;  // what transforms have made of it
  bool isIncluding = false;
  bool hasFailed = false;  // to load or parse something
  // A writer repeats at its close a failure that it has logged while the last file was parsed.
  Operation lastOperation;
  int32_t lastOperationResult = 0;

  // Ended from the last to the first.
  Output output;
  std::unique_ptr<Link<tagFLTTOINFO>> writer;  // null: the codes end in the framework
  FilterChain chain;
  OpenElements openElements{chain};
  std::optional<SourceMerger> sourceMerger;  // while a list of several sources is read
  std::vector<std::unique_ptr<tagFLTLINK>> readers;
  std::unique_ptr<tagFLTLINK> ownReader;  // of an export
};

inline FilterSession& GetFilterSession(tagFLTSESSION* session) {
  return *static_cast<FilterSession*>(session);
}

template <typename Work>
int32_t RunEntryPoint(tagFLTSESSION* session, Work&& work) {
  return session ? flt::CatchExceptions(session->tool, work) : TFERR_PARAMETER;
}

void LogLoadFailure(tagTOOLSESSION* tool, std::string_view type, std::string_view name);

}  // namespace framework
