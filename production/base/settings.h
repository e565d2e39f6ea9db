// The user's preferences. One that is missing has its value of a first start.
#pragma once

#include <string>

#include "uikit/base/key.h"

namespace production {

constexpr char kProgramKey[] = "Software\\Brixa\\4\\Atelier";

// It has the subkeys "Build", "Settings" and "Layout".
uikit::Key ProgramKey();

struct Preferences {
  static Preferences Read();
  void Write(const uikit::KeyBatch& batch) const;

  bool show_welcome = true;
  bool show_messages = true;
  bool ask_to_overwrite = true;
  bool show_source_path = false;
  bool show_completion = true;
  bool browse_in_project = false;
  std::string reader_folder;  // empty: beside the program
  std::string project_folder;
};

// The preferred folder for projects while that exists, else the working folder.
std::string GetProjectFolder();

}  // namespace production
