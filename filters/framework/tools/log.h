// Where the messages of a tool session go.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "filters/kit/messages.h"

namespace framework {

// What all kinds of log share: counting, the highest class, and announcing the source.
class Log : public CLogMessage {
 public:
  virtual ~Log() = default;

  // The position may be null. Without a message only its source is announced.
  void Write(const tagFLTPOSINFO* position, const flt::ParsedMessage* message,
             const std::string& formattedText);
  void SetShowsSuppressed(bool shows) { showsSuppressed_ = shows; }
  // For codes that tools write into the log.
  virtual flt::CodeSink GetSink() = 0;
  // 0, or the failure by which the log is not complete.
  virtual int32_t Finish() = 0;

  uint32_t GetCount(FLTLOGTYPE type) const override { return type < counts_.size() ? counts_[type] : 0; }
  void ResetCounts() override { counts_ = {}; }
  uint32_t GetHighestClass() const override { return highestClass_; }
  void SetHighestClass(uint32_t highest) override;
  void SetPreMessageTfCode(TFCODE code) override { separator_ = code; }

 protected:
  virtual void ShowSource(const std::string& file) = 0;
  virtual void ShowMessage(const tagFLTPOSINFO* position, const flt::ParsedMessage& message,
                           const std::string& formattedText) = 0;
  virtual void ShowSuppressed(FLTLOGTYPE /*type*/) {}

  TFCODE separator_ = TF_NEW_LINE;

 private:
  std::array<uint32_t, FLTLOG_DEBUG + 1> counts_{};
  uint32_t highestClass_ = FLTLOG_ALL;
  bool showsSuppressed_ = false;
  std::string source_;
};

// How a message shows its class and its place in the user's language. Fields and counts go by the English
// names. The class is null for a message without one.
const char* GetLocalizedClassName(const flt::Messages& texts, FLTLOGTYPE type);
tagFLTPOSINFO LocalizePosition(const flt::Messages& texts, tagFLTPOSINFO position);

// Ends the session's log, and gives how that went. The new one may be null.
int32_t ReplaceLog(tagTOOLSESSION* tool, std::unique_ptr<Log> log);

}  // namespace framework
