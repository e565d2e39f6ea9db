/*
 * Turns `errno` values into the error numbers used for files, and these into English sentences.
 * Common values are merged into a few codes; the others are shifted by an offset, from which
 * `GetErrorText` recovers them to ask the C library.
 */
#include "platform/error_text.h"

#include <cerrno>
#include <cstring>

#include "platform/file.h"

namespace platform {

// Must be larger than every FileError code, so that the two ranges don't overlap. On Linux, EIO
// (5) becomes 1005.
constexpr int kErrnoOffset = 1000;

int ErrorFromErrno(int errnoValue) {
  switch (errnoValue) {
    case 0:
      return 0;
    case ENOENT:
      return kFileNotFound;
    case ENOTDIR:
      return kPathNotFound;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR:
    case ETXTBSY:
      return kAccessDenied;
    case EEXIST:
      return kFileExists;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return kDiskFull;
    default:
      return kErrnoOffset + errnoValue;
  }
}

std::string GetErrorText(int error) {
  switch (error) {
    case kFileNotFound:
      return "The file does not exist.";
    case kPathNotFound:
      return "The folder does not exist.";
    case kAccessDenied:
      return "Access is denied.";
    case kSharingViolation:
      return "Another user or program is using the file.";
    case kLockViolation:
      return "Another user or program has locked part of the file.";
    case kFileIncomplete:
      return "The file is incomplete. Copy or download it again.";
    case kFileExists:
      return "The file already exists.";
    case kDiskFull:
      return "There is not enough space on the disk.";
    // `ErrorFromErrno` has no case for ELOOP, so it arrives here shifted.
    case kErrnoOffset + ELOOP:
      return "The path contains a symbolic link.";
  }
  // `strerror` is not used here, because it translates the text into the language of the C library's locale.
  const char* text = error > kErrnoOffset ? strerrordesc_np(error - kErrnoOffset) : nullptr;
  // The result is empty for 0 and for numbers that the C library doesn't know, so callers must
  // expect that.
  return text ? std::string(text) + "." : std::string();
}

}  // namespace platform
