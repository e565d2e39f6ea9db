// Clocks and the local calendar.
#pragma once

#include <cstdint>

namespace platform {

// Returns the time since an arbitrary moment before the process started. These clocks never jump and never
// wrap around.
uint64_t GetMonotonicMilliseconds();
uint64_t GetMonotonicMicroseconds();
uint64_t GetUptimeMilliseconds();  // includes the time that the computer spends asleep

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
uint32_t SecondsSince2000();  // returns 0 if the clock is set to a time before 2000

}  // namespace platform
