// Random bytes from the operating system, suitable for cryptographic keys.
#pragma once

#include <cstddef>

namespace platform {

// Returns false if the system can't provide random bytes. The buffer must not be used in this case.
[[nodiscard]] bool FillRandomBytes(void* buffer, size_t count);

}  // namespace platform
