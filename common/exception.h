// The exception that most components use. It contains a result code (common/result_codes.h) and the complete
// error message.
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

  // Throws an exception with a numbered message. `inserts` are the values for the placeholders in the
  // message. A suffix in parentheses is added, which contains the source line number and the result code.
  [[noreturn]] static void Throw(int32_t code, uint32_t messageId, std::initializer_list<Insert> inserts = {},
                                 std::source_location where = std::source_location::current());
  // Like `Throw`, but the message also contains the operating system's reason for the error `systemError`.
  [[noreturn]] static void ThrowSystem(int32_t code, int systemError, uint32_t messageId,
                                       std::initializer_list<Insert> inserts = {},
                                       std::source_location where = std::source_location::current());

  // Like `ThrowSystem`, but with a text instead of a message number. Use this for errors that occur before
  // the numbered messages have been loaded. `systemError` can be 0. A text that ends with ")" is assumed to
  // have a suffix already, so none is added.
  [[noreturn]] static void ThrowText(int32_t code, int systemError, std::string_view format,
                                     std::initializer_list<Insert> inserts = {},
                                     std::source_location where = std::source_location::current());

 private:
  int32_t code_;
  std::string text_;
};

// Thrown if stored data ends too early or contains impossible values. This exception has the code TAV_FAILED
// and no message. Code that knows which infobase and which page are damaged catches it, and throws an
// exception with a message that names them.
class DamagedBytes : public CException {
 public:
  DamagedBytes() : CException(TAV_FAILED, "") {}
};

// Writes a numbered message to a buffer of `size` bytes, in the same form as CException::Throw, and returns
// `code`. Adds the suffix with the line number and the result code, unless the message already ends with ")".
int32_t SetErrorString(char* buffer, size_t size, int32_t code, uint32_t messageId,
                       std::initializer_list<Insert> inserts = {},
                       std::source_location where = std::source_location::current());

// Copies an error message to a buffer of `size` bytes. The message is truncated if necessary, and always ends
// with a zero byte.
void CopyErrorText(const std::string& text, char* buffer, size_t size);

}  // namespace common
