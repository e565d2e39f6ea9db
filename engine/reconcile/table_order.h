// Windows and imports store the same table differently: with its formats in another order, and with or
// without empty ones.
#pragma once

#include <vector>

#include "common/bytes.h"

namespace engine {

// Returns the text with the formats of each table and cell at its start, and without empty ones, so that
// equal tables have equal bytes. A text without a table stays as it is.
std::vector<uint8_t> NormalizeTables(common::Bytes text);

}  // namespace engine
