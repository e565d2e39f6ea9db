// Error messages for infobases that can't be opened, saved or changed. They name the file without its folder,
// and tell the user what to do.
#pragma once

#include <string>

#include "reader/view/view.h"

namespace reader {

// Both functions set the current error and return false. `reason` is the manager's message, which is used if
// there is no better explanation.
bool SetOpenError(const std::string& locator, int32_t result, const std::string& reason);
bool SetSaveError(const std::string& locator, const std::string& reason);

// If the reason is that this infobase is incomplete, sets the current error and returns true. If the master
// of a shadow is incomplete, returns false, because only the manager's message names the master.
bool SetIncompleteError(const std::string& locator, const std::string& reason);

// Returns a sentence that explains how to write notes in a read-only infobase by creating a shadow. Messages
// that the infobase is read-only end with this sentence. Returns an empty string if the user doesn't need a
// shadow or can't create one. `view` may be null.
std::string GetShadowAdvice(const tagTAVVIEW* view);

}  // namespace reader
