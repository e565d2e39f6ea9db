#include "uikit/base/byte_streams.h"

#include <algorithm>
#include <new>

#include "common/byte_reader_and_writer.h"
#include "platform/file.h"

namespace uikit {
namespace {

constexpr uint32_t kMaxSize = kSeekFailed - 1;

class CMStream final : public IZRStream {
 public:
  explicit CMStream(std::string_view bytes) : bytes_(bytes) {}

  void Release() override { delete this; }

  uint32_t Read(void* buffer, uint32_t count) override {
    const auto read = static_cast<uint32_t>(bytes_.copy(static_cast<char*>(buffer), count, position_));
    position_ += read;
    return read;
  }

  uint32_t Write(const void* data, uint32_t count) override {
    if (count == 0 || count > kMaxSize - position_) return 0;
    try {
      bytes_.replace(position_, count, static_cast<const char*>(data), count);
    } catch (const std::bad_alloc&) {
      return 0;
    }
    position_ += count;
    return count;
  }

  uint32_t Seek(int32_t offset, uint32_t origin) override {
    int64_t wanted = position_;
    if (origin == kSeekStart) wanted = static_cast<uint32_t>(offset);
    if (origin == kSeekCurrent) wanted += offset;
    if (origin == kSeekEnd) wanted = int64_t{GetSize()} + offset;
    return position_ = static_cast<uint32_t>(std::clamp<int64_t>(wanted, 0, GetSize()));
  }

  bool SetSize() override {
    bytes_.resize(position_);
    return true;
  }
  uint32_t GetSize() override { return static_cast<uint32_t>(bytes_.size()); }
  const char* GetError() override { return ""; }

 private:
  std::string bytes_;
  uint32_t position_ = 0;
};

class CFStream final : public IZRStream {
 public:
  static StreamPtr Open(uint32_t flags, const std::string& path) {
    auto stream = std::make_unique<CFStream>();
    if (stream->file_.TryOpen(flags | platform::kOpenWrite | platform::kOpenSequential, path) != 0) return {};
    return StreamPtr(stream.release());
  }

  void Release() override { delete this; }

  uint32_t Read(void* buffer, uint32_t count) override {
    const auto read = static_cast<uint32_t>(file_.ReadAt(position_, buffer, count));
    position_ += read;
    return read;
  }

  uint32_t Write(const void* data, uint32_t count) override {
    if (!file_.WriteAt(position_, data, count)) return 0;
    position_ += count;
    return count;
  }

  uint32_t Seek(int32_t offset, uint32_t origin) override {
    const uint64_t base = origin == kSeekStart ? 0 : origin == kSeekCurrent ? position_ : file_.GetSize();
    const int64_t wanted = static_cast<int64_t>(base) + offset;
    if (wanted < 0) return kSeekFailed;
    position_ = static_cast<uint64_t>(wanted);
    return static_cast<uint32_t>(position_);
  }

  bool SetSize() override { return file_.ExpandSize(position_); }
  uint32_t GetSize() override { return static_cast<uint32_t>(file_.GetSize()); }
  const char* GetError() override { return ""; }

 private:
  platform::CFile file_;
  uint64_t position_ = 0;
};

}  // namespace

StreamPtr ZRCreateMStream(std::string_view bytes) {
  return StreamPtr(new CMStream(bytes));
}

StreamPtr ZRCreateFileStream(const std::string& path) {
  return CFStream::Open(platform::kOpenReplace, path);
}

StreamPtr ZROpenFileStream(const std::string& path) {
  return CFStream::Open(0, path);
}

bool ZRWriteString(IZRStream* stream, std::string_view text) {
  if (text.size() > kMaxSize) return false;
  const auto length = static_cast<uint32_t>(text.size());
  uint8_t field[sizeof length];
  common::StoreLittleEndian(field, length);
  return stream->Write(field, sizeof field) == sizeof field && stream->Write(text.data(), length) == length;
}

bool ZRReadString(IZRStream* stream, std::string* text, uint32_t maxLength) {
  uint8_t field[sizeof(uint32_t)];
  if (stream->Read(field, sizeof field) != sizeof field) return false;
  const auto length = common::LoadLittleEndian<uint32_t>(field);
  if (length > maxLength || length > stream->GetSize()) return false;
  text->resize(length);
  return stream->Read(text->data(), length) == length;
}

}  // namespace uikit
