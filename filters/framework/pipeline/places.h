// Whether a run may put its files where it wants to.
#pragma once

#include <string>
#include <vector>

#include "filters/kit/session.h"

namespace framework {

// Asks the user about what somebody else has made, but not about the file that he has chosen; only that may
// be a link. 0, TFERR_CANCELLED when he says No, or TFERR_FILE with the reason noted.
int32_t CheckPlaces(tagTOOLSESSION* tool, std::vector<std::string> places, const std::string& chosen);

}  // namespace framework
