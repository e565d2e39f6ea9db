// Writes the report. Its text goes to the session's log, which is either an infobase or a callback that
// passes lines to the application.
#pragma once

#include "filters/kit/filter.h"
#include "validate/base/whole_data.h"

namespace validate {

class CFilterWriteLog : public flt::Messages {
 public:
  // Throws TFERR_NO_LOG if the session has no log.
  explicit CFilterWriteLog(const flt::Messages& messages);

  // Writes a code to the log, and returns the log's result. Throws if this result is negative.
  int32_t WriteCode(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {}) const {
    return flt::Check(Tool()->report(code, data, number));
  }
  void WriteString(std::string_view text) const { flt::Check(Tool()->report.Text(flt::ToSingleLine(text))); }
  void WriteField(const char* fieldName, std::string_view text) const;
  void WriteHeading(HeadingLevel level, std::string_view title) const;

  // Begins a part of the report that contains messages. The log displays only messages of this level and more
  // serious ones, with the code `separator` before each message. The messages are counted from here on.
  void BeginMessages(uint32_t level, TFCODE separator);
  // Stores how many messages have been logged since BeginMessages or the last call to this function,
  // including those that are not displayed.
  void StoreCounts(WholeData& data, TFSC part);
  void EndMessages() const;

 private:
  // The log's counts at the last call to BeginMessages or StoreCounts. The log itself can't be reset, because
  // its counts belong to the application.
  std::array<uint32_t, FLTLOG_WARNING + 1> counted_{};
};

// Hides notices. Otherwise, the report would contain the framework's messages about loading and unloading the
// validator.
void HideNotices(tagTOOLSESSION* tool);

}  // namespace validate
