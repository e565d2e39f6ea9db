// Byte streams in memory and in files.
//
// A string in a stream is stored as its length (32 bits, little-endian) followed by that many bytes, without
// a terminating zero.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace uikit {

enum SeekOrigin : uint32_t { kSeekStart = 0, kSeekCurrent = 1, kSeekEnd = 2 };
constexpr uint32_t kSeekFailed = 0xFFFFFFFF;

class IZRStream {
 public:
  virtual void Release() = 0;  // destroys the stream
  // Read and Write return the number of bytes that were read or written.
  virtual uint32_t Read(void* buffer, uint32_t count) = 0;
  virtual uint32_t Write(const void* data, uint32_t count) = 0;
  // Sets the position and returns the new one. In a memory stream, a position before the start is moved to
  // the start, and one after the end to the end. An offset from the start is treated as unsigned there. In a
  // file, the position may be after the end. If it would be before the start, Seek returns kSeekFailed and
  // the position doesn't change.
  virtual uint32_t Seek(int32_t offset, uint32_t origin) = 0;
  virtual bool SetSize() = 0;  // truncates or extends the stream so that it ends at the current position
  virtual uint32_t GetSize() = 0;
  virtual const char* GetError() = 0;  // always empty

 protected:
  ~IZRStream() = default;
};

struct StreamReleaser {
  void operator()(IZRStream* stream) const { stream->Release(); }
};
using StreamPtr = std::unique_ptr<IZRStream, StreamReleaser>;

// Creates a memory stream that contains `bytes`, with the position at the start.
StreamPtr ZRCreateMStream(std::string_view bytes = {});
// Both functions open a file for reading and writing. Nobody else can open the file until the stream is
// closed. ZRCreateFileStream creates the file or replaces an existing one; ZROpenFileStream opens an existing
// file. They return null if the file can't be opened.
StreamPtr ZRCreateFileStream(const std::string& path);
StreamPtr ZROpenFileStream(const std::string& path);

bool ZRWriteString(IZRStream* stream, std::string_view text);
// Returns false if the string is longer than `maxLength` or if the stream ends too early. The position is
// then where reading stopped.
bool ZRReadString(IZRStream* stream, std::string* text, uint32_t maxLength);

}  // namespace uikit
