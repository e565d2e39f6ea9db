// Names and IDs as clients give them and get them back.
#pragma once

#include <cstring>
#include <string>
#include <string_view>

#include "common/exception.h"
#include "engine/srv_records.h"
#include "language/enu/strings.h"

namespace engine {

// More characters do not count, whatever the name is for.
constexpr std::string_view TruncateName(std::string_view name) {
  return name.substr(0, TAV_NAME_SIZE - 1);
}

// Throws msg::kInvalidData when there is none.
inline std::string_view RequireName(const char* name) {
  if (!name) common::CException::Throw(TAV_FAILED, msg::kInvalidData);
  return {name, strnlen(name, TAV_NAME_SIZE - 1)};
}

inline const tagTAVID& RequireId(const tagTAVID* id) {
  if (!id) common::CException::Throw(TAV_FAILED, msg::kInvalidData);
  return *id;
}

// Into a buffer of TAV_NAME_SIZE bytes, or nowhere.
inline void CopyName(std::string_view name, char* buffer) {
  if (!buffer) return;
  buffer[name.copy(buffer, TAV_NAME_SIZE - 1)] = 0;
}

}  // namespace engine
