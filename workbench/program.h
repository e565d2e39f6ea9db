// The start and the end of a program that keeps documents, its texts and its help.
//
//   int main(int count, char** arguments) {
//     return workbench::RunProgram(kProgram, {arguments + 1, arguments + count}, [](const auto& paths) {
//       CMainFrame frame;
//       frame.show();
//       return frame.OpenArguments(paths) ? desk::Loop_Run() : 1;
//     });
//   }
#pragma once

#include <QString>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "common/message.h"

namespace workbench {

struct Program {
  const char* name;       // of its file and its desktop entry
  const char* resources;  // the pattern of its resource modules, "Atl%s%s"; see `workbench_resources`
  const char* key;        // of its settings, in the user's root
  const char* extension;  // of its documents, in lower case and with the dot
  // Texts: what users call it; the stem of new documents' titles; their type, "Notes (*.note)|*.note|".
  uint32_t titleId, documentNameId, fileTypeId;
  uint32_t iconId;  // a picture
  size_t maxRecentFiles;
};

using Arguments = std::vector<std::string>;  // without the program's name

// Loads the resources, starts the toolkit and answers what `run` does, as the exit status. Without resources
// or a display it says so and the status is 1. "--help" and "--version" are answered in the terminal instead.
int RunProgram(const Program& program, const Arguments& arguments,
               const std::function<int(const Arguments&)>& run);
// The locale of the resources that it has loaded.
uint32_t GetProgramLocale();
// For a start that fails: tells the error stream and the user, and answers 1.
int FailStart(const Program& program, const std::string& message, const std::string& caption = {});

// A text of the program's resources; with inserts it is a format for `common::FormatPrintf`.
QString Text(uint32_t textId);
QString Text(uint32_t textId, std::initializer_list<common::Insert> inserts);

// Shows the topic whose query is this text, or says why it can't.
void ShowHelp(uint32_t topic);

}  // namespace workbench
