// One run of the pipeline: From filters, their chain filters, the session's chain filters, the To filter.
#pragma once

#include <set>

#include "filters/framework/pipeline/links.h"
#include "filters/framework/pipeline/open_parts.h"
#include "filters/framework/pipeline/side_by_side.h"
#include "filters/framework/tools/failures.h"
#include "filters/framework/tools/tool_session.h"
#include "platform/draft.h"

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
  int32_t BeginFile(const char* file) { return Tell(0, 0, file, ""); }
  int32_t EndFile() { return Tell(100, 100, "", ""); }
  int32_t Update(const tagFLTPOSINFO* position, uintptr_t percent, uint32_t interval);

 private:
  int32_t Tell(uint32_t percent, uint32_t filePercent, const char* file, const char* text);

  tagTOOLSESSION* tool_;
  FLTSTATUSPROC callback_;
  void* context_;
  size_t index_ = 0, count_ = 1;
  std::optional<uint64_t> lastTime_;
  std::string lastFile_;
};

struct Output {
  platform::Draft draft;  // of the whole run
  bool isOpen = false;
  uikit::StreamPtr stream;  // that the framework has made
  std::string temporary;    // what the writer has written when transforms follow
  std::optional<std::string> firstName;
  std::set<std::string> fullNames;  // of all so far
  int32_t splitFailure = 0;         // after which no output is open
};

struct FilterSession : tagFLTSESSION {
  FilterSession(tagTOOLSESSION* toolSession, FLTSESSIONKIND sessionKind);
  ~FilterSession();

  Progress progress;
  std::string parsing;  // the file being read, as messages show it
  std::string parsed;   // what transforms have made of it
  bool isIncluding = false;
  bool hasFailed = false;  // to load or parse something
  // A writer repeats at its close a failure that it has logged while the last file was parsed.
  Operation lastWork;
  int32_t lastWorkResult = 0;

  // Ended from the last to the first.
  Output output;
  std::unique_ptr<Link<tagFLTTOINFO>> writer;  // null: the codes end in the framework
  Chain chain;
  OpenParts openParts{chain};
  std::optional<SideBySide> sideBySide;  // while a list of several sources is read
  std::vector<std::unique_ptr<tagFLTLINK>> readers;
  std::unique_ptr<tagFLTLINK> ownReader;  // of an export
};

inline FilterSession& Own(tagFLTSESSION* session) {
  return *static_cast<FilterSession*>(session);
}

template <typename Work>
int32_t Entry(tagFLTSESSION* session, Work&& work) {
  return session ? flt::Guarded(session->tool, work) : TFERR_PARAMETER;
}

void LogUnloaded(tagTOOLSESSION* tool, std::string_view type, std::string_view name);

}  // namespace framework
