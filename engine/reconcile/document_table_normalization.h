// The same table can be stored differently, depending on whether it was created in a window or imported: its
// formats can have any order, and empty formats can be left out. `NormalizeTables` removes such differences.
#pragma once

#include <vector>

#include "common/byte_reader_and_writer.h"

namespace engine {

// Returns the text without empty table and cell formats. All other formats of a table or cell are moved to
// the beginning of this table or cell. Equal tables then have equal bytes. If there is no table, the text
// remains unchanged.
std::vector<uint8_t> NormalizeTables(common::Bytes text);

}  // namespace engine
