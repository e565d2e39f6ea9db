// A log that is stored as an infobase. Its styles are in ValRpt.STY.
#include "filters/framework/builtin/session_and_infobase_smart_pointers.h"
#include "filters/framework/pipeline/caller_provided_filters.h"
#include "filters/framework/pipeline/overwrite_confirmation.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/tool_session.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "platform/file_replacement.h"
#include "platform/mixed_text.h"

using namespace framework;

namespace framework {
namespace {

constexpr char kMessageIdStyle[] = "Filter Message ID";

// Turns log messages into codes and sends them through the chain of an import session, which hands
// the resulting tokens to the procedure passed to Begin. Begin must succeed before messages are
// shown, and EndImport closes the output.
class ReportLog : public FilterMessageLog {
 public:
  ~ReportLog() override { EndImport(); }

  int32_t Begin(tagTOOLSESSION* owner, tagTAV* infobase, TXRPROC procedure, void* context) {
    // Use a separate session. Otherwise, the infobase writer would log its own messages to the report that it
    // is writing.
    tool_ = MakePrivateSession(owner);
    tagFLTSESSION* session = nullptr;
    if (const int32_t result =
            TavFlt_BeginImportSessionA(tool_.get(), nullptr, infobase, procedure, context, &session))
      return result;
    session_.reset(session);
    out_ = GetChainHead(session);
    const std::string styles =
        flt::FltFullPath(flt::FltOptGetStr(session->toOptions, "Style Sheet", "ValRpt.STY"));
    out_(TF_RECORD_NEW);
    const int32_t answer = out_(TF_INCLUDE_DEF, styles.c_str());
    if (answer) flt::Messages(owner).FltLogMessage(msg::kReportStylesNotFound, {styles});
    // A nonzero result makes the entry point discard the log, so no report begins without its
    // styles. Answers from -TFERR_NOT_INITIALIZED upward change their sign: -TFERR_NOT_INITIALIZED
    // becomes TFERR_NOT_INITIALIZED, and 0 stays 0. Lower answers are returned unchanged.
    return answer >= -TFERR_NOT_INITIALIZED ? -answer : answer;
  }

  flt::CodeSink GetSink() override { return out_; }
  int32_t FinishLog() override { return EndImport(); }

 protected:
  int32_t EndImport() {
    // Moving the session out makes a second call return 0, so FinishLog and both destructors can
    // call this method. The session ends when the local pointer goes out of scope, after its
    // output has been closed.
    const FilterSessionPtr session = std::move(session_);
    return session ? TavFlt_CloseOutputFile(session.get()) : 0;
  }

 private:
  void ShowSource(const std::string& file) override {
    // The messages that follow are added to this record, because ShowMessage doesn't begin one of
    // its own.
    out_(TF_RECORD_NEW, "Source");
    out_.Text(platform::MixedToRecordText(file));
  }

  void ShowMessage(const tagFLTPOSINFO* position, const flt::ParsedMessage& message,
                   const std::string& formattedText) override {
    // If this is null, the message is written without a field, class name and ID, and no end code
    // for the field is sent.
    const char* field = flt::GetLogClassName(message.type);
    out_(separator_);
    if (field) {
      out_(TF_FIELD, field);
      out_.Text(GetLocalizedClassName(tool_.get(), message.type));
      out_(TF_CHAR_STYLE, kMessageIdStyle);
      out_.Text(" " + std::string(message.source) + std::to_string(message.number));
      out_(TF_END_CHAR_STYLE, kMessageIdStyle);
      out_.Text("  ");
    }
    if (position) ShowPosition(LocalizePosition(tool_.get(), *position));
    out_.Text(platform::MixedToRecordText(flt::ToSingleLine(formattedText)));
    if (field) out_(TF_END_FIELD, field);
  }

  void ShowPosition(const tagFLTPOSINFO& position) {
    const std::string place = flt::GetPosInfoStr(position);
    if (place.empty()) return;
    const std::string command = flt::FormatPosStr(flt::ToStringView(position.programLink), position);
    const FLTPROGRAMLINK link{.command = command.c_str()};
    // The end code is sent only if the start of the link was accepted, so that the two stay
    // paired. Otherwise, the position is plain text.
    const bool isLinked = !command.empty() && out_(TF_PROGRAM_LINK, &link) == 0;
    out_.Text(place);
    if (isLinked) out_(TF_END_LINK);
    out_.Text(" ");
  }

  std::unique_ptr<ToolSession> tool_;
  // Declared after tool_, so that it is destroyed first, because the import session was begun on
  // that tool session.
  FilterSessionPtr session_;
  flt::CodeSink out_;
};

// A report infobase in a separate file, which replaces the old report when the log ends.
class ReportFile final : public ReportLog {
 public:
  explicit ReportFile(tagTOOLSESSION* owner) : messages_(owner) {}
  // The import must end here and not just in the base destructor. Closing the output can still
  // send tokens to WriteToken, which needs record_ and the open infobase, and these members are
  // gone when the base destructor runs.
  ~ReportFile() override { EndImport(); }

  int32_t Create(const char* path) {
    if (!messages_.Tool()->manager) return TFERR_NO_MANAGER;
    const auto options = flt::NewRecord<tagTAVCREATEOPTIONSA>();
    tagTAV* created = nullptr;
    path_ = path;
    if (const int error = file_.Begin(path_)) {
      failure_ = messages_.FileErrorText(error);
      return LogFailure();
    }
    file_.GetFile().Close();
    Note(Tav_CreateInfobaseA(messages_.Tool()->manager, file_.GetPath().c_str(), &options, &created));
    infobase_.reset(created);
    if (created) Note(Tav_CreateRecord(created, nullptr, nullptr, &record_));
    // WriteToken gets this object as its context, so the object must not move while the session
    // exists.
    return failure_ ? LogFailure() : Begin(messages_.Tool(), created, WriteToken, this);
  }

  // The order matters: ending the import delivers the last tokens, then the record is closed, the
  // changes are committed and the infobase is closed, so that its file can replace the old report.
  // After a failure noted on the way, file_.Commit isn't called.
  int32_t FinishLog() override {
    const int32_t result = EndImport();
    Note(Tav_CloseRecord(record_, nullptr));
    Note(Tav_CommitA(infobase_.get(), nullptr, nullptr));
    infobase_.reset();
    if (!failure_ && ConfirmOverwriting(messages_.Tool(), {path_}, path_) != 0)
      failure_ = messages_.Tool()->reason;
    if (const int error = failure_ ? 0 : file_.Commit()) failure_ = messages_.FileErrorText(error);
    return failure_ ? LogFailure() : result;
  }

 private:
  // Ignores errors. If a token is rejected, it is just missing from the report, and more serious problems are
  // reported when the record is closed.
  static int WriteToken(void* log, uint32_t token, uintptr_t a, uintptr_t b) {
    Tav_WriteRecordA(static_cast<ReportFile*>(log)->record_, token, a, b);
    return 1;
  }
  // Keeps only the first failure, so a later error that results from it can't hide the cause.
  void Note(int32_t result) {
    if (result != TAV_OK && !failure_) failure_ = Tav_GetErrorA();
  }
  // Requires failure_ to be set, because it is dereferenced.
  int32_t LogFailure() const {
    messages_.FltLogMessage(msg::kCannotCreateReport, {*failure_});
    return TFERR_GENERAL;
  }

  flt::Messages messages_;
  std::string path_;
  platform::FileReplacement file_;
  // Declared after file_, so the infobase is closed before file_ is destroyed.
  InfobasePtr infobase_;
  tagTAVRECORD* record_ = nullptr;
  std::optional<std::string> failure_;
};

}  // namespace
}  // namespace framework

int32_t TavFlt_RegisterLogReportTavA(tagTOOLSESSION* tool, const char* path) {
  return RunEntryPoint(tool, [&] {
    // The current log is removed before the new one is created, so an empty path just ends logging
    // to it. Its result is returned only in that case.
    const int32_t finishResult = ReplaceLog(tool, nullptr);
    if (flt::ToStringView(path).empty()) return finishResult;
    auto log = std::make_unique<ReportFile>(tool);
    const int32_t result = log->Create(path);
    return result ? result : ReplaceLog(tool, std::move(log));
  });
}

int32_t TavFlt_RegisterLogTxrCallBack(tagTOOLSESSION* tool, tagTAV* infobase, TXRPROC procedure,
                                      void* context) {
  return RunEntryPoint(tool, [&] {
    const int32_t finishResult = ReplaceLog(tool, nullptr);
    if (!procedure) return finishResult;
    auto log = std::make_unique<ReportLog>();
    const int32_t result = log->Begin(tool, infobase, procedure, context);
    // If Begin has failed, the new log is destroyed here and the tool is left without the old one
    // too.
    return result ? result : ReplaceLog(tool, std::move(log));
  });
}
