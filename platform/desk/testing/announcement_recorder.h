// Records the messages that the program asks screen readers to announce with `Access_Announce`.
#pragma once

#include <utility>

#include "platform/desk/screen_reader_announcements.h"

namespace desk::test {

class AnnouncementRecorder {
 public:
  AnnouncementRecorder() { Access_RecordAnnouncements(&announcements_); }
  ~AnnouncementRecorder() { Access_RecordAnnouncements(nullptr); }

  // Returns all announcements since the last call.
  std::vector<std::string> TakeAnnouncements() { return std::exchange(announcements_, {}); }

 private:
  std::vector<std::string> announcements_;
};

}  // namespace desk::test
