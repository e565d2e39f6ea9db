/*
 * Lets the user choose an infobase, or opens the one that a link leads to. The search starts in
 * the folder of the infobase that contains the link, which PathOf takes from its locator.
 */
#include "dialogs/links/other_infobase.h"

#include "common/locator.h"
#include "platform/desk/common_dialogs.h"
#include "platform/foreign_path.h"
#include "platform/path.h"
#include "uikit/base/file_names.h"
#include "uikit/base/infobase_names.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/open_infobase.h"

namespace dialogs {
namespace {

std::string PathOf(tagTAV* infobase) {
  char locator[TAV_PATH_SIZE] = "";
  Tav_GetUILA(infobase, locator);
  return std::string(common::SplitUIL(locator).path);
}

}  // namespace

std::optional<std::string> ChooseOtherInfobase(ZWND owner) {
  desk::FileDialog request{.filters = uikit::ParseFilters(uikit::FastString(12500))};
  return desk::Dlg_OpenFile(owner, &request) ? std::optional(request.path) : std::nullopt;
}

int32_t OpenOtherInfobase(ZWND owner, tagTAV* own, const std::string& locator, OtherInfobase* other) {
  const std::string beside = platform::FindForeignPath(platform::GetDir(PathOf(own)), locator);
  tagTAVSESSION* session = Tav_GetInfobaseSession(own);
  tagTAV* opened = nullptr;
  int32_t result = uikit::OpenAsking(owner, session, beside.empty() ? locator : beside, &opened);
  // Only a missing file leads to a second attempt, with the bare file name. Other errors, such as
  // a wrong pass phrase, are returned at once and leave `*other` unchanged.
  if (result == TAV_NOT_FOUND)
    result = uikit::OpenAsking(owner, session, std::string(uikit::Tav_SplitUIL(locator).name), &opened);
  if (result != TAV_OK) return result;
  // `*other` takes ownership first, so the `reset` below closes the infobase again if it is `own`
  // itself.
  other->reset(opened);
  // A copy has the same ID.
  if (platform::ArePathsEquivalent(PathOf(own), PathOf(opened))) other->reset();
  return TAV_OK;
}

}  // namespace dialogs
