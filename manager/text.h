// Names on their way to a client.
#pragma once

#include <string>

#include "common/exception.h"
#include "engine/srv_records.h"

namespace manager {

// Into a buffer of TAV_NAME_SIZE bytes, which holds every name.
inline void CopyName(const std::string& name, char* buffer) {
  common::CopyErrorText(name, buffer, TAV_NAME_SIZE);
}

}  // namespace manager
