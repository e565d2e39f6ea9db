// Measures times with as little influence from other running programs as possible
#pragma once

#include <algorithm>
#include <chrono>
#include <functional>

constexpr int kRounds = 5;

// Returns the time of the fastest round in milliseconds.
inline double MeasureFastest(const std::function<void()>& work, int rounds = kRounds) {
  double best = 1e9;
  for (int round = 0; round < rounds; ++round) {
    const auto start = std::chrono::steady_clock::now();
    work();
    best = std::min(
        best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}
