// The queries that the infobase model asks.
#pragma once

#include "engine/model/services.h"

namespace retrieval {

// Registered as soon as this is part of the program.
engine::QueryService& GetQueryService();

}  // namespace retrieval
