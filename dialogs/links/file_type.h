// Information from the desktop about file types.
#pragma once

#include <string>

namespace dialogs {

struct FileType {
  std::string name;        // "application/pdf"
  std::string extensions;  // ".JPG .JPEG"
  std::string icon;        // name in the icon theme
};

// Determines the type from the name of the file only.
FileType GetFileType(const std::string& path);
// Returns the name of the desktop entry, without ".desktop", of the program that opens files of this type.
// Returns an empty string if there is none.
std::string GetDefaultProgram(const FileType& type);

}  // namespace dialogs
