/*
 * Gives files, byte views, vectors and callbacks the same interface. Read and Write take an
 * explicit offset, and the position that imsRead, imsWrite and imsSeek use is kept in the stream
 * itself, outside these methods. imsOpen chooses the implementation, with a callback taking
 * precedence. Streams that write must be ended with imsClose: it reports errors, and for memory it
 * is the step that restores the end marker.
 */
#include "handlers/image_types/ims_stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "platform/file.h"
#include "platform/path.h"

namespace handlers {
namespace {

constexpr uint8_t kEndMarker = 0xFF;

int64_t CopyOut(std::string_view bytes, int64_t offset, void* buffer, size_t count) {
  // `copy` throws an exception if the position is beyond the end, so the offset is limited. As an
  // unsigned number, a negative offset becomes very large and reads nothing.
  return bytes.copy(static_cast<char*>(buffer), count, std::min<uint64_t>(offset, bytes.size()));
}

struct FileStream : ImsStream {
  FileStream(int file, bool isOwn) : file(file), isOwn(isOwn) {}
  ~FileStream() override { FileStream::Finish(); }
  int64_t Read(int64_t offset, void* buffer, size_t count) override {
    // pread and pwrite leave the descriptor's own position alone, so a wrapped file isn't
    // disturbed for its owner.
    return pread(file, buffer, count, offset);
  }
  int64_t Write(int64_t offset, const void* bytes, size_t count) override {
    // A partial write counts as a failure, even though some bytes may have reached the file.
    return pwrite(file, bytes, count, offset) == static_cast<ssize_t>(count) ? count : -1;
  }
  int64_t Size() override {
    struct stat status;
    return fstat(file, &status) == 0 ? status.st_size : -1;
  }
  // Clearing `isOwn` ensures that the file is closed just once, although both imsClose and the
  // destructor call this. A wrapped descriptor stays open.
  bool Finish() override { return !std::exchange(isOwn, false) || close(file) == 0; }
  int file;
  bool isOwn;
};

struct ViewStream : ImsStream {
  explicit ViewStream(std::string_view bytes) : bytes(bytes) {}
  int64_t Read(int64_t offset, void* buffer, size_t count) override {
    return CopyOut(bytes, offset, buffer, count);
  }
  int64_t Write(int64_t, const void*, size_t) override { return -1; }
  int64_t Size() override { return std::ssize(bytes); }
  std::string_view bytes;
};

struct MemoryStream : ImsStream {
  MemoryStream(const ImsOpenInfo& info, uint32_t mode)
      : block(*info.memory), growth(info.growth), isWritten(mode & kImsWriting) {
    if (mode & kImsCreating) std::ranges::fill(block, 0);
    // Searches backward for the marker. For the bytes 5, 0, 0xFF, 0, 0 this gives 3, and without
    // the marker 2, so a zero that belongs to the data is kept.
    size = block.rend() - std::find_if(block.rbegin(), block.rend(), [](uint8_t byte) { return byte != 0; });
    if (size > 0) --size;
    // Removes the old marker, since it could otherwise remain in the middle of the data after a
    // write farther on. Finish adds a new one.
    if (isWritten && size < std::ssize(block)) block[size] = 0;
  }
  int64_t Read(int64_t offset, void* buffer, size_t count) override {
    return CopyOut({reinterpret_cast<const char*>(block.data()), static_cast<size_t>(size)}, offset, buffer,
                   count);
  }
  int64_t Write(int64_t offset, const void* bytes, size_t count) override {
    // PrepareSeek may resize the vector, so the iterator for copying must be obtained afterwards.
    if (!isWritten || !PrepareSeek(offset + count)) return -1;
    std::copy_n(static_cast<const uint8_t*>(bytes), count, block.begin() + offset);
    size = std::max<int64_t>(size, offset + count);
    return count;
  }
  int64_t Size() override { return size; }
  bool PrepareSeek(int64_t offset) override {
    // Grows to the required size plus the reserve: with 100 bytes, a growth of 32 and the offset
    // 110, the block gets 142 bytes. Pointers into the vector may become invalid.
    if (offset > std::ssize(block) && growth != 0 && offset <= INT32_MAX) block.resize(offset + growth);
    return offset <= std::ssize(block);
  }
  // Writing the marker also increases `size`, so this must run only once. It fails if the block is
  // full and can't grow.
  bool Finish() override { return !isWritten || Write(size, &kEndMarker, 1) == 1; }
  std::vector<uint8_t>& block;
  uint32_t growth;
  bool isWritten;
  int64_t size;
};

struct ProcedureStream : ImsStream {
  ProcedureStream(ImsIOProc procedure, uintptr_t handle) : procedure(procedure), handle(handle) {}
  // Closes the handle in any case, even one that was passed in with kImsWrapping. Wrapped file
  // descriptors are treated differently.
  ~ProcedureStream() override { procedure(handle, kImsClose, 0, 0); }
  int64_t Read(int64_t offset, void* buffer, size_t count) override {
    return Move(kImsRead, offset, buffer, count);
  }
  int64_t Write(int64_t offset, const void* bytes, size_t count) override {
    return Move(kImsWrite, offset, bytes, count);
  }
  // This moves the callback's position to the end, which does no harm because Move seeks before
  // each transfer.
  int64_t Size() override { return Seek(0, kFromEnd); }
  // The callback receives a 32-bit offset, so larger values must be refused before they are
  // shortened.
  bool PrepareSeek(int64_t offset) override { return offset <= INT32_MAX && Seek(offset, kFromStart) >= 0; }

  int64_t Seek(int32_t offset, ImsOrigin origin) {
    return procedure(handle, kImsSeek, reinterpret_cast<uintptr_t>(&offset), origin);
  }
  int64_t Move(ImsOperation operation, int64_t offset, const void* bytes, size_t count) {
    if (!PrepareSeek(offset)) return -1;
    // Limits the answer of the callback to -1 through `count`. ReadAt uses it as the new length of
    // its buffer, and Advance adds it to the position.
    return std::clamp<intptr_t>(procedure(handle, operation, reinterpret_cast<uintptr_t>(bytes), count), -1,
                                count);
  }
  ImsIOProc procedure;
  uintptr_t handle;
};

int64_t Advance(ImsStream* stream, int64_t moved) {
  // After a failure, `moved` is -1 and the position stays as it was.
  stream->position += std::max<int64_t>(moved, 0);
  return moved;
}

}  // namespace

std::unique_ptr<ImsStream> ImsStream::FromMemory(std::string_view bytes) {
  return std::make_unique<ViewStream>(bytes);
}

std::string ImsStream::ReadAt(uint64_t offset, size_t count) {
  std::string bytes(count, '\0');
  // An offset that doesn't fit in a signed number gives an empty string instead of reaching Read
  // as a negative offset.
  bytes.resize(offset > INT64_MAX ? 0 : std::max<int64_t>(Read(offset, bytes.data(), count), 0));
  return bytes;
}

std::unique_ptr<ImsStream> imsOpen(const std::string& name, const ImsOpenInfo* info, uint32_t mode) {
  if (info && info->procedure) {
    // kImsWrapping has all bits set, so it must be compared as a whole, and before single bits of
    // the mode are tested.
    const uintptr_t handle =
        mode == kImsWrapping
            ? info->handle
            : info->procedure(info->context, kImsOpen, reinterpret_cast<uintptr_t>(name.c_str()), mode);
    return handle ? std::make_unique<ProcedureStream>(info->procedure, handle) : nullptr;
  }
  if (mode == kImsWrapping) return info ? std::make_unique<FileStream>(info->file, false) : nullptr;
  if (name.empty()) return info && info->memory ? std::make_unique<MemoryStream>(*info, mode) : nullptr;
  // O_NONBLOCK prevents the program from waiting if the file is a pipe.
  const int flags = O_CLOEXEC | O_NONBLOCK | (mode & kImsWriting ? O_RDWR : O_RDONLY) |
                    (mode & kImsCreating ? O_CREAT | O_TRUNC : 0);
  const int file = open(name.c_str(), flags, 0666);
  return file < 0 ? nullptr : std::make_unique<FileStream>(file, true);
}

bool imsAsk(const std::string& name, const ImsOpenInfo* info, uint32_t mode) {
  // Any mode other than kImsDeleting asks whether the file exists.
  const bool deletes = mode == kImsDeleting;
  if (info && info->procedure)
    return info->procedure(0, deletes ? kImsDelete : kImsExists, reinterpret_cast<uintptr_t>(name.c_str()),
                           0);
  return deletes ? platform::DeleteFile(name) == 0 : access(name.c_str(), F_OK) == 0;
}

int64_t imsClose(std::unique_ptr<ImsStream> stream) {
  // The stream is destroyed on return, even if finishing it failed.
  return stream && stream->Finish() ? 0 : -1;
}

int64_t imsRead(ImsStream* stream, void* buffer, size_t count) {
  return stream ? Advance(stream, stream->Read(stream->position, buffer, count)) : 0;
}

int64_t imsWrite(ImsStream* stream, const void* bytes, size_t count) {
  return stream ? Advance(stream, stream->Write(stream->position, bytes, count)) : 0;
}

int64_t imsSeek(ImsStream* stream, int64_t offset, ImsOrigin origin) {
  if (!stream) return -1;
  // If the size can't be determined, the base is -1 and the seek fails.
  const int64_t base = origin == kFromHere ? stream->position : origin == kFromEnd ? stream->Size() : 0;
  // PrepareSeek refuses positions beyond the end of files and views, but may enlarge a memory
  // block. The position changes only if everything succeeds.
  if (base < 0 || base + offset < 0 || !stream->PrepareSeek(base + offset)) return -1;
  return stream->position = base + offset;
}

int64_t imsCopy(const std::string& source, const std::string& target) {
  const std::unique_ptr<ImsStream> from = imsOpen(source, nullptr, kImsReading);
  // The paths must be compared before the target is opened, because opening truncates it and would
  // erase a file that is copied to itself.
  if (!from || platform::ArePathsEquivalent(source, target)) return -1;
  std::unique_ptr<ImsStream> to = imsOpen(target, nullptr, kImsCreating | kImsWriting);
  char chunk[4096];
  int64_t count;
  while ((count = imsRead(from.get(), chunk, sizeof chunk)) > 0 && imsWrite(to.get(), chunk, count) == count)
    continue;
  // `count` is 0 only if the source was read to its end. It is negative after a read error and
  // still positive after a failed write. A target that couldn't be opened fails in imsWrite or, if
  // the source is empty, in imsClose.
  return count == 0 ? imsClose(std::move(to)) : -1;
}

}  // namespace handlers
