/*
 * Reads the steady clock, the Linux clock that also counts during sleep, and the system time.
 * `GetDate` and `GetTime` each read the system time anew. Code that needs both should call
 * `GetDateTime` once, or midnight could fall between the two calls.
 */
#include "platform/clock.h"

#include <algorithm>
#include <chrono>
#include <ctime>

namespace platform {
namespace {

template <typename Unit>
uint64_t Now() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return static_cast<uint64_t>(std::chrono::duration_cast<Unit>(now).count());
}

}  // namespace

uint64_t GetMonotonicMilliseconds() {
  return Now<std::chrono::milliseconds>();
}
uint64_t GetMonotonicMicroseconds() {
  return Now<std::chrono::microseconds>();
}

uint64_t GetUptimeMilliseconds() {
  timespec now = {};
  clock_gettime(CLOCK_BOOTTIME, &now);
  return static_cast<uint64_t>(now.tv_sec) * 1000 + static_cast<uint64_t>(now.tv_nsec) / 1000000;
}

SYSDATETIME GetDateTime() {
  const time_t now = time(nullptr);
  tm local = {};
  localtime_r(&now, &local);
  auto word = [](int value) { return static_cast<uint32_t>(value); };
  return {{word(local.tm_mon + 1), word(local.tm_mday), word(local.tm_year + 1900)},
          {word(local.tm_hour), word(local.tm_min), word(local.tm_sec)}};
}

SYSDATE GetDate() {
  return GetDateTime().date;
}
SYSTIME GetTime() {
  return GetDateTime().time;
}

uint32_t SecondsSince2000() {
  // The start of 2000 in UTC, not in local time. Clamping before the subtraction keeps an earlier
  // time from wrapping around to a huge number.
  constexpr time_t k2000 = 946684800;
  return static_cast<uint32_t>(std::max(time(nullptr), k2000) - k2000);
}

}  // namespace platform
