// Data that can be read at any position: a file, a block of memory, or a stream in a compound file.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace ole {

class DataSource {
 public:
  virtual ~DataSource() = default;
  virtual uint64_t Size() const = 0;
  // Reads exactly `count` bytes. Returns false if the data ends earlier.
  virtual bool ReadAt(uint64_t offset, void* buffer, size_t count) const = 0;

  std::optional<std::string> ReadAll() const;
};
using SourcePtr = std::shared_ptr<const DataSource>;

SourcePtr MakeBytesSource(std::string bytes);
// Opens a file for reading only. Returns null if this fails.
SourcePtr OpenFileSource(const std::string& path);

std::optional<std::string> ReadFile(const std::string& path);
// Creates the file or replaces its content. If writing fails, the file is deleted.
bool WriteFile(const std::string& path, std::string_view bytes);

}  // namespace ole
