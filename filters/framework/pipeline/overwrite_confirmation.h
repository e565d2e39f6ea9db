// Protects existing files from being replaced by an output without the user's consent.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/session.h"

namespace framework {

// Asks the user before an output replaces files that somebody else has made or changed, and before it creates
// hidden files. `outputPaths` contains the paths of all output files. `chosenPath` is the one that the user
// has chosen. This file is replaced without asking, and it is the only one that may be a symbolic link. If
// `fileKind` is given, the question names this kind of file, and the answer applies to all such files that
// are replaced during the same run.
//
// Returns 0, TFERR_CANCELLED if the user answers No, or TFERR_FILE with the reason in `tool->reason`.
int32_t ConfirmOverwriting(tagTOOLSESSION* tool, std::vector<std::string> outputPaths,
                           const std::string& chosenPath, const std::string& fileKind = {});

}  // namespace framework
