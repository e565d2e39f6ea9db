// What the desktop knows of a kind of file.
#pragma once

#include <string>

namespace dialogs {

struct FileType {
  std::string name;        // "application/pdf"
  std::string extensions;  // ".JPG .JPEG"
  std::string icon;        // its name in the icon theme
};

// By the file's name alone.
FileType GetFileType(const std::string& path);
// The name of the desktop entry that opens the type, without ".desktop"; empty when there is none.
std::string GetDefaultProgram(const FileType& type);

}  // namespace dialogs
