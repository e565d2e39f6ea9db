// A common interface for reading and writing files, memory, and data that a caller provides through a
// callback.
#pragma once

#include <cstdint>
#include <memory>

#include <string>
#include <string_view>
#include <vector>

namespace handlers {

enum ImsOperation : uint32_t {
  kImsOpen = 1,
  kImsRead,
  kImsWrite,
  kImsSeek,
  kImsClose,
  kImsExists,
  kImsDelete
};
enum ImsOrigin : uint32_t { kFromStart, kFromHere, kFromEnd };
enum ImsMode : uint32_t {
  kImsReading = 0,
  kImsWriting = 3,  // the stream can be written if either of these two bits is set
  kImsDeleting = 0x200,
  kImsCreating = 0x1000,
  kImsAskingExists = 0x4000,
  kImsWrapping = 0xFFFFFFFF,  // uses a file or handle that the caller has already opened
};

// The parameters and the return value of the callback for each operation:
//
//   open            context, name, mode       a handle, or 0 if the data can't be opened
//   read, write     handle, buffer, count     number of bytes that were read or written
//   seek            handle, int32_t*, origin  the new position
//   close           handle
//   exists, delete  0, name                   whether the file exists or has been deleted
using ImsIOProc = intptr_t (*)(uintptr_t first, uint32_t operation, uintptr_t argument1, uintptr_t argument2);

struct ImsOpenInfo {
  // The memory for streams without a name. It contains the data, followed by the byte 0xFF and any number of
  // zeros.
  std::vector<uint8_t>* memory = nullptr;
  // Number of spare bytes that are added when `memory` must grow. If this is 0, `memory` can't grow, and
  // writing beyond its end fails.
  uint32_t growth = 0;
  int file = -1;  // file descriptor for kImsWrapping; the stream doesn't close it
  ImsIOProc procedure = nullptr;
  uintptr_t context = 0;
  uintptr_t handle = 0;  // for kImsWrapping: the handle to pass to `procedure`
};

class ImsStream {
 public:
  // Returns a stream that can only be read. The bytes must exist as long as the stream.
  static std::unique_ptr<ImsStream> FromMemory(std::string_view bytes);
  virtual ~ImsStream() = default;

  // Returns fewer bytes at the end of the data or after an error.
  std::string ReadAt(uint64_t offset, size_t count);

  // These functions are different for each type of stream. The first three return -1 if they fail.
  virtual int64_t Read(int64_t offset, void* buffer, size_t count) = 0;
  virtual int64_t Write(int64_t offset, const void* bytes, size_t count) = 0;
  virtual int64_t Size() = 0;
  virtual bool PrepareSeek(int64_t offset) { return offset <= Size(); }
  virtual bool Finish() { return true; }

  int64_t position = 0;
  uint16_t byteOrder = 0;  // 1 for big-endian numbers
  // 1 if 32-bit real numbers are stored as fixed-point numbers with 16 fractional bits.
  uint16_t realFormat = 0;
  uint16_t lineFormat = 0;
};

// Returns null if the stream can't be opened. `info` may be null.
std::unique_ptr<ImsStream> imsOpen(const std::string& name, const ImsOpenInfo* info, uint32_t mode);
// Checks whether a file exists (kImsAskingExists), or deletes it (kImsDeleting). These are the two modes that
// don't open a stream. Reports whether the file exists, or whether it has been deleted.
bool imsAsk(const std::string& name, const ImsOpenInfo* info, uint32_t mode);

// These functions return -1 if they fail. If the stream is null, reading and writing return 0, and the other
// functions fail.
int64_t imsClose(std::unique_ptr<ImsStream> stream);
int64_t imsRead(ImsStream* stream, void* buffer, size_t count);
int64_t imsWrite(ImsStream* stream, const void* bytes, size_t count);
int64_t imsSeek(ImsStream* stream, int64_t offset, ImsOrigin origin);
int64_t imsCopy(const std::string& source, const std::string& target);

}  // namespace handlers
