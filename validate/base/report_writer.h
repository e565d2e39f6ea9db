// The way into the report, which is the session's log: an infobase, or lines for the application.
#pragma once

#include "filters/kit/filter.h"
#include "validate/base/whole_data.h"

namespace validate {

class CFilterWriteLog : public flt::Messages {
 public:
  // Throws TFERR_NO_LOG when the session has none.
  explicit CFilterWriteLog(const flt::Messages& messages);

  // The log's answer; a negative one is thrown.
  int32_t WriteCode(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {}) const {
    return flt::Check(Tool()->report(code, data, number));
  }
  void WriteString(std::string_view text) const { flt::Check(Tool()->report.Text(flt::ToSingleLine(text))); }
  void WriteField(const char* field, std::string_view text) const;
  void WriteHeading(HeadingLevel level, std::string_view title) const;

  // Shows the messages of a report level, each behind this code, and counts them from here on.
  void BeginMessages(uint32_t level, TFCODE separator);
  // Stores what has been logged since then, shown or not, and begins to count anew.
  void StoreCounts(WholeData& data, TFSC part);
  void EndMessages() const;

 private:
  std::array<uint32_t, FLTLOG_WARNING + 1> counted_{};  // the log's own counts belong to the application
};

// Keeps what the framework says about loading and unloading the validator out of the report.
void HideNotices(tagTOOLSESSION* tool);

}  // namespace validate
