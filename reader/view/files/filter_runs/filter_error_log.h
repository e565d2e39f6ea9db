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
  // `minType` is the least severe type of message that is shown. If a document is imported, specify its path.
  // Messages about files that it includes then begin with the name of the included file.
  explicit FilterErrorLog(tagTOOLSESSION* session, FLTLOGTYPE minType = FLTLOG_ERROR,
                          const std::string& importedPath = "");
  ~FilterErrorLog();
  FilterErrorLog(const FilterErrorLog&) = delete;
  FilterErrorLog& operator=(const FilterErrorLog&) = delete;

  // Discards all messages. Used after the user has canceled, because filters log that as an error.
  void Clear() { count_ = 0; }
  // Shows the first errors, if there are any. At least one error of each kind is included, so that a
  // different error isn't lost among many broken links.
  void ShowErrors(ZWND owner, const std::string& caption, const std::string& path) const;

 private:
  // Returns how a message about an included file begins, or an empty string if the last source is the
  // imported document itself.
  std::string GetIncludedFile() const;

  tagTOOLSESSION* session_;
  const FLTLOGTYPE minType_;
  const std::string importedPath_;
  std::string source_;  // the file to which the following messages refer
  std::vector<std::string> firstErrors_;
  std::set<std::string> messageNumbers_;  // numbers that identify the kinds of messages that have occurred
  uint32_t count_ = 0;
};

}  // namespace reader
