// The current error message of a program or library. A function that fails sets the message and returns
// false. The function that handles the user's command shows the message.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "common/message.h"
#include "platform/desk/types.h"

namespace uikit {

using Inserts = std::initializer_list<common::Insert>;

// Returns a text from `g_hinstResource`, with "%s" and "%d" replaced by the inserts.
std::string FormatResourceString(uint32_t textId, Inserts inserts = {});

// Sets the current error to a text from `g_hinstResource`, and returns true.
bool Brevio_Error(uint32_t textId, Inserts inserts = {});
// Like `Brevio_Error`, but returns false. For statements such as `return
// Brevio_Fail(msg::kCannotOpenInfobase, {name});`.
bool Brevio_Fail(uint32_t textId, Inserts inserts = {});
// Sets the current error to any text; "%" has no special meaning in it. If `isFault` is false, the message
// isn't really an error (for example, if a query has found nothing) and is shown without an error icon.
void Brevio_SetError(std::string_view text, bool isFault = true);
bool Brevio_IsCurrentErrorFault();
bool Brevio_XvtWindowsError();  // sets the current error to the system's message for `errno`
// Set the current error to the last error message from the manager or from the controls library, and return
// `code`.
int32_t Brevio_XvtTavError(int32_t code);
int32_t Brevio_XvtBrixaCtlError(int32_t code);
// Return true if `code` is 0, which means success. Otherwise, set the current error to the message from the
// manager or from the controls library, and return false.
inline bool CheckManagerResult(int32_t code) {
  return code == 0 || Brevio_XvtTavError(code) == 0;
}
inline bool CheckControlResult(int32_t code) {
  return code == 0 || Brevio_XvtBrixaCtlError(code) == 0;
}

const char* Brevio_GetError();
// Shows the current error in a message box with the program's title, and returns the button that was clicked.
// `style` is described in platform/desk/common_dialogs.h. It is used only for real errors; other messages get
// an information icon.
int Brevio_ErrorMessageBox(ZWND owner, uint32_t style = 0x10);

// The caption of these message boxes, which is "Brixa Brevio" by default.
const std::string& Brevio_GetTitle();
void Brevio_SetTitle(std::string_view title);

}  // namespace uikit
