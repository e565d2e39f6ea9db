// Converts documents to Rich Text with LibreOffice. LibreOffice runs with a separate profile, in which macros
// are disabled and nothing is loaded from the internet.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/temp_folder.h"

namespace word::converter {

class LibreOfficeConverter {
 public:
  enum Result : int32_t {
    kDone = 0,
    kMissing = -1,
    kNoFolder = -2,
    kNotOpened = -3,
    kNotSaved = -4,
    kTimedOut = -5
  };

  // Converts the document to an RTF file, and stores the path of this file in `rtfPath`. The file is deleted
  // when this function is called again. `timeOut` is in milliseconds; 0 waits forever. `onWait` is called
  // repeatedly while LibreOffice is running. An exception from `onWait` stops LibreOffice.
  Result ConvertToRtf(const std::string& documentPath, uint32_t timeOut, const std::function<void()>& onWait,
                      std::string* rtfPath);

 private:
  bool PrepareProfile();

  platform::TempFolder folder_;
};

}  // namespace word::converter
