/*
 * Maps a regular file into memory for reading; the mapping lasts until the object is destroyed or
 * opens another file.
 */
#include "platform/mapped_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

MappedFile::~MappedFile() {
  if (!text_.empty()) munmap(const_cast<char*>(text_.data()), text_.size());
}

bool MappedFile::Open(const std::string& path) {
  *this = MappedFile();
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  struct stat status;
  bool good = fstat(file, &status) == 0 && S_ISREG(status.st_mode);
  // `mmap` rejects a size of 0, so an empty file counts as opened but has no mapping.
  if (good && status.st_size > 0) {
    const auto size = static_cast<size_t>(status.st_size);
    void* bytes = mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0);
    good = bytes != MAP_FAILED;
    if (good) text_ = {static_cast<const char*>(bytes), size};
  }
  // The mapping stays valid without the descriptor.
  close(file);
  return good;
}

}  // namespace platform
