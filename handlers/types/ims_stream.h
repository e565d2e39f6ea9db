// One way to read and write a file, bytes in memory, or whatever a caller's procedure delivers.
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
  kImsWriting = 3,  // either bit
  kImsDeleting = 0x200,
  kImsCreating = 0x1000,
  kImsAskingExists = 0x4000,
  kImsWrapping = 0xFFFFFFFF,  // what the caller has open
};

//   open            context, name, mode       a handle; 0 declines
//   read, write     handle, buffer, count     the bytes moved
//   seek            handle, int32_t*, origin  the new position
//   close           handle
//   exists, delete  0, name
using ImsIOProc = intptr_t (*)(uintptr_t first, uint32_t operation, uintptr_t argument1, uintptr_t argument2);

struct ImsOpenInfo {
  // For a stream without a name. It holds the data, then 0xFF, then any number of zeros.
  std::vector<uint8_t>* memory = nullptr;
  uint32_t growth = 0;  // 0: that keeps its size
  int file = -1;        // to wrap; it stays open
  ImsIOProc procedure = nullptr;
  uintptr_t context = 0;
  uintptr_t handle = 0;  // of the procedure, to wrap
};

class ImsStream {
 public:
  // Only for reading. The bytes must outlive the stream.
  static std::unique_ptr<ImsStream> FromMemory(std::string_view bytes);
  virtual ~ImsStream() = default;

  // Fewer at the end, and after an error.
  std::string ReadAt(uint64_t offset, size_t count);

  // What each kind of stream does. All three answer -1 for a failure.
  virtual int64_t Read(int64_t offset, void* buffer, size_t count) = 0;
  virtual int64_t Write(int64_t offset, const void* bytes, size_t count) = 0;
  virtual int64_t Size() = 0;
  virtual bool PrepareSeek(int64_t offset) { return offset <= Size(); }
  virtual bool Finish() { return true; }

  int64_t position = 0;
  uint16_t byteOrder = 0;   // 1: the most significant byte first
  uint16_t realFormat = 0;  // 1: reals of 32 bits are fixed-point numbers with 16 bits behind the point
  uint16_t lineFormat = 0;
};

// Null when it cannot be opened. `info` may be null.
std::unique_ptr<ImsStream> imsOpen(const std::string& name, const ImsOpenInfo* info, uint32_t mode);
// The two modes that make no stream: whether the file exists, or has been deleted.
bool imsAsk(const std::string& name, const ImsOpenInfo* info, uint32_t mode);

// These answer -1 for a failure. A null stream has no bytes, and can neither seek nor close.
int64_t imsClose(std::unique_ptr<ImsStream> stream);
int64_t imsRead(ImsStream* stream, void* buffer, size_t count);
int64_t imsWrite(ImsStream* stream, const void* bytes, size_t count);
int64_t imsSeek(ImsStream* stream, int64_t offset, ImsOrigin origin);
int64_t imsCopy(const std::string& source, const std::string& target);

}  // namespace handlers
