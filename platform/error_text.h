// What the operating system says of its errors.
#pragma once

#include <string>

namespace platform {

// The number by which callers know an `errno` value: a FileError where one fits, else 1000 above it.
int ErrorFromErrno(int number);
// A sentence for such a number; empty when there is none.
std::string ErrorText(int error);

}  // namespace platform
