// Time limits for tests with random input. A process that exceeds its limit prints a stack trace and exits.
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

// Makes the process print a stack trace and exit when it receives one of these signals.
inline void ExitOnSignals(std::initializer_list<int> signals) {
  for (const int sign : signals)
    signal(sign, [](int) {
      fputs("FAILED: too much time or memory\n", stderr);
      __sanitizer_print_stack_trace();
      _exit(1);
    });
}

// Limits the processor time from now on to this number of seconds, and the elapsed time to ten times as much.
// 0 removes the limit.
inline void LimitTime(int seconds) {
  ExitOnSignals({SIGPROF, SIGALRM});
  const itimerval time{{}, {seconds, 0}};
  setitimer(ITIMER_PROF, &time, nullptr);
  alarm(10 * static_cast<unsigned>(seconds));
}
