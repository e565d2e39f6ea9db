// Queries as links store them.
#pragma once

#include <optional>
#include <string>

#include "manager/tav.h"

namespace reader {

// The query in today's syntax when it can be read as one of version 3.1, else as it is.
std::string ModernizeQuery(tagTAV* infobase, const std::string& query);

}  // namespace reader
