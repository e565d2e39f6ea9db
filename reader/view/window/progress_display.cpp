// Shows the progress of operations that take more than a second.
#include <utility>

#include "controls/document.h"
#include "platform/clock.h"
#include "reader/view/cancelable_query.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/locale_resources.h"
#include "uikit/progress/progress_dialog.h"

namespace reader {
namespace {

// Holds back a progress dialog until an operation has run for a second, and turns the user's
// cancellation into return values that stop the operation. Queries and refreshes keep their
// progress in a local object that the engine's callback receives as its user pointer. Document
// work and sorting are reported by separate calls, so their progress stays in a static variable
// until a last call says that the work has ended.
constexpr uint64_t kMillisecondsBeforeDialog = 1000;
constexpr uint32_t kTexts[] = {msg::kChangingText, msg::kCopyingText, msg::kSeekingLink,
                               msg::kPuttingTextBack};  // indexed by the DOCUMENT_WORK_ state

class LateProgress {
 public:
  explicit LateProgress(ZWND owner) : owner_(owner) {}

  // Returns false if the user has canceled. A value of `percent` above 100 means that the progress is
  // unknown.
  bool Show(uint32_t text, uint32_t percent, decltype(&uikit::StartProgressDialog) start) {
    // The time counts from construction, not from the first call. If that was at 5000, a call at
    // 5999 returns true without a dialog, and one at 6000 opens it.
    if (!progress_ && platform::GetMonotonicMilliseconds() - begin_ < kMillisecondsBeforeDialog) return true;
    if (!progress_) progress_ = start(owner_, nullptr, uikit::FastString(text), {});
    return uikit::ProgressStatusPercent(progress_.get(), percent);
  }
  void Hide() { progress_.reset(); }

 private:
  const ZWND owner_;
  const uint64_t begin_ = platform::GetMonotonicMilliseconds();
  uikit::Progress progress_;
};

struct Search {
  LateProgress progress;
  std::function<bool()> acceptsResult;
  bool isCancelled = false;

  static int32_t Follow(void* user, uint32_t code, uintptr_t) {
    constexpr int32_t kContinue = 0, kCancel = -1;
    Search& search = *static_cast<Search*>(user);
    // A result that acceptsResult rejects also returns kCancel but leaves isCancelled false, so
    // ChangeQuery reports kFailed and not kCancelled.
    if (code != TAV_QUERY_DONE)
      search.isCancelled =
          !search.progress.Show(msg::kSearching, uikit::kUnknownPercent, uikit::StartProgressDialog);
    else if (search.acceptsResult && !search.acceptsResult())
      return kCancel;
    return search.isCancelled ? kCancel : kContinue;
  }
};

struct DocumentWork {
  LateProgress progress;
  uint32_t state = DOCUMENT_WORK_DONE;
};

}  // namespace

bool TavView_ShowWorkProgress(ZWND document, uint32_t percent, uint32_t state) {
  static std::unique_ptr<DocumentWork> work;
  if (state == DOCUMENT_WORK_DONE) return work.reset(), true;
  if (!work) work = std::make_unique<DocumentWork>(LateProgress(document));
  // A dialog gets its text when it starts, so a new state needs a new dialog. Hiding doesn't
  // restart the clock: after the first second, the next dialog appears at once.
  if (std::exchange(work->state, state) != state) work->progress.Hide();
  return work->progress.Show(
      kTexts[state], percent,
      state == DOCUMENT_WORK_BACK ? uikit::StartProgressDialog_AfterCancel : uikit::StartProgressDialog);
}

bool TavView_ShowSortProgress(ZWND hitList, bool isSorting) {
  static std::unique_ptr<LateProgress> progress;
  if (!isSorting) return progress.reset(), true;
  if (!progress) progress = std::make_unique<LateProgress>(hitList);
  return progress->Show(msg::kSorting, uikit::kUnknownPercent, uikit::StartProgressDialog);
}

QueryOutcome ChangeQuery(tagTAVBINDER* binder, const std::string& query, ZWND owner,
                         const std::function<bool()>& acceptResult) {
  Search search{LateProgress(owner), acceptResult};
  if (Tav_ChangeQueryA(binder, query.c_str(), &Search::Follow, &search) == TAV_OK)
    return QueryOutcome::kFound;
  return search.isCancelled ? QueryOutcome::kCancelled : QueryOutcome::kFailed;
}

int32_t RefreshInfobase(tagTAV* infobase, ZWND owner) {
  // Without acceptsResult, a finished refresh is refused only if the user has canceled.
  Search search{LateProgress(owner)};
  return Tav_RefreshInfobaseEx(infobase, &Search::Follow, &search);
}

}  // namespace reader
