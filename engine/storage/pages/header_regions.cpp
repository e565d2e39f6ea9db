#include "engine/storage/pages/header_regions.h"

namespace storage {

std::string DescribeFile(std::string_view kind, uint64_t fileId) {
  // The character at index 30 is never a digit: there older and newer formats are told apart.
  std::string line = "An infobase page file; open it with the reader. ";
  line.append(kind).append(" ");
  for (int shift = 60; shift >= 0; shift -= 4) line += "0123456789abcdef"[fileId >> shift & 15];
  line.resize(78, ' ');
  return line;
}

}  // namespace storage
