#include "common/exception.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "platform/code_page.h"
#include "platform/error_text.h"

namespace common {
namespace {

std::string ReasonText(int systemError) {
  const std::string text = GetMessageText(platform::kFirstReasonText + static_cast<uint32_t>(systemError));
  return text.empty() ? platform::GetErrorText(systemError) : text;
}

// Returns the text that is appended to each error message: the operating system's reason, if there is one,
// and numbers for technical support. These are formatted as "(line,code)" or "(line,code/systemError)", where
// `line` is the line of source code that reported the error.
std::string Suffix(int32_t code, int systemError, uint32_t line) {
  const std::string place = std::to_string(line) + ',' + std::to_string(code);
  if (systemError == 0) return "\n\n(" + place + ")";
  const std::string reason = ReasonText(systemError);
  return "\n" + (reason.empty() ? "" : reason + " \n") + "\n(" + place + '/' + std::to_string(systemError) +
         ")";
}

std::string WithSuffix(std::string text, const std::string& suffix) {
  text.resize(std::min(text.size(), kMaxErrorText));
  text += suffix;
  text.resize(std::min(text.size(), kMaxErrorText));
  return text;
}

// Throws the exception. If the environment variable BRIXA_TRACE is set, first prints the error with its
// source file and line, because a caller may handle the exception without showing its message. Only the last
// folder and the name of the source file are printed. The rest of the path may belong to another clone of the
// repository, because all clones share the compiler cache.
[[noreturn]] void TraceAndThrow(int32_t code, const std::string& text, std::source_location where) {
  if (getenv("BRIXA_TRACE")) {
    const std::filesystem::path file = where.file_name();
    fprintf(stderr, "%s:%u: error %d: %s\n", (file.parent_path().filename() / file.filename()).c_str(),
            static_cast<unsigned>(where.line()), code, platform::ToUtf8(text).c_str());
  }
  throw CException(code, text);
}

}  // namespace

void CException::ThrowSystem(int32_t code, int systemError, uint32_t messageId,
                             std::initializer_list<Insert> inserts, std::source_location where) {
  const std::string text = FormatText(GetMessageText(messageId), inserts);
  TraceAndThrow(code, WithSuffix(text, Suffix(code, systemError, where.line())), where);
}

void CException::Throw(int32_t code, uint32_t messageId, std::initializer_list<Insert> inserts,
                       std::source_location where) {
  ThrowSystem(code, 0, messageId, inserts, where);
}

void CException::ThrowText(int32_t code, int systemError, std::string_view format,
                           std::initializer_list<Insert> inserts, std::source_location where) {
  const std::string text = FormatText(format, inserts);
  const bool finished = text.ends_with(')');
  TraceAndThrow(code, WithSuffix(text, finished ? "" : Suffix(code, systemError, where.line())), where);
}

int32_t SetErrorString(char* buffer, size_t size, int32_t code, uint32_t messageId,
                       std::initializer_list<Insert> inserts, std::source_location where) {
  const std::string text = FormatText(GetMessageText(messageId), inserts);
  CopyErrorText(WithSuffix(text, text.ends_with(')') ? "" : Suffix(code, 0, where.line())), buffer, size);
  return code;
}

void CopyErrorText(const std::string& text, char* buffer, size_t size) {
  if (!buffer || size == 0) return;
  const size_t count = std::min({text.size(), size - 1, kMaxErrorText});
  memcpy(buffer, text.data(), count);
  buffer[count] = 0;
}

}  // namespace common
