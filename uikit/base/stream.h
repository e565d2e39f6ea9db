// Streams of bytes in memory and in files.
//
// A string on a stream is its length (32 bits, little-endian) and that many bytes, without a NUL.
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
  // Both give the number of bytes moved.
  virtual uint32_t Read(void* buffer, uint32_t count) = 0;
  virtual uint32_t Write(const void* data, uint32_t count) = 0;
  // The new position. In memory it stops at both ends, and from the start the offset counts as unsigned. In a
  // file it may pass the end; one before the start is refused with kSeekFailed.
  virtual uint32_t Seek(int32_t offset, uint32_t origin) = 0;
  virtual bool SetSize() = 0;  // makes the position the end
  virtual uint32_t GetSize() = 0;
  virtual const char* GetError() = 0;  // empty

 protected:
  ~IZRStream() = default;
};

struct StreamReleaser {
  void operator()(IZRStream* stream) const { stream->Release(); }
};
using StreamPtr = std::unique_ptr<IZRStream, StreamReleaser>;

// An empty stream, or one that begins with these bytes and stands at their start.
StreamPtr ZRCreateMStream(std::string_view bytes = {});
// A file for reading and writing that nobody else can open: a new one in place of what is there, or one that
// exists. Null when it can't be had.
StreamPtr ZRCreateFileStream(const std::string& path);
StreamPtr ZROpenFileStream(const std::string& path);

bool ZRWriteString(IZRStream* stream, std::string_view text);
// False when the string is longer than `most`, or cut off. The position is then where reading stopped.
bool ZRReadString(IZRStream* stream, std::string* text, uint32_t maxLength);

}  // namespace uikit
