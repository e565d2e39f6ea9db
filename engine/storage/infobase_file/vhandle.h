// The address of a stored record.
#pragma once

#include <cstdint>

namespace storage {

// Identifies the first block of a record by its page and its slot in this page. Page 0 is the file header and
// never contains a record.
struct VHANDLE {
  uint32_t page = 0;
  uint16_t slot = 0;

  bool IsNull() const { return page == 0 && slot == 0; }
  friend bool operator==(const VHANDLE&, const VHANDLE&) = default;
};

}  // namespace storage
