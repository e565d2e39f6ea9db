// What screen readers are told beyond the focus, the caret and the text.
#pragma once

#include <utility>

#include "platform/desk/notices.h"

namespace desk::test {

class Notices {
 public:
  Notices() { Access_Record(&heard_); }
  ~Notices() { Access_Record(nullptr); }

  // Since the last call.
  std::vector<std::string> Take() { return std::exchange(heard_, {}); }

 private:
  std::vector<std::string> heard_;
};

}  // namespace desk::test
