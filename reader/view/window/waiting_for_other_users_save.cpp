// In some network folders, an infobase can't be read while another computer is saving it. This can take
// minutes if that computer enters sleep mode while saving. After a short time, the reader continues without
// the missing text. It loads this text as soon as the infobase can be read again.
#include <QTimer>
#include <chrono>
#include <set>
#include <thread>

#include "common/infobase_locator.h"
#include "controls/contents.h"
#include "controls/hit_list.h"
#include "platform/clock.h"
#include "platform/path.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/cancelable_query.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/infobase_opening_with_password.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.h"

namespace reader {
namespace {

constexpr int kBetweenTries = 1000, kBetweenEvents = 30;  // milliseconds
// True while an infobase is being opened. No other operation runs at that time, so a progress dialog then
// only shows that `WaitForSaveAndOpenInfobase` is waiting.
bool isOpening = false;

std::set<std::string>& UnreadFiles() {
  static auto* const files = new std::set<std::string>;
  return *files;
}

bool ShowsAnyOf(const std::set<std::string>& files, tagTAV* infobase) {
  const auto isAmong = [&files](const std::string& locator) {
    return files.contains(std::string(common::SplitUIL(locator).path));
  };
  return infobase && (isAmong(GetLocator(infobase)) || isAmong(GetMasterLocator(infobase)));
}

void ReadAgain();

void ReadLater(const std::string& path) {
  if (UnreadFiles().empty()) QTimer::singleShot(kBetweenTries, ReadAgain);
  UnreadFiles().insert(path);
}

void ReadAgain() {
  // While a progress dialog is open, try again later, because the operation that it belongs to may still be
  // using the infobase.
  if (uikit::IsProgressRunning()) return QTimer::singleShot(kBetweenTries, ReadAgain);
  const std::set<std::string> files = std::exchange(UnreadFiles(), {});
  for (const ZWND window : ViewSite_GetViews()) {
    tagTAV* const infobase = TavView_GetTav(window);
    if (!ShowsAnyOf(files, infobase)) continue;
    if (RefreshInfobase(infobase, window) != TAV_OK) {
      ReadLater(std::string(common::SplitUIL(GetLocator(infobase)).path));
      continue;
    }
    const tagTAVVIEW* const view = TavView_GetViewData(window);
    if (!view) continue;
    Contents_Refresh(view->contents);
    HitList_Refresh(view->hitList);
  }
}

// Decides whether the manager library should continue to wait for a file. All windows share one waiting
// period, instead of waiting again for each record that they display.
int32_t MayWait(void*, const char* path) {
  constexpr uint64_t kMaxWait = 2000, kForgotten = 5000;
  // A progress dialog is visible, so the user knows that the program is busy. The operation may need the data
  // that can't be read yet, so wait as long as necessary.
  if (uikit::IsProgressRunning() && !isOpening) return true;
  static uint64_t begin = 0, lastAsked = 0;
  const uint64_t now = platform::GetMonotonicMilliseconds();
  if (now - std::exchange(lastAsked, now) > kForgotten) begin = now;
  if (now - begin < kMaxWait) return true;
  ReadLater(path);
  return false;
}

}  // namespace

void TavView_InstallWaitForSaveProc() {
  Tav_SetWaitProc(MayWait, nullptr);
}

int32_t WaitForSaveAndOpenInfobase(const std::string& locator, tagTAV** infobase, tagTAVOPENOPTIONSA* options,
                                   uikit::PassPhrases* passPhrases) {
  const auto open = [&] {
    return uikit::OpenWithPassPhrasePrompt(Frame_GetWindow(), g_pSession, locator, infobase, options,
                                           passPhrases);
  };
  isOpening = true;
  int32_t result = open();
  if (result == TAV_BEING_SAVED) {
    const std::string name = platform::GetFileName(common::SplitUIL(locator).path);
    const uikit::Progress progress = uikit::StartProgressDialog(
        Frame_GetWindow(), nullptr, uikit::FormatResourceString(msg::kWaitingForSave, {name}));
    uint64_t lastTry = platform::GetMonotonicMilliseconds();
    while (result == TAV_BEING_SAVED &&
           uikit::ProgressStatusPercent(progress.get(), uikit::kUnknownPercent)) {
      std::this_thread::sleep_for(std::chrono::milliseconds(kBetweenEvents));
      if (platform::GetMonotonicMilliseconds() - lastTry < kBetweenTries) continue;
      result = open();
      lastTry = platform::GetMonotonicMilliseconds();
    }
  }
  isOpening = false;
  return result;
}

}  // namespace reader
