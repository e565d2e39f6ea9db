// The base classes of readers, writers and chain filters. A filter's constructor takes a `FilterStart` and
// reads its options; entry_points.h makes a tool of the class.
//
// Every function may give up with `Fail`. Other exceptions than a `Failure` become TFERR_GENERAL or
// TFERR_MEMORY. None leaves the library.
#pragma once

#include <string>
#include <string_view>

#include "filters/kit/files.h"
#include "filters/kit/messages.h"
#include "filters/kit/options.h"
#include "filters/kit/session.h"

namespace flt {

// What `Fail` throws. The caller of the library gets the result.
struct Failure {
  int32_t result;
};
[[noreturn]] inline void Fail(int32_t result) {
  throw Failure{result};
}
// Throws a negative result, and gives any other back.
inline int32_t Check(int32_t result) {
  if (result < 0) Fail(result);
  return result;
}

// In a handler: the result that the exception stands for. Its text becomes the session's reason.
int32_t HandleCurrentException(tagTOOLSESSION* tool) noexcept;

// The frame of every function that another library calls.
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
  tagFLTOPTREAD* options = nullptr;  // may be null; it lives as long as the filter
  std::string_view name;             // of the tool, with its variant
  CodeSink next;                     // a chain filter's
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

  // Hands a code to the framework, which serves includes and status.
  int32_t TavFltWriteCode(TFCODE code, const void* data = nullptr, CodeArgument number = {}) const {
    return session_->sink(code, data, number);
  }
  int32_t TavFltWriteCode(const Code& code) const { return session_->sink(code); }

 private:
  tagFLTSESSION* session_;
  tagFLTOPTREAD* options_;
  std::string name_;
};

// One instance may parse several files, one after the other.
class CFromFilter : public CFilter {
 public:
  static constexpr uint32_t kMode = FLTMODE_NAME;
  explicit CFromFilter(const FilterStartInfo& start) : CFilter(start), next_(start.next) {}

  // A reader has the first; one whose own `kMode` is FLTMODE_STREAM the second.
  virtual int32_t Parse(const std::string& /*path*/) { return TFERR_PARAMETER; }
  virtual int32_t ParseStream(uikit::IZRStream& /*stream*/) { return TFERR_PARAMETER; }
  // 0 when the position has been filled.
  virtual int32_t GetPositionInfo(tagFLTPOSINFO* /*position*/) { return TFERR_NOT_HANDLED; }
  // All requests but that for the position.
  virtual int32_t Request(FLTREQUEST /*request*/, void* /*data*/, uintptr_t /*number*/) {
    return TFERR_NOT_HANDLED;
  }

  void SetWriteCode(const CodeSink& next) { next_ = next; }
  const CodeSink& Next() const { return next_; }

  // These give the writer's answer.
  int32_t SendCode(TFCODE code, const void* data = nullptr, CodeArgument number = {}) const {
    return next_(code, data, number);
  }
  int32_t WriteString(std::string_view text) const { return next_.Text(text); }
  // A control character is refused.
  int32_t WriteChar(char character) const;

  // These throw a negative answer, which ends the parse.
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

// One instance may be opened and closed several times, when its output is split.
class CToFilter : public CFilter {
 public:
  static constexpr uint32_t kMode = FLTMODE_NAME;
  using CFilter::CFilter;

  // A writer has the first; one whose own `kMode` is FLTMODE_STREAM the second.
  virtual int32_t Open(const std::string& /*path*/) { return TFERR_PARAMETER; }
  virtual int32_t OpenStream(uikit::IZRStream& /*stream*/) { return TFERR_PARAMETER; }
  // What it does not write, status and includes above all, goes to `TavFltWriteCode`.
  virtual int32_t WriteCode(const Code& code) = 0;
  virtual int32_t Close() = 0;

 protected:
  // Where to write a file of the output: it takes its own place when the whole output is complete. A failure
  // is logged.
  int32_t GetTemporaryPath(const std::string& path, std::string* temporaryPath) const;
};

// A writer of one file, in either mode. It counts TF_DISABLE, answers for codes that lack a word, and makes a
// failed write the answer to every later code and to the close.
class FileWriter : public CToFilter {
 public:
  explicit FileWriter(const FilterStartInfo& start) : CToFilter(start), out_(*this) {}

  int32_t Open(const std::string& path) final;
  int32_t OpenStream(uikit::IZRStream& stream) final;
  int32_t WriteCode(const Code& code) final;
  int32_t Close() final;

 protected:
  // Of each file. The path is empty for a stream.
  virtual int32_t BeginFile(const std::string& /*path*/) { return 0; }
  virtual int32_t Write(const Code& code) = 0;
  virtual int32_t EndFile() { return 0; }

  OutputFile out_;

 private:
  int32_t Start(const std::string& path);

  uint32_t disableCount_ = 0;
};

// No output is open while it is made. Before one is closed, it gets TF_NONE.
class ChainFilter : public CFilter {
 public:
  explicit ChainFilter(const FilterStartInfo& start) : CFilter(start), next_(start.next) {}

  virtual int32_t WriteCode(const Code& code) = 0;

 protected:
  const CodeSink next_;
};

}  // namespace flt
