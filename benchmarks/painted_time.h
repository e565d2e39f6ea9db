// Measures actions in a window, including painting
#pragma once

#include <QApplication>
#include <algorithm>
#include <chrono>
#include <functional>

// Runs `step` `count` times and calculates the average time in milliseconds. Updates `bestTime` if it is
// lower.
inline void MeasureWithPainting(double& bestTime, int count, const std::function<void()>& step) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < count; ++i) {
    step();
    QApplication::sendPostedEvents(nullptr, QEvent::UpdateRequest);
  }
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  bestTime = std::min(bestTime, time.count() / count);
}
