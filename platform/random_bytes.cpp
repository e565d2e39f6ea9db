/*
 * Fills a buffer from getrandom, which may deliver fewer bytes than requested or be interrupted,
 * so it is called until all are there.
 */
#include "platform/random_bytes.h"

#include <sys/random.h>

#include <cerrno>
#include <cstdint>

namespace platform {

bool FillRandomBytes(void* buffer, size_t count) {
  auto* at = static_cast<uint8_t*>(buffer);
  while (count > 0) {
    ssize_t got = getrandom(at, count, 0);
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) return false;
    at += got;
    count -= static_cast<size_t>(got);
  }
  return true;
}

}  // namespace platform
