// Clocks and the local calendar.
#pragma once

#include <cstdint>

namespace platform {

// Returns the time since some moment before the process started. These clocks never jump and never wrap
// around.
uint64_t GetMonotonicMilliseconds();
uint64_t GetMonotonicMicroseconds();
uint64_t GetUptimeMilliseconds();  // also counts the time while the computer is asleep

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
