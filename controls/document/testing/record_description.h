// Describes records as readable text, so that tests can compare them.
#pragma once

#include <string>

#include "controls/document/text/formatted_record_text.h"

namespace document {

// Returns only the characters of the record: "|" ends a paragraph, ">" is a tab, "/" a line break, "~" a hard
// space, "@" an object, and "#" a generated field. Tables are in square brackets, with ";" between cells.
std::string DescribeText(const Record& record);
// Returns everything that is stored in the record, with a line for each paragraph and cell. Formats are
// described by their mask and a checksum.
std::string DescribeRecord(const Record& record);
// Describes which cell covers each position of the table's grid. Each cell has a letter, and "/" separates
// rows.
std::string DescribeGrid(const Table& table);

}  // namespace document
