/*
 * Gathers what a filter logs during a run and shows it afterwards in one message box. The
 * constructor registers a callback that notes the current source file, counts the relevant
 * messages and keeps some of their lines. ShowErrors builds its text from these, and the
 * destructor ends the registration, so the object must be destroyed before its session.
 */
#include "reader/view/files/filter_runs/filter_error_log.h"

#include <algorithm>

#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/log_message_id.h"
#include "platform/desk/common_dialogs.h"
#include "platform/path.h"
#include "reader/view/files/filter_runs/strings.enu.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

// Returns whether this log line lists files in other folders that the imported document refers to. Users
// should see this list. If such files were included, their contents are passed on together with the infobase.
bool ReportsIncludedFile(const char* line) {
  return line && std::ranges::count(flt::ReferencedFiles::kMessages, flt::FindMessageNumber(line)) != 0;
}

}  // namespace

FilterErrorLog::FilterErrorLog(tagTOOLSESSION* session, FLTLOGTYPE minType, const std::string& importedPath)
    : session_(session), minType_(minType), importedPath_(importedPath) {
  // Captures nothing, so that it can serve as a plain callback. The object arrives through
  // `context`.
  const auto note = [](void* context, const char* text, FLTLOGTYPE type) {
    constexpr size_t kMaxShownErrors = 6, kMaxLineLength = 300;
    auto* self = static_cast<FilterErrorLog*>(context);
    if (type == FLTLOG_SOURCE && text) self->source_ = text;
    // Higher values are less severe. Lines about included files pass even above `minType_`.
    if (type < FLTLOG_FAILURE || (type > self->minType_ && !ReportsIncludedFile(text))) return;
    ++self->count_;
    // Records the kind first, so a new kind is kept even when the list is full: after six broken
    // links, a different error becomes the seventh line.
    if (text && (self->messageNumbers_.emplace(flt::FindMessageNumber(text)).second ||
                 self->firstErrors_.size() < kMaxShownErrors))
      self->firstErrors_.push_back(self->GetIncludedFile() +
                                   std::string(std::string_view(text).substr(0, kMaxLineLength)));
  };
  TavFlt_RegisterLogCallBackA(session_, note, this);
}

FilterErrorLog::~FilterErrorLog() {
  TavFlt_RegisterLogCallBackA(session_, nullptr, nullptr);
}

std::string FilterErrorLog::GetIncludedFile() const {
  // Compares names without folders. While "report.doc" is imported, a message about "chart.wmf"
  // begins with "chart.wmf: ".
  const std::string name = platform::GetFileName(source_);
  return importedPath_.empty() || name.empty() || name == platform::GetFileName(importedPath_) ? ""
                                                                                               : name + ": ";
}

void FilterErrorLog::ShowErrors(ZWND owner, const std::string& caption, const std::string& path) const {
  if (count_ == 0) return;
  const bool isAddress = path.find("://") != path.npos;
  // The size check also protects the access to the first element of an empty set.
  const bool isComplete =
      messageNumbers_.size() == 1 && *messageNumbers_.begin() == flt::ReferencedFiles::kIncludedMessage;
  std::string text =
      uikit::FormatResourceString(isComplete ? msg::kFilesBroughtAlong : msg::kPartsNotConverted,
                                  {isAddress ? path : platform::GetFileName(path)}) +
      '\n';
  for (const std::string& line : firstErrors_) text += '\n' + line;
  // With 10 messages counted and 7 lines kept, this reports 3 more.
  if (count_ > firstErrors_.size())
    text += "\n\n" + uikit::FormatResourceString(msg::kFurtherErrors,
                                                 {static_cast<uint32_t>(count_ - firstErrors_.size())});
  desk::Dlg_MessageBox(owner, text, caption, desk::kIconWarning);
}

}  // namespace reader
