// Finds everything in a project file that could be dangerous, because the file may have been written by
// anyone. The file can start programs that convert its sources, include private files such as keys and
// passwords, and write files outside its own folder. Such items are called foreign until the user has
// confirmed them, which is necessary before a build. Settings that users enter themselves need no
// confirmation.
#pragma once

#include <string>
#include <vector>

#include "infobase_builder/projects/project.h"

namespace infobase_builder {

// Returns the commands in a source's option string as they are shown to the user, such as "pdftotext %I %O".
// Options of a command that may contain a file name are shown with the command.
std::vector<std::string> ListCommands(const std::string& options);

// Marks all items in the project as foreign, except for those that the user has already confirmed. Call this
// after loading a project.
void MarkForeignItems(tagATPROJECT& project);
// Marks only the sources as foreign. Call this after importing a project file of version 3.1.
void MarkForeignSources(tagATPROJECT& project);
// The Get functions return the foreign items that are still in the project and need confirmation, without
// duplicates. The Approve functions mark these items as confirmed.
std::vector<std::string> GetForeignCommands(const tagATPROJECT& project);
std::vector<std::string> GetForeignSources(const tagATPROJECT& project);
std::vector<std::string> GetForeignPaths(const tagATPROJECT& project);
void ApproveCommands(tagATPROJECT& project);
void ApproveSources(tagATPROJECT& project);
void ApprovePaths(tagATPROJECT& project);
// Stores that the user's own items don't need confirmation when this file is opened again. Foreign items
// still need it.
void RememberOwnItems(const tagATPROJECT& project);

}  // namespace infobase_builder
