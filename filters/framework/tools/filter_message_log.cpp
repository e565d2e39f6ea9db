/*
 * Passes log output to a callback, one line at a time. Messages enter through TavFlt_LogMessageA,
 * which parses them and hands them to FilterMessageLog::Write; that method counts and filters them
 * and calls the Show methods, which CallbackLog implements. Plain text arrives as codes through
 * the sink instead and is collected until its line ends. Both paths share the pending line and the
 * source file, so a pending line is sent before a message or a new source. ReplaceLog connects a
 * log to its session and finishes the previous one.
 */
#include "filters/framework/tools/filter_message_log.h"

#include <cstring>
#include <utility>

#include "filters/framework/tools/failure_logging.h"
#include "filters/framework/tools/tool_session.h"
#include "filters/kit/strings.enu.h"

namespace framework {
namespace {

class CallbackLog final : public FilterMessageLog {
 public:
  CallbackLog(tagTOOLSESSION* tool, FLTLOGPROC callback, void* context)
      : texts_(tool), callback_(callback), context_(context) {}

  // The sink holds a plain pointer to this log, so it may be used only as long as the log exists.
  // Exceptions are caught here and don't reach the caller of the sink.
  flt::CodeSink GetSink() override {
    return {[](void* log, TFCODE code, const void* data, uintptr_t number) {
              return flt::CatchExceptions(nullptr, [&] {
                return static_cast<CallbackLog*>(log)->WriteCode({code, data, number});
              });
            },
            this};
  }
  // Sends text that wasn't followed by the end of a line, which would otherwise be lost.
  int32_t FinishLog() override {
    EndPendingLine();
    return 0;
  }

 private:
  static constexpr uint32_t kLastCaretColumn = 511;

  // Tabs become single spaces. The codes that end a record, paragraph or line send the line even
  // if it is empty, but TF_NEW_LINE sends it only if it contains text.
  int32_t WriteCode(const flt::Code& code) {
    switch (code.code) {
      case TF_TEXT:
        line_ += code.Text();
        break;
      case TF_TAB:
      case TF_TABS:
        line_ += ' ';
        break;
      case TF_RECORD_NEW:
      case TF_END_PARA:
      case TF_END_LINE:
        EndLine();
        break;
      case TF_NEW_LINE:
        EndPendingLine();
        break;
      default:
        return TFERR_NOT_HANDLED;
    }
    return 0;
  }
  void EndLine() {
    AnnounceSource();
    // The line is emptied before the callback runs, so a callback that writes to the log again
    // doesn't find the old text there.
    callback_(context_, std::exchange(line_, {}).c_str(), FLTLOG_PLAIN);
  }
  void EndPendingLine() {
    if (!line_.empty()) EndLine();
  }

  // Remembers the source file of the following messages. If the log shows only some types of messages, the
  // name of the file is shown later, together with the first message.
  void ShowSource(const std::string& file) override {
    // The pending line belongs to the previous source. If it were sent after the change, the name
    // of the new file would appear above it.
    EndPendingLine();
    source_ = file;
    if (GetHighestClass() == FLTLOG_ALL) AnnounceSource();
  }
  void AnnounceSource() {
    if (announcedSource_ == source_) return;
    // Stored before the call, so that the name isn't announced again if the callback itself logs
    // something.
    announcedSource_ = source_;
    callback_(context_, announcedSource_.c_str(), FLTLOG_SOURCE);
  }
  void ShowMessage(const tagFLTPOSINFO* position, const flt::ParsedMessage& message,
                   const std::string& formattedText) override {
    EndPendingLine();
    AnnounceSource();
    callback_(context_, FormatLogLine(position, message, formattedText).c_str(), message.type);
    // Columns count from 1: column 5 gives four spaces and the caret. Without a position, or with
    // a column outside 1 to 511, no caret line is sent.
    if (message.type == FLTLOG_WITH_CARET && position && position->column >= 1 &&
        position->column <= kLastCaretColumn) {
      callback_(context_, (std::string(position->column - 1, ' ') + "^").c_str(), FLTLOG_CARET);
    }
  }
  // A null text tells the callback that a message of this type was held back.
  void ShowSuppressed(FLTLOGTYPE type) override { callback_(context_, nullptr, type); }

  // Returns the message as a single line, with its class and position in the user's language.
  std::string FormatLogLine(const tagFLTPOSINFO* position, const flt::ParsedMessage& message,
                            const std::string& formattedText) const {
    const tagFLTPOSINFO place = position ? LocalizePosition(texts_, *position) : tagFLTPOSINFO{};
    std::string line = message.FormatLine(position ? &place : nullptr, formattedText);
    // The line begins with the class name that GetLogClassName returns, so that many characters
    // are exchanged for the localized name. Types without a class name keep their line as it is.
    if (const char* name = flt::GetLogClassName(message.type))
      line.replace(0, std::strlen(name), GetLocalizedClassName(texts_, message.type));
    return line;
  }

  const flt::Messages texts_;
  FLTLOGPROC callback_;
  void* context_;
  // an unfinished line, the source file of the following messages, and the file whose name was shown last
  std::string line_, source_, announcedSource_;
};

}  // namespace

// Relies on the message numbers from kFailure on having the same order as the types from
// FLTLOG_FAILURE on. Returns null for a type that has no class name.
const char* GetLocalizedClassName(const flt::Messages& texts, FLTLOGTYPE type) {
  return flt::GetLogClassName(type) ? texts.GetString(msg::kFailure + type - FLTLOG_FAILURE) : nullptr;
}

// Turns the position of a record into a template with localized text. Other kinds are returned
// unchanged.
tagFLTPOSINFO LocalizePosition(const flt::Messages& texts, tagFLTPOSINFO position) {
  if (position.kind == FLTPOS_RECORD) {
    position.kind = FLTPOS_TEMPLATE;
    position.text = texts.GetString(msg::kAtRecord);
  }
  return position;
}

// A new source file is noted even if the message is then filtered out or is null. Messages are
// counted before the filter, so the counts include those that aren't shown.
void FilterMessageLog::Write(const tagFLTPOSINFO* position, const flt::ParsedMessage* message,
                             const std::string& formattedText) {
  if (position && !flt::ToStringView(position->file).empty() && source_ != position->file) {
    source_ = position->file;
    ShowSource(source_);
  }
  if (!message) return;
  if (flt::GetLogClassName(message->type)) ++counts_[message->type];
  if (message->type <= highestClass_) {
    ShowMessage(position, *message, formattedText);
  } else if (showsSuppressed_ && (message->type == FLTLOG_ERROR || message->type == FLTLOG_WARNING)) {
    ShowSuppressed(message->type);
  }
}

// A value outside the range is ignored, and the previous limit stays.
void FilterMessageLog::SetHighestClass(uint32_t highest) {
  if (highest >= FLTLOG_FAILURE && highest <= FLTLOG_ALL) highestClass_ = highest;
}

// The session refers to the new log, or to none, before the old one is finished. The old log lives
// until FinishLog has sent its pending line, and the result of that call is returned.
int32_t ReplaceLog(tagTOOLSESSION* tool, std::unique_ptr<FilterMessageLog> log) {
  tool->logObject = log.get();
  tool->report = log ? log->GetSink() : flt::CodeSink{};
  const std::unique_ptr<FilterMessageLog> old = std::exchange(GetToolSession(tool).ownLog, std::move(log));
  return old ? old->FinishLog() : 0;
}

}  // namespace framework

using namespace framework;

void TavFlt_LogMessageA(tagTOOLSESSION* tool, const tagFLTPOSINFO* position, const char* text,
                        uintptr_t first, uintptr_t second) {
  RunEntryPoint(tool, [&] {
    const flt::ParsedMessage message = flt::ParseMessage(flt::ToStringView(text));
    const std::string formattedText = message.FormatRawArguments(first, second);
    // If `text` is null, the call just sets the source file from the position.
    if (FilterMessageLog* log = GetToolSession(tool).ownLog.get())
      log->Write(position, text ? &message : nullptr, formattedText);
    // This happens even if there is no log or the message was filtered out, so that an enclosing
    // Operation doesn't log the failure again.
    if (message.type == FLTLOG_FAILURE) SetLastFailure(formattedText);
    return 0;
  });
}

int32_t TavFlt_RegisterLogCallBackA(tagTOOLSESSION* tool, FLTLOGPROC callback, void* context) {
  return RunEntryPoint(tool, [&] {
    const int32_t result =
        ReplaceLog(tool, callback ? std::make_unique<CallbackLog>(tool, callback, context) : nullptr);
    // A failure to finish the previous log is returned only when the callback is removed, not when
    // another one takes its place.
    return callback ? 0 : result;
  });
}

void TavFlt_RegisterLogSeverity(tagTOOLSESSION* tool, uint32_t highestClass, uint32_t flags) {
  // ReplaceLog sets logObject and ownLog together, so this check covers both.
  if (!tool || !tool->logObject) return;
  tool->logObject->SetHighestClass(highestClass);
  GetToolSession(tool).ownLog->SetShowsSuppressed(flags & FLTLOG_TELL_SUPPRESSED);
}

// The session keeps ownership: the pointer becomes invalid when the log is replaced or removed.
CLogMessage* TavFltX_GetLogMessageClass(tagTOOLSESSION* tool) {
  return tool ? tool->logObject : nullptr;
}

void TavFlt_RegisterStatusCallBackA(tagTOOLSESSION* tool, FLTSTATUSPROC callback, void* context) {
  if (!tool) return;
  tool->status = callback;
  tool->statusContext = context;
}

// Without a session, nobody can ask to stop, so the answer is to continue.
FLTSTATUSRET TavFlt_UpdateStatusA(tagTOOLSESSION* tool, uint32_t overall, uint32_t filePercent,
                                  const char* file, const char* position) {
  return !tool || flt::Messages(tool).UpdateStatus(overall, filePercent, file, position) ? FLTSTATUS_CONTINUE
                                                                                         : FLTSTATUS_STOP;
}
