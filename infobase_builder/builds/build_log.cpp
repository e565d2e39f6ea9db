#include "infobase_builder/builds/build_log.h"

#include <fcntl.h>

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <filesystem>
#include <optional>
#include <utility>

#include "filters/kit/file_and_path_utilities.h"
#include "infobase_builder/base/user_messages.h"
#include "infobase_builder/builds/build_run.h"
#include "platform/error_text.h"
#include "platform/mixed_text.h"
#include "uikit/base/locale_resources.h"

namespace infobase_builder {
namespace {

bool BeginsWithTime(std::string_view text, uint32_t format) {
  return std::ranges::any_of(GetMessageTranslations(format), [&](std::string_view form) {
    return text.starts_with(platform::MixedToUtf8(form.substr(0, form.find('%'))));
  });
}

// Reports whether the text begins with the lines that `BuildLog::Create` writes.
bool BeginsLikeLog(std::string_view text) {
  const size_t lineEnd = text.find('\n');
  return lineEnd != text.npos && BeginsWithTime(text, msg::kStartDate) &&
         BeginsWithTime(text.substr(lineEnd + 1), msg::kStartTime);
}

// Creates or empties the log file. Fails if the path is a symbolic link (O_NOFOLLOW). If it is a pipe,
// doesn't wait until another program reads from it (O_NONBLOCK).
std::FILE* CreateLog(const std::string& path) {
  const int file =
      open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK, 0666);
  return file < 0 ? nullptr : fdopen(file, "w");
}

}  // namespace

bool IsForeignLog(const std::string& path) {
  constexpr size_t kLooked = 256;
  std::error_code missing;
  if (!std::filesystem::is_regular_file(path, missing)) return false;
  const std::optional<std::string> start = flt::ReadFileStart(path, kLooked);
  return !start || (!start->empty() && !BeginsLikeLog(*start));
}

int BuildLog::Create(const std::string& path) {
  if (showsMessages_) watcher_.AddMessage(GetMessageText(msg::kCreatingLog, {path}));
  file_ = CreateLog(path);
  const int error = file_ ? 0 : platform::ErrorFromErrno(errno);
  status_.hasLog = file_ != nullptr;
  Write(FormatTime(msg::kStartDate, status_.start));
  Write(FormatTime(msg::kStartTime, status_.start));
  return error;
}

void BuildLog::Write(const char* text, FLTLOGTYPE kind) {
  constexpr size_t kMaxListed = 1001;
  if (kind == FLTLOG_SOURCE && text) source_ = text;
  const bool isFirstFailure = kind == FLTLOG_FAILURE && status_.failures++ == 0 && text;
  if (isFirstFailure) {
    status_.firstFailure = text;
    status_.failedFile = source_;
  }
  const bool isFirstError = kind == FLTLOG_ERROR && !isValidating_ && status_.missingParts++ == 0;
  if (isFirstError) {
    status_.firstError = text ? text : "";
    status_.incompleteFile = source_;
  }
  status_.errors += kind == FLTLOG_ERROR;
  status_.warnings += kind == FLTLOG_WARNING;
  if (!text) return;
  if (showsMessages_ && listedCount_ <= kMaxListed)
    watcher_.AddMessage(listedCount_++ < kMaxListed ? text : GetMessageText(msg::kTooManyMessages));
  if (showsMessages_ && listedCount_ > kMaxListed && (isFirstFailure || isFirstError))
    watcher_.AddMessage(text);
  if (file_) std::fputs((platform::MixedToUtf8(text) + "\r\n").c_str(), file_);
}

void BuildLog::WriteResult(const std::string& line) {
  const bool showsMessages = std::exchange(showsMessages_, true);
  Write(line);
  showsMessages_ = showsMessages;
}

bool BuildLog::Flush() {
  return !file_ || (std::fflush(file_) == 0 && std::ferror(file_) == 0);
}

void BuildLog::Close() {
  if (file_) std::fclose(std::exchange(file_, nullptr));
}

std::string FormatTime(uint32_t formatId, int64_t time) {
  const std::time_t seconds = time;
  std::tm local{};
  localtime_r(&seconds, &local);
  char text[256];
  return {text, std::strftime(text, sizeof text, uikit::FastString(formatId), &local)};
}

}  // namespace infobase_builder
