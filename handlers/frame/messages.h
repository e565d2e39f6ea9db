// Error messages, and the error handling for exported functions.
#pragma once

#include <functional>
#include <string>

#include "common/exception.h"

namespace handlers {

// Loads the messages in the user's language, if they aren't loaded yet. Throws if there are no messages.
void LoadTexts();
std::string Text(uint32_t message, std::initializer_list<common::Insert> inserts = {});

// Throws an exception with this message and the error code TAV_FAILED.
[[noreturn]] void Obj_Error(uint32_t message, std::initializer_list<common::Insert> inserts = {});
// Throws an exception with this error code, which a function of the manager has returned, and the manager's
// error message. Does nothing if the code is 0.
void Obj_XvtTavError(int32_t code);

// Runs the body of an exported function. Returns 0, or the error code if `work` throws an exception.
// `ErrorText` then returns the message.
int32_t Guarded(const std::function<void()>& work) noexcept;
const char* ErrorText();

}  // namespace handlers
