// The current error text of a program or library. The code that fails sets it and answers false; the code at
// the top shows it.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "common/message.h"
#include "platform/desk/types.h"

namespace uikit {

using Inserts = std::initializer_list<common::Insert>;

// A numbered text of `g_hinstResource`, with its "%s" and "%d" filled.
std::string FormatString(uint32_t textId, Inserts inserts = {});

// Sets it to such a text, and answers true.
bool Brevio_Error(uint32_t textId, Inserts inserts = {});
// The same for `return Brevio_Fail(msg::kCannotOpenInfobase, {name});`: it answers false.
bool Brevio_Fail(uint32_t textId, Inserts inserts = {});
// Sets it to a text from elsewhere, which is never read as a format. What is no fault, such as a query
// without hits, is shown without a stop sign.
void Brevio_SetError(std::string_view text, bool isFault = true);
bool Brevio_IsFault();
bool Brevio_XvtWindowsError();  // the system's text for `errno`
// These take over the last error of the manager and of the controls library, and answer `code`.
int32_t Brevio_XvtTavError(int32_t code);
int32_t Brevio_XvtBrixaCtlError(int32_t code);
// Whether such a call has answered 0; else its error is taken over.
inline bool CheckManagerResult(int32_t code) {
  return code == 0 || Brevio_XvtTavError(code) == 0;
}
inline bool CheckControlResult(int32_t code) {
  return code == 0 || Brevio_XvtBrixaCtlError(code) == 0;
}

const char* Brevio_GetError();
// With a style of platform/desk/common_dialogs.h for a fault, under the program's title; answers the button.
int Brevio_ErrorMessageBox(ZWND owner, uint32_t style = 0x10);

// The caption of such boxes: "Brixa Brevio" until another is set.
const std::string& Brevio_GetTitle();
void Brevio_SetTitle(std::string_view title);

}  // namespace uikit
