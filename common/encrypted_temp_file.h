// A temporary file that doesn't appear in any folder, and whose content nobody else can read. The content
// can't be recovered from the disk later either, because it is encrypted with a random key that exists only
// until the process exits.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/file.h"

namespace common {

// As with platform::CFile, no function throws an exception. After a failure, `SystemError` returns the
// operating system's error number.
class EncryptedTempFile {
 public:
  int Create(const std::string& pattern, uint32_t flags = 0);  // returns 0 or a platform::FileError
  void Close();
  bool IsOpen() const { return file_.IsOpen(); }
  const std::string& GetPath() const { return file_.GetPath(); }
  int SystemError() const { return file_.SystemError(); }

  uint64_t GetSize() const { return size_; }
  bool SetSize(uint64_t size);  // fills new space with zeros
  // Returns the number of bytes read, or 0 on failure. Returns fewer bytes than requested only at the end of
  // the file. Several threads may read at the same time.
  size_t ReadAt(uint64_t offset, void* buffer, size_t count);
  bool WriteAt(uint64_t offset, const void* bytes, size_t count);

 private:
  bool ReadUnits(uint64_t firstUnit, uint8_t* units, size_t byteCount);
  bool WriteUnits(uint64_t firstUnit, const uint8_t* units, size_t byteCount);
  bool ChangeUnit(uint64_t offset, const void* bytes, size_t count);

  platform::CFile file_;
  uint64_t size_ = 0;
  uint64_t number_ = 0;  // different for each file, so that the same data is encrypted differently in each of
                         // them
};

}  // namespace common
