// A filter session is one run of the pipeline. It sends documents, as a series of codes, from a From filter
// (import filter) through the chain filters to a To filter (export filter).
#pragma once

#include <set>

#include "filters/framework/pipeline/document_merger.h"
#include "filters/framework/pipeline/filter_chain.h"
#include "filters/framework/pipeline/unclosed_elements.h"
#include "filters/framework/tools/failure_logging.h"
#include "filters/framework/tools/tool_session.h"
#include "platform/file_transaction.h"

namespace framework {

// Reports to a status callback how far the sources have been read.
class Progress {
 public:
  explicit Progress(tagTOOLSESSION* tool)
      : tool_(tool), callback_(tool->status), context_(tool->statusContext) {}

  void SetCallback(FLTSTATUSPROC callback, void* context);
  // Specifies which file in a list is read next, so that the overall progress can be calculated. For a single
  // file, pass 0 and 1.
  void SetFileIndex(size_t index, size_t fileCount);
  // These functions report the progress. They return 0, or TFERR_CANCELLED if the user has canceled the run.
  int32_t BeginFile(const char* file) { return ReportProgress(0, 0, file, ""); }
  int32_t EndFile() { return ReportProgress(100, 100, "", ""); }
  int32_t Update(const tagFLTPOSINFO* position, uintptr_t percent, uint32_t minInterval);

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
  platform::FileTransaction draft;  // all output files; they replace old files when the run is complete
  bool isOpen = false;
  uikit::StreamPtr stream;  // created for writers that need a stream, unless the caller provides one
  // Path to which the writer writes if transforms must process the output afterward.
  std::string temporaryPath;
  std::optional<std::string> firstName;
  std::set<std::string> fullNames;  // full paths of all files that have been opened for output
  // The error that occurred when the output was split into several files. As long as it is set, no output is
  // open.
  int32_t splitFailure = 0;
};

struct FilterSession : tagFLTSESSION {
  FilterSession(tagTOOLSESSION* toolSession, FLTSESSIONKIND sessionKind);
  ~FilterSession();

  Progress progress;
  std::string currentFile;      // name of the file being read, as shown in messages
  std::string transformedFile;  // output of the transforms for the current file
  bool isIncluding = false;
  bool hasFailed = false;  // a filter could not be loaded or a file could not be read
  // The last operation that opened an output or read a file. If a writer has failed during this operation, it
  // may return the same error again when it is closed. With these members, the framework avoids logging this
  // error twice.
  Operation lastOperation;
  int32_t lastOperationResult = 0;

  // The order of these members matters: they are destroyed from the last to the first, so that each filter
  // can still send codes to the next one while it ends.
  Output output;
  // The To filter. If the session has none, this is null, and the framework itself receives the codes.
  std::unique_ptr<Link<tagFLTTOINFO>> writer;
  FilterChain chain;
  UnclosedElements openElements{chain};
  // Exists only while several sources are combined into one document, or while a source is added to an
  // existing infobase.
  std::optional<DocumentMerger> sourceMerger;
  std::vector<std::unique_ptr<tagFLTLINK>> readers;
  std::unique_ptr<tagFLTLINK> ownReader;  // reads the infobase in an export session
};

inline FilterSession& GetFilterSession(tagFLTSESSION* session) {
  return *static_cast<FilterSession*>(session);
}

template <typename Work>
int32_t RunEntryPoint(tagFLTSESSION* session, Work&& work) {
  return session ? flt::CatchExceptions(session->tool, work) : TFERR_PARAMETER;
}

void LogUnload(tagTOOLSESSION* tool, std::string_view toolType, std::string_view toolName);

}  // namespace framework
