#include "filters/kit/file_and_path_utilities.h"

#include <algorithm>
#include <filesystem>

#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"
#include "platform/file.h"
#include "platform/path.h"

namespace flt {
namespace {

constexpr uint32_t kReadFlags = platform::kOpenShared | platform::kOpenSequential;

class FileStream final : public uikit::IZRStream {
 public:
  FileStream(const Messages& messages, const std::string& path) : messages_(messages), path_(path) {}

  static uikit::StreamPtr Open(const Messages& messages, const std::string& path, uint32_t flags, int* error,
                               const std::string& shownPath = {}) {
    auto stream = std::make_unique<FileStream>(messages, shownPath.empty() ? path : shownPath);
    *error = stream->file_.TryOpen(flags, path);
    return uikit::StreamPtr(*error ? nullptr : stream.release());
  }

  void Release() override { delete this; }

  uint32_t Read(void* buffer, uint32_t count) override {
    const auto read = static_cast<uint32_t>(file_.ReadAt(position_, buffer, count));
    if (!read && count && position_ < file_.GetSize()) NoteError(msg::kReadingFailed);
    position_ += read;
    return read;
  }
  uint32_t Write(const void* data, uint32_t count) override {
    if (!file_.WriteAt(position_, data, count)) {
      NoteError(msg::kWritingFailed);
      return 0;
    }
    position_ += count;
    return count;
  }
  uint32_t Seek(int32_t offset, uint32_t origin) override {
    const uint64_t base = origin == uikit::kSeekStart     ? 0
                          : origin == uikit::kSeekCurrent ? position_
                                                          : file_.GetSize();
    const int64_t wanted = static_cast<int64_t>(base) + offset;
    if (wanted < 0) return uikit::kSeekFailed;
    position_ = static_cast<uint64_t>(wanted);
    return static_cast<uint32_t>(position_);
  }
  bool SetSize() override { return file_.ExpandSize(position_); }
  uint32_t GetSize() override {
    return static_cast<uint32_t>(std::min<uint64_t>(file_.GetSize(), UINT32_MAX));
  }
  const char* GetError() override { return error_.c_str(); }

 private:
  void NoteError(uint32_t message) {
    error_ = common::FormatPrintf(messages_.GetString(message),
                                  {path_, messages_.FileErrorText(file_.SystemError())});
  }

  Messages messages_;
  std::string path_, error_;
  platform::CFile file_;
  uint64_t position_ = 0;
};

}  // namespace

std::string GiveNewExtension(std::string_view path, std::string_view extension) {
  const std::string_view name = GetPtrToBaseFileName(path);
  if (const size_t dot = name.rfind('.'); dot != std::string_view::npos)
    path.remove_suffix(name.size() - dot);
  extension.remove_prefix(std::min(extension.find_first_not_of('.'), extension.size()));
  return std::string(path) + (extension.empty() ? "" : ".") + std::string(extension);
}

std::string FltFullPath(std::string_view name) {
  const bool isFull =
      name.starts_with('/') || name.starts_with('\\') || name.find(':') != std::string_view::npos;
  return isFull ? std::string(name) : GivePathNewName(platform::GetModulePathAt(), name);
}

std::string_view GetPtrToBaseFileName(std::string_view path) {
  return path.substr(path.find_last_of("/\\") + 1);
}

std::string GivePathNewName(std::string_view path, std::string_view name) {
  if (name.starts_with('/') || name.starts_with('\\')) name.remove_prefix(1);
  path.remove_suffix(GetPtrToBaseFileName(path).size());
  return std::string(path).append(name);
}

bool IsTempFileObjName(std::string_view path) {
  const std::string name = platform::ToLower(GetPtrToBaseFileName(path));
  return name.starts_with("temptmf") || (name.starts_with("tmf") && platform::IsDigit(name[3]));
}

bool CreateDirRecursive(const std::string& path) {
  std::error_code ignored;
  std::filesystem::create_directories(platform::ToNativePath(path), ignored);
  return std::filesystem::is_directory(platform::ToNativePath(path), ignored);
}

bool IsMainFilter(std::string_view name, std::string* base) {
  const size_t end = name.find("::");
  if (base) *base = name.substr(0, end);
  return end == std::string_view::npos;
}

struct stat WatchedFile::GetStatus() const {
  struct stat status = {};
  stat(path_.c_str(), &status);
  return status;
}

bool WatchedFile::HasChanged() const {
  const struct stat now = GetStatus();
  const auto isSame = [](const timespec& a, const timespec& b) {
    return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
  };
  return S_ISREG(now.st_mode) && now.st_dev == initialStatus_.st_dev && now.st_ino == initialStatus_.st_ino &&
         (now.st_size != initialStatus_.st_size || !isSame(now.st_mtim, initialStatus_.st_mtim));
}

std::optional<std::string> ReadFileStart(const std::string& path, size_t maxSize) {
  platform::CFile file;
  if (file.TryOpen(kReadFlags, path) != 0) return std::nullopt;
  std::string bytes(std::min<uint64_t>(file.GetSize(), maxSize), '\0');
  if (file.ReadAt(0, bytes.data(), bytes.size()) != bytes.size()) return std::nullopt;
  return bytes;
}

int CopyFile(const std::string& from, const std::string& to, uint32_t flags) {
  platform::CFile source, copy;
  if (const int error = source.TryOpen(kReadFlags, from)) return error;
  if (const int error = copy.TryOpen(flags | platform::kOpenWrite | platform::kOpenSequential, to))
    return error;
  std::string piece(1 << 20, '\0');
  for (uint64_t at = 0, size = source.GetSize(); at < size; at += piece.size()) {
    piece.resize(std::min<uint64_t>(size - at, piece.size()));
    if (source.ReadAt(at, piece.data(), piece.size()) != piece.size())
      return source.SystemError() ? source.SystemError() : static_cast<int>(platform::kAccessDenied);
    if (!copy.WriteAt(at, piece.data(), piece.size())) return copy.SystemError();
  }
  return 0;
}

uikit::StreamPtr OpenInputStream(const Messages& messages, const std::string& path, int* error) {
  return FileStream::Open(messages, path, kReadFlags, error);
}

uikit::StreamPtr CreateOutputStream(const Messages& messages, const std::string& path, int* error,
                                    const std::string& shownPath) {
  return FileStream::Open(messages, path,
                          platform::kOpenWrite | platform::kOpenReplace | platform::kOpenSequential, error,
                          shownPath);
}

int32_t OutputFile::Open(const std::string& path, const std::string& shownPath) {
  int error = 0;
  uikit::StreamPtr stream = CreateOutputStream(messages_, path, &error, shownPath);
  Attach(stream.get());
  ownedStream_ = std::move(stream);
  if (ownedStream_) return 0;
  messages_.FltLogMessage(msg::kCannotOpenFile,
                          {shownPath.empty() ? path : shownPath, messages_.FileErrorText(error)});
  return result_ = TFERR_FILE;
}

void OutputFile::Attach(uikit::IZRStream* stream) {
  ownedStream_.reset();
  stream_ = stream;
  buffer_.clear();
  flushed_ = 0;
  result_ = 0;
}

void OutputFile::OverwriteBytes(uint32_t offset, std::string_view bytes) {
  if (offset >= flushed_ && offset + bytes.size() <= GetPosition()) {
    buffer_.replace(offset - flushed_, bytes.size(), bytes);
    return;
  }
  if (Flush() != 0 || !stream_) return;
  const uint32_t end = stream_->Seek(0, uikit::kSeekCurrent);
  if (flushed_ > INT32_MAX || end == uikit::kSeekFailed || offset + bytes.size() > flushed_)
    return LogFailure();
  stream_->Seek(static_cast<int32_t>(offset - flushed_), uikit::kSeekCurrent);
  WriteToStream(bytes);
  stream_->Seek(static_cast<int32_t>(end), uikit::kSeekStart);
}

int32_t OutputFile::Flush() {
  WriteToStream(buffer_);
  flushed_ += buffer_.size();
  buffer_.clear();
  return result_;
}

int32_t OutputFile::Close() {
  Flush();
  ownedStream_.reset();
  stream_ = nullptr;
  return result_;
}

void OutputFile::SetFileError(const std::string& path, int error) {
  if (result_) return;
  result_ = TFERR_FILE;
  messages_.FltLogMessage(msg::kWritingFailed, {path, messages_.FileErrorText(error)});
}

void OutputFile::WriteToStream(std::string_view bytes) {
  if (result_ || bytes.empty()) return;
  if (!stream_ || stream_->Write(bytes.data(), static_cast<uint32_t>(bytes.size())) != bytes.size())
    LogFailure();
}

void OutputFile::LogFailure() {
  result_ = TFERR_FILE;
  const std::string_view error = stream_ ? ToStringView(stream_->GetError()) : "";
  if (error.starts_with('@')) return messages_.LogText(nullptr, error);
  messages_.FltLogMessage(msg::kWritingFailed,
                          {"", error.empty() ? messages_.ResultText(TFERR_FILE) : error});
}

}  // namespace flt
