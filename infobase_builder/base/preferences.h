// The user's preferences. Preferences that were never stored have their default values.
#pragma once

#include <string>

#include "uikit/base/key.h"

namespace infobase_builder {

constexpr char kProgramKey[] = "Software\\Brixa\\4\\Atelier";

// Returns the program's key in the settings. It has the subkeys "Build", "Settings" and "Layout".
uikit::Key GetProgramKey();

struct Preferences {
  static Preferences Read();
  void Write(const uikit::KeyBatch& batch) const;

  bool showWelcome = true;
  bool showMessages = true;
  bool askToOverwrite = true;
  bool showSourcePath = false;
  bool showCompletion = true;
  bool browseInProject = false;
  std::string readerFolder;  // empty if the reader is in the same folder as this program
  std::string projectFolder;
};

// Returns the preferred folder for projects, or the working folder if the preferred one doesn't exist.
std::string GetProjectFolder();

}  // namespace infobase_builder
