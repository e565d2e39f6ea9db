// Information from the desktop about file types.
#pragma once

#include <string>

namespace dialogs {

struct FileType {
  std::string name;        // MIME type, such as "application/pdf"
  std::string extensions;  // such as ".JPG .JPEG"
  std::string icon;        // name in the icon theme
};

// Determines the type only from the file name, without reading the file.
FileType GetFileType(const std::string& path);
// Returns the program that opens files of this type by default, as the name of its desktop entry without
// ".desktop". Returns an empty string if there is none.
std::string GetDefaultProgram(const FileType& type);

}  // namespace dialogs
