// Error messages, and the error handling for exported functions.
#pragma once

#include <functional>
#include <string>

#include "common/exception.h"

namespace handlers {

// Loads the messages in the user's language, if they haven't been loaded yet. Throws if there are no
// messages.
void LoadTexts();
std::string Text(uint32_t message, std::initializer_list<common::Insert> inserts = {});

// Throws an exception with this message and the error code TAV_FAILED.
[[noreturn]] void Obj_Error(uint32_t message, std::initializer_list<common::Insert> inserts = {});
// `code` is the result of a Tav_ function of the infobase manager. If it isn't 0, throws an exception with
// this code and the manager's error message.
void Obj_XvtTavError(int32_t code);

// Runs the body of an exported function. Returns 0, or the error code if `work` throws an exception.
// `ErrorText` then returns the message.
int32_t Guarded(const std::function<void()>& work) noexcept;
const char* ErrorText();

}  // namespace handlers
