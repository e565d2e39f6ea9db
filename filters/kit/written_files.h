#pragma once

#include <string>
#include <vector>

#include "filters/kit/session.h"

namespace flt {

// Those that the last output of the session has put into their places.
inline std::vector<std::string>& WrittenFiles(tagTOOLSESSION* tool) {
  return tool->Kept<std::vector<std::string>>("WrittenFiles");
}

}  // namespace flt
