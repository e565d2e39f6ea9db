// For long runs of random input: who takes too long ends, and says where.
#pragma once

#include <signal.h>
#include <sys/time.h>
#include <unistd.h>

#include <cstdio>
#include <initializer_list>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#else
inline void __sanitizer_print_stack_trace() {}
#endif

// The other signals end the process in the same way.
inline void ExitOnSignals(std::initializer_list<int> signals) {
  for (const int sign : signals)
    signal(sign, [](int) {
      fputs("FAILED: too much time or memory\n", stderr);
      __sanitizer_print_stack_trace();
      _exit(1);
    });
}

// From now on so many seconds of the processor, and ten times as many of the clock; 0 ends the limit.
inline void LimitTime(int seconds) {
  ExitOnSignals({SIGPROF, SIGALRM});
  const itimerval time{{}, {seconds, 0}};
  setitimer(ITIMER_PROF, &time, nullptr);
  alarm(10 * static_cast<unsigned>(seconds));
}
