// Reading the storages and streams of a compound file piece by piece, as the readers of documents do. Files
// are opened for reading only. Both classes are values: a copy reads on by itself, and keeps the file open.
// Names are Windows-1252, in any case.
#pragma once

#include "platform/ole/source.h"
#include "platform/ole/tree.h"

namespace ole {

enum Result : int32_t {
  kOk = 0,
  kFailed = 1,       // not open, or a place outside the stream, or a file could not be read or written
  kNotFound = 2,     // no such file, storage or stream
  kNotCompound = 3,  // the file is there, and of another kind
  kDamaged = 4,
};

class CompoundReader;

class CStorage {
 public:
  // The storage of that name in `parent`; without a parent, the compound file of that path. After a failure
  // it is closed.
  Result Construct(const std::string& name, const CStorage* parent = nullptr);
  Result ConstructFromSource(SourcePtr source);
  void Close() { *this = {}; }
  bool IsOpen() const { return file_ != nullptr; }

  ClassId GetClassId() const;
  Result OpenStream(std::string_view name, SourcePtr* stream) const;
  // All that it holds; none when a part of that is damaged.
  std::optional<Tree> Load() const;
  // The same as a compound file of its own.
  Result DumpToFile(const std::string& path) const;

 private:
  std::shared_ptr<const CompoundReader> file_;
  uint32_t entry_ = 0;
};

enum SeekOrigin : uint32_t { kSeekStart = 0, kSeekCurrent = 1, kSeekEnd = 2 };

// Every read goes to the file: whoever takes single bytes does better with `ReadAll`.
class CStream {
 public:
  // The stream of that name in `storage`; without a storage, the whole of the plain file of that path. After
  // a failure it is closed.
  Result Construct(const std::string& name, const CStorage* storage = nullptr);
  void Close() { *this = {}; }
  bool IsOpen() const { return source_ != nullptr; }
  void Clone(CStream& other) const { other = *this; }

  uint32_t GetSize() const { return source_ ? static_cast<uint32_t>(source_->Size()) : 0; }
  uint32_t GetPosition() const { return position_; }
  // Reading ends with the stream, which is no failure. The rest of the buffer is set to zero.
  Result Read(void* buffer, uint32_t count, uint32_t* read = nullptr);
  std::optional<std::string> ReadAll() const { return source_ ? source_->ReadAll() : std::nullopt; }
  // A place before the start or beyond the end fails, and the position stays.
  Result Seek(int64_t offset, SeekOrigin origin = kSeekStart, uint32_t* position = nullptr);
  // Passes over a byte when the distance from `base` is odd, and says whether it did.
  bool EvenSeek(uint32_t base);
  // The bytes from `from` up to `to`, all of which must exist, as a new file.
  Result DumpToFile(const std::string& path, uint32_t start, uint32_t end) const;

 private:
  SourcePtr source_;
  uint32_t position_ = 0;
};

}  // namespace ole
