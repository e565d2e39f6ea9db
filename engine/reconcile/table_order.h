// The same table can be stored differently, depending on whether it was created in a window or imported: its
// formats can have any order, and empty formats can be left out. `NormalizeTables` removes such differences.
#pragma once

#include <vector>

#include "common/bytes.h"

namespace engine {

// Returns the text with the formats of each table and cell at its beginning, and without empty formats. Equal
// tables then have equal bytes. If there is no table, the text remains unchanged.
std::vector<uint8_t> NormalizeTables(common::Bytes text);

}  // namespace engine
