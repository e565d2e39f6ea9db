// LibreOffice as the program that turns a document into Rich Text. It runs with a profile of its own, in
// which it starts no macro and fetches nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/temp_folder.h"

namespace word::converter {

class Office {
 public:
  enum Result : int32_t {
    kDone = 0,
    kMissing = -1,
    kNoFolder = -2,
    kNotOpened = -3,
    kNotSaved = -4,
    kTimedOut = -5
  };

  // `rtf` becomes a file that lasts until the next call. The time-out is in milliseconds, 0 for none.
  // `whileWaiting` may throw, which ends the program too.
  Result ConvertToRtf(const std::string& document, uint32_t timeOut, const std::function<void()>& onWait,
                      std::string* rtfPath);

 private:
  bool PrepareProfile();

  platform::TempFolder folder_;
};

}  // namespace word::converter
