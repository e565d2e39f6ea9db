// A file of text that knows whether it would be taken for UTF-8.
#pragma once

#include "filters/kit/files.h"

namespace flat {

class Output : public flt::OutputFile {
 public:
  using OutputFile::OutputFile;

  int32_t Open(const std::string& path, const std::string& shownPath);
  Output& operator<<(std::string_view text) {
    if (!hasOtherBytes_) Look(text);
    Write(text);
    return *this;
  }
  Output& operator<<(char character) { return *this << std::string_view(&character, 1); }

  // Whether all letters beyond ASCII, of which there are some, are well-formed UTF-8.
  bool PassesForUtf8() const { return hasUtf8_ && !hasOtherBytes_ && undecided_.empty(); }

 private:
  void Look(std::string_view text);

  bool hasUtf8_ = false, hasOtherBytes_ = false;
  std::string undecided_;  // a character that may go on
};

}  // namespace flat
