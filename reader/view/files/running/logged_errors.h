// What a filter complains of while it goes on: without this, a picture or a link would be missing without a
// word.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "filters/tavflt.h"
#include "platform/desk/types.h"

namespace reader {

// It is the session's log as long as it lives.
class FilterErrorLog {
 public:
  // `least`: the mildest kind that is shown.
  explicit FilterErrorLog(tagTOOLSESSION* session, FLTLOGTYPE minType = FLTLOG_ERROR);
  ~FilterErrorLog();
  FilterErrorLog(const FilterErrorLog&) = delete;
  FilterErrorLog& operator=(const FilterErrorLog&) = delete;

  // After Cancel, which a filter logs as its failure.
  void Clear() { count_ = 0; }
  // Shows the first of them, if there were any, and one of each message: among many dead links, another
  // matter would be lost.
  void Show(ZWND owner, const std::string& caption, const std::string& path) const;

 private:
  tagTOOLSESSION* session_;
  const FLTLOGTYPE minType_;
  std::vector<std::string> firstErrors_;
  std::set<std::string> messageNumbers_;  // of the messages
  uint32_t count_ = 0;
};

}  // namespace reader
