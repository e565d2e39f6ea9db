/*
 * Reads a file into memory in one piece, and saves one by means of a replacement file that takes
 * effect only when it is committed. Each step that fails ends the function early, so callers never
 * get part of a file.
 */
#include "app_framework/documents/file_reading_and_saving.h"

#include <sys/stat.h>
#include <unistd.h>

#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/file_replacement.h"
#include "platform/path.h"

namespace app_framework {

std::optional<std::string> ReadWholeFile(const std::string& path) {
  constexpr uint64_t kMaxBytes = 256 << 20;
  platform::CFile file;
  // The type is checked before opening, because opening a named pipe, for example, can block.
  if (!IsReadableFile(path) || file.TryOpen(platform::kOpenShared, path) != 0) return std::nullopt;
  const uint64_t size = file.GetSize();
  // The limit of 256 MiB is checked before the memory is allocated.
  if (file.SystemError() != 0 || size > kMaxBytes) return std::nullopt;
  std::string bytes(size, '\0');
  if (size > 0 && file.ReadAt(0, bytes.data(), size) != size) return std::nullopt;
  return bytes;
}

int SaveWholeFile(const std::string& path, std::string_view bytes) {
  platform::FileReplacement replacement;
  if (const int error = replacement.Begin(path)) return error;
  platform::CFile& file = replacement.GetFile();
  // Returning here skips Commit. A write that fails without a system error is reported as a full
  // disk.
  if (!bytes.empty() && !file.WriteAt(0, bytes.data(), bytes.size()))
    return file.SystemError() ? file.SystemError() : platform::kDiskFull;
  return replacement.Commit();
}

bool IsReadableFile(const std::string& path) {
  const std::string native = platform::ToNativePath(path);
  struct stat status;
  return stat(native.c_str(), &status) == 0 && S_ISREG(status.st_mode) && access(native.c_str(), R_OK) == 0;
}

bool HasExtension(std::string_view path, std::string_view extension) {
  // Without the comparison of the sizes, the subtraction would wrap around for a path shorter than
  // the extension.
  return path.size() >= extension.size() &&
         platform::EqualNoCase(path.substr(path.size() - extension.size()), extension);
}

}  // namespace app_framework
