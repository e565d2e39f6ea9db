// Writes an infobase anew, so that it becomes small and quick again.
#pragma once

#include "engine/model/services.h"

namespace engine {

MaintenanceService& GetMaintenanceService();

}  // namespace engine
