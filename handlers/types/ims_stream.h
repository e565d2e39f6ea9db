// One way to read a file, bytes in memory, or whatever a caller's procedure delivers.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace handlers {

enum ImsOperation : uint32_t { kImsOpen = 1, kImsRead, kImsWrite, kImsSeek, kImsClose };
enum ImsOrigin : uint32_t { kFromStart, kFromHere, kFromEnd };

//   open   context, name, mode       a handle; 0 declines
//   read   handle, buffer, count     the bytes read
//   seek   handle, int32_t*, origin  the new position
//   close  handle
using ImsIOProc = intptr_t (*)(uintptr_t first, uint32_t operation, uintptr_t argument1, uintptr_t argument2);

class ImsStream {
 public:
  // Null when it cannot be opened.
  static std::unique_ptr<ImsStream> OfFile(const std::string& name);
  static std::unique_ptr<ImsStream> OfProcedure(ImsIOProc procedure, uintptr_t context,
                                                const std::string& name);
  // The bytes must outlive the stream.
  static std::unique_ptr<ImsStream> OfMemory(std::string_view bytes);

  virtual ~ImsStream() = default;
  // Fewer at the end, and after an error.
  virtual std::string ReadAt(uint64_t offset, size_t count) = 0;
};

}  // namespace handlers
