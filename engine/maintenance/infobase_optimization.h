// Writes an optimized copy of an infobase, which is smaller and faster.
#pragma once

#include "engine/model/service_registry.h"

namespace engine {

MaintenanceService& GetMaintenanceService();

}  // namespace engine
