// Clocks and the local calendar.
#pragma once

#include <cstdint>

namespace platform {

// Since some moment before the process began; these clocks never jump and never wrap.
uint64_t GetMonotonicMilliseconds();
uint64_t GetMonotonicMicroseconds();
uint64_t GetUptimeMilliseconds();  // goes on while the machine sleeps

struct SYSDATE {
  uint32_t month, day, year;
};
struct SYSTIME {
  uint32_t hour, minute, second;
};
struct SYSDATETIME {
  SYSDATE date;
  SYSTIME time;
};
SYSDATE GetDate();
SYSTIME GetTime();
SYSDATETIME GetDateTime();
uint32_t SecondsSince2000();  // 0 when the clock is not set

}  // namespace platform
