#include "handlers/types/ims_stream.h"

#include <algorithm>

#include "platform/file.h"

namespace handlers {
namespace {

struct FileStream : ImsStream {
  std::string ReadAt(uint64_t offset, size_t count) override {
    std::string bytes(count, '\0');
    bytes.resize(file.ReadAt(offset, bytes.data(), count));
    return bytes;
  }
  platform::CFile file;
};

struct MemoryStream : ImsStream {
  explicit MemoryStream(std::string_view bytes) : bytes(bytes) {}
  std::string ReadAt(uint64_t offset, size_t count) override {
    return std::string(bytes.substr(std::min<uint64_t>(offset, bytes.size()), count));
  }
  std::string_view bytes;
};

struct ProcedureStream : ImsStream {
  ProcedureStream(ImsIOProc procedure, uintptr_t handle) : procedure(procedure), handle(handle) {}
  ~ProcedureStream() override { procedure(handle, kImsClose, 0, 0); }
  std::string ReadAt(uint64_t offset, size_t count) override {
    auto place = static_cast<int32_t>(offset);
    if (offset > INT32_MAX ||
        procedure(handle, kImsSeek, reinterpret_cast<uintptr_t>(&place), kFromStart) < 0)
      return {};
    std::string bytes(count, '\0');
    const intptr_t read = procedure(handle, kImsRead, reinterpret_cast<uintptr_t>(bytes.data()), count);
    bytes.resize(std::clamp<intptr_t>(read, 0, std::ssize(bytes)));
    return bytes;
  }
  ImsIOProc procedure;
  uintptr_t handle;
};

}  // namespace

std::unique_ptr<ImsStream> ImsStream::OfFile(const std::string& name) {
  auto stream = std::make_unique<FileStream>();
  return stream->file.TryOpen(platform::kOpenShared, name) == 0 ? std::move(stream) : nullptr;
}

std::unique_ptr<ImsStream> ImsStream::OfProcedure(ImsIOProc procedure, uintptr_t context,
                                                  const std::string& name) {
  const intptr_t handle = procedure(context, kImsOpen, reinterpret_cast<uintptr_t>(name.c_str()), 0);
  return handle ? std::make_unique<ProcedureStream>(procedure, handle) : nullptr;
}

std::unique_ptr<ImsStream> ImsStream::OfMemory(std::string_view bytes) {
  return std::make_unique<MemoryStream>(bytes);
}

}  // namespace handlers
