// The user's preferences. One that is missing has its value of a first start.
#pragma once

#include <string>

#include "uikit/base/key.h"

namespace production {

constexpr char kProgramKey[] = "Software\\Brixa\\4\\Atelier";

// It has the subkeys "Build", "Settings" and "Layout".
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
  std::string readerFolder;  // empty: beside the program
  std::string projectFolder;
};

// The preferred folder for projects while that exists, else the working folder.
std::string GetProjectFolder();

}  // namespace production
