// Helper functions for the paths and files that filters use.
#pragma once

#include <sys/stat.h>

#include <optional>
#include <string>
#include <string_view>

#include "filters/kit/messages.h"
#include "uikit/base/byte_streams.h"

namespace flt {

// Replaces the extension of a path, or adds one. If `extension` is empty, the existing one is removed. Dots
// at the start of `extension` are ignored. A dot in a folder name doesn't start an extension.
std::string GiveNewExtension(std::string_view path, std::string_view extension);
// Returns the full path of a file. Relative paths are relative to the folder that contains the framework's
// library.
std::string FltFullPath(std::string_view name);
std::string_view GetPtrToBaseFileName(std::string_view path);
std::string GivePathNewName(std::string_view path, std::string_view name);
// Returns whether a name, such as "TMF1" or "TempTMF.obj", belongs to a temporary file that a reader has
// created to pass an object to a writer.
bool IsTempFileObjName(std::string_view path);
// Creates a folder and its parents. Returns false if the folder doesn't exist afterward.
bool CreateDirRecursive(const std::string& path);

// Returns false if a tool name contains a variant, as in "Base::Variant". `base` receives the name without
// the variant.
bool IsMainFilter(std::string_view name, std::string* base = nullptr);

// Returns at most `maxSize` bytes from the start of a file, or nullopt if the file can't be read.
std::optional<std::string> ReadFileStart(const std::string& path, size_t maxSize = SIZE_MAX);

// Copies the content of a file, but not its permissions, because some file systems don't allow changing them.
// `flags` are passed to platform::CFile when the copy is opened. Returns 0 or a platform::FileError.
int CopyFile(const std::string& from, const std::string& to, uint32_t flags);

// Detects whether another program has written to a file while it was being read. If so, the reader may have
// read a mixture of old and new text. To save a file, most programs don't write to the existing file, but
// replace it with a new one. The reader then still gets the complete old text, so this isn't reported as a
// change.
class WatchedFile {
 public:
  explicit WatchedFile(std::string path) : path_(std::move(path)), initialStatus_(GetStatus()) {}
  bool HasChanged() const;

 private:
  struct stat GetStatus() const;

  const std::string path_;
  const struct stat initialStatus_;
};

// These functions open a file as a stream. If the file can't be opened, they return null, and `error`
// receives the platform::FileError. If reading or writing fails later, the stream's GetError function returns
// the complete message. For a temporary file that will be renamed, set `shownPath` to the final path, so that
// messages mention this path instead of `path`.
uikit::StreamPtr OpenInputStream(const Messages& messages, const std::string& path, int* error);
uikit::StreamPtr CreateOutputStream(const Messages& messages, const std::string& path, int* error,
                                    const std::string& shownPath = {});

// Buffered output to a file or stream. The first error is logged with its reason, and GetResult reports it
// from then on. After an error, all further output is discarded.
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
  // Call this if a temporary file that the output depends on can't be read or written. Logs the error and
  // makes the output fail. `error` is a platform::FileError.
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
