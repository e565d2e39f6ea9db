// Whether a run may put its files where it wants to.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/session.h"

namespace framework {

// Asks the user about what somebody else has made, but not about the file that he has chosen; only that may
// be a link. 0, TFERR_CANCELLED when he says No, or TFERR_FILE with the reason noted. One answer holds for
// all files of a `kind` that the run replaces: the question names it.
int32_t ConfirmOverwriting(tagTOOLSESSION* tool, std::vector<std::string> outputPaths,
                           const std::string& chosenPath, const std::string& fileKind = {});

}  // namespace framework
