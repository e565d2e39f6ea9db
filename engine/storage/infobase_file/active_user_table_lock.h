// The user table of a page file (`active_user_table.h`), combined with a lock on the page that contains it.
// While this object exists, no other program can read or change the table.
#pragma once

#include <array>

#include "engine/storage/infobase_file/active_user_table.h"
#include "engine/storage/infobase_file/page_file_view.h"

namespace storage {

struct UserTablePage {
  std::array<uint8_t, kPageSize> bytes{};
};

// The file contains only one copy of the page with the user table, so a damaged page can't be repaired
// completely. If it was damaged by a power loss, `Read` keeps the users that are in it, but clears the queue
// of users who are waiting to save. Their programs add them to the queue again.
class ActiveUserTableLock : private UserTablePage, public ActiveUserTable {
 public:
  explicit ActiveUserTableLock(CPageFileView& view);
  void Read();  // reads the table again
  void Write();

 private:
  CPageFileView& view_;
  CAFileLock lock_;
};

}  // namespace storage
