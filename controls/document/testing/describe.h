// Records as readable text, for tests to compare.
#pragma once

#include <string>

#include "controls/document/text/record.h"

namespace document {

// The characters alone: "|" ends a paragraph, ">" is a tab, "/" a line break, "~" a hard space, "@" an object
// and "#" a generated field. A table stands in brackets, with ";" between cells.
std::string DescribeText(const Record& record);
// Everything that is stored, a line for each paragraph and cell. Of formats it gives mask and checksum.
std::string DescribeRecord(const Record& record);
// A letter for each place, by the number of its cell, and "/" between rows.
std::string DescribeGrid(const Table& table);

}  // namespace document
