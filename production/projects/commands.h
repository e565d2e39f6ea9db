// The programs that the options of sources start: their transforms. A project may come from anybody, so the
// user agrees to those that its file brings along before they run. What he enters himself needs no question.
#pragma once

#include <string>
#include <vector>

#include "production/projects/project.h"

namespace production {

// As they are shown: "pdftotext %I %O", with the other options that may name a file.
std::vector<std::string> ListCommands(const std::string& options);

// For a project that has just been read.
void NoteForeignCommands(tagATPROJECT& project);
// Those that its sources still have and the user has not agreed to, each once.
std::vector<std::string> GetForeignCommands(const tagATPROJECT& project);
void AgreeToCommands(tagATPROJECT& project);
// All but the foreign ones are not asked about when this file is opened again.
void RememberCommands(const tagATPROJECT& project);

}  // namespace production
