/*
 * Implements data sources over a string in memory and over an open file, and the functions that
 * read or write a whole file. ReadFile opens a FileSource and lets ReadAll fetch everything with
 * one ReadAt, sized by Size. WriteFile uses the platform's file directly, without a source.
 */
#include "platform/ole/data_source.h"

#include "platform/file.h"

namespace ole {
namespace {

class MemorySource : public DataSource {
 public:
  explicit MemorySource(std::string bytes) : bytes_(std::move(bytes)) {}
  uint64_t Size() const override { return bytes_.size(); }
  bool ReadAt(uint64_t offset, void* buffer, size_t count) const override {
    // Comparing with what is left avoids offset + count, which could overflow. Reading 0 bytes at
    // the very end succeeds.
    if (offset > bytes_.size() || count > bytes_.size() - offset) return false;
    bytes_.copy(static_cast<char*>(buffer), count, offset);
    return true;
  }

 private:
  std::string bytes_;
};

class FileSource : public DataSource {
 public:
  bool Open(const std::string& path) {
    if (file_.TryOpen(platform::kOpenShared, path) != 0) return false;
    size_ = file_.GetSize();
    // A size of 0 can mean an empty file or a failed query; only the system error tells them
    // apart.
    return size_ > 0 || file_.SystemError() == 0;
  }
  uint64_t Size() const override { return size_; }
  bool ReadAt(uint64_t offset, void* buffer, size_t count) const override {
    // The size is taken once on opening, so a file that has shrunk since shows up as a short read,
    // which fails.
    return offset <= size_ && file_.ReadAt(offset, buffer, count) == count;
  }

 private:
  mutable platform::CFile file_;
  uint64_t size_ = 0;
};

}  // namespace

std::optional<std::string> DataSource::ReadAll() const {
  std::string bytes(Size(), '\0');
  if (!ReadAt(0, bytes.data(), bytes.size())) return std::nullopt;
  return bytes;
}

SourcePtr MakeBytesSource(std::string bytes) {
  return std::make_shared<MemorySource>(std::move(bytes));
}

SourcePtr OpenFileSource(const std::string& path) {
  auto source = std::make_shared<FileSource>();
  return source->Open(path) ? source : nullptr;
}

std::optional<std::string> ReadFile(const std::string& path) {
  const SourcePtr source = OpenFileSource(path);
  return source ? source->ReadAll() : std::nullopt;
}

bool WriteFile(const std::string& path, std::string_view bytes) {
  platform::CFile file;
  if (file.TryOpen(platform::kOpenWrite | platform::kOpenReplace, path) != 0) return false;
  if (file.WriteAt(0, bytes.data(), bytes.size())) return true;
  file.Delete();
  return false;
}

}  // namespace ole
