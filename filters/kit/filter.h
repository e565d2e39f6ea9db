// The base classes of readers, writers and chain filters. The constructor of a filter takes a FilterStartInfo
// and reads the filter's options. The macros in entry_point_macros.h make the class available as a tool.
//
// Any function of a filter can call Fail to return an error. If it throws any other exception, the caller of
// the library gets TFERR_GENERAL or TFERR_MEMORY. No exception leaves the library.
#pragma once

#include <string>
#include <string_view>

#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/messages.h"
#include "filters/kit/options.h"
#include "filters/kit/session.h"

namespace flt {

// The exception that Fail throws. The caller of the library receives `result`.
struct Failure {
  int32_t result;
};
[[noreturn]] inline void Fail(int32_t result) {
  throw Failure{result};
}
// Throws if the result is negative, which means an error. Otherwise, returns the result.
inline int32_t Check(int32_t result) {
  if (result < 0) Fail(result);
  return result;
}

// Returns the error code for the exception that is being handled. Call this only in a catch block. If the
// exception is a std::exception, its text is stored in the session as the reason for the failure, so that it
// can be logged.
int32_t HandleCurrentException(tagTOOLSESSION* tool) noexcept;

// Calls `work` and converts exceptions to error codes. Every function that another library calls must use
// this.
template <typename Work>
int32_t CatchExceptions(tagTOOLSESSION* tool, Work&& work) noexcept {
  try {
    return work();
  } catch (...) {
    return HandleCurrentException(tool);
  }
}

struct FilterStartInfo {
  tagFLTSESSION* session = nullptr;
  tagFLTOPTREAD* options = nullptr;  // may be null; remains valid until the filter is destroyed
  std::string_view name;             // name of the tool, including its variant
  CodeSink next;                     // where a chain filter sends its codes
};

class CFilter : public Messages {
 public:
  explicit CFilter(const FilterStartInfo& start)
      : Messages(start.session), session_(start.session), options_(start.options), name_(start.name) {}
  virtual ~CFilter() = default;
  CFilter(const CFilter&) = delete;
  CFilter& operator=(const CFilter&) = delete;

  tagFLTSESSION* Session() const { return session_; }
  tagFLTOPTREAD* Options() const { return options_; }
  const std::string& Name() const { return name_; }

  // Sends a code to the framework instead of the writer. The framework processes the codes that include other
  // files or report progress.
  int32_t TavFltWriteCode(TFCODE code, const void* data = nullptr, CodeArgument number = {}) const {
    return session_->sink(code, data, number);
  }
  int32_t TavFltWriteCode(const Code& code) const { return session_->sink(code); }

 private:
  tagFLTSESSION* session_;
  tagFLTOPTREAD* options_;
  std::string name_;
};

// Base class of readers. The same instance may parse several files, one at a time.
class CFromFilter : public CFilter {
 public:
  static constexpr uint32_t kMode = FLTMODE_NAME;
  explicit CFromFilter(const FilterStartInfo& start) : CFilter(start), next_(start.next) {}

  // A reader overrides Parse, or ParseStream if it sets `kMode` to FLTMODE_STREAM.
  virtual int32_t Parse(const std::string& /*path*/) { return TFERR_PARAMETER; }
  virtual int32_t ParseStream(uikit::IZRStream& /*stream*/) { return TFERR_PARAMETER; }
  // Stores the reader's current position in the source in `position` and returns 0. Any other result means
  // that the position is unknown.
  virtual int32_t GetPositionInfo(tagFLTPOSINFO* /*position*/) { return TFERR_NOT_HANDLED; }
  // Called when the framework sends a request to the reader. For FLTREQUEST_POSITION, GetPositionInfo is
  // called instead.
  virtual int32_t Request(FLTREQUEST /*request*/, void* /*data*/, uintptr_t /*number*/) {
    return TFERR_NOT_HANDLED;
  }

  void SetWriteCode(const CodeSink& sink) { next_ = sink; }
  const CodeSink& Next() const { return next_; }

  // These functions send a code to the writer and return its result.
  int32_t SendCode(TFCODE code, const void* data = nullptr, CodeArgument number = {}) const {
    return next_(code, data, number);
  }
  int32_t WriteString(std::string_view text) const { return next_.Text(text); }
  // Sends a single character as text. Returns TFERR_REFUSED for control characters.
  int32_t WriteChar(char character) const;

  // These functions also send a code to the writer, but they throw an exception if the writer returns a
  // negative result. The exception ends Parse.
  int32_t Send(TFCODE code, const void* data = nullptr, CodeArgument number = {}) const {
    return Check(next_(code, data, number));
  }
  int32_t SendText(std::string_view text) const { return Check(next_.Text(text)); }
  void SendStatus(uint32_t percent, const tagFLTPOSINFO* position = nullptr) const {
    Send(TF_STATUS_UPDATE, position, percent);
  }
  void WriteRecordNew(const char* level) const { Send(TF_RECORD_NEW, level); }
  void WriteRecordNew(const char* level, uint32_t percent) const;

 private:
  CodeSink next_;
};

// Base class of writers. If the output is split into several files, the same instance is opened and closed
// several times.
class CToFilter : public CFilter {
 public:
  static constexpr uint32_t kMode = FLTMODE_NAME;
  using CFilter::CFilter;

  // A writer overrides Open, or OpenStream if it sets `kMode` to FLTMODE_STREAM.
  virtual int32_t Open(const std::string& /*path*/) { return TFERR_PARAMETER; }
  virtual int32_t OpenStream(uikit::IZRStream& /*stream*/) { return TFERR_PARAMETER; }
  // Codes that the writer doesn't handle itself, especially progress and included files, must be passed to
  // TavFltWriteCode.
  virtual int32_t WriteCode(const Code& code) = 0;
  virtual int32_t Close() = 0;

 protected:
  // Provides the temporary path to which an output file must be written. The framework moves the file to
  // `path` when the whole output is complete. If no temporary file can be created, logs the reason and
  // returns TFERR_FILE.
  int32_t GetTemporaryPath(const std::string& path, std::string* temporaryPath) const;
};

// Base class of writers that produce a single file, which is specified by a path or a stream. The class skips
// all codes between TF_DISABLE and the matching TF_ENABLE, and rejects codes with missing arguments. After a
// failed write, WriteCode and Close return the error.
class FileWriter : public CToFilter {
 public:
  explicit FileWriter(const FilterStartInfo& start) : CToFilter(start), out_(*this) {}

  int32_t Open(const std::string& path) final;
  int32_t OpenStream(uikit::IZRStream& stream) final;
  int32_t WriteCode(const Code& code) final;
  int32_t Close() final;

 protected:
  // BeginFile is called at the start of the output file, and EndFile at its end. If the output is split into
  // several files, both are called for each file. The path is empty if the output is a stream.
  virtual int32_t BeginFile(const std::string& /*path*/) { return 0; }
  virtual int32_t Write(const Code& code) = 0;
  virtual int32_t EndFile() { return 0; }

  OutputFile out_;

 private:
  int32_t Start(const std::string& path);

  uint32_t disableCount_ = 0;
};

// Base class of chain filters, which modify the codes on their way from the reader to the writer. The
// constructor of a chain filter must not send any codes, because the output may not be open yet. When a chain
// filter receives TF_NONE, for example before the output is closed, it must send all codes that it has held
// back.
class ChainFilter : public CFilter {
 public:
  explicit ChainFilter(const FilterStartInfo& start) : CFilter(start), next_(start.next) {}

  virtual int32_t WriteCode(const Code& code) = 0;

 protected:
  const CodeSink next_;
};

}  // namespace flt
