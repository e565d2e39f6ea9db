// The log that receives the messages of a tool session.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "filters/kit/messages.h"

namespace framework {

// The base class of all logs. It counts the messages, leaves out those that aren't serious enough to be
// displayed, and announces the source file to which the following messages belong.
class FilterMessageLog : public CLogMessage {
 public:
  virtual ~FilterMessageLog() = default;

  // Logs a message. The position may be null. If the message is null, only the source file in the position is
  // announced.
  void Write(const tagFLTPOSINFO* position, const flt::ParsedMessage* message,
             const std::string& formattedText);
  void SetShowsSuppressed(bool shows) { showsSuppressed_ = shows; }
  // Returns a receiver for codes, through which tools can write text directly into the log.
  virtual flt::CodeSink GetSink() = 0;
  // Completes the log. Returns 0, or the error that has made the log incomplete.
  virtual int32_t FinishLog() = 0;

  uint32_t GetCount(FLTLOGTYPE type) const override { return type < counts_.size() ? counts_[type] : 0; }
  void ResetCounts() override { counts_ = {}; }
  uint32_t GetHighestClass() const override { return highestClass_; }
  void SetHighestClass(uint32_t highest) override;
  void SetPreMessageTfCode(TFCODE code) override { separator_ = code; }

 protected:
  virtual void ShowSource(const std::string& sourcePath) = 0;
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

// Returns the class of a message in the user's language, such as "Error", or null for types without a class
// name. If the log is written to an infobase, its fields have the English names from flt::GetLogClassName
// instead.
const char* GetLocalizedClassName(const flt::Messages& texts, FLTLOGTYPE type);
// Returns a copy of the position with its text in the user's language.
tagFLTPOSINFO LocalizePosition(const flt::Messages& texts, tagFLTPOSINFO position);

// Completes the session's log and replaces it with `log`, which may be null. Returns 0, or the error that has
// made the old log incomplete.
int32_t ReplaceLog(tagTOOLSESSION* tool, std::unique_ptr<FilterMessageLog> log);

}  // namespace framework
