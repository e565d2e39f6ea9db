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

// Replaces an object's text with `newText`. `oldText` must be the text that the object contained before the
// user edited it, and is set to `newText`. If the object contains a different text by now, asks the user
// whether to replace it. Returns false if an error occurs or the user answers No. In the latter case, the
// current error is empty.
bool ReplaceObjectText(ZWND owner, const char* title, tagTAV* infobase, const tagTAVID& object,
                       std::string& oldText, const std::string& newText);

}  // namespace dialogs
