// Collects errors that don't stop an import or export, but are only logged by the filter. Users must be
// informed about them, because pictures or links may be missing.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "filters/filter_framework_interface.h"
#include "platform/desk/types.h"

namespace reader {

// Receives the messages that the filter session logs as long as this object exists.
class FilterErrorLog {
 public:
  // `minType` is the least severe type of message that is shown.
  explicit FilterErrorLog(tagTOOLSESSION* session, FLTLOGTYPE minType = FLTLOG_ERROR);
  ~FilterErrorLog();
  FilterErrorLog(const FilterErrorLog&) = delete;
  FilterErrorLog& operator=(const FilterErrorLog&) = delete;

  // Discards all messages. Used after the user has canceled, because filters log that as an error.
  void Clear() { count_ = 0; }
  // Shows the first errors, if there are any. At least one error of each kind is included, so that a
  // different error isn't lost among many broken links.
  void ShowErrors(ZWND owner, const std::string& caption, const std::string& path) const;

 private:
  tagTOOLSESSION* session_;
  const FLTLOGTYPE minType_;
  std::vector<std::string> firstErrors_;
  std::set<std::string> messageNumbers_;  // numbers that identify the kinds of messages that have occurred
  uint32_t count_ = 0;
};

}  // namespace reader
