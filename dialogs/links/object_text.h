// Reads and replaces the text of an object that several users may edit, such as a named popup or a page
// header.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

// If the object can't be read, sets the current error and returns nullopt.
std::optional<std::string> ReadObjectText(tagTAV* infobase, const tagTAVID& object);

// Replaces the text of an object with `newText`. `oldText` is the text that the object contained before the
// user edited it, and becomes `newText`. If the object contains another text by now, the user is asked
// whether to replace it. Returns false if this fails, or with an empty error if the user answers No.
bool ReplaceObjectText(ZWND owner, const char* title, tagTAV* infobase, const tagTAVID& object,
                       std::string& oldText, const std::string& newText);

}  // namespace dialogs
