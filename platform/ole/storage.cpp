/*
 * Opens compound files, finds storages and streams in them, and reads streams piece by piece. A
 * storage is a shared reader and the number of an entry, so opening a nested storage doesn't open
 * the file again. A stream is a source and a position, and the source can also be a plain file.
 * The methods that open an object close it first, so that a failure leaves it closed.
 */
#include "platform/ole/storage.h"

#include <algorithm>

#include "platform/ole/compound_file_reader.h"

namespace ole {

Result CStorage::Construct(const std::string& name, const CStorage* parent) {
  if (!parent) return ConstructFromSource(OpenFileSource(name));
  const CStorage above = *parent;  // a copy, because `parent` may be this object, which is closed now
  Close();
  if (!above.IsOpen()) return kFailed;
  const std::optional<uint32_t> entry = above.file_->Find(above.entry_, name, kStorageKind);
  if (!entry) return kNotFound;
  file_ = above.file_;
  entry_ = *entry;
  return kOk;
}

Result CStorage::ConstructFromSource(SourcePtr source) {
  Close();
  if (!source) return kNotFound;
  std::string start(kSignature.size(), '\0');
  if (!source->ReadAt(0, start.data(), start.size()) || !IsCompoundFile(start)) return kNotCompound;
  // `Close` has set `entry_` to 0, which is the root storage.
  file_ = CompoundFileReader::Open(std::move(source));
  return file_ ? kOk : kDamaged;
}

ClassId CStorage::GetClassId() const {
  return file_ ? file_->GetEntry(entry_).classId : ClassId{};
}

Result CStorage::OpenStream(std::string_view name, SourcePtr* stream) const {
  if (!file_) return kFailed;
  const std::optional<uint32_t> entry = file_->Find(entry_, name, kStreamKind);
  if (!entry) return kNotFound;
  *stream = file_->OpenStream(*entry);
  return *stream ? kOk : kDamaged;
}

std::optional<StorageTree> CStorage::Load() const {
  return file_ ? file_->Load(entry_) : std::nullopt;
}

Result CStorage::DumpToFile(const std::string& path) const {
  const std::optional<StorageTree> tree = Load();
  // `Load` returns nothing in both cases; `file_` tells a damaged storage from a closed one.
  if (!tree) return file_ ? kDamaged : kFailed;
  const std::optional<std::string> bytes = WriteCompoundFile(*tree);
  return bytes && WriteFile(path, *bytes) ? kOk : kFailed;
}

Result CStream::Construct(const std::string& name, const CStorage* storage) {
  Close();
  SourcePtr source = storage ? nullptr : OpenFileSource(name);
  if (const Result result = storage ? storage->OpenStream(name, &source) : source ? kOk : kNotFound)
    return result;
  // Sizes and positions have 32 bits, so `GetSize` would cut off a larger size.
  if (source->Size() > UINT32_MAX) return kFailed;
  source_ = std::move(source);
  return kOk;
}

Result CStream::Read(void* buffer, uint32_t count, uint32_t* read) {
  // The position never exceeds the size, so this can't wrap around. With 10 bytes, position 8 and
  // count 5, 2 bytes are read and 3 are zeroed.
  uint32_t taken = std::min(count, GetSize() - position_);
  const bool isRead = source_ && source_->ReadAt(position_, buffer, taken);
  if (!isRead) taken = 0;
  std::fill_n(static_cast<char*>(buffer) + taken, count - taken, '\0');
  position_ += taken;
  if (read) *read = taken;
  return isRead ? kOk : kFailed;
}

Result CStream::Seek(int64_t offset, SeekOrigin origin, uint32_t* position) {
  const int64_t base = origin == kSeekStart ? 0 : origin == kSeekCurrent ? position_ : GetSize();
  // Comparing before adding avoids an overflow with extreme offsets. With size 10 and position 8,
  // offsets from -8 to 2 are valid relative to the position.
  if (!source_ || offset < -base || offset > GetSize() - base) return kFailed;
  position_ = static_cast<uint32_t>(base + offset);
  if (position) *position = position_;
  return kOk;
}

bool CStream::EvenSeek(uint32_t base) {
  // With base 3 and position 8, the distance 5 is odd and the position becomes 9. At the end of
  // the stream, `Seek` fails and nothing is skipped.
  return (position_ - base) % 2 != 0 && Seek(1, kSeekCurrent) == kOk;
}

Result CStream::DumpToFile(const std::string& path, uint32_t start, uint32_t end) const {
  if (!source_ || start > end || end > GetSize()) return kFailed;
  std::string bytes(end - start, '\0');
  return source_->ReadAt(start, bytes.data(), bytes.size()) && WriteFile(path, bytes) ? kOk : kFailed;
}

}  // namespace ole
