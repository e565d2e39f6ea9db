// What the operating system says of its errors.
#pragma once

#include <cstdint>
#include <string>

namespace platform {

// The number by which callers know an `errno` value: a FileError where one fits, else 1000 above it.
int ErrorFromErrno(int errnoValue);
// A sentence for such a number, in English; empty when there is none. German resource modules have it under
// kReasonTexts and the number (error_text.deu.txt).
std::string GetErrorText(int error);
constexpr uint32_t kFirstReasonText = 1000000;

}  // namespace platform
