// The time of work in a window, up to the painted screen.
#pragma once

#include <QApplication>
#include <algorithm>
#include <chrono>
#include <functional>

// The least so far of what one of `count` steps takes with its painting, in milliseconds.
inline void MeasureWithPainting(double& bestTime, int count, const std::function<void()>& step) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < count; ++i) {
    step();
    QApplication::sendPostedEvents(nullptr, QEvent::UpdateRequest);
  }
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  bestTime = std::min(bestTime, time.count() / count);
}
