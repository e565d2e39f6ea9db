// The engine as a process has it running, between Srv_Initialize and Srv_Terminate.
#pragma once

#include "engine/model/log_driver.h"

namespace engine {

constexpr uint32_t kServerVersion = 1024;

// Empty while the engine is not started.
LogDrivers GetLogDrivers();
uint32_t GetStartLocale();  // as it was given to Srv_Initialize

}  // namespace engine
