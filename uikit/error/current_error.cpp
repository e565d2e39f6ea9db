#include "uikit/error/current_error.h"

#include <cerrno>

#include "platform/error_text.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/system_error_text.h"

namespace uikit {
namespace {

std::string& ErrorText() {
  static auto* text = new std::string;
  return *text;
}

bool errorIsFault = true;

std::string& Title() {
  static auto* title = new std::string("Brixa Brevio");
  return *title;
}

}  // namespace

std::string FormatResourceString(uint32_t textId, Inserts inserts) {
  return common::FormatPrintf(FastString(textId), inserts);
}

bool Brevio_Error(uint32_t textId, Inserts inserts) {
  Brevio_SetError(FormatResourceString(textId, inserts));
  return true;
}

bool Brevio_Fail(uint32_t textId, Inserts inserts) {
  return !Brevio_Error(textId, inserts);
}

void Brevio_SetError(std::string_view text, bool isFault) {
  ErrorText() = std::string(text);  // copied first, because `text` may be part of the current message
  errorIsFault = isFault;
}

bool Brevio_IsCurrentErrorFault() {
  return errorIsFault;
}

bool Brevio_XvtWindowsError() {
  Brevio_SetError(GetErrorReason(platform::ErrorFromErrno(errno)));
  return true;
}

const char* Brevio_GetError() {
  return ErrorText().c_str();
}

const std::string& Brevio_GetTitle() {
  return Title();
}

void Brevio_SetTitle(std::string_view title) {
  Title() = title;
}

}  // namespace uikit
