// A text file that is being written. It also checks whether readers could mistake its encoding for UTF-8.
#pragma once

#include "filters/kit/file_and_path_utilities.h"
#include "platform/damaged_utf8_reader.h"

namespace flat {

class TextOutputFile : public flt::OutputFile {
 public:
  using OutputFile::OutputFile;

  int32_t Open(const std::string& path, const std::string& shownPath) {
    guess_ = {};
    return OutputFile::Open(path, shownPath);
  }
  TextOutputFile& operator<<(std::string_view text) {
    guess_.Add(text);
    Write(text);
    return *this;
  }
  TextOutputFile& operator<<(char character) { return *this << std::string_view(&character, 1); }

  // Reports whether a reader could mistake the encoding of this file for UTF-8, although it is Windows-1252.
  bool LooksLikeUtf8() const { return guess_.HasMultibyteCharacters() && guess_.IsUtf8(); }

 private:
  platform::Utf8Detector guess_;
};

}  // namespace flat
