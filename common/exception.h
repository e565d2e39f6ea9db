// The one exception of the engine's libraries: a result code and a finished text.
#pragma once

#include <cstddef>
#include <cstdint>
#include <exception>
#include <source_location>
#include <string>

#include "common/message.h"
#include "common/result_codes.h"

namespace common {

constexpr size_t kMaxErrorText = 511;

class CException : public std::exception {
 public:
  CException(int32_t code, std::string text) : code_(code), text_(std::move(text)) {}

  int32_t GetCode() const { return code_; }
  const std::string& GetText() const { return text_; }
  const char* what() const noexcept override { return text_.c_str(); }

  // Throws with the numbered message, its inserts and the suffix that names line and code.
  [[noreturn]] static void Throw(int32_t code, uint32_t messageId, std::initializer_list<Insert> inserts = {},
                                 std::source_location where = std::source_location::current());
  // The same, with the system's own text for its error.
  [[noreturn]] static void ThrowSystem(int32_t code, int systemError, uint32_t messageId,
                                       std::initializer_list<Insert> inserts = {},
                                       std::source_location where = std::source_location::current());

  // The same with a text in place of a number, for what happens before there are numbered messages. A text
  // that ends with ")" gets no suffix.
  [[noreturn]] static void ThrowText(int32_t code, int systemError, std::string_view format,
                                     std::initializer_list<Insert> inserts = {},
                                     std::source_location where = std::source_location::current());

 private:
  int32_t code_;
  std::string text_;
};

// Stored bytes that cannot be what was written. Whoever knows the file and the page names them
// (msg::kDamagedInfobase); until then it is a failure like any other.
class DamagedBytes : public CException {
 public:
  DamagedBytes() : CException(TAV_FAILED, "") {}
};

// Writes a numbered message as Throw would into a caller's buffer and gives the code. A message that ends
// with ")" gets no suffix.
int32_t SetErrorString(char* buffer, size_t size, int32_t code, uint32_t messageId,
                       std::initializer_list<Insert> inserts = {},
                       std::source_location where = std::source_location::current());

// Copies an error text into a caller's buffer of `size` bytes, cut to fit, always ended.
void CopyErrorText(const std::string& text, char* buffer, size_t size);

}  // namespace common
