// Evaluates queries for the infobase model, which is in a lower layer.
#pragma once

#include "engine/model/services.h"

namespace retrieval {

// Returns the service, which every program that contains this file registers automatically.
engine::QueryService& GetQueryService();

}  // namespace retrieval
