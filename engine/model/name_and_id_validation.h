// Functions for names and IDs that clients pass to the engine or receive from it.
#pragma once

#include <cstring>
#include <string>
#include <string_view>

#include "common/exception.h"
#include "engine/srv_records.h"
#include "language/enu/strings.h"

namespace engine {

// Truncates a name to the maximum length, which is the same for all types of items.
constexpr std::string_view TruncateName(std::string_view name) {
  return name.substr(0, TAV_NAME_SIZE - 1);
}

// Throws msg::kInvalidData if `name` is null.
inline std::string_view RequireName(const char* name) {
  if (!name) common::CException::Throw(TAV_FAILED, msg::kInvalidData);
  return {name, strnlen(name, TAV_NAME_SIZE - 1)};
}

inline const tagTAVID& RequireId(const tagTAVID* id) {
  if (!id) common::CException::Throw(TAV_FAILED, msg::kInvalidData);
  return *id;
}

// Copies a name to a buffer of TAV_NAME_SIZE bytes. Does nothing if the buffer is null.
inline void CopyName(std::string_view name, char* buffer) {
  if (!buffer) return;
  buffer[name.copy(buffer, TAV_NAME_SIZE - 1)] = 0;
}

}  // namespace engine
