#include "dialogs/links/other_infobase.h"

#include "platform/desk/common_dialogs.h"
#include "platform/foreign_path.h"
#include "uikit/base/file_names.h"
#include "uikit/base/infobase_names.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/open_infobase.h"

namespace dialogs {

std::optional<std::string> ChooseOtherInfobase(ZWND owner) {
  desk::FileDialog request{.filters = uikit::ParseFilters(uikit::FastString(12500))};
  return desk::Dlg_OpenFile(owner, &request) ? std::optional(request.path) : std::nullopt;
}

int32_t OpenOtherInfobase(ZWND owner, tagTAV* own, const std::string& locator, OtherInfobase* other) {
  char ownLocator[TAV_PATH_SIZE] = "";
  Tav_GetUILA(own, ownLocator);
  const std::string beside =
      platform::FindForeignPath(std::string(uikit::Tav_SplitUIL(ownLocator).directory), locator);
  tagTAVSESSION* session = Tav_GetInfobaseSession(own);
  tagTAV* opened = nullptr;
  int32_t result = uikit::OpenAsking(owner, session, beside.empty() ? locator : beside, &opened);
  if (result == TAV_NOT_FOUND)
    result = uikit::OpenAsking(owner, session, std::string(uikit::Tav_SplitUIL(locator).name), &opened);
  if (result != TAV_OK) return result;
  other->reset(opened);
  tagTAVID ownId{}, id{};
  if (Tav_GetID(own, &ownId) == TAV_OK && Tav_GetID(opened, &id) == TAV_OK && id == ownId) other->reset();
  return TAV_OK;
}

}  // namespace dialogs
