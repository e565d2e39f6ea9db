#include "validate/base/report_writer.h"

#include <algorithm>
#include <utility>

namespace validate {
namespace {

constexpr FLTLOGTYPE kCounted[] = {FLTLOG_FAILURE, FLTLOG_ERROR, FLTLOG_WARNING};

}  // namespace

CFilterWriteLog::CFilterWriteLog(const flt::Messages& messages) : Messages(messages) {
  if (!Tool()->logObject) flt::Fail(TFERR_NO_LOG);
}

void CFilterWriteLog::WriteField(const char* fieldName, std::string_view text) const {
  WriteCode(TF_FIELD, fieldName);
  WriteString(text);
  WriteCode(TF_END_FIELD, fieldName);
}

void CFilterWriteLog::WriteHeading(HeadingLevel level, std::string_view title) const {
  constexpr const char* kNames[] = {"Item", "Sub Section", "Source", "Section"};
  WriteCode(TF_RECORD_NEW, kNames[level - kItem]);
  WriteString(title);
}

void CFilterWriteLog::BeginMessages(uint32_t level, TFCODE separator) {
  Tool()->logObject->SetHighestClass(std::clamp<uint32_t>(level, FLTLOG_FAILURE, FLTLOG_ALL));
  Tool()->logObject->SetPreMessageTfCode(separator);
  for (const FLTLOGTYPE type : kCounted) counted_[type] = Tool()->logObject->GetCount(type);
}

void CFilterWriteLog::StoreCounts(WholeData& data, TFSC part) {
  for (const FLTLOGTYPE type : kCounted) {
    const uint32_t count = Tool()->logObject->GetCount(type);
    data.SetErrCount(part, type, count - std::exchange(counted_[type], count));
  }
}

void CFilterWriteLog::EndMessages() const {
  Tool()->logObject->SetPreMessageTfCode(TF_NEW_LINE);
  HideNotices(Tool());
}

void HideNotices(tagTOOLSESSION* tool) {
  if (CLogMessage* log = tool->logObject)
    log->SetHighestClass(std::min<uint32_t>(log->GetHighestClass(), FLTLOG_WARNING));
}

}  // namespace validate
