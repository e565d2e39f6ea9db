/*
 * Turns failures of the manager, the system and the library itself into a library error code and
 * one stored error text. Check, CheckLibraryCode and Fail only throw; the text is stored when
 * Guarded catches the exception and calls Ctl_SetCaughtError. The Ctl_Set functions store it
 * directly, and all of them end in Ctl_SetErrorText.
 */
#include "controls/errors/exceptions_and_error_codes.h"

#include <new>

#include "controls/errors/strings.enu.h"
#include "uikit/base/locale_resources.h"

namespace controls {
namespace {

std::string& ErrorText() {
  // The string is deliberately not deleted, so it remains usable while other static objects are
  // destroyed at exit.
  static auto* text = new std::string;
  return *text;
}

int32_t ToLibraryCode(int32_t managerCode) {
  switch (managerCode) {
    case TAV_OK:
      return ZRCTRL_OK;
    case TAV_END_OF_DATA:
      return ZRCTRL_NO_DATA;
    case TAV_REFUSED:
      return ZRCTRL_REFUSED;
    case TAV_BEING_SAVED:
      return ZRCTRL_BEING_SAVED;
    default:
      return ZRCTRL_FAILED;
  }
}

// Returns the manager's error text without its last line, which says where in the code the error occurred.
// That doesn't help users.
std::string GetManagerErrorText() {
  std::string text = Tav_GetErrorA();
  if (const size_t last = text.rfind('\n'); last != std::string::npos) {
    // Also removes the line break before the last line: "A\r\nB" becomes "A". If only line breaks
    // precede the last line, npos + 1 is 0 and the text becomes empty. A text of one line is kept
    // whole.
    text.erase(text.find_last_not_of("\r\n", last) + 1);
  }
  return text;
}

}  // namespace

std::string Ctl_Text(uint32_t messageId, Inserts inserts) {
  return common::FormatPrintf(uikit::FastString(messageId), inserts);
}

int32_t Ctl_SetError(int32_t code, uint32_t messageId, Inserts inserts) {
  return Ctl_SetErrorText(code, Ctl_Text(messageId, inserts));
}

int32_t Ctl_SetErrorText(int32_t code, std::string_view text) {
  if (code != ZRCTRL_OK) ErrorText() = text;
  return code;
}

int32_t Ctl_SetManagerError(int32_t managerCode) {
  return managerCode == TAV_OK ? ZRCTRL_OK
                               : Ctl_SetErrorText(ToLibraryCode(managerCode), GetManagerErrorText());
}

int32_t Ctl_SetSystemError(std::string_view text) {
  return Ctl_SetErrorText(ZRCTRL_FAILED, text);
}

const std::string& Ctl_ErrorText() {
  return ErrorText();
}

void Fail(int32_t code, uint32_t messageId, Inserts inserts) {
  throw common::CException(code, Ctl_Text(messageId, inserts));
}

void Check(int32_t managerCode) {
  if (managerCode != TAV_OK) throw common::CException(ToLibraryCode(managerCode), GetManagerErrorText());
}

void CheckLibraryCode(int32_t code) {
  // The exception carries a copy of the stored text, so that storing it again in the `catch` block
  // leaves it the same.
  if (code != ZRCTRL_OK) throw common::CException(code, ErrorText());
}

int32_t Ctl_SetCaughtError() noexcept {
  try {
    try {
      // Rethrows the current exception to find out its type. Without a current exception this
      // would end the program.
      throw;
    } catch (const common::CException& failure) {
      return Ctl_SetErrorText(failure.GetCode(), failure.GetText());
    } catch (const std::bad_alloc&) {
      return Ctl_SetError(ZRCTRL_FAILED, msg::kNotEnoughMemory);
    } catch (const std::exception& failure) {
      // Must come after the handler for std::bad_alloc, which is derived from std::exception. The
      // outer `try` is needed because storing a text can itself throw, and an exception that
      // leaves a noexcept function ends the program.
      return Ctl_SetSystemError(failure.what());
    }
  } catch (...) {
    return ZRCTRL_FAILED;  // there isn't even enough memory to store the error text
  }
}

}  // namespace controls
