// Copies names to the buffers that clients provide.
#pragma once

#include <string>

#include "common/exception.h"
#include "engine/srv_records.h"

namespace manager {

// The buffer must have TAV_NAME_SIZE bytes, which is enough for every name.
inline void CopyName(const std::string& name, char* buffer) {
  common::CopyErrorText(name, buffer, TAV_NAME_SIZE);
}

}  // namespace manager
