// Counts the pages of scanned documents, because only the first page of a TIFF file can be displayed.
#pragma once

#include <cstddef>
#include <string>

namespace dialogs {

// Returns 0 if this isn't a TIFF file or if it can't be read. Reduced copies of a page aren't counted.
size_t CountTiffPages(const std::string& path);

}  // namespace dialogs
