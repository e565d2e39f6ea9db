// The user table of a page file (`user_table.h`) with the lock on its page: no other program reads or changes
// the table while this object lives.
#pragma once

#include <array>

#include "engine/storage/pages/page_file_view.h"
#include "engine/storage/pages/user_table.h"

namespace storage {

struct UserTablePage {
  std::array<uint8_t, kPageSize> bytes{};
};

// The page has no second copy. When it fails its check after a power loss, `Read` keeps the users as they
// stand there, and empties the queue of those who wait to save: each of them queues again by himself.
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
