// Error handling of the library. Its functions throw a common::CException with an error code from
// controls/controls_library_startup.h. Exported functions catch all exceptions, store the error text for
// ZrCtrl_GetErrorA, and return the error code:
//
//   int32_t Contents_Something(ZWND window) {
//     return Guarded([&] { Check(Tav_Something(...)); });
//   }
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

#include "common/exception.h"
#include "controls/controls_library_startup.h"

namespace controls {

using Inserts = std::initializer_list<common::Insert>;

// Returns one of the library's messages. The inserts replace its printf placeholders.
std::string Ctl_Text(uint32_t messageId, Inserts inserts = {});

// These two functions store an error text and return the code. If the code is 0, the text isn't changed. Only
// the library's own messages are format strings. Text from files, handlers or the system is used as it is.
int32_t Ctl_SetError(int32_t code, uint32_t messageId, Inserts inserts = {});
int32_t Ctl_SetErrorText(int32_t code, std::string_view text);
// Stores the manager's error text without its last line. Returns the library's error code that corresponds to
// `managerCode`.
int32_t Ctl_SetManagerError(int32_t managerCode);
// Stores an error text from the system, such as that of desk::Print_GetErrorText. Returns ZRCTRL_FAILED.
int32_t Ctl_SetSystemError(std::string_view text);
const std::string& Ctl_ErrorText();

// `Fail` always throws an exception. `Check` throws if the manager's code isn't 0. `CheckLibraryCode` throws
// if the library's code isn't 0, and uses the error text that is already stored.
[[noreturn]] void Fail(int32_t code, uint32_t messageId, Inserts inserts = {});
void Check(int32_t managerCode);
void CheckLibraryCode(int32_t code);

// Call this inside a `catch` block. Stores the text of the exception, and returns its error code.
int32_t Ctl_SetCaughtError() noexcept;

// Returns the result of `work`, or 0 if it returns nothing. If it throws, stores the error text and returns
// the error code of the exception.
template <class Work>
int32_t Guarded(Work&& work) noexcept {
  try {
    if constexpr (std::is_void_v<decltype(work())>) {
      work();
      return ZRCTRL_OK;
    } else {
      return work();
    }
  } catch (...) {
    return Ctl_SetCaughtError();
  }
}

}  // namespace controls
