// Finds files whose paths were written on another operating system.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// Returns the existing file or folder that `foreignPath` refers to, or an empty string if there is none. The
// path may contain backslashes, Windows-1252 characters and names in a different case. Each part of the path
// is first compared byte by byte, then converted to UTF-8, and finally compared without regard to case. A
// relative path starts at `folder`, or at the working folder if `folder` is empty. `foreignPath` can also be
// the URL of a file on this computer ("file:///..."). Windows drives and servers are not supported.
std::string FindForeignPath(const std::string& folder, std::string_view foreignPath);

// Finds a file in a folder tree that was moved or copied as a whole, for example to a computer on which the
// home folder has a different name. `folder` is a folder in this tree. If it is now "/home/new/books/2027"
// and the old path of the file was "/home/old/books/2026/law.tav", the result is
// "/home/new/books/2026/law.tav", because both paths contain "books". Between this common folder and the
// file, there must be at least `minFolders` other folders. Returns an empty string if there is no such file.
std::string FindInMovedTree(const std::string& folder, std::string_view oldPath, size_t minFolders);

// Decodes the percent-encoded characters in a URL, such as "%20" for a blank. Keeps any "%" that isn't
// followed by two hexadecimal digits, and also "%00", because no path can contain a zero byte.
std::string DecodePercents(std::string_view text);

// Returns whether an existing file is hidden or in a hidden folder, unless the document is in the same hidden
// folder. Links are followed. Hidden files may contain keys and passwords. If a document could refer to such
// a file, importing the document would copy them. Files managed by git-annex are not considered hidden.
bool IsFileHiddenFromDocument(const std::string& document, const std::string& file);

}  // namespace platform
