// A log of what index updates do, which helps to find errors.
#pragma once

#include <memory>
#include <string_view>

#include "platform/file.h"

namespace engine {

class CIndexLogFile {
 public:
  // If the setting "IndexLog" exists, creates a new log file for one index update. The file is in the same
  // folder as the update's temporary files. Returns null if the setting doesn't exist.
  static std::unique_ptr<CIndexLogFile> Open();

  void Write(std::string_view text);

 private:
  platform::CFile file_;
  uint64_t size_ = 0;
};

}  // namespace engine
