// The names and the files of filters.
#pragma once

#include <sys/stat.h>

#include <optional>
#include <string>
#include <string_view>

#include "filters/kit/messages.h"
#include "uikit/base/stream.h"

namespace flt {

// Only a dot in the file's name starts an extension. Dots before the new one are skipped; an empty one
// removes it.
std::string GiveNewExtension(std::string_view path, std::string_view extension);
// A relative name lies beside the framework.
std::string FltFullPath(std::string_view name);
std::string_view GetPtrToBaseFileName(std::string_view path);
std::string GivePathNewName(std::string_view path, std::string_view name);
// Whether this is a file in which a reader handed an object over: "TMF1", "TempTMF.obj".
bool IsTempFileObjName(std::string_view path);
// False when the folder is not there afterwards.
bool CreateDirRecursive(const std::string& path);

// Whether a tool's name is that of a base tool and no variant; `base` gets what stands before "::".
bool IsMainFilter(std::string_view name, std::string* base = nullptr);

// At most `most` bytes from the start of a file; none when it can't be read.
std::optional<std::string> ReadFileStart(const std::string& path, size_t maxSize = SIZE_MAX);

// Copies the content alone, since in some folders nobody may change the rights of a file. `flags` are those
// of platform::CFile for the copy. 0 or a platform::FileError.
int CopyFile(const std::string& from, const std::string& to, uint32_t flags);

// A file while it is read. Who writes to it meanwhile leaves half of the old and half of the new text; who
// puts another in its place, as most programs do, does not.
class WatchedFile {
 public:
  explicit WatchedFile(std::string path) : path_(std::move(path)), initialStatus_(GetStatus()) {}
  bool HasChanged() const;

 private:
  struct stat GetStatus() const;

  const std::string path_;
  const struct stat initialStatus_;
};

// Streams whose GetError is the whole message of a failed read or write. Null when the file can't be had;
// `error` then has the platform::FileError. Messages name `shownPath`, for a file that will be renamed to it.
uikit::StreamPtr OpenInputStream(const Messages& messages, const std::string& path, int* error);
uikit::StreamPtr CreateOutputStream(const Messages& messages, const std::string& path, int* error,
                                    const std::string& shownPath = {});

// Buffered output. The first failure is logged with its reason and stays the result; what follows is dropped.
class OutputFile {
 public:
  explicit OutputFile(const Messages& messages) : messages_(messages) {}

  // Both begin anew. Whatever was open must have been closed. `shownPath` is that of CreateOutputStream.
  int32_t Open(const std::string& path, const std::string& shownPath = {});
  void Attach(uikit::IZRStream* stream);
  bool IsOpen() const { return stream_ != nullptr; }

  void Write(std::string_view bytes) {
    buffer_ += bytes;
    if (buffer_.size() >= kBufferSize) Flush();
  }
  void Write(char byte) {
    buffer_ += byte;
    if (buffer_.size() >= kBufferSize) Flush();
  }
  template <typename Text>
  OutputFile& operator<<(const Text& text) {
    Write(text);
    return *this;
  }
  // The bytes written so far.
  uint64_t GetPosition() const { return flushed_ + buffer_.size(); }
  // Replaces bytes that have been written, such as a header's counts.
  void Patch(uint32_t position, std::string_view bytes);

  int32_t Flush();
  // What is not closed is not complete.
  int32_t Close();
  // A temporary file that the output depends on has failed, with a platform::FileError.
  void SetFailure(const std::string& path, int error);
  // 0 or TFERR_FILE.
  int32_t GetResult() const { return result_; }

 private:
  static constexpr size_t kBufferSize = 64 << 10;
  void WriteToStream(std::string_view bytes);
  void LogFailure();

  Messages messages_;
  uikit::StreamPtr ownedStream_;
  uikit::IZRStream* stream_ = nullptr;
  std::string buffer_;
  uint64_t flushed_ = 0;
  int32_t result_ = 0;
};

}  // namespace flt
