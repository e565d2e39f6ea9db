// Starts and ends a program that edits documents.
//
//   int main(int count, char** arguments) {
//     return app_framework::RunProgram(kProgram, {arguments + 1, arguments + count}, [](const auto& paths) {
//       CMainFrame frame;
//       frame.show();
//       return frame.OpenCommandLineFiles(paths) ? desk::Loop_Run() : 1;
//     });
//   }
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace app_framework {

struct ProgramDescription {
  const char* name;       // name of the executable file and of the desktop entry
  const char* resources;  // name pattern of its resource modules, such as "Atl%s%s"; see
                          // `app_framework_resources`
  const char* key;        // key of the program's settings, which are stored separately for each user
  const char* extension;  // extension of documents, in lower case and with the dot
  // IDs of three texts in the resources: the program's title; the word with which titles of new documents
  // begin; the file type of documents, such as "Notes (*.note)|*.note|".
  uint32_t titleId, documentNameId, fileTypeId;
  uint32_t iconId;  // ID of the program's icon in the resources
  size_t maxRecentFiles;
};

using Arguments = std::vector<std::string>;  // without the name of the program

// Loads the resources, starts Qt, and calls `run`. Returns the result of `run` as the exit status. If there
// are no resources or no display, prints a message and returns 1. For the arguments "--help" and "--version",
// only prints the answer in the terminal.
int RunProgram(const ProgramDescription& program, const Arguments& arguments,
               const std::function<int(const Arguments&)>& run);
// Returns the locale of the loaded resources.
uint32_t GetProgramLocale();
// Reports an error that prevents the program from starting, both on the error stream and in a message box.
// Returns 1.
int ReportStartFailure(const ProgramDescription& program, const std::string& message,
                       const std::string& caption = {});

}  // namespace app_framework
