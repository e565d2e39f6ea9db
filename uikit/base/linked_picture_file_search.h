// Finds picture files that an infobase refers to instead of containing them.
#pragma once

#include <string>

#include "manager/tav.h"

namespace uikit {

// Returns `path` if this file exists. Otherwise, the infobase was moved or comes from another computer, and
// this function looks for the file in the folder of the infobase and its subfolders that are part of `path`.
// If the file isn't there either, returns `path`.
std::string FindLinkedFile(tagTAV* infobase, const std::string& path);

}  // namespace uikit
