// Evaluates queries for the infobase model, which is in a lower layer.
#pragma once

#include "engine/model/services.h"

namespace retrieval {

// Every program that contains this file registers the service automatically.
engine::QueryService& GetQueryService();

}  // namespace retrieval
