// The library's one error text, and the frame around what it exports. Inside the library a failure is a
// common::CException with a code of controls/zrctrl.h.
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
#include "controls/zrctrl.h"

namespace controls {

using Inserts = std::initializer_list<common::Insert>;

// A numbered text of the library with its inserts, in the notation of printf.
std::string Ctl_Text(uint32_t messageId, Inserts inserts = {});

// Each makes something the error text and returns the code; with code 0 the text stays. Only numbered texts
// are formats: what comes from a file, a handler or the system is taken as it is.
int32_t Ctl_SetError(int32_t code, uint32_t messageId, Inserts inserts = {});
int32_t Ctl_SetErrorText(int32_t code, std::string_view text);
// The manager's last text without its last line, and the library's code for the manager's.
int32_t Ctl_SetManagerError(int32_t managerCode);
// The system's words, such as those of desk::Print_Error; the code is ZRCTRL_FAILED.
int32_t Ctl_SetSystemError(std::string_view text);
const std::string& Ctl_ErrorText();

// The same as exceptions. `Check` throws unless the manager's code is 0, `CheckOwn` unless the library's is;
// it keeps the text that is set.
[[noreturn]] void Fail(int32_t code, uint32_t messageId, Inserts inserts = {});
void Check(int32_t managerCode);
void CheckLibraryCode(int32_t code);

// Inside a handler: makes what was caught the error text, and returns its code.
int32_t Ctl_SetCaughtError() noexcept;

// What `work` answers, 0 when it answers nothing, or the code of what it throws.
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
