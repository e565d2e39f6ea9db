// A record of what index updates do, for whoever looks for a fault.
#pragma once

#include <memory>
#include <string_view>

#include "platform/file.h"

namespace engine {

class CIndexLogFile {
 public:
  // Each update writes a file of its own beside its work files, when the setting "IndexLog" is there. Null
  // otherwise.
  static std::unique_ptr<CIndexLogFile> Open();

  void Write(std::string_view text);

 private:
  platform::CFile file_;
  uint64_t size_ = 0;
};

}  // namespace engine
