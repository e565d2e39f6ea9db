// What screen readers are told beyond the focus, the caret and the text.
#pragma once

#include <utility>

#include "platform/desk/announcements.h"

namespace desk::test {

class AnnouncementRecorder {
 public:
  AnnouncementRecorder() { Access_RecordAnnouncements(&announcements_); }
  ~AnnouncementRecorder() { Access_RecordAnnouncements(nullptr); }

  // Since the last call.
  std::vector<std::string> TakeAnnouncements() { return std::exchange(announcements_, {}); }

 private:
  std::vector<std::string> announcements_;
};

}  // namespace desk::test
