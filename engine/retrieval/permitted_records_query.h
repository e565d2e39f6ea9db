// Evaluates queries for the infobase model, which is in a lower layer.
#pragma once

#include "engine/model/service_registry.h"

namespace retrieval {

// Returns the service. Programs that contain permitted_records_query.cpp register it automatically when they
// start.
engine::QueryService& GetQueryService();

}  // namespace retrieval
