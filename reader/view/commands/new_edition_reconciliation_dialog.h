// A shadow contains a reader's notes and changes to a master infobase. If a record was changed in both, this
// dialog asks which versions of the record to keep.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/desk/types.h"

namespace reader {

// `options` and the result are combinations of the TAVRECONCILE_WITH_ flags. Returns nullopt if the user
// cancels.
std::optional<uint32_t> GetReconcileOptions(ZWND owner, uint32_t options);

}  // namespace reader
