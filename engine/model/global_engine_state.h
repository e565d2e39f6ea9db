// The state of the engine between the calls to Srv_Initialize and Srv_Terminate.
#pragma once

#include "engine/model/access_log_plugins.h"

namespace engine {

constexpr uint32_t kServerVersion = 1024;

// Returns an empty list if the engine isn't started.
LogDrivers GetLogDrivers();
uint32_t GetStartLocale();  // the value that was passed to Srv_Initialize

}  // namespace engine
