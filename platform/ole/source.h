// Bytes that can be read at any place: a file, memory, or a stream inside a compound file.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace ole {

class Source {
 public:
  virtual ~Source() = default;
  virtual uint64_t Size() const = 0;
  // All of them or none: false also when they pass the end.
  virtual bool ReadAt(uint64_t offset, void* buffer, size_t count) const = 0;

  std::optional<std::string> ReadAll() const;
};
using SourcePtr = std::shared_ptr<const Source>;

SourcePtr MakeBytesSource(std::string bytes);
// It is opened for reading only. Null when that fails.
SourcePtr OpenFileSource(const std::string& path);

std::optional<std::string> ReadFile(const std::string& path);
// Makes the file, or replaces what it holds. After a failure there is none.
bool WriteFile(const std::string& path, std::string_view bytes);

}  // namespace ole
