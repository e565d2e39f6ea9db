// Helper functions for the paths and files of filters.
#pragma once

#include <sys/stat.h>

#include <optional>
#include <string>
#include <string_view>

#include "filters/kit/messages.h"
#include "uikit/base/stream.h"

namespace flt {

// Replaces the extension of a path, or adds one. An empty extension removes the existing one. Dots at the
// start of `extension` are ignored. Dots in folder names don't count.
std::string GiveNewExtension(std::string_view path, std::string_view extension);
// Returns the full path of a file. A relative name refers to the folder of the framework's library.
std::string FltFullPath(std::string_view name);
std::string_view GetPtrToBaseFileName(std::string_view path);
std::string GivePathNewName(std::string_view path, std::string_view name);
// Returns whether the name belongs to a temporary file in which a reader passes an object to a writer, such
// as "TMF1" or "TempTMF.obj".
bool IsTempFileObjName(std::string_view path);
// Creates a folder and its parents. Returns false if the folder doesn't exist afterward.
bool CreateDirRecursive(const std::string& path);

// Returns whether the name of a tool has no variant ("Base::Variant"). `base` receives the part before "::".
bool IsMainFilter(std::string_view name, std::string* base = nullptr);

// Returns at most `maxSize` bytes from the start of a file, or nullopt if the file can't be read.
std::optional<std::string> ReadFileStart(const std::string& path, size_t maxSize = SIZE_MAX);

// Copies the content of a file, but not its permissions, because some file systems don't allow changing them.
// `flags` are passed to platform::CFile when the copy is opened. Returns 0 or a platform::FileError.
int CopyFile(const std::string& from, const std::string& to, uint32_t flags);

// Detects whether another program has written to a file while it was being read. In this case, the reader may
// have got a mixture of old and new text. If the other program replaces the file instead, as most do when
// they save, the reader still gets the complete old text, and this doesn't count as a change.
class WatchedFile {
 public:
  explicit WatchedFile(std::string path) : path_(std::move(path)), initialStatus_(GetStatus()) {}
  bool HasChanged() const;

 private:
  struct stat GetStatus() const;

  const std::string path_;
  const struct stat initialStatus_;
};

// These functions open a file as a stream. If reading or writing fails later, GetError of the stream returns
// the complete message. If the file can't be opened, they return null, and `error` receives the
// platform::FileError. Messages mention `shownPath` instead of `path` if it isn't empty. Use this for
// temporary files that will be renamed.
uikit::StreamPtr OpenInputStream(const Messages& messages, const std::string& path, int* error);
uikit::StreamPtr CreateOutputStream(const Messages& messages, const std::string& path, int* error,
                                    const std::string& shownPath = {});

// Buffered output to a file or stream. The first error is logged with its reason and kept as the result.
// After an error, all further output is discarded.
class OutputFile {
 public:
  explicit OutputFile(const Messages& messages) : messages_(messages) {}

  // These functions start a new output. The previous one must have been closed. For `shownPath`, see
  // CreateOutputStream.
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
  // Returns the number of bytes written so far.
  uint64_t GetPosition() const { return flushed_ + buffer_.size(); }
  // Overwrites bytes that have already been written, such as the counts in a header.
  void OverwriteBytes(uint32_t offset, std::string_view bytes);

  int32_t Flush();
  // Writes the rest of the buffer. The output is incomplete until this has been called.
  int32_t Close();
  // Makes the output fail because of an error in a temporary file that it depends on. `error` is a
  // platform::FileError.
  void SetFileError(const std::string& path, int error);
  // Returns 0 or TFERR_FILE.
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
