// The user table of a page file, kept to oneself as long as this lives.
#pragma once

#include <array>

#include "engine/storage/pages/page_file_view.h"
#include "engine/storage/pages/user_table.h"

namespace storage {

struct UserTablePage {
  std::array<uint8_t, kPageSize> bytes{};
};

// Page 1 has no second copy. When a power loss tore it, its users are kept as they stand and the queue begins
// anew.
class LockedUsers : private UserTablePage, public UserTable {
 public:
  explicit LockedUsers(CPageFileView& view);
  void Read();  // again
  void Write();

 private:
  CPageFileView& view_;
  CAFileLock lock_;
};

}  // namespace storage
