// Asks which versions a record is to hold that both the shadow and its master have changed.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/desk/types.h"

namespace reader {

// The options are TAVRECONCILE_WITH_. None when cancelled.
std::optional<uint32_t> GetReconcileOptions(ZWND owner, uint32_t options);

}  // namespace reader
