// A nameless temporary file that nobody else can read, also not from the disk once it is gone: it is
// encrypted with a random key that ends with the process.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/file.h"

namespace common {

// Like platform::CFile: nothing throws, and `SystemError` says why something failed.
class EncryptedTempFile {
 public:
  int Create(const std::string& pattern, uint32_t flags = 0);  // 0 or an error
  void Close();
  bool IsOpen() const { return file_.IsOpen(); }
  const std::string& GetPath() const { return file_.GetPath(); }
  int SystemError() const { return file_.SystemError(); }

  uint64_t GetSize() const { return size_; }
  bool SetSize(uint64_t size);  // what grows is zero
  // The bytes read, fewer only at the end; 0 on failure. Several threads may read at once.
  size_t ReadAt(uint64_t offset, void* buffer, size_t count);
  bool WriteAt(uint64_t offset, const void* bytes, size_t count);

 private:
  bool ReadUnits(uint64_t first, uint8_t* units, size_t bytes);
  bool WriteUnits(uint64_t first, const uint8_t* units, size_t bytes);
  bool ChangeUnit(uint64_t offset, const void* bytes, size_t count);

  platform::CFile file_;
  uint64_t size_ = 0;
  uint64_t number_ = 0;  // of this file in the process
};

}  // namespace common
