// Error numbers and messages for operating system errors.
#pragma once

#include <cstdint>
#include <string>

namespace platform {

// Converts an `errno` value to an error number of this layer: a `FileError` if there is one for it, otherwise
// `errno` + 1000.
int ErrorFromErrno(int errnoValue);
// Returns an English sentence for an error number, or an empty string if there is none. German resource
// modules contain the translation under `kFirstReasonText` + error number (error_text.deu.txt).
std::string GetErrorText(int error);
constexpr uint32_t kFirstReasonText = 1000000;
// The error number for files that end too early. Only callers that know how long a file should be can detect
// this error.
constexpr int kFileIncomplete = 38;

}  // namespace platform
