// The progress of work on many records.
#include "controls/document.h"
#include "platform/clock.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/locale_resources.h"
#include "uikit/progress/progress.h"

namespace reader {
namespace {

// Work that reports its end within a second shows no dialog, so short jobs don't flicker.
constexpr uint64_t kMillisecondsUnnoticed = 1000;
constexpr uint32_t kTexts[] = {msg::kChangingText, msg::kCopyingText, msg::kSeekingLink,
                               msg::kPuttingTextBack};  // by the state

struct Work {
  uint64_t begin = platform::Milliseconds();
  uint32_t state = DOCUMENT_WORK_DONE;
  uikit::Progress progress;
};

}  // namespace

bool TavView_FollowWork(ZWND document, uint32_t percent, uint32_t state) {
  static std::unique_ptr<Work> work;
  // The work outlives a single call, so this report must come last. Otherwise the next work would
  // inherit the old start time, and its dialog would appear too early.
  if (state == DOCUMENT_WORK_DONE) return work.reset(), true;
  if (!work) work = std::make_unique<Work>();
  // A dialog keeps the text it was started with, so a new state drops it. `begin` stays, so the
  // next dialog needn't wait another second.
  if (std::exchange(work->state, state) != state) work->progress.reset();
  if (!work->progress) {
    if (platform::Milliseconds() - work->begin < kMillisecondsUnnoticed) return true;
    const auto start =
        state == DOCUMENT_WORK_BACK ? uikit::StartProgressDialog_NoCancel : uikit::StartProgressDialog;
    work->progress = start(document, nullptr, uikit::FastString(kTexts[state]), {});
  }
  return uikit::ProgressStatusPercent(work->progress.get(), percent);
}

}  // namespace reader
