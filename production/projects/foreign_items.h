// What a project starts, reads and writes beyond its own folder: the programs that the transforms of its
// sources are, sources from places where keys and passwords lie, and the files and folders that builds write
// elsewhere. A project may come from anybody, so the user agrees to those that its file brings along before a
// build. What he enters himself needs no question.
#pragma once

#include <string>
#include <vector>

#include "production/projects/project.h"

namespace production {

// As they are shown: "pdftotext %I %O", with the other options that may name a file.
std::vector<std::string> ListCommands(const std::string& options);

// For a project that has just been read.
void MarkForeignItems(tagATPROJECT& project);
// For one that has only got its sources from a file.
void MarkForeignSources(tagATPROJECT& project);
// Those that it still has and the user has not agreed to, each once.
std::vector<std::string> GetForeignCommands(const tagATPROJECT& project);
std::vector<std::string> GetForeignSources(const tagATPROJECT& project);
std::vector<std::string> GetForeignPaths(const tagATPROJECT& project);
void ApproveCommands(tagATPROJECT& project);
void ApproveSources(tagATPROJECT& project);
void ApprovePaths(tagATPROJECT& project);
// All but the foreign ones are not asked about when this file is opened again.
void RememberOwnItems(const tagATPROJECT& project);

}  // namespace production
