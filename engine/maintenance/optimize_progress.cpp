/*
 * Tells the caller of an optimization how far it is, as a percentage and a text with a count.
 * Report returns early until kPause has passed since the last message, then maps the step's
 * fraction to its share of the whole. Tell throws if the answer is 0, while Finish ignores the
 * answer.
 */
#include "engine/maintenance/optimize_progress.h"

#include <algorithm>
#include <cstdio>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "platform/clock.h"

namespace engine {

namespace {

constexpr uint64_t kPause = 501;  // milliseconds

constexpr const char* kTags[] = {"OPT-YS", "OPT-RG", "",       "OPT-RD", "OPT-LV", "OPT-HD", "OPT-FD",
                                 "OPT-RE", "OPT-TT", "OPT-LT", "OPT-DT", "OPT-DT", "OPT-CT"};

// The percentage with which each step begins.
constexpr uint8_t kCompletion[3][std::size(kTags) + 1] = {
    {0, 1, 2, 3, 46, 47, 48, 49, 55, 95, 96, 97, 98, 99},
    {0, 1, 2, 3, 69, 70, 71, 76, 77, 93, 94, 95, 96, 99},
    {0, 1, 2, 3, 68, 69, 70, 76, 77, 93, 94, 95, 96, 99},
};

}  // namespace

void OptimizeProgress::Report(CopyStep step, double fraction, uint64_t count) {
  if (!IsDue()) return;
  const auto at = static_cast<size_t>(step);
  // With two extra passes, a quarter of kTextTerms gives 77 + 16 * 0.25 = 81. The last step ends
  // at 99, which leaves 100 to Finish.
  const uint8_t from = kCompletion[passes_][at], to = kCompletion[passes_][at + 1];
  Tell(kTags[at], static_cast<uint32_t>(from + (to - from) * std::clamp(fraction, 0.0, 1.0)), count);
}

bool OptimizeProgress::IsDue() const {
  // Before the first message `last_` is empty, and a report is due at once.
  return proc_ && (!last_ || platform::Milliseconds() - *last_ >= kPause);
}

void OptimizeProgress::Tell(const char* tag, uint32_t percent, uint64_t count) {
  if (proc_ && Send(tag, percent, count) == 0) common::CException::Throw(TAV_FAILED, msg::kProcessCanceled);
}

void OptimizeProgress::Finish() {
  if (proc_) Send("OPT", 100, 0);
}

int32_t OptimizeProgress::Send(const char* tag, uint32_t percent, uint64_t count) {
  char text[64];
  // A count of 45000 becomes "000-045-000".
  std::snprintf(text, sizeof text, "%s: %03u-%03u-%03u", tag, static_cast<uint32_t>(count / 1000000),
                static_cast<uint32_t>(count % 1000000 / 1000), static_cast<uint32_t>(count % 1000));
  const int32_t answer = proc_(user_, percent, text);
  last_ = platform::Milliseconds();
  return answer;
}

}  // namespace engine
