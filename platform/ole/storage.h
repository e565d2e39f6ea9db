// Reads the storages ("folders") and streams ("files") of a compound file piece by piece. The file is opened
// for reading only. `CStorage` and `CStream` objects can be copied. Each copy keeps the file open, and each
// copy of a stream has its own position. Names are Windows-1252 and not case-sensitive.
#pragma once

#include "platform/ole/data_source.h"
#include "platform/ole/storage_tree.h"

namespace ole {

enum Result : int32_t {
  kOk = 0,
  // Returned if the object isn't open, if a position is outside the stream, or if a file can't be read or
  // written.
  kFailed = 1,
  kNotFound = 2,     // there is no such file, storage or stream
  kNotCompound = 3,  // the file exists, but is not a compound file
  kDamaged = 4,
};

class CompoundFileReader;

class CStorage {
 public:
  // Opens the storage with this name in `parent`. Without a parent, opens the compound file with this path.
  // After a failure, the object is closed.
  Result Construct(const std::string& name, const CStorage* parent = nullptr);
  Result ConstructFromSource(SourcePtr source);
  void Close() { *this = {}; }
  bool IsOpen() const { return file_ != nullptr; }

  ClassId GetClassId() const;
  Result OpenStream(std::string_view name, SourcePtr* stream) const;
  // Returns the whole content of the storage, or std::nullopt if any part of it is damaged.
  std::optional<StorageTree> Load() const;
  // Writes the storage to a separate compound file.
  Result DumpToFile(const std::string& path) const;

 private:
  std::shared_ptr<const CompoundFileReader> file_;
  uint32_t entry_ = 0;
};

enum SeekOrigin : uint32_t { kSeekStart = 0, kSeekCurrent = 1, kSeekEnd = 2 };

// Each call to `Read` accesses the file. To process single bytes, `ReadAll` is faster.
class CStream {
 public:
  // Opens the stream with this name in `storage`. Without a storage, opens the file with this path, which
  // doesn't have to be a compound file. After a failure, the object is closed.
  Result Construct(const std::string& name, const CStorage* storage = nullptr);
  void Close() { *this = {}; }
  bool IsOpen() const { return source_ != nullptr; }
  void Clone(CStream& other) const { other = *this; }

  uint32_t GetSize() const { return source_ ? static_cast<uint32_t>(source_->Size()) : 0; }
  uint32_t GetPosition() const { return position_; }
  // Reads up to `count` bytes from the current position. It is not an error if the stream ends earlier. The
  // rest of the buffer is then filled with zeros.
  Result Read(void* buffer, uint32_t count, uint32_t* read = nullptr);
  std::optional<std::string> ReadAll() const { return source_ ? source_->ReadAll() : std::nullopt; }
  // Fails if the new position would be outside the stream. The position then remains the same.
  Result Seek(int64_t offset, SeekOrigin origin = kSeekStart, uint32_t* position = nullptr);
  // Skips a byte if the distance between `base` and the current position is odd. Returns whether a byte was
  // skipped.
  bool EvenSeek(uint32_t base);
  // Writes the bytes from `start` up to, but not including, `end` to a new file. Fails if the stream ends
  // before `end`.
  Result DumpToFile(const std::string& path, uint32_t start, uint32_t end) const;

 private:
  SourcePtr source_;
  uint32_t position_ = 0;
};

}  // namespace ole
