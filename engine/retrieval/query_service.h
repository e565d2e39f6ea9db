// Evaluates queries for the infobase model, which is in a lower layer.
#pragma once

#include "engine/model/services.h"

namespace retrieval {

// Returns the service. Programs that contain query_service.cpp register it automatically when they start.
engine::QueryService& GetQueryService();

}  // namespace retrieval
