// Protects existing files from being replaced by an output without the user's consent.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/session.h"

namespace framework {

// Asks the user before the files in `outputPaths` replace files that somebody else has made or changed, and
// before hidden files are created. `chosenPath` is the output file that the user has chosen. It needs no
// question, and it is the only one that may be a link. If `fileKind` is given, the question names it, and one
// answer applies to all files of this kind that the run replaces.
//
// Returns 0, TFERR_CANCELLED if the user answers No, or TFERR_FILE with the reason in `tool->reason`.
int32_t ConfirmOverwriting(tagTOOLSESSION* tool, std::vector<std::string> outputPaths,
                           const std::string& chosenPath, const std::string& fileKind = {});

}  // namespace framework
