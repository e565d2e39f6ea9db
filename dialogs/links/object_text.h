// An object that holds one text, such as a named popup or a header, and that several users may edit.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

// None when it can't be read; that has set the current error.
std::optional<std::string> ReadObjectText(tagTAV* infobase, const tagTAVID& object);

// Stores a text in the place of `former`, which then is what the object holds. When it has got another one
// meanwhile, the user is asked. Answers false after a failure, or with an empty error text after a No.
bool ReplaceObjectText(ZWND owner, const char* title, tagTAV* infobase, const tagTAVID& object,
                       std::string& oldText, const std::string& newText);

}  // namespace dialogs
