// Where a stored record lies.
#pragma once

#include <cstdint>

namespace storage {

// The first block of a record: its page and its slot there. Page 0 is the file's header and never holds one.
struct VHANDLE {
  uint32_t page = 0;
  uint16_t slot = 0;

  bool IsNull() const { return page == 0 && slot == 0; }
  friend bool operator==(const VHANDLE&, const VHANDLE&) = default;
};

}  // namespace storage
