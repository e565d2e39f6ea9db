// Recognizes the types of files that can't be identified by bytes at fixed positions. The data is never
// empty.
#pragma once

#include <string_view>

namespace handlers {

// The beginning of a file. Comparisons with bytes beyond the end are false.
struct Head {
  // Returns -1 if the position is beyond the end.
  int operator[](size_t at) const { return at < bytes.size() ? static_cast<unsigned char>(bytes[at]) : -1; }
  size_t Size() const { return bytes.size(); }
  std::string_view GetTail(size_t offset) const {
    return offset < bytes.size() ? bytes.substr(offset) : std::string_view();
  }
  bool HasTextAt(size_t offset, std::string_view text) const { return GetTail(offset).starts_with(text); }
  bool HasTextInAnyCaseAt(size_t offset, std::string_view text) const;
  bool IsByteOneOf(size_t offset, std::initializer_list<int> values) const;

  std::string_view bytes;
};

bool imsIsCGM(Head head);
bool imsIsDXF(Head head);
bool imsIsHGL(Head head);
bool imsIsIGS(Head head);
bool imsIsPIF(Head head);
bool imsIsXBM(Head head);
bool imsIsXPM(Head head);

}  // namespace handlers
