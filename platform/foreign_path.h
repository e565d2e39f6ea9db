// Paths that were written on another system.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// The existing file or folder that a path means, which may have backslashes, another case and Windows-1252
// letters. It is tried as its bytes stand, then as UTF-8, then step by step without case. A relative one
// starts at `folder` (empty: the working folder). The address of a file on this machine ("file:///...") is
// taken too. Drives and servers do not exist here. Empty when nothing is found.
std::string FindForeignPath(const std::string& folder, std::string_view path);

// Whether an existing file is hidden, or lies in a hidden folder, that does not hold the document too. Links
// are followed. Keys and passwords lie there, and a document that names them would carry them off. What
// git-annex keeps is not hidden.
bool IsHiddenFrom(const std::string& document, const std::string& file);

}  // namespace platform
