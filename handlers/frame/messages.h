// Failures and their texts, and the frame of a handler's exported functions.
#pragma once

#include <functional>
#include <string>

#include "common/exception.h"

namespace handlers {

// Loads the texts of the user's language, unless that is done. Throws when there are none.
void LoadTexts();
std::string Text(uint32_t message, std::initializer_list<common::Insert> inserts = {});

// Throws a failure with the code 1.
[[noreturn]] void Obj_Error(uint32_t message, std::initializer_list<common::Insert> inserts = {});
// Throws the manager's code and text, unless the code is 0.
void Obj_XvtTavError(int32_t code);

// Runs an exported function's work: 0, or the code of what it threw, whose text `ErrorText` then has.
int32_t Guarded(const std::function<void()>& work) noexcept;
const char* ErrorText();

}  // namespace handlers
