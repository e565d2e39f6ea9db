// Renames the link targets in a picture with links (hypergraphic). Such pictures are sent to the writer as
// text files, which contain the names of the targets, such as HREF="Jump?Intro" or
// HREF="Object?(FitToWindow=TRUE)Plan".
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace framework {

// Returns the new name of a link target. `type` is the type of the link, such as "Jump" or "Named Popup".
using RenameTarget = std::function<std::string(std::string_view type, const std::string& name)>;

// Calls `rename` for each link that leads to a destination, a popup, a picture or a file in the same
// infobase. Returns the changed text.
std::string RenameAreaTargets(std::string_view areas, const RenameTarget& rename);

// Does the same for a file. Returns false if the file can't be written.
bool RenameAreaTargetsInFile(const std::string& path, const RenameTarget& rename);

}  // namespace framework
