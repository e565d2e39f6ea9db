// Random bytes of the operating system, fit for keys.
#pragma once

#include <cstddef>

namespace platform {

// False when the system has none to give; the buffer is then worthless.
[[nodiscard]] bool FillRandomBytes(void* buffer, size_t count);

}  // namespace platform
