// Converts queries from links that were created with version 3.1.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"

namespace reader {

// Converts a version 3.1 query to the current syntax. Returns the query unchanged if it can't be parsed as a
// version 3.1 query.
std::string ConvertVersion31Query(tagTAV* infobase, const std::string& query);

}  // namespace reader
