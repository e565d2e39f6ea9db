// What users are told when an infobase can't be opened, saved or changed: the file without its folder, and
// what to do.
#pragma once

#include <string>

#include "reader/view/view.h"

namespace reader {

// Both set the current error, from the manager's text where that knows best, and answer false.
bool SetOpenError(const std::string& locator, int32_t result, const std::string& reason);
bool SetSaveError(const std::string& locator, const std::string& reason);

// To be added to the news that an infobase is read-only: how its user can write notes all the same. Empty
// when he can't; `view` may be null.
std::string GetShadowAdvice(const tagTAVVIEW* view);

}  // namespace reader
